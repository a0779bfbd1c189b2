#pragma once

#include <functional>

#include "forms/form_screen.h"

namespace plotvista {

/// A small window for one whole number, with its range above the field. A number outside the range is refused and the
/// window stays; Esc leaves it with nothing changed.
class WholeNumberPopup : public ListPopup {
 public:
  struct Question {
    KitText title;
    int lowest = 0;  ///< Not below 0.
    int highest = 0;
    std::optional<TextId> note;  ///< A line below the range.
    KitText unit;                ///< Beside the field.
    KitText refusalTitle = TextId::Error;
  };

  WholeNumberPopup(Rect bounds, Question question, int value, std::function<void(int)> store);

 private:
  void Accept();

  const Question question_;
  const EntryFormat<double> format_;
  const std::function<void(int)> store_;
  SipTextField* field_;
};

}  // namespace plotvista
