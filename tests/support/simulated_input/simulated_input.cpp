#include "tests/support/simulated_input/simulated_input.h"

namespace plotvista::test {

using namespace std::chrono_literals;

solve::EngineInput SimulateInput(const sky::SimulatedSky& sky, const sky::Station& rover, const sky::Station& base,
                                 int epochCount, int stationId, sky::Millis roverInterval) {
  const sky::Recording recording = sky.Record(rover, epochCount, roverInterval);
  solve::EngineInput input = solve::EncodeInput(recording);
  sky::BaseStationEncoder station(sky.TruePosition(base, sky.start), stationId);
  for (std::size_t i = 0; i < input.size(); ++i) {
    const sky::Instant time = recording.epochs[i].time;
    if (time.time_since_epoch() % 1s == 0s)
      input[i].base = station.Encode(sky.Observe(base, time), recording.navigation);
  }
  return input;
}

}  // namespace plotvista::test
