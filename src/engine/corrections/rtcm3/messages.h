#pragma once

#include <cstdint>
#include <optional>
#include <variant>

#include "base/bounded_text.h"
#include "base/bounded_vector.h"
#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/vector3.h"

// The RTCM 3.0 messages (RTCM 10403) in metres, seconds and degrees. Messages that differ only in how many of the
// fields they carry share a record; a field that a message does not carry keeps its default.

namespace plotvista::engine {

namespace rtcm3 {

inline constexpr int kGpsL1 = 1001;
inline constexpr int kGpsL1Extended = 1002;
inline constexpr int kGpsL1L2 = 1003;
inline constexpr int kGpsL1L2Extended = 1004;
inline constexpr int kStation = 1005;
inline constexpr int kStationWithHeight = 1006;
inline constexpr int kAntenna = 1007;
inline constexpr int kAntennaWithSerial = 1008;
inline constexpr int kGlonassL1 = 1009;
inline constexpr int kGlonassL1Extended = 1010;
inline constexpr int kGlonassL1L2 = 1011;
inline constexpr int kGlonassL1L2Extended = 1012;
inline constexpr int kAuxStation = 1014;
inline constexpr int kNetworkIono = 1015;
inline constexpr int kNetworkGeometric = 1016;
inline constexpr int kNetworkCombined = 1017;

/// Whether it is one of the multiple signal messages: MSM1 to MSM7 of the systems from GPS (1071) to NavIC (1137).
constexpr bool IsMultipleSignal(int number) {
  return number > 1070 && number < 1138 && number % 10 >= 1 && number % 10 <= 7;
}

/// The satellite id of SBAS PRN 120; ids 1 to 32 are GPS PRNs.
inline constexpr int kFirstSbasId = 40;

}  // namespace rtcm3

/// One carrier of an observed satellite.
struct Rtcm3Signal {
  int codeIndicator = 0;
  /// The phaserange less the satellite's L1 pseudorange (on L2 as well), m; nothing when not available.
  std::optional<double> phaserangeMinusPseudorange;
  /// Falls when lock was lost. The indicator as sent, except on L1 of message 1003, where it is in seconds.
  int lock = 0;
  double cnr = 0;  ///< dB-Hz; extended messages only
};

struct Rtcm3Satellite {
  int id = 0;
  int frequencyChannel = 0;  ///< GLONASS only, as sent: the channel number plus 7
  /// The L1 pseudorange modulo one light-millisecond (GLONASS: two), m; nothing when not available.
  std::optional<double> pseudorange;
  /// The whole light-milliseconds to add to `pseudorange`; extended messages only.
  int lightMilliseconds = 0;
  Rtcm3Signal l1;
  std::optional<double> l2MinusL1Pseudorange;  ///< m
  Rtcm3Signal l2;
};

/// 1001 to 1004 (GPS and SBAS), 1009 to 1012 (GLONASS), and the multiple signal messages, whose satellites are not
/// read.
struct Rtcm3Observations {
  int number = 0;
  int stationId = 0;
  std::uint32_t timeMs = 0;  ///< of the GPS week, or of the GLONASS day
  bool synchronous = false;  ///< More observations of the same time follow.
  bool divergenceFree = false;
  int smoothingInterval = 0;
  BoundedVector<Rtcm3Satellite, 24> satellites;

  bool IsGps() const { return number <= rtcm3::kGpsL1L2Extended; }
  bool IsGlonass() const { return number >= rtcm3::kGlonassL1 && number <= rtcm3::kGlonassL1L2Extended; }
  /// Whether the message carries whole light-milliseconds and signal strengths.
  bool IsExtended() const { return number % 2 == 0; }
  bool HasL2() const { return number >= (IsGlonass() ? rtcm3::kGlonassL1L2 : rtcm3::kGpsL1L2); }
};

/// 1005 and 1006.
struct Rtcm3Station {
  int number = 0;
  int stationId = 0;
  int itrfYear = 0;
  bool gps = false;
  bool glonass = false;
  bool galileo = false;
  Vector3 position;          ///< of the antenna reference point, ECEF
  double antennaHeight = 0;  ///< above the marker; already contained in `position`
};

/// 1007 and 1008.
struct Rtcm3Antenna {
  using Text = BoundedText<31>;

  int number = 0;
  int stationId = 0;
  Text descriptor;
  int setupId = 0;
  Text serialNumber;
};

/// 1014: where an auxiliary station of a network lies, relative to the master station.
struct Rtcm3AuxStation {
  int number = rtcm3::kAuxStation;
  int networkId = 0;
  int subnetworkId = 0;
  int auxStationCount = 0;
  int masterStationId = 0;
  int auxStationId = 0;
  double latitudeDifference = 0;   ///< degrees
  double longitudeDifference = 0;  ///< degrees
  double heightDifference = 0;
};

/// Carrier-phase correction differences of one satellite, auxiliary less master station, m.
struct Rtcm3NetworkSatellite {
  int id = 0;
  int ambiguityStatus = 0;
  int nonSyncCount = 0;
  float geometric = 0;    ///< 1016 and 1017
  int iode = 0;           ///< 1016 and 1017
  float ionospheric = 0;  ///< 1015 and 1017
};

/// 1015, 1016 and 1017.
struct Rtcm3NetworkCorrections {
  int number = 0;
  int networkId = 0;
  int subnetworkId = 0;
  double time = 0;  ///< seconds of the GPS week
  bool multipleMessage = false;
  int masterStationId = 0;
  int auxStationId = 0;
  BoundedVector<Rtcm3NetworkSatellite, 15> satellites;
};

using Rtcm3Message =
    std::variant<Rtcm3Observations, Rtcm3Station, Rtcm3Antenna, Rtcm3AuxStation, Rtcm3NetworkCorrections>;

inline int MessageNumber(const Rtcm3Message& message) {
  return std::visit([](const auto& record) { return record.number; }, message);
}

}  // namespace plotvista::engine
