#include "jobs/screens/number_field.h"

#include <algorithm>
#include <cmath>

namespace plotvista {

NumberField& NumberField::AddTo(KitWindow& window, Rect bounds, Digits digits, double value, KitText unit) {
  constexpr int kGap = 4;
  // A length that was typed in metres may have one digit more in feet.
  const int whole = digits.whole + (std::abs(value) >= std::pow(10, digits.whole) ? 1 : 0);
  const double largest = (std::pow(10, whole + digits.decimals) - 1) / std::pow(10, digits.decimals);
  const double lowest = digits.sign ? -largest : 0;
  window.Add<KitLabel>(Rect{bounds.right + kGap, bounds.top, window.Client().right, bounds.bottom}, std::move(unit),
                       TextStyle{.font = FontId::BArial15});
  return window.Add<NumberField>(bounds, NumberFormat(lowest, largest, digits.decimals),
                                 std::isfinite(value) ? std::clamp(value, lowest, largest) : 0);
}

}  // namespace plotvista
