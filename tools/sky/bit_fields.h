#pragma once

#include <cstdint>

#include "base/bytes.h"

namespace plotvista::sky {

/// Packs fields of any width, highest bit first, as RTCM and SBAS messages have them.
class BitWriter {
 public:
  /// The low `width` bits of `value`, so a negative one is in two's complement.
  void Put(std::int64_t value, int width) {
    while (width-- > 0) {
      if (size_ % 8 == 0) bytes_.push_back(0);
      bytes_.back() |= (value >> width & 1) << (7 - size_++ % 8);
    }
  }

  /// The last byte is filled up with zeros.
  const Bytes& Written() const { return bytes_; }

 private:
  Bytes bytes_;
  std::size_t size_ = 0;
};

/// The unsigned field of `width` bits, at most 63, that begins `start` bits into `bytes`, which must hold all of it.
inline std::int64_t BitField(ByteSpan bytes, std::size_t start, std::size_t width) {
  std::int64_t value = 0;
  for (std::size_t bit = start; bit < start + width; ++bit) value = value << 1 | (bytes[bit / 8] >> (7 - bit % 8) & 1);
  return value;
}

}  // namespace plotvista::sky
