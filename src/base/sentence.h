#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Sentences in the manner of NMEA 0183: "$", fields between commas, "*", two hexadecimal digits, CR LF.

namespace plotvista {

/// The XOR of the characters after an optional leading "$", up to "*" or the end.
std::uint8_t ComputeNmeaChecksum(std::string_view sentence);

/// Completes a sentence that has all its fields: "$GPGLL,..." becomes "$GPGLL,...*hh\r\n".
void AppendNmeaChecksum(std::string& sentence);

/// Whether the sentence has a "*" and, after it, the two digits of its checksum in either case.
bool HasValidNmeaChecksum(std::string_view sentence);

/// Walks over the comma-separated fields of a sentence, which end at "*", CR, LF or NUL.
class SentenceFields {
 public:
  explicit SentenceFields(std::string_view text);

  /// The next field; empty once there are no more.
  std::string_view NextNmeaField();
  bool AtEnd() const { return atEnd_; }

 private:
  std::string_view rest_;
  bool atEnd_ = false;
};

}  // namespace plotvista
