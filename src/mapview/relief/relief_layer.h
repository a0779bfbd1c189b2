#pragma once

#include <list>
#include <memory>

#include "mapstore/profile/profile_file.h"
#include "mapview/gfx/map_colours.h"
#include "mapview/relief/contour_tracer.h"
#include "mapview/world/map_relief.h"

namespace plotvista {

inline constexpr Colour kContourColour = SlotColour(5);

/// The terrain in the elevation tiles of the open containers: its contour lines, and the heights of positions.
class ReliefLayer final : public MapRelief {
 public:
  /// With the levels of the relief profile, then those of the main map's. Null when there is none, or one that cannot
  /// be used.
  static std::unique_ptr<ReliefLayer> Open(const ProfileFile& mainProfile);

  /// At least one level, the finest first.
  explicit ReliefLayer(std::vector<ReliefLevel> levels);

  void PrepareForZoom(const ViewTransform& view, int zoomLevel) override;
  void Draw(MapPainter& painter, const ViewTransform& view, Rect rect, StreetNamePlacer& labels) override;
  bool IsShown() const override { return shown_ && current_; }
  std::optional<float> ElevationAt(MapPoint world) override;
  std::optional<int> SampleReliefElevation(MapPoint world) override;

 private:
  struct Level {
    explicit Level(ReliefLevel level) : store(std::move(level)) {}

    ElevationTileStore store;
    ContourTracer tracer{store};
  };

  /// Lays the current level's lattice over the view. False when that shows none of its data. It is put off until it
  /// is needed, since a view passes through many states between two drawings.
  bool PrepareTracer();

  std::list<Level> levels_;
  Level* current_ = nullptr;  ///< The first that covers the zoom level.
  int zoomLevel_ = 0;
  ViewTransform view_;
  Rect rect_ = kMapImageRect;
  bool shown_ = false;
};

}  // namespace plotvista
