#pragma once

#include "kit/fonts/font_catalog.h"
#include "platform/display/colour.h"

/// The look of the controls, for screens that draw something of their own to match.
namespace plotvista::theme {

inline constexpr Colour kWindow = colour::White;
inline constexpr Colour kText = colour::Black;
inline constexpr Colour kFaintText = Colour::Rgb(136, 140, 148);
inline constexpr Colour kTitleBar = Colour::Rgb(24, 48, 96);
inline constexpr Colour kTitleText = colour::White;
inline constexpr Colour kFocus = Colour::Rgb(16, 88, 216);
inline constexpr Colour kFocusText = colour::White;
inline constexpr Colour kSelection = Colour::Rgb(200, 216, 240);  ///< while the focus is elsewhere
inline constexpr Colour kButton = Colour::Rgb(232, 236, 240);
inline constexpr Colour kBorder = Colour::Rgb(112, 120, 136);
inline constexpr Colour kRule = Colour::Rgb(200, 204, 212);

inline constexpr FontId kFont = FontId::BArial13;
inline constexpr FontId kBodyFont = FontId::Arial15;

inline constexpr int kTitleHeight = 18;
inline constexpr int kCornerRadius = 3;

}  // namespace plotvista::theme
