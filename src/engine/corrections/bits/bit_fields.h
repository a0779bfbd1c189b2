#pragma once

#include <cstddef>
#include <cstdint>

#include "base/bounded_text.h"
#include "base/bytes.h"
#include "engine/common/numeric/vector3.h"

// Fields of 1 to 63 bits, packed most significant bit first as in RTCM and SBAS messages. Signed fields are two's
// complement.

namespace plotvista::engine {

/// The value of the two's complement field in the low `bits` bits of `field`, whose other bits are 0.
constexpr std::int64_t signExtend(std::uint64_t field, int bits) {
  const std::uint64_t sign = std::uint64_t{1} << (bits - 1);
  return static_cast<std::int64_t>((field ^ sign) - sign);
}

/// The most negative value of a signed field, which RTCM uses to say "not available".
constexpr std::int64_t LowestSigned(int bits) { return -(std::int64_t{1} << (bits - 1)); }

/// Reads the fields of a message in order. A read past the end gives zero and fails the reader for good, so a message
/// is read field by field and `Ok()` is asked once at the end.
class BitReader {
 public:
  explicit BitReader(ByteSpan bytes) : bytes_(bytes) {}

  std::uint64_t ReadBits(int bits);

  /// For fields of at most 31 bits.
  int Unsigned(int bits) { return static_cast<int>(ReadBits(bits)); }
  std::int64_t Signed(int bits) { return signExtend(ReadBits(bits), bits); }
  /// A signed field that counts in steps of `unit`.
  double Scaled(int bits, double unit) { return static_cast<double>(Signed(bits)) * unit; }
  /// Three of them: X, Y and Z.
  Vector3 ScaledVector(int bits, double unit) { return {Scaled(bits, unit), Scaled(bits, unit), Scaled(bits, unit)}; }
  bool Flag() { return ReadBits(1) != 0; }
  void Skip(std::size_t bits);

  /// Reads `length` 8-bit characters and keeps those before the first NUL, as far as they fit.
  template <typename Text>
  Text ReadText(int length) {
    Text text;
    bool ended = false;
    for (int i = 0; i < length; ++i) {
      const char character = static_cast<char>(ReadBits(8));
      ended = ended || character == '\0';
      if (!ended) text.Append({&character, 1});
    }
    return text;
  }

  bool Ok() const { return ok_; }
  std::size_t BitsAhead() const { return 8 * bytes_.size() - position_; }

 private:
  ByteSpan bytes_;
  std::size_t position_ = 0;
  bool ok_ = true;
};

/// Writes the fields of a message in order into a fixed buffer. A field that does not fit is dropped and fails the
/// writer for good.
class BitWriter {
 public:
  explicit BitWriter(MutableByteSpan buffer) : buffer_(buffer) {}

  /// Appends the low `bits` bits of `value`.
  void PutBits(std::int64_t value, int bits);
  void PutChars(std::string_view text);

  bool Ok() const { return ok_; }
  /// What was written, with zero bits up to the end of the last byte.
  ByteSpan Written() const { return buffer_.first((position_ + 7) / 8); }

 private:
  MutableByteSpan buffer_;
  std::size_t position_ = 0;
  bool ok_ = true;
};

}  // namespace plotvista::engine
