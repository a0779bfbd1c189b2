#include "tools/solve/engine_input.h"

#include "tools/sky/receiver_encoder.h"
#include "tools/sky/rtcm3.h"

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

}  // namespace plotvista::solve
