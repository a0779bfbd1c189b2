#pragma once

#include <cstdint>

namespace plotvista {

/// The program's icon in rows, each pixel as 0xAARRGGBB. The build draws it from data/artwork/plotvista.svg.
inline constexpr int kWindowIconSize = 64;
extern const std::uint32_t kWindowIcon[kWindowIconSize * kWindowIconSize];

}  // namespace plotvista
