#include "tests/support/engine_source/fed_source.h"

namespace plotvista::test {

void FedSource::Feed(const sky::Epoch& epoch, const sky::Recording& recording) {
  decoder.Push(receiver.Encode(epoch, recording));
}

std::optional<engine::RoverRawEpoch> FedSource::Take() {
  engine::RoverRawEpoch epoch;
  return source->TakeEpoch(epoch) ? std::optional(epoch) : std::nullopt;
}

}  // namespace plotvista::test
