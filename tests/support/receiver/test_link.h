#pragma once

#include "receiver/receiver_link.h"
#include "tests/support/core/test_core.h"
#include "tests/support/receiver/link_spies.h"
#include "tests/support/receiver/receiver_rig.h"

namespace plotvista::test {

/// A handheld with a receiver link that has not been started, and with nothing plugged in.
struct TestLink : TestCore {
  ReceiverRig rig{*this};
  EngineSpy engine;
  RecorderSpy recorder;
  HostSpy host;
  ReceiverLink link{{engine, recorder, host}, "", rig};
};

}  // namespace plotvista::test
