#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "base/bytes.h"
#include "base/flags.h"
#include "wire/message_table.h"

// The receiver's binary messages, with the fields in the order, width and unit in which they are sent.

namespace plotvista {

/// Measurement messages carry their time as a count of 50 ms steps within the half hour.
inline constexpr int kSequenceTagMilliseconds = 50;
inline constexpr int kSequencePeriodMilliseconds = 30 * 60 * 1000;

inline constexpr int kReceiverChannelCount = 14;
/// The good/bad code of a measurement that the receiver used in its own position.
inline constexpr std::uint8_t kMeasurementUsed = 24;
inline constexpr double kDopplerUnitHertz = 1e-4;

/// Other bits of the warning byte tell of the quality of code and carrier.
enum class SignalWarning : std::uint8_t { QuestionablePhase = 0x04, PossibleSlip = 0x40, LossOfLock = 0x80 };

/// How far the receiver has smoothed the code with the carrier.
struct CodeSmoothing {
  std::uint8_t count = 0;        ///< seconds of unbroken lock, at most 255
  std::int32_t centimetres = 0;  ///< raw minus smoothed range; 23 bits and a sign

  float Metres() const { return static_cast<float>(centimetres * 0.01); }
  bool operator==(const CodeSmoothing&) const = default;
};

struct SignalMeasurement {
  Flags<SignalWarning> warning;
  std::uint8_t goodBad = 0;
  std::uint8_t polarity = 0;
  std::uint8_t signalToNoise = 0;  ///< dB-Hz
  std::uint8_t phaseQuality = 0;
  double fullPhase = 0;      ///< cycles, growing with the range; 0 for none
  double rawRange = 0;       ///< seconds, with no correction applied; 0 for none
  std::int32_t doppler = 0;  ///< in kDopplerUnitHertz
  CodeSmoothing smoothing;

  bool operator==(const SignalMeasurement&) const = default;
};

/// What MCA and MPC begin with.
struct MeasurementHeader {
  std::uint16_t sequenceTag = 0;
  std::uint8_t remaining = 0;    ///< messages of this epoch still to come
  std::uint8_t satellite = 0;    ///< GPS 1-32, SBAS 33-64 (PRN - 87) or 120-151, GLONASS 65-96
  std::uint8_t elevation = 0;    ///< degrees
  std::uint8_t halfAzimuth = 0;  ///< units of 2 degrees
  std::uint8_t channel = 0;      ///< from 1

  bool operator==(const MeasurementHeader&) const = default;
};

struct McaMessage {
  static constexpr auto kType = ReceiverMessageType::Mca;
  MeasurementHeader header;
  SignalMeasurement signal;

  bool operator==(const McaMessage&) const = default;
};

struct MpcMessage {
  static constexpr auto kType = ReceiverMessageType::Mpc;
  MeasurementHeader header;
  std::array<SignalMeasurement, 3> signals{};  ///< L1 C/A, L1 P, L2 P

  bool operator==(const MpcMessage&) const = default;
};

struct MbnMessage {
  static constexpr auto kType = ReceiverMessageType::Mbn;
  std::uint8_t remaining = 0;
  std::uint8_t satellite = 0;
  std::uint8_t channel = 0;
  std::uint8_t polarity = 0;
  std::uint8_t goodBad = 0;
  Flags<SignalWarning> warning;
  std::uint8_t signalToNoise = 0;
  double transmitFraction = 0;  ///< one second minus the raw range
  std::int32_t doppler = 0;
  double fullPhase = 0;
  std::uint16_t elevation = 0;  ///< 0.01 degree
  std::uint16_t azimuth = 0;    ///< degrees

  bool operator==(const MbnMessage&) const = default;
};

/// The same measurement in the newer form. MBN has no sequence tag, phase quality or smoothing: those are 0.
McaMessage ToMcaMessage(const MbnMessage& message);

struct PbnMessage {
  static constexpr auto kType = ReceiverMessageType::Pbn;
  std::int32_t millisecondsOfWeek = 0;  ///< on the receiver's clock
  std::array<char, 4> siteName{};
  std::array<double, 3> position{};  ///< ECEF, metres; all 0 without a position
  float clockOffset = 0;             ///< metres
  std::array<float, 3> velocity{};   ///< ECEF, m/s
  float clockDrift = 0;              ///< m/s
  std::uint16_t pdop = 0;            ///< times 100

  bool operator==(const PbnMessage&) const = default;
};

/// The quantities of IS-GPS-200. Times are seconds of week, angles semicircles, harmonic terms radians and metres.
struct SnvMessage {
  static constexpr auto kType = ReceiverMessageType::Snv;
  std::int16_t week = 0;  ///< full, not modulo 1024; with `timeOfWeek`, when the message was sent
  std::int32_t timeOfWeek = 0;
  float tgd = 0;
  std::int32_t iodc = 0;
  std::int32_t toc = 0;
  float af2 = 0;
  float af1 = 0;
  float af0 = 0;
  std::int32_t iode = 0;
  float deltaN = 0;
  double m0 = 0;
  double eccentricity = 0;
  double sqrtA = 0;
  std::int32_t toe = 0;
  float cic = 0;
  float crc = 0;
  float cis = 0;
  float crs = 0;
  float cuc = 0;
  float cus = 0;
  double omega0 = 0;
  double omega = 0;
  double i0 = 0;
  float omegaDot = 0;
  float iDot = 0;
  std::int16_t accuracy = 0;
  std::int16_t health = 0;
  std::int16_t fitInterval = 0;
  std::uint8_t prnIndex = 0;  ///< PRN - 1

  int Prn() const { return prnIndex + 1; }
  bool operator==(const SnvMessage&) const = default;
};

/// The quantities of the GLONASS ICD, in PZ-90 and Moscow time.
struct SngMessage {
  static constexpr auto kType = ReceiverMessageType::Sng;
  std::uint32_t frameTime = 0;          ///< seconds of day
  std::int16_t day = 0;                 ///< within the four-year period, from 1
  std::int32_t referenceTime = 0;       ///< tb, seconds of day
  float frequencyOffset = 0;            ///< gamma n
  float clockBias = 0;                  ///< tau n, seconds
  std::array<double, 3> position{};     ///< km
  std::array<float, 3> velocity{};      ///< km/s
  std::array<float, 3> acceleration{};  ///< luni-solar, km/s^2
  double systemClockTerm = 0;           ///< seconds
  std::uint8_t issue = 0;
  std::int8_t flags = 0;
  std::int8_t health = 0;
  std::int8_t frequencyChannel = 0;
  std::uint8_t slot = 0;  ///< from 1

  bool operator==(const SngMessage&) const = default;
};

/// The quantities of SBAS message type 9.
struct SnwMessage {
  static constexpr auto kType = ReceiverMessageType::Snw;
  std::uint8_t issue = 0;
  std::uint8_t accuracy = 0;
  std::int32_t referenceTime = 0;       ///< t0, seconds of day
  std::array<double, 3> position{};     ///< ECEF, metres
  std::array<float, 3> velocity{};      ///< m/s
  std::array<float, 3> acceleration{};  ///< m/s^2
  float clockBias = 0;                  ///< aGf0, seconds
  float clockDrift = 0;                 ///< aGf1, s/s
  std::uint32_t timeOfWeek = 0;         ///< seconds
  std::uint8_t weekLowByte = 0;
  std::uint8_t prnIndex = 0;  ///< PRN - 120

  /// The week with these low 8 bits that lies nearest to `currentWeek`.
  int WeekNear(int currentWeek) const { return currentWeek + static_cast<std::int8_t>(weekLowByte - currentWeek); }
  bool operator==(const SnwMessage&) const = default;
};

/// The broadcast ionosphere model and UTC parameters of IS-GPS-200.
struct IonMessage {
  static constexpr auto kType = ReceiverMessageType::Ion;
  std::array<float, 4> alpha{};
  std::array<float, 4> beta{};
  double utcA1 = 0;
  double utcA0 = 0;
  std::uint32_t utcReferenceTime = 0;
  std::int16_t utcReferenceWeek = 0;
  std::int16_t leapSecondsBeforeEvent = 0;
  std::int16_t leapEventWeek = 0;
  std::int16_t leapEventDay = 0;
  std::int16_t leapSeconds = 0;  ///< after the last announced event: the value to use
  std::int16_t week = 0;         ///< with `timeOfWeek`, when the message was sent
  std::uint32_t timeOfWeek = 0;
  std::int16_t receivedWeek = 0;  ///< with `receivedTime`, when the parameters came from a satellite
  std::uint32_t receivedTime = 0;

  bool operator==(const IonMessage&) const = default;
};

/// The fields of a whole message; nothing when its header or size is not that of `Message`. The checksum is the
/// business of whoever framed it (PassesChecksum). Does not allocate.
template <typename Message>
std::optional<Message> ParseBinaryMessage(ByteSpan message);

/// Adds the whole message, with header, checksum and CR LF, to `stream`.
template <typename Message>
void AppendBinaryMessage(Bytes& stream, const Message& message);

/// An ephemeris as raw-data files keep it: little-endian, padded with zeros.
using EphemerisFileBlock = std::array<std::uint8_t, 128>;
EphemerisFileBlock ToFileBlock(const SnvMessage& message);
EphemerisFileBlock ToFileBlock(const SnwMessage& message, int week);

}  // namespace plotvista
