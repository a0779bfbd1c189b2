#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "mapstore/profile/profile_file.h"

namespace plotvista {

/// The built-in symbols 0 to 86 have names by which a map can ask for them.
inline constexpr std::size_t kNamedSymbolCount = 87;
/// A symbol without an image.
inline constexpr std::uint8_t kEmptySymbol = 203;

/// `kEmptySymbol` for an empty name, and 0 ("DEFAULT") for an unknown one.
std::uint8_t SymbolNumber(std::string_view name);
/// Empty for a symbol without a name.
std::string_view SymbolName(std::uint8_t symbol);

/// The built-in symbol for each category of points of interest. A category without one is not drawn.
using PoiIconTable = std::array<std::optional<std::uint8_t>, 256>;

PoiIconTable ReadPoiIconTable(const ProfileFile& poiProfile);

}  // namespace plotvista
