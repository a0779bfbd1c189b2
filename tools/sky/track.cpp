#include "tools/sky/track.h"

#include <algorithm>
#include <cassert>

namespace plotvista::sky {
namespace {

class Walk {
 public:
  Walk(const std::vector<Waypoint>& points, double speed, bool loop) {
    knots_.push_back({0, points.front().position});
    const auto goTo = [&](Ecef position, double duration) {
      if (duration > 0) knots_.push_back({knots_.back().time + duration, position});
    };
    const auto walkTo = [&](const Waypoint& point) {
      goTo(point.position, Length(point.position - knots_.back().position) / (point.speed > 0 ? point.speed : speed));
    };
    for (const Waypoint& point : points) {
      walkTo(point);
      goTo(point.position, point.pause);
    }
    if (loop) walkTo(points.front());
    period_ = loop ? knots_.back().time : 0;
  }

  /// The mean of the straight-line position over the rounding time.
  Ecef operator()(double seconds) const {
    constexpr double kRoundingSeconds = 2;
    constexpr int kSamples = 40;
    const Ecef centre = Unrounded(seconds);
    Ecef sum;
    for (int i = 0; i < kSamples; ++i) {
      sum = sum + (Unrounded(seconds + kRoundingSeconds * ((i + 0.5) / kSamples - 0.5)) - centre);
    }
    return centre + sum * (1.0 / kSamples);
  }

 private:
  struct Knot {
    double time;
    Ecef position;
  };

  Ecef Unrounded(double seconds) const {
    const double time = period_ > 0 && seconds > 0 ? std::fmod(seconds, period_) : seconds;
    const auto next = std::ranges::upper_bound(knots_, time, {}, &Knot::time);
    if (next == knots_.begin()) return knots_.front().position;
    if (next == knots_.end()) return knots_.back().position;
    const Knot& last = *std::prev(next);
    return last.position + (next->position - last.position) * ((time - last.time) / (next->time - last.time));
  }

  std::vector<Knot> knots_;
  double period_ = 0;  // 0 for a walk that ends
};

}  // namespace

Track StandAt(Ecef position) {
  return [position](double) { return position; };
}

Track CircleAround(Ecef centre, double radius, double speed) {
  return [horizon = Horizon(centre), radius, speed](double seconds) {
    const double angle = speed * seconds / radius;
    return horizon.Offset({radius * std::sin(angle), radius * std::cos(angle), 0});
  };
}

Track WalkAlong(const std::vector<Waypoint>& points, double speed, bool loop) {
  assert(!points.empty() && speed > 0);
  return Walk(points, speed, loop);
}

}  // namespace plotvista::sky
