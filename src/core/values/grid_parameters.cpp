#include "core/values/grid_parameters.h"

#include "core/text/number_format.h"
#include "core/text/number_parse.h"

namespace plotvista {

EntryField BuildFactorEntry(double factor) { return {FormatNumber(factor, "010.8"), "nsnnnnnnnn"}; }

std::optional<double> ParseFactorEntry(std::string_view text) {
  constexpr double kSmallestFactor = 0.01;
  const double factor = ParseDigits(TextField(text, 0, 1)) + ParseDigits(TextField(text, 2, 8)) / 1e8;
  if (factor < kSmallestFactor) return std::nullopt;
  return factor;
}

EntryField BuildScaledValueEntry(double metres, double metresPerUnit) {
  return {FormatNumber(metres / metresPerUnit, "+011.1"), "tnnnnnnnnsn"};
}

double ParseScaledValueEntry(std::string_view text, double metresPerUnit) {
  return ParseLeadingNumber(text) * metresPerUnit;
}

}  // namespace plotvista
