#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace plotvista {

using Bytes = std::vector<std::uint8_t>;
using ByteSpan = std::span<const std::uint8_t>;
using MutableByteSpan = std::span<std::uint8_t>;

enum class ByteOrder { Little, Big };

inline ByteSpan AsBytes(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

inline std::string_view AsText(ByteSpan bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

/// Reads the fields of a file record or wire message in order. Floating-point fields are IEEE 754.
///
/// A read past the end gives zero (or nothing) and fails the reader for good, so a record is read field by field and
/// `Ok()` is asked once at the end.
class ByteReader {
 public:
  ByteReader(ByteSpan bytes, ByteOrder order) : bytes_(bytes), order_(order) {}

  std::uint8_t U8() { return static_cast<std::uint8_t>(Unsigned(1)); }
  std::uint16_t U16() { return static_cast<std::uint16_t>(Unsigned(2)); }
  std::uint32_t U32() { return static_cast<std::uint32_t>(Unsigned(4)); }
  std::uint64_t U64() { return Unsigned(8); }
  std::int8_t I8() { return static_cast<std::int8_t>(U8()); }
  std::int16_t I16() { return static_cast<std::int16_t>(U16()); }
  std::int32_t I32() { return static_cast<std::int32_t>(U32()); }
  float F32() { return std::bit_cast<float>(U32()); }
  double F64() { return std::bit_cast<double>(U64()); }

  /// An unsigned number of 0 to 8 bytes.
  std::uint64_t Unsigned(std::size_t size) {
    const ByteSpan field = Take(size);
    std::uint64_t value = 0;
    for (std::size_t i = 0; i < field.size(); ++i) {
      value = value << 8 | field[order_ == ByteOrder::Big ? i : size - 1 - i];
    }
    return value;
  }

  /// The next `size` bytes, as a view of the input.
  ByteSpan Take(std::size_t size) {
    if (!ok_ || size > Remaining()) {
      ok_ = false;
      return {};
    }
    position_ += size;
    return bytes_.subspan(position_ - size, size);
  }

  /// A text field of `size` bytes, up to its first NUL.
  std::string_view Text(std::size_t size);
  /// A text that ends with a NUL, which is consumed. Fails when there is none.
  std::string_view TerminatedText();

  void Skip(std::size_t size) { Take(size); }
  void Seek(std::size_t position);

  bool Ok() const { return ok_; }
  std::size_t Position() const { return position_; }
  std::size_t Remaining() const { return bytes_.size() - position_; }

 private:
  ByteSpan bytes_;
  ByteOrder order_;
  std::size_t position_ = 0;
  bool ok_ = true;
};

/// Writes the fields of a file record or wire message in order: onto the end of a growing vector, or into a fixed
/// buffer without allocating. A field that does not fit a fixed buffer is dropped and fails the writer for good.
class ByteWriter {
 public:
  ByteWriter(Bytes& growing, ByteOrder order) : growing_(&growing), order_(order), size_(growing.size()) {}
  ByteWriter(MutableByteSpan fixed, ByteOrder order) : fixed_(fixed), order_(order) {}

  void U8(std::uint8_t value) { Unsigned(value, 1); }
  void U16(std::uint16_t value) { Unsigned(value, 2); }
  void U32(std::uint32_t value) { Unsigned(value, 4); }
  void U64(std::uint64_t value) { Unsigned(value, 8); }
  void I8(std::int8_t value) { U8(static_cast<std::uint8_t>(value)); }
  void I16(std::int16_t value) { U16(static_cast<std::uint16_t>(value)); }
  void I32(std::int32_t value) { U32(static_cast<std::uint32_t>(value)); }
  void F32(float value) { U32(std::bit_cast<std::uint32_t>(value)); }
  void F64(double value) { U64(std::bit_cast<std::uint64_t>(value)); }

  /// The low `size` bytes of `value`; `size` is 0 to 8.
  void Unsigned(std::uint64_t value, std::size_t size);
  void Append(ByteSpan bytes);
  void Fill(std::size_t count, std::uint8_t value = 0);
  /// A text field of exactly `size` bytes: cut, or filled up with `padding`.
  void Text(std::string_view text, std::size_t size, char padding = '\0');
  /// A text and its NUL.
  void TerminatedText(std::string_view text);

  bool Ok() const { return ok_; }
  std::size_t Size() const { return size_; }
  /// All of the destination that is filled; valid until the next write.
  ByteSpan Written() const { return (growing_ ? ByteSpan(*growing_) : ByteSpan(fixed_)).first(size_); }

 private:
  MutableByteSpan Extend(std::size_t size);

  Bytes* growing_ = nullptr;
  MutableByteSpan fixed_;
  ByteOrder order_;
  std::size_t size_ = 0;
  bool ok_ = true;
};

}  // namespace plotvista
