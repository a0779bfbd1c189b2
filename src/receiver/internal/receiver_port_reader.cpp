#include "receiver/internal/receiver_port_reader.h"

#include <algorithm>

#include "platform/time/sleep_watch.h"

namespace plotvista {

std::optional<std::size_t> ReceiverPortReader::Read(MutableByteSpan buffer) {
  const Duration deadline = clock_.Now() + readTimeout_;
  std::size_t filled = 0;
  while (filled < buffer.size()) {
    if (unread_.empty()) {
      const std::optional<std::size_t> count = port_.Read(chunk_, deadline - clock_.Now(), stop_);
      if (!count && filled == 0) return std::nullopt;
      if (count.value_or(0) == 0) break;
      if (SleepWatch::Instance().HasSlept()) continue;
      unread_ = ByteSpan(chunk_).first(*count);
      engine_.FeedEngineRoverData(unread_);
    }
    const std::size_t taken = std::min(unread_.size(), buffer.size() - filled);
    std::ranges::copy(unread_.first(taken), buffer.subspan(filled).begin());
    unread_ = unread_.subspan(taken);
    filled += taken;
  }
  return filled;
}

void ReceiverPortReader::Purge() {
  port_.Purge(PortQueues::Both);
  unread_ = {};
}

}  // namespace plotvista
