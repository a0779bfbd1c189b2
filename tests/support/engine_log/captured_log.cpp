#include "tests/support/engine_log/captured_log.h"

namespace plotvista::test {

std::string CapturedLog::Text(engine::LogChannel channel) const {
  const std::lock_guard lock(mutex_);
  const auto found = texts_.find(channel);
  return found == texts_.end() ? "" : found->second;
}

void CapturedLog::Write(engine::LogChannel channel, ByteSpan bytes) {
  const std::lock_guard lock(mutex_);
  texts_[channel] += AsText(bytes);
}

}  // namespace plotvista::test
