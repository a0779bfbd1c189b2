#pragma once

#include <optional>

namespace plotvista::engine {

/// Bands 0 to 8 of RTCA DO-229, each 40 degrees of longitude wide. The polar bands 9 and 10 are not used.
inline constexpr int kIgpBandCount = 9;
inline constexpr int kIgpsPerBand = 201;

/// An ionospheric grid point (IGP), in whole degrees.
struct GridPoint {
  int latitude = 0;
  int longitude = 0;

  bool operator==(const GridPoint&) const = default;
};

/// The point of a band's mask bit `index`, counted from 0. Nothing for the last bit of band 8, which has 200 points.
std::optional<GridPoint> IgpOfBand(int band, int index);

}  // namespace plotvista::engine
