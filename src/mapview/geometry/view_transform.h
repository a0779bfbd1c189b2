#pragma once

#include <optional>
#include <span>

#include "mapview/geometry/affine.h"
#include "mapview/geometry/view_parallelogram.h"

namespace plotvista {

/// The map image: the picture of the map, of which the screen shows a part.
inline constexpr Rect kMapImageRect = {0, 0, 383, 383};
inline constexpr Point kMapImageCentre = kMapImageRect.Centre();

/// The cosine of a latitude rounded to whole degrees; never less than that of 87 degrees.
double LatitudeCosine(double degrees);

/// The mapping between world coordinates (longitude and minus the latitude, in degrees) and the pixels of the map
/// image. It is invalid until it has been calibrated and after any change that would make it degenerate; all
/// conversions then give zeros. Changes return whether it is valid afterwards.
class ViewTransform {
 public:
  bool SetMatrix(const Affine& worldToScreen);
  /// See FitControlPoints.
  bool CalibrateFromPoints(std::span<const ControlPoint> points);
  /// The map set's "METRICINFO", which ties GetMapScale to its table of zoom levels.
  void SetMetricFactor(double factor) { metricFactor_ = factor; }

  /// Every pixel shows the world point `offset` further on.
  bool OffsetWorld(MapPoint offset);
  /// Zooms in about pixel (0, 0). A factor of zero is refused.
  bool ScaleBy(double factor);
  /// Turns the picture clockwise.
  bool RotateAbout(Point centre, double radians);
  /// Makes equal ground distances east and north equally long near `pixel`, which keeps its world point.
  bool ApplyLatitudeAspect(Point pixel);

  bool IsValid() const { return valid_; }
  const Affine& Forward() const { return forward_; }
  const Affine& Inverse() const { return inverse_; }
  bool IsMapRotated() const;
  /// The edges of the screen run along meridians and parallels.
  bool IsAxisAligned() const;
  /// How far north lies clockwise from straight up, in radians within [-pi, pi].
  double Rotation() const;
  /// Pixels for one degree: the geometric mean of both directions.
  double DeterminantScale() const;
  /// The measure in which zoom levels are given; it grows with the ground that a pixel covers.
  double GetMapScale() const;

  Point WorldToScreen(MapPoint world) const { return RoundToPixel(forward_(world)); }
  MapPoint WorldToScreenExact(MapPoint world) const { return forward_(world); }
  MapPoint ScreenToWorld(Point pixel) const { return inverse_(ToExact(pixel)); }
  MapPoint ScreenToWorldExact(MapPoint pixel) const { return inverse_(pixel); }
  double PixelsToWorldDistance(double pixels) const { return valid_ ? pixels / DeterminantScale() : 0; }

  /// These give the upright box around the four mapped corners.
  MapRect ScreenRectToWorldBox(Rect rect) const;
  Rect WorldBoxToScreenRect(const MapRect& box) const { return RoundToPixels(MappedBounds(forward_, box)); }

  ViewParallelogram ScreenRectToParallelogram(Rect rect) const;
  /// A large upright world box that lies wholly within `rect` on the screen.
  MapRect InscribedWorldBox(Rect rect) const;
  /// The view, turned as the present one, that has `box` in its middle and just holds it. With a `step` above 1, the
  /// zoom is a whole power of it. A box without extent only moves the view.
  std::optional<ViewParallelogram> ZoomToWorldBox(Rect rect, const MapRect& box, double step = 1) const;

 private:
  bool Invalidate();

  Affine forward_;
  Affine inverse_;
  bool valid_ = false;
  double metricFactor_ = 1;
};

}  // namespace plotvista
