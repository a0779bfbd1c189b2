#include "tools/solve/engine_input.h"

#include "tools/sky/receiver_encoder.h"

namespace plotvista::solve {

EngineInput EncodeInput(const sky::Recording& rover, Bytes baseStream) {
  sky::ReceiverEncoder receiver;
  sky::Rtcm3Replay base(std::move(baseStream));
  EngineInput input;
  input.reserve(rover.epochs.size());
  for (const sky::Epoch& epoch : rover.epochs) {
    const ByteSpan corrections = base.TakeUntil(epoch.time);
    sky::EpochMessages messages = receiver.Compose(epoch, rover.navigation, rover.sbasMessages);
    // These two are for the application; the engine passes over them.
    messages.zda.reset();
    messages.pos.reset();
    input.push_back({messages.Encode(), Bytes(corrections.begin(), corrections.end())});
  }
  return input;
}

EngineInput SimulateInput(const sky::SimulatedSky& sky, const sky::Station& rover, const sky::Station& base,
                          int epochCount, int stationId) {
  const sky::Recording recording = sky.Record(rover, epochCount);
  EngineInput input = EncodeInput(recording);
  sky::BaseStationEncoder station(sky.TruePosition(base, sky.start), stationId);
  for (std::size_t i = 0; i < input.size(); ++i) {
    input[i].base = station.Encode(sky.Observe(base, recording.epochs[i].time), recording.navigation);
  }
  return input;
}

}  // namespace plotvista::solve
