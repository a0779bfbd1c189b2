#include "engine/orbits/atmosphere/troposphere.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "engine/common/numeric/constants.h"
#include "engine/orbits/geodesy/geoid.h"

namespace plotvista::engine {
namespace {

constexpr double kDryLayerTop = 43000;
constexpr double kWetLayerTop = 12000;

constexpr double kStandardPressure = 1013;
constexpr double kStandardTemperature = 293;
constexpr double kStandardVapourPressure = 20;

constexpr double kDefaultCutoffDegrees = 5;
constexpr double kSinNearZenith = 0.999999999;  // The tangent must stay finite.

/// The integral from `height` up of a refractivity, in parts per million, that falls with the fourth power of the
/// distance to the top of its layer.
double ZenithDelay(double seaLevelRefractivity, double layerTop, double height) {
  const double above = std::max(0.0, 1 - height / layerTop);
  return 1e-6 * seaLevelRefractivity * layerTop / 5 * Square(Square(above)) * above;
}

MappingCutoff CutoffAt(double degrees, ChaoCoefficients coefficients) {
  const double sine = std::min(std::sin(ToRadians(degrees != 0 ? degrees : kDefaultCutoffDegrees)), kSinNearZenith);
  return {sine, ChaoMapping(sine, coefficients), ChaoMappingSlope(sine, coefficients)};
}

double ContinuedMapping(double sinElevation, ChaoCoefficients coefficients, const MappingCutoff& cutoff) {
  if (sinElevation < cutoff.sinElevation) return cutoff.value + (sinElevation - cutoff.sinElevation) * cutoff.slope;
  return ChaoMapping(sinElevation, coefficients);
}

}  // namespace

double HopfieldDryDelay(double height, double pressure, double temperature) {
  return ZenithDelay(77.624 * pressure / temperature, kDryLayerTop, height);
}

double HopfieldWetDelay(double height, double temperature, double vapourPressure) {
  return ZenithDelay((371900 / temperature - 12.92) * vapourPressure / temperature, kWetLayerTop, height);
}

DryWet StandardZenithDelays(const Llh& position) {
  const double aboveSea = position.height - GeoidUndulation(position.latitude, position.longitude);
  return {HopfieldDryDelay(aboveSea, kStandardPressure, kStandardTemperature),
          HopfieldWetDelay(position.height, kStandardTemperature, kStandardVapourPressure)};
}

double ChaoMapping(double sinElevation, ChaoCoefficients coefficients) {
  const double tangent = sinElevation / std::sqrt(1 - Square(sinElevation));
  return 1 / (sinElevation + coefficients.a / (tangent + coefficients.b));
}

double ChaoMappingSlope(double sinElevation, ChaoCoefficients coefficients) {
  const double cosine = std::sqrt(1 - Square(sinElevation));
  const double tangentSlope = 1 / (Square(cosine) * cosine);
  const double divisorSlope = 1 - coefficients.a / Square(sinElevation / cosine + coefficients.b) * tangentSlope;
  return -divisorSlope * Square(ChaoMapping(sinElevation, coefficients));
}

TropoCutoffs TropoMappingAtCutoff(double dryDegrees, double wetDegrees) {
  return {CutoffAt(dryDegrees, kChaoDry), CutoffAt(wetDegrees, kChaoWet)};
}

DryWet ChaoMappedTropo(const Vector3& satellite, const Vector3& receiver, double range, const TropoCutoffs& cutoffs) {
  const double sine = std::min(Vec3Dot(satellite - receiver, receiver) / (range * Norm(receiver)), kSinNearZenith);
  return {ContinuedMapping(sine, kChaoDry, cutoffs.dry), ContinuedMapping(sine, kChaoWet, cutoffs.wet)};
}

}  // namespace plotvista::engine
