#include "platform/threads/byte_ring.h"

#include <algorithm>

namespace plotvista {

void ByteRing::Put(ByteSpan bytes) {
  {
    const std::lock_guard lock(mutex_);
    while (!bytes.empty()) {
      const std::size_t offset = written_ % storage_.size();
      const std::size_t count = std::min(bytes.size(), storage_.size() - offset);
      std::copy_n(bytes.data(), count, &storage_[offset]);
      written_ += count;
      bytes = bytes.subspan(count);
    }
  }
  arrived_.Set();
}

ByteSpan ByteRing::Reader::Read(MutableByteSpan buffer) {
  const std::lock_guard lock(ring_.mutex_);
  const Bytes& storage = ring_.storage_;
  const std::size_t unread = std::min<std::uint64_t>(ring_.written_ - position_, storage.size());
  position_ = ring_.written_ - unread;

  const std::size_t count = std::min(unread, buffer.size());
  const std::size_t offset = position_ % storage.size();
  const std::size_t beforeWrap = std::min(count, storage.size() - offset);
  std::copy_n(&storage[offset], beforeWrap, buffer.data());
  std::copy_n(storage.data(), count - beforeWrap, buffer.data() + beforeWrap);
  position_ += count;
  return buffer.first(count);
}

std::optional<std::uint8_t> ByteRing::Reader::Get() {
  std::uint8_t byte = 0;
  if (Read({&byte, 1}).empty()) return std::nullopt;
  return byte;
}

bool ByteRing::Reader::Empty() const {
  const std::lock_guard lock(ring_.mutex_);
  return position_ == ring_.written_;
}

void ByteRing::Reader::Discard() {
  const std::lock_guard lock(ring_.mutex_);
  position_ = ring_.written_;
}

void ByteRing::Reader::ContinueFrom(const Reader& other) {
  const std::lock_guard lock(ring_.mutex_);
  position_ = other.position_;
}

bool ByteRing::Reader::Wait(const std::stop_token& stop) {
  while (!stop.stop_requested() && Empty()) ring_.arrived_.Wait(stop);
  return !stop.stop_requested();
}

bool ByteRing::Reader::WaitFor(const Clock& clock, Duration timeout, const std::stop_token& stop) {
  const auto deadline = clock.Now() + timeout;
  while (Empty()) {
    if (!ring_.arrived_.WaitFor(clock, deadline - clock.Now(), stop)) return false;
  }
  return !stop.stop_requested();
}

}  // namespace plotvista
