#pragma once

#include <mutex>

#include "engine/common/log/engine_log.h"

namespace plotvista::engine {

/// Notices a receiver that has lost count of the whole milliseconds in its ranges. Any thread may call it.
class NmsCounter {
 public:
  explicit NmsCounter(EngineLog log = {}) : log_(log) {}

  /// Once for each rover epoch, with the number of its GPS satellites whose range is impossible.
  void NmsUpdate(int badCodes);
  /// True after ten epochs in a row with three or more. The next 120 epochs are then ignored, while the receiver
  /// starts again.
  bool NmsCheck();

 private:
  EngineLog log_;
  std::mutex mutex_;
  int badEpochs_ = 0;
  int epochsToIgnore_ = 0;
};

}  // namespace plotvista::engine
