#include "core/coords/grid_digits.h"

#include <algorithm>
#include <cmath>

#include "core/text/number_format.h"
#include "core/text/number_parse.h"

namespace plotvista {

Millimetres ToMillimetres(double metres) {
  constexpr double kBeyondAnyGrid = 1e12;
  return std::llround(1000 * std::clamp(metres, -kBeyondAnyGrid, kBeyondAnyGrid));
}

int GridDigits::StepMetres() const {
  int step = 1;
  for (int i = 0; i < precision; ++i) step *= 10;
  return step;
}

std::string GridDigits::Format(Millimetres value) const {
  const std::string whole = FormatFixedWidthInt(value / 1000 / StepMetres(), digits - precision);
  return precision == 0 ? whole + '.' + FormatFixedWidthInt(value % 1000, 3) : whole;
}

double GridDigits::Parse(std::string_view text) const {
  const std::string_view field = TextField(text, 0, Mask().size());
  return precision == 0 ? ParseLeadingNumber(field) : static_cast<double>(ParseDigits(field)) * StepMetres();
}

std::string GridDigits::Mask() const { return std::string(digits - precision, 'n') + (precision == 0 ? "snnn" : ""); }

std::string SquareDigits::Format(Millimetres easting, Millimetres northing) const {
  return each.Format(easting % kSquareMillimetres) + ' ' + each.Format(northing % kSquareMillimetres);
}

GridPoint SquareDigits::Parse(std::string_view text) const {
  return {each.Parse(text), each.Parse(TextField(text, each.Mask().size() + 1))};
}

std::string SquareDigits::Mask() const { return each.Mask() + 's' + each.Mask(); }

}  // namespace plotvista
