#pragma once

#include "kit/drawing/painter.h"

namespace plotvista {

inline constexpr char kProgramName[] = "Plotvista Pro";

/// Over the whole screen: a surveyed parcel on a hill's contour lines, below the program's name.
void DrawSplashBitmap(Painter& painter);

}  // namespace plotvista
