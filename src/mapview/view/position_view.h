#pragma once

#include <optional>

#include "core/store/fix_record.h"
#include "core/store/setting_values.h"
#include "mapview/art/map_art.h"

namespace plotvista {

/// Degrees of latitude beyond which the map neither follows the unit nor pans.
inline constexpr double kPolarLatitude = 80;

/// The position marker for a direction clockwise from straight up.
int DirectionSymbol(double degrees);

/// Keeps a map in Track Up from turning with every wobble of the course: it takes only every second proposal, and
/// waits one longer after a jump.
class RotationFilter {
 public:
  /// `threshold` is the change, in degrees, that counts as a jump.
  void Propose(double degrees, int threshold);
  void Accept(double degrees);
  /// Nothing while the course has yet to settle.
  std::optional<double> Accepted() const { return ready_ ? std::optional(accepted_) : std::nullopt; }
  /// The map has been turned to the accepted rotation.
  void Applied();

 private:
  double accepted_ = 0;
  double lastCandidate_ = 0;
  int proposals_ = 0;
  bool ready_ = true;
};

/// The unit as the map shows it: where it is, where it is heading, and how the map is to be turned for that.
class PositionView {
 public:
  /// Starts at the stored fix, or at `fallback` without one.
  explicit PositionView(LatLon fallback);

  /// One pass: takes the newest fix and the settings. True when the map is to be turned to `Rotation()`.
  bool UpdatePositionView(MapOrientation orientation, bool cursorActive);

  const GeodeticPosition& Position() const { return position_; }
  bool IsPolar() const;
  /// Degrees by which north lies clockwise from straight up, within [0, 360).
  double Rotation() const { return rotation_; }
  int MarkerSymbol() const { return marker_; }
  /// A point on the way ahead while the unit moves, else its position.
  LatLon PointOfAttention() const { return lookAhead_ ? lookAhead_->point : position_.latLon; }

 private:
  struct Mode {
    MapOrientation orientation = MapOrientation::NorthUp;
    NorthReference north = NorthReference::True;
    bool cursorActive = false;
  };
  struct LookAhead {
    LatLon point;
    float distance = 0;
    float course = 0;
  };

  /// Whether they changed in a way that the map follows at once.
  bool TakeMode(const Mode& now);
  void ProposeRotation(std::optional<double> course, bool forced);
  bool TakeAcceptedRotation(bool located);
  double MarkerAngle(double course) const;
  void UpdateLookAhead(const std::optional<VelocityRecord>& velocity);

  GeodeticPosition position_;
  Mode mode_;
  RotationFilter filter_;
  double rotation_ = 0;
  int marker_ = kNoDirectionMarker;
  std::optional<LookAhead> lookAhead_;
};

}  // namespace plotvista
