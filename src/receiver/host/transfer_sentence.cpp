#include "receiver/host/transfer_sentence.h"

#include <algorithm>
#include <cinttypes>
#include <climits>
#include <cmath>

#include "base/angles.h"
#include "base/text.h"
#include "core/text/number_parse.h"
#include "receiver/nmea/nmea_fields.h"

namespace plotvista {
namespace {

constexpr int kMinuteDecimals = 3;
constexpr std::size_t kEscapeDigits = 2;
/// Leaves room within 256 characters for the numbers that follow a file's name.
constexpr std::size_t kLastTextColumn = 190;

bool NeedsEscape(char c) { return c < ' ' || c > '~' || c == '$' || c == ',' || c == '*'; }

std::optional<double> ScanAngle(SentenceFields& fields) {
  const std::optional<double> written = ParseNumber<double>(Trim(fields.NextNmeaField()));
  const std::string_view hemisphere = fields.NextNmeaField();
  if (!written || *written < 0) return std::nullopt;
  const double size = DegreesMinutesToRadians(*written);
  return hemisphere.starts_with('S') || hemisphere.starts_with('W') ? -size : size;
}

}  // namespace

FormatSentence& FormatSentence::Text(std::string_view text) {
  text_ += ',';
  for (const char c : text.substr(0, text.find_last_not_of(' ') + 1)) {
    if (text_.size() >= kLastTextColumn) break;
    text_ += NeedsEscape(c) ? Format("%c%02X", kEscape, static_cast<std::uint8_t>(c)) : std::string(1, c);
  }
  return *this;
}

FormatSentence& FormatSentence::Number(std::int64_t value, int width) {
  text_ += Format(",%0*" PRId64, width, value);
  return *this;
}

FormatSentence& FormatSentence::Hex(std::int64_t value, int digits) {
  const std::uint64_t mask = (std::uint64_t{1} << 4 * digits) - 1;
  text_ += Format(",%0*" PRIX64, digits, static_cast<std::uint64_t>(value) & mask);
  return *this;
}

FormatSentence& FormatSentence::Position(LatLon position) {
  AppendLatLonDegMin(text_, position, kMinuteDecimals);
  return *this;
}

std::string FormatSentence::Finish() const {
  std::string sentence = text_;
  AppendNmeaChecksum(sentence);
  return sentence;
}

std::string ScanText(std::string_view field, std::size_t longest) {
  std::string text;
  for (std::size_t at = 0; at < field.size() && text.size() < longest; ++at) {
    char c = field[at];
    if (c == kEscape) {
      c = static_cast<char>(ParseHexDigits(TextField(field, at + 1, kEscapeDigits)));
      at += kEscapeDigits;
    }
    if (c == '\0') break;
    text += c;
  }
  return text;
}

int ScanInteger(std::string_view field) {
  const auto size = static_cast<int>(std::min<std::uint32_t>(ParseDigits(field), INT_MAX));
  return field.starts_with('-') ? -size : size;
}

std::optional<LatLon> ScanPosition(SentenceFields& fields) {
  const std::optional<double> latitude = ScanAngle(fields);
  const std::optional<double> longitude = ScanAngle(fields);
  if (!latitude || !longitude) return std::nullopt;
  return LatLon{*latitude, *longitude};
}

double DegreesMinutesToRadians(double written) {
  const double degrees = std::trunc(written / 100);
  return ToRadians(degrees + (written - 100 * degrees) / 60);
}

}  // namespace plotvista
