#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <variant>

#include "base/bounded_text.h"
#include "base/bounded_vector.h"
#include "engine/common/numeric/vector3.h"

// The RTCM 2.3 messages (RTCM 10402.3) in metres, cycles and seconds.

namespace plotvista::engine {

namespace rtcm2 {

inline constexpr int kCorrections = 1;
inline constexpr int kDeltaCorrections = 2;
inline constexpr int kStation = 3;
inline constexpr int kPartialCorrections = 9;
inline constexpr int kText = 16;
inline constexpr int kCarrierPhases = 18;
inline constexpr int kPseudoranges = 19;
inline constexpr int kCarrierCorrections = 20;
inline constexpr int kPseudorangeCorrections = 21;
inline constexpr int kStationOffsets = 22;
inline constexpr int kAntenna = 23;
inline constexpr int kReferencePoint = 24;
inline constexpr int kProprietary48 = 48;
inline constexpr int kProprietary49 = 49;
inline constexpr int kProprietary50 = 50;
inline constexpr int kProprietary = 59;

/// The frequency indicator of L1 in types 18 to 21.
inline constexpr int kL1 = 0;
/// The station health of one whose messages must not be used. 6 only means that nobody watches over it.
inline constexpr int kNotWorking = 7;
/// Further satellites of a message are dropped.
inline constexpr std::size_t kMaxSatellites = 14;
/// The most data words that a header can announce.
inline constexpr int kMaxLength = 31;

}  // namespace rtcm2

struct Rtcm23Header {
  int type = 0;
  int stationId = 0;
  double zCount = 0;  ///< seconds within the hour, in steps of 0.6 s
  int sequence = 0;
  int health = 0;
  int length = 0;  ///< data words of 24 bits
};

struct Rtcm23Correction {
  int udre = 0;
  int prn = 0;            ///< 1 to 32
  float pseudorange = 0;  ///< m, to be added to the measurement
  float rangeRate = 0;    ///< m/s
  int issue = 0;          ///< of the ephemeris that the correction goes with
};

/// Types 1, 2 and 9. Satellites that the station marks as unusable are left out.
struct Rtcm23Corrections {
  Rtcm23Header header;
  BoundedVector<Rtcm23Correction, rtcm2::kMaxSatellites> satellites;
};

/// Type 3.
struct Rtcm23Station {
  Rtcm23Header header;
  Vector3 position;  ///< ECEF, to the centimetre
};

/// Type 16.
struct Rtcm23Text {
  Rtcm23Header header;
  BoundedText<90> text;
};

/// How every satellite entry of types 18 to 21 begins.
struct Rtcm23Signal {
  bool multipleMessage = false;
  bool pCode = false;
  bool glonass = false;
  int id = 0;  ///< 1 to 32
};

struct Rtcm23CarrierPhase {
  Rtcm23Signal signal;
  int dataQuality = 0;
  int lossOfContinuity = 0;  ///< counts slips, modulo 32
  double phase = 0;          ///< cycles as sent: it falls as the range grows, and rolls over
};

struct Rtcm23Pseudorange {
  Rtcm23Signal signal;
  int dataQuality = 0;
  int multipathError = 0;
  double pseudorange = 0;
};

struct Rtcm23CarrierCorrection {
  Rtcm23Signal signal;
  int dataQuality = 0;
  int lossOfContinuity = 0;
  int issue = 0;
  double correction = 0;  ///< cycles
};

struct Rtcm23PseudorangeCorrection {
  Rtcm23Signal signal;
  bool coarseRangeRate = false;
  int dataQuality = 0;
  int multipathError = 0;
  int issue = 0;
  double correction = 0;   ///< m
  int rangeRateSteps = 0;  ///< as sent
};

/// Types 18 to 21: one kind of measurement on one frequency.
template <typename Entry>
struct Rtcm23Measurements {
  using Entries = BoundedVector<Entry, rtcm2::kMaxSatellites>;

  Rtcm23Header header;
  int frequency = 0;
  int smoothingInterval = 0;     ///< types 19 and 21
  double timeOfMeasurement = 0;  ///< seconds after the Z-count, at most 0.6
  Entries satellites;
  /// Types 18 and 19: the SBAS satellites that a type 59 message brought for the same time. Id 1 is PRN 120.
  Entries sbasSatellites;
};

using Rtcm23CarrierPhases = Rtcm23Measurements<Rtcm23CarrierPhase>;
using Rtcm23Pseudoranges = Rtcm23Measurements<Rtcm23Pseudorange>;
using Rtcm23CarrierCorrections = Rtcm23Measurements<Rtcm23CarrierCorrection>;
using Rtcm23PseudorangeCorrections = Rtcm23Measurements<Rtcm23PseudorangeCorrection>;

template <typename Record>
concept Rtcm23MeasurementRecord = requires(Record record) {
  record.timeOfMeasurement;
};

/// Type 22: what type 3 lacks.
struct Rtcm23StationOffsets {
  Rtcm23Header header;
  Vector3 l1Offset;  ///< ECEF, from the type 3 position to the L1 phase centre
  bool glonass = false;
  bool antennaTypeFollows = false;
  bool referencePointFollows = false;
  std::optional<double> antennaHeight;
  Vector3 l2Offset;
};

/// Type 23.
struct Rtcm23Antenna {
  using Text = BoundedText<31>;

  Rtcm23Header header;
  bool referencePointFollows = false;  ///< The station's position is its antenna reference point (type 24).
  Text descriptor;
  int setupId = 0;
  Text serialNumber;
};

/// Type 24.
struct Rtcm23ReferencePoint {
  Rtcm23Header header;
  Vector3 position;  ///< of the antenna reference point, ECEF
  bool glonass = false;
  std::optional<double> antennaHeight;  ///< above the marker; already contained in `position`
};

struct Rtcm23AreaSatellite {
  int prn = 0;
  int issue = 0;
  int slipCount = 0;
  /// The slopes of the geometric and the ionospheric error towards north and east, ppm.
  float geometricNorth = 0;
  float ionosphericNorth = 0;
  float geometricEast = 0;
  float ionosphericEast = 0;
};

/// Type 59 with the identifier "AdV": area correction parameters of a reference network.
struct Rtcm23AreaCorrections {
  Rtcm23Header header;
  int subId = 0;
  bool multipleMessage = false;
  int dataSetNumber = 0;
  BoundedVector<Rtcm23AreaSatellite, 12> satellites;  ///< in ascending order
};

/// A sound message that only counts for its time: types 48 to 50, and a type 59 that holds no area corrections.
struct Rtcm23OtherMessage {
  Rtcm23Header header;
};

using Rtcm23Message =
    std::variant<Rtcm23Corrections, Rtcm23Station, Rtcm23Text, Rtcm23CarrierPhases, Rtcm23Pseudoranges,
                 Rtcm23CarrierCorrections, Rtcm23PseudorangeCorrections, Rtcm23StationOffsets, Rtcm23Antenna,
                 Rtcm23ReferencePoint, Rtcm23AreaCorrections, Rtcm23OtherMessage>;

inline const Rtcm23Header& HeaderOf(const Rtcm23Message& message) {
  return std::visit([](const auto& record) -> const Rtcm23Header& { return record.header; }, message);
}

}  // namespace plotvista::engine
