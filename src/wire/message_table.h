#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "base/bytes.h"

// What the GNSS receiver sends. Every message begins with "$" and ends with CR LF. Wherever this folder speaks of a
// `message`, it means all of those bytes.
//
//   text:    header, fields between commas, "*" and two hexadecimal digits
//   binary:  header, ",", a fixed number of big-endian data bytes, a checksum of one or two bytes

namespace plotvista {

enum class ReceiverMessageType {
  Alm,  ///< GPS almanac
  Gga,
  Gll,
  Gsa,
  Gsv,
  Rmc,
  Vtg,
  Zda,  ///< UTC date and time
  Sat,
  Pos,  ///< the receiver's own position, which opens an epoch
  Mca,  ///< one satellite's C/A-code measurements
  Mpc,  ///< one satellite's measurements on three signals
  Mbn,  ///< the older form of MCA
  Pbn,  ///< time and position, which close an epoch
  Snv,  ///< GPS ephemeris
  Sng,  ///< GLONASS ephemeris
  Snw,  ///< SBAS ephemeris
  Sba,  ///< SBAS mode, satellites in use, or a message from one
  Ion,  ///< ionosphere and UTC parameters
  Tim,
  Ack,
  Nak,
  Prt,  ///< port letter and baud code
  Obi,  ///< observation range
  A2d,  ///< antenna state
  Unknown,
};

enum class ChecksumKind { Nmea, ByteXor, WordSum };

inline constexpr std::size_t kNmeaHeaderSize = 6;          ///< "$GPZDA"
inline constexpr std::size_t kProprietaryHeaderSize = 10;  ///< "$DUROV,PBN"
inline constexpr std::size_t kPayloadOffset = kProprietaryHeaderSize + 1;
inline constexpr std::string_view kMessageEnd = "\r\n";

/// A row of the message table.
struct ReceiverMessageKind {
  ReceiverMessageType type;
  std::string_view header;
  ChecksumKind checksum = ChecksumKind::Nmea;
  std::size_t dataSize = 0;  ///< of a binary message, without its checksum; 0 for text

  /// The three letters by which commands name the message.
  constexpr std::string_view Code() const { return header.substr(header.size() - 3); }
  constexpr bool IsBinary() const { return dataSize != 0; }
  /// Of a binary message: data and checksum.
  constexpr std::size_t PayloadSize() const { return dataSize + (checksum == ChecksumKind::WordSum ? 2 : 1); }
  /// Of a binary message: from "$" to LF.
  constexpr std::size_t MessageSize() const { return kPayloadOffset + PayloadSize() + kMessageEnd.size(); }
};

/// `type` is not Unknown.
const ReceiverMessageKind& MessageKindOf(ReceiverMessageType type);

/// The type whose header `bytes` begins with.
ReceiverMessageType IdentifyMessage(ByteSpan bytes);

/// Whether the message ends in "*", two characters, CR and LF.
bool HasNmeaChecksumField(ByteSpan message);

/// A message without a checksum field passes; lower-case digits do not.
bool CheckNmeaChecksum(ByteSpan message);
/// The XOR of the data bytes.
bool CheckByteXorChecksum(ByteSpan message);
/// The sum of the data's big-endian 16-bit words.
bool CheckWordSumChecksum(ByteSpan message);

/// The check that belongs to `type`. An Unknown message never passes.
bool PassesChecksum(ReceiverMessageType type, ByteSpan message);

/// The rate in bit/s for a baud code of the PRT reply and the SPD command: 0 is 300, 9 is 115200.
std::optional<int> ReceiverBaudRate(int code);
std::optional<int> ReceiverBaudCode(int rate);

}  // namespace plotvista
