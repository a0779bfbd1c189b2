#include "engine/host/monitors/nms_counter.h"

#include <algorithm>

namespace plotvista::engine {
namespace {

constexpr int kBadCodesInBadEpoch = 3;
constexpr int kBadEpochsForRestart = 10;
constexpr int kEpochsForRestart = 120;

}  // namespace

void NmsCounter::NmsUpdate(int badCodes) {
  const std::lock_guard lock(mutex_);
  if (epochsToIgnore_ > 0) {
    --epochsToIgnore_;
  } else if (badCodes >= kBadCodesInBadEpoch) {
    badEpochs_ = std::min(badEpochs_ + 1, kBadEpochsForRestart);
    log_.Print("Nms: Found: %d (%d)\n", badCodes, badEpochs_);
  } else if (badEpochs_ != 0) {
    log_.Print("Nms: Reset (%d)\n", badEpochs_);
    badEpochs_ = 0;
  }
}

bool NmsCounter::NmsCheck() {
  const std::lock_guard lock(mutex_);
  if (badEpochs_ != kBadEpochsForRestart) return false;
  log_.Print("Nms: Ini Vessik is needed\n");
  badEpochs_ = 0;
  epochsToIgnore_ = kEpochsForRestart;
  return true;
}

}  // namespace plotvista::engine
