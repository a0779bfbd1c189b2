#pragma once

#include <optional>

#include "core/geodesy/mercator.h"

namespace plotvista {

/// A difference of two points, in Mercator units.
struct MercatorStep {
  double dx = 0;
  double dy = 0;

  /// Takes the shorter way round the earth.
  static MercatorStep Between(MercatorPoint from, MercatorPoint to) {
    return {WrapMercatorX(static_cast<double>(to.x) - from.x), static_cast<double>(to.y) - from.y};
  }

  double Dot(MercatorStep other) const { return dx * other.dx + dy * other.dy; }
  double Cross(MercatorStep other) const { return dx * other.dy - dy * other.dx; }
  double LengthSquared() const { return Dot(*this); }
};

/// All three are squares; the lengths are in Mercator units.
struct BendLimits {
  double reach = 0;    ///< How far from the last kept point the path must be before its direction counts
  double lateral = 0;  ///< How far the turn would carry it sideways over that distance
  double turn = 0;     ///< The sine of the turn
};

/// Finds where a path leaves the direction it took from the last kept point.
class BendDetector {
 public:
  /// Whether the path has left it. `step` is the newest piece of the path, not of length 0; `reachSquared` is the
  /// squared distance from the last kept point. After a bend the detector starts afresh.
  bool Detect(MercatorStep step, double reachSquared, const BendLimits& limits) {
    if (reachSquared < limits.reach) return false;
    if (!reference_) {
      reference_ = step;
      return false;
    }
    const double cross = reference_->Cross(step);
    const double turn = cross * cross / (reference_->LengthSquared() * step.LengthSquared());
    const bool bend = reference_->Dot(step) < 0 || (turn >= limits.turn && turn * reachSquared >= limits.lateral);
    if (bend) reference_.reset();
    return bend;
  }

 private:
  std::optional<MercatorStep> reference_;
};

}  // namespace plotvista
