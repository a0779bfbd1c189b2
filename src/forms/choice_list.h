#pragma once

#include <functional>
#include <span>
#include <vector>

#include "shell/screens.h"

namespace plotvista {

/// One of the values that a choice offers.
struct Option {
  Option(KitText optionText, auto value) : text(std::move(optionText)), id(static_cast<int>(value)) {}

  KitText text;
  int id;
};
using Options = std::vector<Option>;

/// Options that are numbered from 0, as the values of most enumerations are.
Options InOrder(std::initializer_list<KitText> texts);

/// Options that show their own value.
Options Numbers(std::span<const int> values);

/// A list to pick from, with the present choice selected, or none when it is not among the options. `onChoose` runs
/// after it has closed.
class ChoiceList : public TitledDialog {
 public:
  ChoiceList(KitText title, const Options& options, int currentId, std::function<void(int)> onChoose);
};

}  // namespace plotvista
