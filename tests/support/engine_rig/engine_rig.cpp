#include "tests/support/engine_rig/engine_rig.h"

namespace plotvista::test {

EngineRig::EngineRig(engine::BaseSbasMonitor* sbasMonitor)
    : corrections(*source, configuration, sbasMonitor, log.Log()) {
  source->Configure(configuration);
  shared.PushToShared(configuration.WorkingSettings());
  shared.SetPem(10);
}

}  // namespace plotvista::test
