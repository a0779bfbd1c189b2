#include "engine/corrections/bits/bit_stream.h"

#include <algorithm>
#include <cassert>

namespace plotvista::engine {

std::size_t RTCMBitStream::Push(ByteSpan bytes) {
  if (bytes.size() > bytes_.size() - write_) DropOldBytes();
  const std::size_t count = std::min(bytes.size(), bytes_.size() - write_);
  std::copy_n(bytes.begin(), count, bytes_.begin() + write_);
  write_ += count;
  return count;
}

void RTCMBitStream::Skip(std::size_t count) {
  assert(count <= write_ - read_);
  read_ += count;
}

void RTCMBitStream::Rewind(std::size_t count) { read_ -= std::min({count, read_, kRtcmSearchLimit}); }

void RTCMBitStream::DropOldBytes() {
  if (read_ <= kRtcmSearchLimit) return;
  const std::size_t old = read_ - kRtcmSearchLimit;
  std::copy(bytes_.begin() + old, bytes_.begin() + write_, bytes_.begin());
  read_ -= old;
  write_ -= old;
}

}  // namespace plotvista::engine
