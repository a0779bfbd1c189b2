#include "jobs/screens/number_field.h"

#include <cmath>

namespace plotvista {

NumberField& NumberField::AddTo(KitWindow& window, Rect bounds, Digits digits, double value, KitText unit) {
  constexpr int kGap = 4;
  const double largest = (std::pow(10, digits.whole + digits.decimals) - 1) / std::pow(10, digits.decimals);
  window.Add<KitLabel>(Rect{bounds.right + kGap, bounds.top, window.Client().right, bounds.bottom}, std::move(unit),
                       TextStyle{.font = FontId::BArial15});
  return window.Add<NumberField>(bounds, NumberFormat(digits.sign ? -largest : 0, largest, digits.decimals),
                                 std::isfinite(value) ? value : 0);
}

}  // namespace plotvista
