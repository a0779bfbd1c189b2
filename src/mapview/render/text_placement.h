#pragma once

#include <cstdint>

#include "platform/display/geometry.h"

namespace plotvista {

/// Where a text feature's name goes in its box. In `placement`, bits 0 to 2 name a corner or a side, bit 3 drops the
/// margin, and bits 4 to 7 give the place along a side in seventeenths, less one.
Rect PlaceTextInBox(Rect box, int width, int height, std::uint8_t placement);

}  // namespace plotvista
