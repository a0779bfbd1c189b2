#pragma once

#include "tools/sky/rtcm3.h"
#include "tools/sky/simulated_sky.h"
#include "tools/solve/engine_input.h"

namespace plotvista::test {

/// A simulated rover, and a standing base that measures at each whole second.
solve::EngineInput SimulateInput(const sky::SimulatedSky& sky, const sky::Station& rover, const sky::Station& base,
                                 int epochCount, int stationId = sky::BaseStationEncoder::kDefaultStationId,
                                 sky::Millis roverInterval = std::chrono::seconds(1));

}  // namespace plotvista::test
