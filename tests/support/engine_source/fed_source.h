#pragma once

#include <memory>
#include <vector>

#include "engine/source/input/raw_message_decoder.h"
#include "engine/source/raw_data_source.h"
#include "tests/support/engine_log/captured_log.h"
#include "tools/sky/receiver_encoder.h"

namespace plotvista::test {

/// A data source behind its raw decoder and a stand-in receiver, all on the caller's thread.
struct FedSource {
  CapturedLog log;
  engine::EngineSharedSettings shared;
  std::vector<int> badCodeCounts;
  std::unique_ptr<engine::RawDataSource> source =
      std::make_unique<engine::RawDataSource>(shared, log.Log(), [this](int count) { badCodeCounts.push_back(count); });
  engine::RawMessageDecoder decoder{*source};
  sky::ReceiverEncoder receiver;

  /// `epoch` is the next one of `recording`.
  void Feed(const sky::Epoch& epoch, const sky::Recording& recording);
  /// The position filter's next epoch.
  std::optional<engine::RoverRawEpoch> Take();
};

}  // namespace plotvista::test
