#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/sentence.h"
#include "core/geodesy/position.h"

// The sentences of the transfer protocol: "$PQVW", a code of three letters, and fields. See docs/host-link.md.

namespace plotvista {

inline constexpr std::string_view kTransferPrefix = "$PQVW";

/// In a text field, this and two hexadecimal digits stand for a character that a sentence cannot hold.
inline constexpr char kEscape = '\x1B';

/// What the host gets once its sentence has been dealt with.
enum class HostReply {
  Accepted,  ///< the acknowledgement
  End,       ///< and then "END"
  Unable,    ///< and then "UNABLE"
  None,      ///< the operation has spoken for itself, or has nothing to say
};

/// Builds a sentence field by field: `FormatSentence("FRE").Number(0).Number(bytes).Finish()`.
class FormatSentence {
 public:
  explicit FormatSentence(std::string_view code) : text_(std::string(kTransferPrefix).append(code)) {}

  /// Without trailing blanks, escaped, and cut where the sentence would grow too long for a receiver.
  FormatSentence& Text(std::string_view text);
  /// With leading zeros up to `width` characters.
  FormatSentence& Number(std::int64_t value, int width = 0);
  /// The low `digits` digits of the two's complement.
  FormatSentence& Hex(std::int64_t value, int digits);
  /// Four fields: "4916.450,N,00207.500,E".
  FormatSentence& Position(LatLon position);

  /// With checksum and CR LF.
  std::string Finish() const;

 private:
  std::string text_;
};

/// The first `longest` characters of a text field, with its escapes undone.
std::string ScanText(std::string_view field, std::size_t longest = std::string::npos);
/// The field's digits, negative after a "-"; 0 without any.
int ScanInteger(std::string_view field);
/// Takes four fields. Nothing when an angle is not a number; the ranges are the caller's to check.
std::optional<LatLon> ScanPosition(SentenceFields& fields);

/// Radians from an angle written as dddmm.mmm.
double DegreesMinutesToRadians(double written);

}  // namespace plotvista
