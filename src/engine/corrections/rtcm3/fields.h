#pragma once

#include <cstdint>

#include "engine/corrections/bits/bit_fields.h"

// Widths and units of the RTCM 3 data fields that are both read and written (RTCM 10403).

namespace plotvista::engine::rtcm3 {

/// A field that counts in steps of `unit`.
struct Field {
  int bits;
  double unit;

  constexpr double LargestUnsigned() const { return static_cast<double>((std::int64_t{1} << bits) - 1) * unit; }
  constexpr double LargestSigned() const { return static_cast<double>(-LowestSigned(bits) - 1) * unit; }
};

inline constexpr int kMessageNumberBits = 12;
inline constexpr int kStationIdBits = 12;

inline constexpr int kGpsTimeBits = 30;
inline constexpr int kSatelliteCountBits = 5;
inline constexpr int kSmoothingIntervalBits = 3;
inline constexpr int kSatelliteIdBits = 6;
inline constexpr int kL2CodeIndicatorBits = 2;
inline constexpr int kLockBits = 7;
inline constexpr int kGpsAmbiguityBits = 8;
inline constexpr Field kGpsPseudorange{24, 0.02};
inline constexpr Field kPhaserange{20, 0.0005};
inline constexpr Field kL2Pseudorange{14, 0.02};
inline constexpr Field kCnr{8, 0.25};

/// The value of an L1 pseudorange field that means "not available".
inline constexpr int kNoPseudorange = 0x80000;

inline constexpr int kItrfYearBits = 6;
inline constexpr int kBitsBetweenCoordinates = 2;
inline constexpr Field kCoordinate{38, 0.0001};
inline constexpr Field kAntennaHeight{16, 0.0001};

inline constexpr int kTextLengthBits = 8;
inline constexpr int kSetupIdBits = 8;

}  // namespace plotvista::engine::rtcm3
