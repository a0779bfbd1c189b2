#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <type_traits>

#include "base/bytes.h"
#include "core/store/setting_fields.h"

namespace plotvista {

/// The values of all settings, as the bytes that are stored. A field that does not lie wholly inside the block reads
/// as zero or empty and cannot be written.
class SettingsBlock {
 public:
  static constexpr std::size_t kSize = 1268;

  static const SettingsBlock& Factory();

  template <typename T>
  T Get(const Setting<T>& field) const {
    ByteReader reader(Field(field.offset, field.width), ByteOrder::Little);
    if constexpr (std::is_same_v<T, std::string>) {
      return std::string(reader.Text(field.width - 1));
    } else if constexpr (std::is_same_v<T, double>) {
      return reader.F64();
    } else if constexpr (std::is_same_v<T, float>) {
      return reader.F32();
    } else {
      const int number = field.width == 4 ? reader.I32() : field.width == 2 ? reader.I16() : reader.U8();
      if (!field.Accepts(number) && this != &Factory()) return Factory().Get(field);
      if constexpr (std::is_class_v<T>) {
        return T::FromBits(static_cast<typename T::Bits>(number));
      } else {
        return static_cast<T>(number);
      }
    }
  }

  template <typename T>
  void Set(const Setting<T>& field, const std::type_identity_t<T>& value) {
    ByteWriter writer(Field(field.offset, field.width), ByteOrder::Little);
    if constexpr (std::is_same_v<T, std::string>) {
      writer.Text(value.substr(0, field.width - 1), field.width);
    } else if constexpr (std::is_same_v<T, double>) {
      writer.F64(value);
    } else if constexpr (std::is_same_v<T, float>) {
      writer.F32(value);
    } else if constexpr (std::is_class_v<T>) {
      writer.Unsigned(value.ToBits(), field.width);
    } else {
      writer.Unsigned(static_cast<std::uint32_t>(value), field.width);
    }
  }

  /// Empty when it does not lie inside the block.
  ByteSpan Field(std::size_t offset, std::size_t width) const {
    return Holds(offset, width) ? ByteSpan(bytes_).subspan(offset, width) : ByteSpan();
  }
  MutableByteSpan Field(std::size_t offset, std::size_t width) {
    return Holds(offset, width) ? MutableByteSpan(bytes_).subspan(offset, width) : MutableByteSpan();
  }

 private:
  static constexpr bool Holds(std::size_t offset, std::size_t width) {
    return offset <= kSize && width <= kSize - offset;
  }

  std::array<std::uint8_t, kSize> bytes_{};
};

}  // namespace plotvista
