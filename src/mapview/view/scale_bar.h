#pragma once

#include <string>

#include "core/store/setting_values.h"
#include "kit/drawing/painter.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// In pixels, between the bar's end ticks.
inline constexpr int kScaleBarWidth = 58;
inline constexpr int kScaleBarHeight = 12;
/// Its place on the screen while the data fields are hidden.
inline constexpr Point kScaleBarInStrip{4, 302};

/// The metres that the bar covers in the middle of the view.
float ScaleBarLength(const MapWorld& world);

/// A round number in four characters, and its unit in two.
std::string FormatScaleValue(float metres, DistanceUnit unit);

void DrawScaleBar(Painter& painter, Point topLeft, const MapWorld& world);

}  // namespace plotvista
