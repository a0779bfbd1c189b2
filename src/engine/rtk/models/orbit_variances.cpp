#include "engine/rtk/models/orbit_variances.h"

namespace plotvista::engine {
namespace {

// Values of `Extra::OrbitErrorMode`.
constexpr double kNoOrbitError = 1;
constexpr double kAlwaysByLength = 2;

constexpr double kStandstill = 1e-9;  ///< Metres.

/// Metres.
struct OrbitErrorModel {
  double ppm = 0.1;
  double alongTrack = 8;
  double radial = 1;
  double crossTrack = 1;
};

OrbitErrorModel modelOf(const ExtraParams& extra) {
  if (extra[Extra::OrbitErrorMode] <= 0) return {};
  return {extra[Extra::OrbitErrorPpm], extra[Extra::OrbitAlongTrackSigma], extra[Extra::OrbitRadialSigma],
          extra[Extra::OrbitCrossTrackSigma]};
}

Vector3 unit(const Vector3& v) { return v / Norm(v); }

double projectedVariance(const OrbitErrorModel& model, const Vector3& position, const Vector3& motion,
                         const OrbitVariances::Stations& stations) {
  const Vector3 along = unit(motion);
  const Vector3 radial = unit(position - Vec3Dot(position, along) * along);
  const Vector3 parallax = unit(position - stations.rover) - unit(position - stations.base);
  return Square(Vec3Dot(parallax, radial) * model.radial) + Square(Vec3Dot(parallax, along) * model.alongTrack) +
         Square(Vec3Dot(parallax, Cross(along, radial)) * model.crossTrack);
}

}  // namespace

void OrbitVariances::computeOrbitVariances(const RoverEpoch& rover, const Stations& stations, SvSet tracked,
                                           const ExtraParams& extra) {
  const double mode = extra[Extra::OrbitErrorMode];
  if (mode == kNoOrbitError) return;

  const OrbitErrorModel model = modelOf(extra);
  const SvSet projected = mode == kAlwaysByLength ? SvSet{} : tracked & prevSatPositionSet_;
  for (const SvIndex sv : rover.sets.code.l1) {
    const Vector3& position = rover.satellites[sv].satPosition;
    const Vector3 motion = position - std::exchange(prevSatPosition_[sv], position);
    const double variance = projected.Test(sv) && Norm(motion) >= kStandstill
                                ? projectedVariance(model, position, motion, stations)
                                : Square(model.ppm * kPpm * stations.length);
    values_[sv] = variance * kL1CyclesPerMetreSquared;
  }
  prevSatPositionSet_ |= rover.sets.code.l1;
}

}  // namespace plotvista::engine
