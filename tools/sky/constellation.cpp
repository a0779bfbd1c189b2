#include "tools/sky/constellation.h"

#include "base/angles.h"
#include "tools/sky/seeded_noise.h"

namespace plotvista::sky {
namespace {

struct Slot {
  int plane;
  double argumentOfLatitude;  // degrees
};

constexpr std::array<Slot, kSimulatedSatelliteCount> kSlots{{
    {0, 268.126}, {0, 161.786}, {0, 11.676},  {0, 41.806},  {1, 80.956},  {1, 173.336}, {1, 309.976}, {1, 204.376},
    {2, 111.876}, {2, 11.796},  {2, 339.666}, {2, 241.556}, {3, 135.226}, {3, 265.446}, {3, 35.156},  {3, 167.356},
    {4, 197.046}, {4, 302.596}, {4, 66.066},  {4, 333.686}, {5, 238.886}, {5, 345.226}, {5, 105.206}, {5, 135.346},
    {0, 101},     {1, 15},      {2, 177},     {3, 330},     {4, 131},     {5, 45},      {0, 320},
}};

/// When the satellites stand in their slots and the first plane's node is over Greenwich.
constexpr Instant kSlotTime = AtWeek(2400);
constexpr double kPlaneSpacing = ToRadians(60);
constexpr double kInclination = ToRadians(55);
constexpr double kSemiMajorAxis = 26559710;
constexpr double kNodeRate = -8.0e-9;
constexpr double kMeanMotionDifference = 4.5e-9;

/// Clocks and inclinations swing over ten years, which gives them a rate yet keeps them in range on any date.
constexpr double kSwingRate = kTwoPi / (3652.5 * kSecondsPerDay);
constexpr double kClockSwing = 4e-4;
constexpr double kInclinationSwing = ToRadians(0.5);

void AddOwnTerms(Ephemeris& e, double elapsed) {
  SeededNoise own{e.prn};
  e.eccentricity = own.Uniform(0.002, 0.018);
  e.omega = own.Within(kPi);
  e.tgd = own.Uniform(-15e-9, 6e-9);
  e.crs = own.Within(100);
  e.crc = own.Uniform(150, 350);
  e.cuc = own.Within(5e-6);
  e.cus = own.Uniform(2e-6, 1e-5);
  e.cic = own.Within(2e-7);
  e.cis = own.Within(2e-7);

  const double clockPhase = own.Within(kPi) + kSwingRate * elapsed;
  e.af0 = kClockSwing * std::sin(clockPhase);
  e.af1 = kClockSwing * kSwingRate * std::cos(clockPhase);
  const double inclinationPhase = own.Within(kPi) + kSwingRate * elapsed;
  e.i0 = kInclination + kInclinationSwing * std::sin(inclinationPhase);
  e.iDot = kInclinationSwing * kSwingRate * std::cos(inclinationPhase);
}

/// `rate * seconds` within a turn. The product is thousands of turns, of which a double would keep too few digits.
double AngleAfter(double rate, double seconds) {
  return static_cast<double>(
      std::remainder(static_cast<long double>(rate) * seconds, 2 * std::numbers::pi_v<long double>));
}

}  // namespace

Ephemeris NominalEphemeris(int prn, Instant time) {
  constexpr int kIssueCount = 256;
  const Slot& slot = kSlots.at(prn - 1);
  const auto number = (time.time_since_epoch() + kEphemerisInterval / 2) / kEphemerisInterval;

  Ephemeris e{.prn = prn};
  e.iode = e.iodc = static_cast<int>((number + 8 * prn) % kIssueCount);
  e.toe = e.toc = Instant(number * kEphemerisInterval);
  const double elapsed = InSeconds(e.toe - kSlotTime);
  AddOwnTerms(e, elapsed);
  e.sqrtA = std::sqrt(kSemiMajorAxis);
  e.deltaN = kMeanMotionDifference;
  e.omegaDot = kNodeRate;
  e.m0 = WrapToPi(ToRadians(slot.argumentOfLatitude) - e.omega + AngleAfter(e.MeanMotion(), elapsed));
  e.omega0 = WrapToPi(slot.plane * kPlaneSpacing + kNodeRate * elapsed -
                      AngleAfter(kEarthRotationRate, elapsed - SecondsOfWeek(e.toe)));
  return e;
}

}  // namespace plotvista::sky
