#include "engine/corrections/bits/bit_fields.h"

#include <algorithm>

namespace plotvista::engine {

std::uint64_t BitReader::ReadBits(int bits) {
  std::size_t next = position_;
  Skip(bits);
  if (!ok_) return 0;

  std::uint64_t value = 0;
  while (next < position_) {
    const std::size_t leftInByte = 8 - next % 8;
    const std::size_t taken = std::min(leftInByte, position_ - next);
    value = value << taken | (bytes_[next / 8] >> (leftInByte - taken) & ((1u << taken) - 1));
    next += taken;
  }
  return value;
}

void BitReader::Skip(std::size_t bits) {
  ok_ = ok_ && bits <= BitsAhead();
  if (ok_) position_ += bits;
}

void BitWriter::PutBits(std::int64_t value, int bits) {
  ok_ = ok_ && position_ + bits <= 8 * buffer_.size();
  if (!ok_) return;

  for (int bit = bits - 1; bit >= 0; --bit, ++position_) {
    std::uint8_t& byte = buffer_[position_ / 8];
    if (position_ % 8 == 0) byte = 0;
    byte |= (value >> bit & 1) << (7 - position_ % 8);
  }
}

void BitWriter::PutChars(std::string_view text) {
  for (const char character : text) PutBits(character, 8);
}

}  // namespace plotvista::engine
