#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/sentence.h"
#include "core/geodesy/position.h"

namespace plotvista {

/// Reads the fields of a receiver command in order. Each number comes with its range, both ends included, and is
/// nothing outside it. A field that does not begin with a number counts as `fallback`.
class CommandFields {
 public:
  explicit CommandFields(std::string_view text) : fields_(text) {}

  std::string_view Word() { return fields_.NextNmeaField(); }
  std::optional<double> Number(double least, double most, std::optional<double> fallback = std::nullopt);
  /// A fraction is dropped.
  std::optional<int> Integer(int least, int most, std::optional<int> fallback = std::nullopt);
  /// Four fields: "ddmm.mmmm,N,dddmm.mmmm,E".
  std::optional<LatLon> Position();

 private:
  std::optional<double> LeadingNumber();
  std::optional<double> Angle(double most, std::string_view positive, std::string_view negative);

  SentenceFields fields_;
};

/// The receiver's names are right-aligned in four characters: "12" is "0012", and "ABCDE" is "ABCD".
std::string ToFourCharacters(std::string_view text);

}  // namespace plotvista
