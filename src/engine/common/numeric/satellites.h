#pragma once

#include <array>
#include <cassert>
#include <compare>
#include <cstdint>
#include <optional>

// The engine meets two satellite numberings, which place SBAS and GLONASS the other way round:
//
//                                          GPS      SBAS     GLONASS
//   SvIndex (sets, filters, base epochs)   0-31     32-63    64-95
//   SvNumber (rover records, ephemerides)  1-32     65-96    33-64
//
// Logs, settings and solutions show a satellite as its index + 1, which is also how the receiver's messages number it.

namespace plotvista::engine {

inline constexpr int kSatellitesPerSystem = 32;
inline constexpr int kSatelliteCount = 3 * kSatellitesPerSystem;
inline constexpr int kFirstSbasPrn = 120;
/// Satellites: one for each coordinate, and one for the receiver's clock.
inline constexpr int kFewestForPosition = 4;

/// In the order of their indexes.
enum class GnssSystem : std::uint8_t { Gps, Sbas, Glonass };

/// A satellite as sets, filters and base epochs know it.
class SvIndex {
 public:
  constexpr SvIndex() = default;
  constexpr explicit SvIndex(int value) : value_(static_cast<std::uint8_t>(value)) {
    assert(value >= 0 && value < kSatelliteCount);
  }
  /// `offset` counts from 0 within the system.
  constexpr SvIndex(GnssSystem system, int offset)
      : SvIndex(static_cast<int>(system) * kSatellitesPerSystem + offset) {}

  /// These take numbers from outside, and give nothing for one that is out of range.
  static constexpr std::optional<SvIndex> FromGpsPrn(int prn) { return InSystem(GnssSystem::Gps, prn, 1); }
  static constexpr std::optional<SvIndex> FromSbasPrn(int prn) {
    return InSystem(GnssSystem::Sbas, prn, kFirstSbasPrn);
  }
  static constexpr std::optional<SvIndex> FromGlonassSlot(int slot) { return InSystem(GnssSystem::Glonass, slot, 1); }
  static constexpr std::optional<SvIndex> FromDisplayNumber(int number) {
    return number >= 1 && number <= kSatelliteCount ? std::optional(SvIndex(number - 1)) : std::nullopt;
  }

  constexpr int Value() const { return value_; }
  /// The number in logs, settings and solutions: 1 to 96.
  constexpr int DisplayNumber() const { return value_ + 1; }
  constexpr GnssSystem System() const { return static_cast<GnssSystem>(value_ / kSatellitesPerSystem); }
  /// 0 to 31 within the system.
  constexpr int Offset() const { return value_ % kSatellitesPerSystem; }
  /// The system's own number: GPS PRN 1-32, SBAS PRN 120-151, GLONASS slot 1-32.
  constexpr int Prn() const { return Offset() + (IsSbas() ? kFirstSbasPrn : 1); }

  constexpr bool IsGps() const { return System() == GnssSystem::Gps; }
  constexpr bool IsSbas() const { return System() == GnssSystem::Sbas; }
  constexpr bool IsGlonass() const { return System() == GnssSystem::Glonass; }

  constexpr auto operator<=>(const SvIndex&) const = default;

 private:
  static constexpr std::optional<SvIndex> InSystem(GnssSystem system, int number, int first) {
    if (number < first || number >= first + kSatellitesPerSystem) return std::nullopt;
    return SvIndex(system, number - first);
  }

  std::uint8_t value_ = 0;
};

/// A satellite as rover records and ephemerides know it.
class SvNumber {
 public:
  constexpr SvNumber() = default;
  constexpr explicit SvNumber(int value) : value_(static_cast<std::uint8_t>(value)) {
    assert(value >= 1 && value <= kSatelliteCount);
  }
  /// `offset` counts from 0 within the system.
  constexpr SvNumber(GnssSystem system, int offset) : SvNumber(FirstOf(system) + offset) {}

  /// Nothing outside 1 to 96.
  static constexpr std::optional<SvNumber> FromValue(int value) {
    return value >= 1 && value <= kSatelliteCount ? std::optional(SvNumber(value)) : std::nullopt;
  }

  constexpr int Value() const { return value_; }
  constexpr GnssSystem SatelliteSystemOf() const {
    if (value_ >= FirstOf(GnssSystem::Sbas)) return GnssSystem::Sbas;
    return value_ >= FirstOf(GnssSystem::Glonass) ? GnssSystem::Glonass : GnssSystem::Gps;
  }
  /// 0 to 31 within the system.
  constexpr int Offset() const { return (value_ - 1) % kSatellitesPerSystem; }

  constexpr bool IsGps() const { return SatelliteSystemOf() == GnssSystem::Gps; }
  constexpr bool IsSbas() const { return SatelliteSystemOf() == GnssSystem::Sbas; }
  constexpr bool IsGlonass() const { return SatelliteSystemOf() == GnssSystem::Glonass; }

  constexpr auto operator<=>(const SvNumber&) const = default;

 private:
  static constexpr int FirstOf(GnssSystem system) {
    if (system == GnssSystem::Gps) return 1;
    return system == GnssSystem::Glonass ? 1 + kSatellitesPerSystem : 1 + 2 * kSatellitesPerSystem;
  }

  std::uint8_t value_ = 1;
};

constexpr SvIndex ToSvIndex(SvNumber number) { return {number.SatelliteSystemOf(), number.Offset()}; }
constexpr SvNumber ToSvNumber(SvIndex index) { return {index.System(), index.Offset()}; }

/// The satellite that a receiver message names: GPS 1-32, SBAS 33-64 or by its PRN 120-151, GLONASS 65-96.
constexpr std::optional<SvNumber> MapReceiverSatelliteNumber(int number) {
  const auto index = number >= kFirstSbasPrn ? SvIndex::FromSbasPrn(number) : SvIndex::FromDisplayNumber(number);
  return index ? std::optional(ToSvNumber(*index)) : std::nullopt;
}

/// One value for each satellite.
template <typename T>
class SvArray {
 public:
  constexpr SvArray() = default;
  constexpr explicit SvArray(const T& value) { Fill(value); }

  constexpr T& operator[](SvIndex sv) { return items_[sv.Value()]; }
  constexpr const T& operator[](SvIndex sv) const { return items_[sv.Value()]; }
  constexpr void Fill(const T& value) { items_.fill(value); }

  constexpr auto begin() { return items_.begin(); }
  constexpr auto begin() const { return items_.begin(); }
  constexpr auto end() { return items_.end(); }
  constexpr auto end() const { return items_.end(); }

 private:
  std::array<T, kSatelliteCount> items_{};
};

}  // namespace plotvista::engine
