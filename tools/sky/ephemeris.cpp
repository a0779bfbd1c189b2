#include "tools/sky/ephemeris.h"

namespace plotvista::sky {
namespace {

constexpr double kGravitationalConstant = 3.986005e14;    // m^3/s^2
constexpr double kRelativisticFactor = -4.442807633e-10;  // s/sqrt(m)
constexpr Millis kHalfFitInterval = std::chrono::hours(2);

/// Kepler's equation by Newton's method, which for GPS orbits reaches full precision in three rounds.
double EccentricAnomaly(double meanAnomaly, double eccentricity) {
  constexpr int kRounds = 4;
  double anomaly = meanAnomaly;
  for (int round = 0; round < kRounds; ++round) {
    anomaly -= (anomaly - eccentricity * std::sin(anomaly) - meanAnomaly) / (1 - eccentricity * std::cos(anomaly));
  }
  return anomaly;
}

}  // namespace

Ecef TurnAboutAxis(Ecef position, double angle) {
  const double sine = std::sin(angle);
  const double cosine = std::cos(angle);
  return {position.x * cosine - position.y * sine, position.x * sine + position.y * cosine, position.z};
}

double Ephemeris::MeanMotion() const { return std::sqrt(kGravitationalConstant) / (sqrtA * sqrtA * sqrtA) + deltaN; }

SatelliteState ComputeSatellite(const Ephemeris& ephemeris, Instant time, double offset) {
  const Ephemeris& e = ephemeris;
  const double sinceToe = InSeconds(time - e.toe) + offset;
  const double anomaly = EccentricAnomaly(e.m0 + e.MeanMotion() * sinceToe, e.eccentricity);
  const double trueAnomaly = std::atan2(std::sqrt(1 - e.eccentricity * e.eccentricity) * std::sin(anomaly),
                                        std::cos(anomaly) - e.eccentricity);
  const double sine = std::sin(2 * (trueAnomaly + e.omega));
  const double cosine = std::cos(2 * (trueAnomaly + e.omega));

  const double argumentOfLatitude = trueAnomaly + e.omega + e.cus * sine + e.cuc * cosine;
  const double radius = e.sqrtA * e.sqrtA * (1 - e.eccentricity * std::cos(anomaly)) + e.crs * sine + e.crc * cosine;
  const double inclination = e.i0 + e.iDot * sinceToe + e.cis * sine + e.cic * cosine;
  const double node = e.omega0 + e.omegaDot * sinceToe - kEarthRotationRate * (SecondsOfWeek(e.toe) + sinceToe);
  const double acrossNodes = radius * std::sin(argumentOfLatitude);
  const Ecef fromNode{radius * std::cos(argumentOfLatitude), acrossNodes * std::cos(inclination),
                      acrossNodes * std::sin(inclination)};

  const double sinceToc = InSeconds(time - e.toc) + offset;
  const double relativity = kRelativisticFactor * e.eccentricity * e.sqrtA * std::sin(anomaly);
  return {TurnAboutAxis(fromNode, node), e.af0 + (e.af1 + e.af2 * sinceToc) * sinceToc + relativity};
}

SatelliteState ComputeSender(const Ephemeris& ephemeris, Ecef antenna, Instant time, double offset) {
  return TraceSender(antenna, [&](double before) { return ComputeSatellite(ephemeris, time, offset - before); });
}

const Ephemeris* Navigation::Find(int prn, Instant time) const {
  const Ephemeris* best = nullptr;
  Millis bestAge = kHalfFitInterval;
  for (const Ephemeris& candidate : ephemerides) {
    if (candidate.prn != prn) continue;
    const Millis age = std::chrono::abs(time - candidate.toe);
    if (age < bestAge || (age == bestAge && (best == nullptr || candidate.toe >= best->toe))) {
      best = &candidate;
      bestAge = age;
    }
  }
  return best;
}

}  // namespace plotvista::sky
