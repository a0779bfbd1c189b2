#include "engine/orbits/ephemeris/gps_orbit.h"

#include <cmath>

#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

constexpr double kGravitationalConstant = 3.986005e14;  // m^3/s^2
constexpr double kRelativisticFactor = 4.4428e-10;      // s/m^0.5
/// Each round gains a factor of the eccentricity, at most 0.03: seven leave less than 0.1 mm.
constexpr int kKeplerRounds = 7;

/// A quantity and its derivative with time.
struct Changing {
  double value;
  double rate;
};

/// The satellite within its orbital plane, and the tilt of that plane.
struct InPlane {
  Changing argumentOfLatitude;
  Changing radius;
  Changing inclination;
};

Changing SolveKepler(const GpsEphemeris& ephemeris, double sinceToe) {
  const double meanMotion = std::sqrt(kGravitationalConstant) / (Square(ephemeris.sqrtA) * ephemeris.sqrtA) +
                            kRadiansPerSemicircle * ephemeris.deltaN;
  const double meanAnomaly = meanMotion * sinceToe + kRadiansPerSemicircle * ephemeris.m0;
  double anomaly = meanAnomaly;
  for (int i = 0; i < kKeplerRounds; ++i) anomaly = meanAnomaly + ephemeris.eccentricity * std::sin(anomaly);
  return {anomaly, meanMotion / (1 - ephemeris.eccentricity * std::cos(anomaly))};
}

InPlane PlaceInPlane(const GpsEphemeris& ephemeris, Changing eccentricAnomaly, double sinceToe) {
  const double e = ephemeris.eccentricity;
  const double a = Square(ephemeris.sqrtA);
  const double sinE = std::sin(eccentricAnomaly.value);
  const double cosE = std::cos(eccentricAnomaly.value);
  const double axisRatio = std::sqrt(1 - e * e);
  const double phi = std::atan2(axisRatio * sinE, cosE - e) + kRadiansPerSemicircle * ephemeris.omega;
  const double phiRate = eccentricAnomaly.rate * axisRatio / (1 - e * cosE);

  const double sin2Phi = std::sin(2 * phi);
  const double cos2Phi = std::cos(2 * phi);
  const auto withHarmonics = [&](Changing plain, double sine, double cosine) {
    return Changing{plain.value + sine * sin2Phi + cosine * cos2Phi,
                    plain.rate + 2 * phiRate * (sine * cos2Phi - cosine * sin2Phi)};
  };
  const Changing radius{a * (1 - e * cosE), a * e * sinE * eccentricAnomaly.rate};
  const Changing inclination{kRadiansPerSemicircle * (ephemeris.i0 + ephemeris.iDot * sinceToe),
                             kRadiansPerSemicircle * ephemeris.iDot};
  return {withHarmonics({phi, phiRate}, ephemeris.cus, ephemeris.cuc),
          withHarmonics(radius, ephemeris.crs, ephemeris.crc),
          withHarmonics(inclination, ephemeris.cis, ephemeris.cic)};
}

Changing NodeLongitude(const GpsEphemeris& ephemeris, double sinceToe) {
  return {kRadiansPerSemicircle * (ephemeris.omega0 + ephemeris.omegaDot * sinceToe) -
              kEarthRotationRate * (sinceToe + ephemeris.toe),
          kRadiansPerSemicircle * ephemeris.omegaDot - kEarthRotationRate};
}

SatelliteState ToEarthFixed(const InPlane& plane, Changing node) {
  const auto& [u, r, i] = plane;
  const double sinU = std::sin(u.value);
  const double cosU = std::cos(u.value);
  const Changing x{r.value * cosU, r.rate * cosU - r.value * u.rate * sinU};
  const Changing y{r.value * sinU, r.rate * sinU + r.value * u.rate * cosU};

  constexpr Vector3 kPole{0, 0, 1};
  const Vector3 xAxis{std::cos(node.value), std::sin(node.value), 0};
  const Vector3 yAxis = std::cos(i.value) * Cross(kPole, xAxis) + std::sin(i.value) * kPole;
  const Vector3 position = x.value * xAxis + y.value * yAxis;
  const Vector3 planeRotation = i.rate * xAxis + node.rate * kPole;
  return {.position = position, .velocity = x.rate * xAxis + y.rate * yAxis + Cross(planeRotation, position)};
}

}  // namespace

bool IsValidGpsEphemeris(const GpsEphemeris& ephemeris) {
  const auto isSmall = [](double value) { return std::abs(value) < 1; };
  const auto isAngle = [](double semicircles) { return semicircles < 2; };
  const bool issues = ephemeris.iodc < 1024 && ephemeris.issue < 256;
  const bool times =
      ephemeris.timeOfWeek < kSecondsPerWeek && ephemeris.toc < kSecondsPerWeek && ephemeris.toe < kSecondsPerWeek;
  const bool clock = isSmall(ephemeris.groupDelay) && isSmall(ephemeris.af0) && isSmall(ephemeris.af1);
  const bool shape =
      ephemeris.sqrtA > 4800 && ephemeris.sqrtA < 5500 && ephemeris.eccentricity < 1 && isSmall(ephemeris.deltaN);
  const bool angles =
      isAngle(ephemeris.m0) && isAngle(ephemeris.omega0) && isAngle(ephemeris.omega) && isAngle(ephemeris.i0);
  return ephemeris.health == 0 && issues && times && clock && shape && angles;
}

GpsTime GpsEphemerisRefTime(const GpsEphemeris& ephemeris) {
  return ResolveWeek({ephemeris.week, static_cast<double>(ephemeris.timeOfWeek)}, ephemeris.toe);
}

SatelliteState ComputeGpsSatellite(const GpsEphemeris& ephemeris, double secondsOfWeek) {
  const double sinceToc = FoldIntoHalfWeek(secondsOfWeek - ephemeris.toc);
  const double clock = (ephemeris.af2 * sinceToc + ephemeris.af1) * sinceToc + ephemeris.af0;
  const double sinceToe = FoldIntoHalfWeek(secondsOfWeek - clock - ephemeris.toe);
  const Changing anomaly = SolveKepler(ephemeris, sinceToe);

  SatelliteState state = ToEarthFixed(PlaceInPlane(ephemeris, anomaly, sinceToe), NodeLongitude(ephemeris, sinceToe));
  state.clockOffset = clock - kRelativisticFactor * std::sin(anomaly.value) * ephemeris.eccentricity * ephemeris.sqrtA;
  state.groupDelay = ephemeris.groupDelay;
  state.issue = ephemeris.issue;
  state.quality = ephemeris.quality;
  return state;
}

}  // namespace plotvista::engine
