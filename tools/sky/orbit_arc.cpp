#include "tools/sky/orbit_arc.h"

#include "base/angles.h"
#include "tools/sky/constellation.h"

namespace plotvista::sky {
namespace {

constexpr Millis kLength = std::chrono::minutes(5);  // A whole number of them fits between two ephemerides.

/// Seconds from the arc's start to each point. The outer ones lie close together, as the error grows there.
double PointAt(std::size_t index, std::size_t count) {
  const double half = InSeconds(kLength) / 2;
  return half - half * std::cos(kPi * (static_cast<double>(index) + 0.5) / static_cast<double>(count));
}

SatelliteState operator-(const SatelliteState& a, const SatelliteState& b) {
  return {a.position - b.position, a.clock - b.clock};
}
SatelliteState operator+(const SatelliteState& a, const SatelliteState& b) {
  return {a.position + b.position, a.clock + b.clock};
}
SatelliteState operator*(const SatelliteState& a, double factor) { return {a.position * factor, a.clock * factor}; }

}  // namespace

const OrbitArc& OrbitArc::At(int prn, Instant time) {
  thread_local std::array<std::optional<OrbitArc>, kSimulatedSatelliteCount> latest;
  const Instant start(time.time_since_epoch() / kLength * kLength);
  std::optional<OrbitArc>& arc = latest.at(prn - 1);
  if (!arc || arc->start_ != start) arc = OrbitArc(prn, start);
  return *arc;
}

OrbitArc::OrbitArc(int prn, Instant start) : ephemeris_(NominalEphemeris(prn, start)), start_(start) {
  for (std::size_t i = 0; i < kPointCount; ++i) {
    differences_[i] = ComputeSatellite(ephemeris_, start, PointAt(i, kPointCount));
  }
  for (std::size_t order = 1; order < kPointCount; ++order) {
    for (std::size_t i = kPointCount - 1; i >= order; --i) {
      const double span = PointAt(i, kPointCount) - PointAt(i - order, kPointCount);
      differences_[i] = (differences_[i] - differences_[i - 1]) * (1 / span);
    }
  }
}

SatelliteState OrbitArc::Satellite(Instant time, double offset) const {
  static const std::array<double, kPointCount> points = [] {
    std::array<double, kPointCount> all{};
    for (std::size_t i = 0; i < kPointCount; ++i) all[i] = PointAt(i, kPointCount);
    return all;
  }();
  const double seconds = InSeconds(time - start_) + offset;
  SatelliteState state = differences_.back();
  for (std::size_t i = kPointCount - 1; i-- > 0;) state = differences_[i] + state * (seconds - points[i]);
  return state;
}

SatelliteState OrbitArc::Sender(Ecef antenna, Instant time, double offset) const {
  return TraceSender(antenna, [&](double travelTime) { return Satellite(time, offset - travelTime); });
}

}  // namespace plotvista::sky
