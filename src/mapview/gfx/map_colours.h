#pragma once

#include <array>
#include <cstddef>

#include "platform/display/colour.h"

// Maps, their icons and their pens name a colour by one of 16 slots; each is drawn in the nearest colour of kPalette.
// A map's background is an index into kPalette itself.

namespace plotvista {

/// The index into kPalette of each slot.
inline constexpr std::array<std::size_t, 16> kColourMap = {0, 1, 3, 3, 4, 5, 4, 7, 8, 13, 6, 13, 8, 8, 3, 15};

/// Black for a number that is no slot.
constexpr Colour SlotColour(std::size_t slot) {
  return slot < kColourMap.size() ? kPalette[kColourMap[slot]] : colour::Black;
}

}  // namespace plotvista
