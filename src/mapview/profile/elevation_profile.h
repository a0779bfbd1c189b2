#pragma once

#include "mapview/profile/profile_line.h"

namespace plotvista {

/// The heights along a line, and the stretch of it that a graph shows. All distances and heights are metres; distances
/// count from the start of the line.
class ElevationProfile {
 public:
  struct Sample {
    double distance = 0;
    float elevation = 0;
  };

  /// Reads the relief along a line of at least one point, for a graph of `width` pixels, and shows all of it. A first
  /// point without terrain gets `fallback`.
  ElevationProfile(ProfileLine line, int width, float fallback);

  const ProfileLine& Line() const { return line_; }
  double Length() const { return line_.points.back().distance; }
  /// No height had to be guessed.
  bool IsComplete() const { return complete_; }

  /// Over the whole line.
  float Minimum() const { return minimum_; }
  float Maximum() const { return maximum_; }
  /// Round figures in the altitude unit, around those two.
  float GridBottom() const { return gridBottom_; }
  float GridTop() const { return gridTop_; }

  double Start() const { return start_; }
  double Span() const { return span_; }
  double Centre() const { return start_ + span_ / 2; }
  bool IsVisible(double distance) const;
  /// These keep the centre where they can. The closest view is longer than one large distance unit.
  void ZoomIn();
  void ZoomOut();
  /// Stops at the ends of the line.
  void Scroll(int pixels);

  /// The ground of the visible stretch, in order, at least every second pixel.
  std::vector<Sample> VisibleTerrain() const;
  float ElevationAt(double distance) const;
  /// On the track, that of the recorded point nearest to the centre.
  float CentreElevation() const;
  /// Names the visible legs of a route, and the time at the centre of the track.
  std::string Title() const;

  /// Where the line passes a position; nothing when it does not come near it.
  std::optional<double> DistanceOf(LatLon position) const;

 private:
  bool FollowsRelief() const;
  void SamplePoints(float fallback);
  void FindExtremes();
  void ChooseGrid();
  void ShowAround(double centre, double span);

  /// The point at which the segment that holds `distance` begins.
  std::size_t SegmentAt(double distance) const;
  /// Of two as near, the later: on a straight track, where the unit is now.
  const ProfilePoint& PointNearestCentre() const;
  LatLon PositionAt(double distance) const;
  std::vector<double> VisibleSampleDistances() const;

  ProfileLine line_;
  int width_;
  bool complete_ = true;
  float minimum_ = 0;
  float maximum_ = 0;
  float gridBottom_ = 0;
  float gridTop_ = 0;
  double start_ = 0;
  double span_ = 0;
};

}  // namespace plotvista
