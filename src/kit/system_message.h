#pragma once

#include <string_view>

namespace plotvista {

/// For a failure that ends the program: writes it to standard error and, where there is a desktop with a user, shows it
/// until it is confirmed.
void ShowSystemMessage(std::string_view text, std::string_view caption);

}  // namespace plotvista
