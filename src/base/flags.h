#pragma once

#include <initializer_list>
#include <type_traits>

namespace plotvista {

/// A set of the members of `Enum`, whose values are bit masks.
template <typename Enum>
class Flags {
 public:
  using Bits = std::make_unsigned_t<std::underlying_type_t<Enum>>;

  constexpr Flags() = default;
  constexpr Flags(Enum flag) : bits_(static_cast<Bits>(flag)) {}
  constexpr Flags(std::initializer_list<Enum> flags) {
    for (const Enum flag : flags) Set(flag);
  }

  /// For a field of a file or message.
  static constexpr Flags FromBits(Bits bits) { return static_cast<Enum>(bits); }
  constexpr Bits ToBits() const { return bits_; }

  constexpr bool Has(Flags all) const { return (bits_ & all.bits_) == all.bits_; }
  constexpr bool HasAny(Flags some) const { return (bits_ & some.bits_) != 0; }
  constexpr bool Empty() const { return bits_ == 0; }

  constexpr void Set(Flags flags, bool on = true) { bits_ = on ? bits_ | flags.bits_ : bits_ & ~flags.bits_; }
  constexpr void Clear(Flags flags) { Set(flags, false); }

  constexpr Flags operator|(Flags other) const { return FromBits(bits_ | other.bits_); }
  constexpr Flags operator&(Flags other) const { return FromBits(bits_ & other.bits_); }
  constexpr bool operator==(const Flags&) const = default;

 private:
  Bits bits_ = 0;
};

}  // namespace plotvista
