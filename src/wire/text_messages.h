#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/gps_calendar.h"
#include "wire/message_table.h"

// The receiver's text messages. A Parse function takes a whole message of its type, whose checksum the caller has
// checked, and does not allocate; empty and missing fields read as 0. EncodeTextMessage gives a whole message.

namespace plotvista {

struct ZdaMessage {
  CalendarTime utc;
  double fraction = 0;  ///< of a second
};

/// The receiver's own solution. Without one, all but the time and the satellite count is 0.
struct PosMessage {
  char mode = '0';
  int satelliteCount = 0;
  double utcSecondsOfDay = 0;
  double latitude = 0;          ///< degrees north
  double longitude = 0;         ///< degrees east
  double altitude = 0;          ///< metres
  double course = 0;            ///< degrees from true north
  double speed = 0;             ///< km/h
  double verticalVelocity = 0;  ///< m/s
  double pdop = 0;
  double hdop = 0;
  double vdop = 0;
  double tdop = 0;

  bool HasPosition() const { return satelliteCount >= 3 || latitude != 0 || longitude != 0 || altitude != 0; }
};

/// One satellite's almanac (IS-GPS-200). Angles are semicircles.
struct AlmMessage {
  int messageCount = 0;
  int messageNumber = 0;
  int prn = 0;
  int week = 0;
  int health = 0;
  double eccentricity = 0;
  double referenceTime = 0;  ///< seconds of week, a multiple of 4096
  double inclination = 0;    ///< the whole angle, not its offset from 0.3
  double omegaDot = 0;       ///< per second
  double sqrtA = 0;
  double omega = 0;
  double omega0 = 0;
  double m0 = 0;
  double af0 = 0;  ///< seconds
  double af1 = 0;  ///< s/s
};

/// Which of the receiver's ports we are talking to.
struct PrtMessage {
  char port = 'A';
  int baudCode = 0;  ///< see ReceiverBaudRate
};

struct ObiMessage {
  double utcSecondsOfDay = 0;
  double observationRange = 0;  ///< km: the longest baseline that the data since the last reset can resolve
};

struct A2dMessage {
  int antennaState = 0;  ///< 1 with an external antenna, else 0
};

inline constexpr int kFirstSbasPrn = 120;
inline constexpr int kLastSbasPrn = 138;
/// The receiver numbers SBAS satellites by their PRN less this.
inline constexpr int kSbasPrnOffset = 87;

/// "SBA,DAT": a message from an SBAS satellite.
struct SbaDatMessage {
  int prn = 0;  ///< 120 to 138
  int utcSecondsOfDay = 0;
  int messageType = 0;                  ///< 0 to 63
  std::array<std::uint8_t, 32> bits{};  ///< all 250, from the preamble to the CRC, first bit highest

  bool operator==(const SbaDatMessage&) const = default;
};

/// "SBA,INF": the SBAS satellites in use.
struct SbaInfMessage {
  int count = 0;              ///< 0 to 2
  std::array<int, 2> prns{};  ///< 120 to 138; 0 beyond `count`

  bool operator==(const SbaInfMessage&) const = default;
};

/// Nothing for an impossible date or time.
std::optional<ZdaMessage> ParseZda(std::string_view message);
PosMessage ParsePos(std::string_view message);
AlmMessage ParseAlm(std::string_view message);
PrtMessage ParsePrt(std::string_view message);
ObiMessage ParseObi(std::string_view message);
A2dMessage ParseA2d(std::string_view message);

/// What follows "DAT," or "INF," in an SBA message of that kind, with the checksum but without CR LF.
std::optional<std::string_view> SbaDatRecord(std::string_view message);
std::optional<std::string_view> SbaInfRecord(std::string_view message);
/// These take such a record, with satellites in either numbering. Nothing when a field is missing or out of range, or
/// when the receiver marks the message as damaged.
std::optional<SbaDatMessage> ParseSbaDat(std::string_view record);
std::optional<SbaInfMessage> ParseSbaInf(std::string_view record);

/// `fields` is what stands between the header's comma and "*"; ACK and NAK have none.
std::string EncodeTextMessage(ReceiverMessageType type, std::string_view fields = {});
std::string EncodeTextMessage(const ZdaMessage& message);
std::string EncodeTextMessage(const PosMessage& message);
std::string EncodeTextMessage(const AlmMessage& message);
std::string EncodeTextMessage(const PrtMessage& message);
std::string EncodeTextMessage(const ObiMessage& message);
std::string EncodeTextMessage(const A2dMessage& message);
std::string EncodeTextMessage(const SbaDatMessage& message);
std::string EncodeTextMessage(const SbaInfMessage& message);

}  // namespace plotvista
