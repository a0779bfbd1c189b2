#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <iterator>
#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/numeric/satellites.h"

namespace plotvista::engine {

/// A set of satellites: a plain value with `|`, `&`, `-` and `~`. Filters keep one state or row for each member, in
/// ascending order, so a member's rank is its position there.
///
/// `for (SvIndex sv : set)` walks the members as they were when the loop began, so the body may change the set.
class SvSet {
 public:
  class Iterator;

  constexpr SvSet() = default;
  constexpr SvSet(std::initializer_list<SvIndex> members) {
    for (const SvIndex sv : members) Set(sv);
  }

  /// The satellites of one system whose offsets are the bits of `mask`; by default all of them.
  static constexpr SvSet Of(GnssSystem system, std::uint32_t mask = ~std::uint32_t{0}) {
    if (system == GnssSystem::Glonass) return {0, mask};
    return {std::uint64_t{mask} << (system == GnssSystem::Sbas ? kSatellitesPerSystem : 0), 0};
  }
  static constexpr SvSet All() { return ~SvSet(); }

  constexpr bool Test(SvIndex sv) const { return (*this & Only(sv)).Any(); }
  constexpr bool Any() const { return (low_ | high_) != 0; }
  constexpr bool Empty() const { return !Any(); }
  constexpr int Count() const { return std::popcount(low_) + std::popcount(high_); }

  constexpr void Set(SvIndex sv, bool member = true) { *this = member ? *this | Only(sv) : *this - Only(sv); }
  constexpr void Reset(SvIndex sv) { Set(sv, false); }
  constexpr void Clear() { *this = {}; }

  /// The number of members below `sv`: its position, or where it would be inserted.
  constexpr int CountBelow(SvIndex sv) const {
    const SvSet only = Only(sv);
    return std::popcount(low_ & (only.low_ - 1)) + (only.high_ ? std::popcount(high_ & (only.high_ - 1)) : 0);
  }
  /// The position of `sv` among the members, from 0; -1 when it is none.
  constexpr int RankOf(SvIndex sv) const { return Test(sv) ? CountBelow(sv) : -1; }
  /// The member at position `n`; index 0 when there are too few.
  constexpr SvIndex NthMember(int n) const {
    SvSet rest = *this;
    for (; n > 0 && rest.Any(); --n) rest.DropFirst();
    return rest.First().value_or(SvIndex());
  }
  constexpr std::optional<SvIndex> First() const { return Any() ? std::optional(Lowest()) : std::nullopt; }
  constexpr std::optional<SvIndex> Last() const {
    if (high_ != 0) return SvIndex(kLowBits + static_cast<int>(std::bit_width(high_)) - 1);
    return low_ != 0 ? std::optional(SvIndex(static_cast<int>(std::bit_width(low_)) - 1)) : std::nullopt;
  }
  /// The positions, within this set, of the members that it shares with `other`.
  constexpr BoundedVector<std::uint8_t, kSatelliteCount> CompactIndexMap(SvSet other) const;

  constexpr SvSet operator|(SvSet other) const { return {low_ | other.low_, high_ | other.high_}; }
  constexpr SvSet operator&(SvSet other) const { return {low_ & other.low_, high_ & other.high_}; }
  constexpr SvSet operator-(SvSet other) const { return *this & ~other; }
  constexpr SvSet operator~() const { return {~low_, ~high_}; }
  constexpr SvSet& operator|=(SvSet other) { return *this = *this | other; }
  constexpr SvSet& operator&=(SvSet other) { return *this = *this & other; }
  constexpr SvSet& operator-=(SvSet other) { return *this = *this - other; }
  constexpr bool operator==(const SvSet&) const = default;

  constexpr Iterator begin() const;
  constexpr Iterator end() const;

 private:
  static constexpr int kLowBits = 64;

  constexpr SvSet(std::uint64_t low, std::uint32_t high) : low_(low), high_(high) {}

  static constexpr SvSet Only(SvIndex sv) {
    if (sv.Value() < kLowBits) return {std::uint64_t{1} << sv.Value(), 0};
    return {0, std::uint32_t{1} << (sv.Value() - kLowBits)};
  }
  constexpr SvIndex Lowest() const {
    return SvIndex(low_ ? std::countr_zero(low_) : kLowBits + std::countr_zero(high_));
  }
  constexpr void DropFirst() {
    if (low_ != 0) {
      low_ &= low_ - 1;
    } else {
      high_ &= high_ - 1;
    }
  }

  std::uint64_t low_ = 0;   ///< GPS and SBAS
  std::uint32_t high_ = 0;  ///< GLONASS
};

class SvSet::Iterator {
 public:
  using iterator_category = std::input_iterator_tag;
  using value_type = SvIndex;
  using difference_type = std::ptrdiff_t;

  constexpr Iterator() = default;
  constexpr explicit Iterator(SvSet rest) : rest_(rest) {}

  constexpr SvIndex operator*() const { return rest_.Lowest(); }
  constexpr Iterator& operator++() {
    rest_.DropFirst();
    return *this;
  }
  constexpr Iterator operator++(int) {
    const Iterator before = *this;
    ++*this;
    return before;
  }
  constexpr bool operator==(const Iterator&) const = default;

 private:
  SvSet rest_;
};

constexpr SvSet::Iterator SvSet::begin() const { return Iterator(*this); }
constexpr SvSet::Iterator SvSet::end() const { return {}; }

constexpr BoundedVector<std::uint8_t, kSatelliteCount> SvSet::CompactIndexMap(SvSet other) const {
  BoundedVector<std::uint8_t, kSatelliteCount> positions;
  for (const SvIndex sv : other&* this) positions.push_back(static_cast<std::uint8_t>(CountBelow(sv)));
  return positions;
}

inline constexpr SvSet kGpsSatellites = SvSet::Of(GnssSystem::Gps);
inline constexpr SvSet kSbasSatellites = SvSet::Of(GnssSystem::Sbas);
inline constexpr SvSet kGlonassSatellites = SvSet::Of(GnssSystem::Glonass);

}  // namespace plotvista::engine
