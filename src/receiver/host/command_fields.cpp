#include "receiver/host/command_fields.h"

#include <charconv>
#include <cmath>

#include "base/text.h"
#include "receiver/host/transfer_sentence.h"

namespace plotvista {
namespace {

constexpr double kGreatestLatitude = 8959.9999999;
constexpr double kGreatestLongitude = 17959.9999999;

bool IsWithin(std::optional<double> value, double least, double most) {
  return value && *value >= least && *value <= most;
}

}  // namespace

std::optional<double> CommandFields::LeadingNumber() {
  std::string_view field = TrimLeft(fields_.NextNmeaField());
  if (field.starts_with('+')) field.remove_prefix(1);
  double value = 0;
  if (std::from_chars(field.data(), field.data() + field.size(), value).ec != std::errc()) return std::nullopt;
  return value;
}

std::optional<double> CommandFields::Number(double least, double most, std::optional<double> fallback) {
  const std::optional<double> value = LeadingNumber();
  if (!value) return fallback;
  return IsWithin(value, least, most) ? value : std::nullopt;
}

std::optional<int> CommandFields::Integer(int least, int most, std::optional<int> fallback) {
  const std::optional<double> value = LeadingNumber();
  if (!value) return fallback;
  if (!IsWithin(std::trunc(*value), least, most)) return std::nullopt;
  return static_cast<int>(*value);
}

std::optional<double> CommandFields::Angle(double most, std::string_view positive, std::string_view negative) {
  const std::optional<double> written = Number(0, most);
  const std::string_view hemisphere = Word();
  if (!written || (hemisphere != positive && hemisphere != negative)) return std::nullopt;
  return DegreesMinutesToRadians(hemisphere == negative ? -*written : *written);
}

std::optional<LatLon> CommandFields::Position() {
  const std::optional<double> latitude = Angle(kGreatestLatitude, "N", "S");
  const std::optional<double> longitude = Angle(kGreatestLongitude, "E", "W");
  if (!latitude || !longitude) return std::nullopt;
  return LatLon{*latitude, *longitude};
}

std::string ToFourCharacters(std::string_view text) {
  constexpr std::size_t kWidth = 4;
  text = text.substr(0, kWidth);
  return std::string(kWidth - text.size(), '0').append(text);
}

}  // namespace plotvista
