#pragma once

#include "engine/streams/intake/rtcm3_dec_proc.h"
#include "tests/support/engine_source/fed_source.h"

namespace plotvista::test {

inline engine::Vector3 ToVector3(sky::Ecef p) { return {p.x, p.y, p.z}; }
inline sky::Ecef ToEcef(const engine::Vector3& v) { return {v.x, v.y, v.z}; }

/// A fed source with the correction decoder, the default settings and a mask of 10 degrees. It queues nothing for the
/// first epochs, as many as there are satellites.
struct EngineRig : FedSource {
  explicit EngineRig(engine::BaseSbasMonitor* sbasMonitor = nullptr);

  engine::EngineConfiguration configuration;
  engine::RTCM3DecProc corrections;
};

}  // namespace plotvista::test
