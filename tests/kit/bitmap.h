#pragma once

#include <span>
#include <string_view>

#include "platform/display/surface.h"

namespace plotvista::test {

/// A picture from rows of text: a hexadecimal digit is that colour of kPalette, any other character is transparent.
Surface MakeBitmap(std::span<const std::string_view> rows);

}  // namespace plotvista::test
