#pragma once

#include <functional>

#include "forms/form_screen.h"

namespace plotvista {

/// Opens a screen for a whole number from `lowest` to `highest`, not below 0. `note` follows the line with the range.
EntryPopup& AskForWholeNumber(KitText title, int value, int lowest, int highest, std::string_view note,
                              std::function<void(int)> store);

}  // namespace plotvista
