#pragma once

#include <array>

#include "tools/sky/ephemeris.h"

namespace plotvista::sky {

/// Some minutes of a simulated satellite's path, as polynomials through its exact orbit: the same to a micrometre, at a
/// tenth of the time.
class OrbitArc {
 public:
  /// The one for `time`. All receivers see the same sky, so arcs are kept for the next to ask.
  static const OrbitArc& At(int prn, Instant time);

  const Ephemeris& Orbit() const { return ephemeris_; }
  /// Like `ComputeSatellite` and `ComputeSender`, for times within the arc.
  SatelliteState Satellite(Instant time, double offset = 0) const;
  SatelliteState Sender(Ecef antenna, Instant time, double offset = 0) const;

 private:
  static constexpr std::size_t kPointCount = 8;

  OrbitArc(int prn, Instant start);

  Ephemeris ephemeris_;
  Instant start_;
  std::array<SatelliteState, kPointCount> differences_;  // divided, for Newton's interpolation
};

}  // namespace plotvista::sky
