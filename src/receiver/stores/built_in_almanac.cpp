#include "receiver/stores/built_in_almanac.h"

#include <cmath>

namespace plotvista {
namespace {

struct Slot {
  int plane;
  double argumentOfLatitude;  // degrees
};

// The 24 slots of the baseline constellation (GPS SPS Performance Standard, 2008, table 3.2-1), then eight of our own
// in the widest gaps between them.
constexpr std::array<Slot, kGpsSatelliteCount> kSlots{{
    {0, 268.126}, {0, 161.786}, {0, 11.676},  {0, 41.806},  {1, 80.956},  {1, 173.336}, {1, 309.976}, {1, 204.376},
    {2, 111.876}, {2, 11.796},  {2, 339.666}, {2, 241.556}, {3, 135.226}, {3, 265.446}, {3, 35.156},  {3, 167.356},
    {4, 197.046}, {4, 302.596}, {4, 66.066},  {4, 333.686}, {5, 238.886}, {5, 345.226}, {5, 105.206}, {5, 135.346},
    {0, 102},     {1, 15},      {2, 177},     {3, 330},     {4, 132},     {5, 45},      {0, 215},     {1, 257},
}};

// Degrees, metres and seconds.
constexpr double kFirstPlaneNode = 272.847;
constexpr double kPlaneSpacing = 60;
constexpr double kInclination = 55;
constexpr double kSemiMajorAxis = 26559710;
constexpr double kNodeRate = -4.4874e-7;

double ToSemicircles(double degrees) { return std::remainder(degrees, 360) / 180; }

}  // namespace

AlmanacRecord BuiltInAlmanac(int prn) {
  const Slot& slot = kSlots.at(prn - 1);
  return *ToAlmanacRecord({
      .week = kBuiltInAlmanacWeek,
      .inclination = ToSemicircles(kInclination),
      .omegaDot = ToSemicircles(kNodeRate),
      .sqrtA = std::sqrt(kSemiMajorAxis),
      .omega0 = ToSemicircles(kFirstPlaneNode + slot.plane * kPlaneSpacing),
      .m0 = ToSemicircles(slot.argumentOfLatitude),
  });
}

}  // namespace plotvista
