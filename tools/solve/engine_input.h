#pragma once

#include <vector>

#include "base/bytes.h"
#include "tools/sky/recording.h"

namespace plotvista::solve {

/// What reaches the engine's two ports within one rover epoch.
struct EpochBytes {
  Bytes rover;  ///< The receiver's messages.
  Bytes base;   ///< RTCM
};

/// It is plain data: a test may delay, drop or damage any of it.
using EngineInput = std::vector<EpochBytes>;

/// Each rover epoch gets the part of the recorded RTCM 3 stream up to its time, as over a link without delay.
EngineInput EncodeInput(const sky::Recording& rover, Bytes baseStream = {});

}  // namespace plotvista::solve
