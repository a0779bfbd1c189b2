#pragma once

// Physical constants, in SI units. Sources: IS-GPS-200, the GLONASS interface control document, NIMA TR8350.2.

namespace plotvista::engine {

inline constexpr double kSpeedOfLight = 299792458.0;

/// The range of one millisecond: the step by which receivers set their clocks, and the modulus of an RTCM 3 range.
inline constexpr double kMetresPerMillisecond = kSpeedOfLight / 1000;
inline constexpr double kWgs84SemiMajorAxis = 6378137.0;
inline constexpr double kWgs84Flattening = 1 / 298.257223563;
inline constexpr double kEarthRotationRate = 7.2921151467e-5;  ///< rad/s

enum class Band { L1, L2 };
inline constexpr Band kBands[] = {Band::L1, Band::L2};
/// 1 or 2, for the log.
constexpr int BandNumber(Band band) { return band == Band::L1 ? 1 : 2; }

/// One value for each band.
template <typename T>
struct PerBand {
  T l1{};
  T l2{};

  constexpr T& operator[](Band band) { return band == Band::L1 ? l1 : l2; }
  constexpr const T& operator[](Band band) const { return band == Band::L1 ? l1 : l2; }
  constexpr bool operator==(const PerBand&) const = default;
};

inline constexpr double kL1Frequency = 1575.42e6;
inline constexpr double kL2Frequency = 1227.60e6;
inline constexpr double kL1Wavelength = kSpeedOfLight / kL1Frequency;      ///< 0.1903 m
inline constexpr double kL2Wavelength = kSpeedOfLight / kL2Frequency;      ///< 0.2442 m
inline constexpr double kL1CyclesPerMetre = kL1Frequency / kSpeedOfLight;  ///< 5.2550
/// Turns a variance in square metres into square L1 cycles: 27.615.
inline constexpr double kL1CyclesPerMetreSquared = kL1CyclesPerMetre * kL1CyclesPerMetre;

/// The L1 frequency over the L2 frequency. Its square scales an ionospheric or group delay from L1 to L2.
inline constexpr double kGpsBandRatio = 77.0 / 60.0;
inline constexpr double kGpsBandRatioSquared = kGpsBandRatio * kGpsBandRatio;
inline constexpr double kGlonassBandRatio = 9.0 / 7.0;
inline constexpr double kGlonassBandRatioSquared = kGlonassBandRatio * kGlonassBandRatio;

constexpr double GpsFrequency(Band band) { return band == Band::L1 ? kL1Frequency : kL2Frequency; }

/// `channel` is the satellite's signed frequency number.
constexpr double GlonassFrequency(Band band, int channel) {
  constexpr double kChannelSpacing = 562500.0;
  constexpr int kChannelZero = 2848;
  const double l1 = (kChannelZero + channel) * kChannelSpacing;
  return band == Band::L1 ? l1 : l1 * (7.0 / 9.0);
}

inline constexpr double kPpm = 1e-6;
inline constexpr double kMetresPerMillimetre = 0.001;

constexpr double Square(double x) { return x * x; }

}  // namespace plotvista::engine
