#include "tests/support/simulated_input/simulated_input.h"

namespace plotvista::test {

solve::EngineInput SimulateInput(const sky::SimulatedSky& sky, const sky::Station& rover, const sky::Station& base,
                                 int epochCount, int stationId) {
  const sky::Recording recording = sky.Record(rover, epochCount);
  solve::EngineInput input = solve::EncodeInput(recording);
  sky::BaseStationEncoder station(sky.TruePosition(base, sky.start), stationId);
  for (std::size_t i = 0; i < input.size(); ++i) {
    input[i].base = station.Encode(sky.Observe(base, recording.epochs[i].time), recording.navigation);
  }
  return input;
}

}  // namespace plotvista::test
