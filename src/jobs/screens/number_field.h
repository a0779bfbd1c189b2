#pragma once

#include "forms/form_screen.h"

namespace plotvista {

/// A masked field for a number, with its unit at the right. The mask is all that limits the number, which is the one
/// given until another is typed.
class NumberField : public SipTextField {
 public:
  struct Digits {
    int whole = 3;
    int decimals = 0;
    bool sign = false;
  };

  /// Adds the field and the unit's label to `window`.
  static NumberField& AddTo(KitWindow& window, Rect bounds, Digits digits, double value, KitText unit = {});

  NumberField(Rect bounds, EntryFormat<double> format, double value)
      : SipTextField(bounds, format.build(value)), format_(std::move(format)), initial_(value) {}

  double Value() const { return format_.Read(ChangedText(), initial_).value_or(0); }

 private:
  EntryFormat<double> format_;
  double initial_;
};

}  // namespace plotvista
