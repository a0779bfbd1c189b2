#include <algorithm>

#include "base/angles.h"
#include "tools/sky/receiver_encoder.h"

namespace plotvista::sky {
namespace {

double ToSemicircles(double radians) { return WrapToPi(radians) / kPi; }
std::int32_t WholeSecondsOfWeek(Instant time) { return MillisecondsOfWeek(time) / 1000; }

/// The user range accuracy index of IS-GPS-200.
std::int16_t AccuracyIndex(double metres) {
  constexpr std::array kLimits{2.4,  3.4,   4.85,  6.85,  9.65,   13.65,  24.0,  48.0,
                               96.0, 192.0, 384.0, 768.0, 1536.0, 3072.0, 6144.0};
  return static_cast<std::int16_t>(std::ranges::lower_bound(kLimits, metres) - kLimits.begin());
}

AlmMessage ToAlmMessage(const Ephemeris& e) {
  constexpr Millis kReferenceStep = std::chrono::seconds(4096);
  const double back = InSeconds(Millis(MillisecondsOfWeek(e.toe)) % kReferenceStep);
  return {.prn = e.prn,
          .week = WeekOf(e.toe),
          .health = e.health,
          .eccentricity = e.eccentricity,
          .referenceTime = SecondsOfWeek(e.toe) - back,
          .inclination = e.i0 / kPi,
          .omegaDot = e.omegaDot / kPi,
          .sqrtA = e.sqrtA,
          .omega = ToSemicircles(e.omega),
          .omega0 = ToSemicircles(e.omega0 - e.omegaDot * back),
          .m0 = ToSemicircles(e.m0 - e.MeanMotion() * back),
          .af0 = e.af0,
          .af1 = e.af1};
}

}  // namespace

SnvMessage ToSnvMessage(const Ephemeris& ephemeris, Instant now) {
  const Ephemeris& e = ephemeris;
  const auto single = [](double value) { return static_cast<float>(value); };
  return {.week = static_cast<std::int16_t>(WeekOf(now)),
          .timeOfWeek = WholeSecondsOfWeek(now),
          .tgd = single(e.tgd),
          .iodc = e.iodc,
          .toc = WholeSecondsOfWeek(e.toc),
          .af2 = single(e.af2),
          .af1 = single(e.af1),
          .af0 = single(e.af0),
          .iode = e.iode,
          .deltaN = single(e.deltaN / kPi),
          .m0 = ToSemicircles(e.m0),
          .eccentricity = e.eccentricity,
          .sqrtA = e.sqrtA,
          .toe = WholeSecondsOfWeek(e.toe),
          .cic = single(e.cic),
          .crc = single(e.crc),
          .cis = single(e.cis),
          .crs = single(e.crs),
          .cuc = single(e.cuc),
          .cus = single(e.cus),
          .omega0 = ToSemicircles(e.omega0),
          .omega = ToSemicircles(e.omega),
          .i0 = ToSemicircles(e.i0),
          .omegaDot = single(e.omegaDot / kPi),
          .iDot = single(e.iDot / kPi),
          .accuracy = AccuracyIndex(e.accuracy),
          .health = static_cast<std::int16_t>(e.health),
          .prnIndex = static_cast<std::uint8_t>(e.prn - 1)};
}

IonMessage ToIonMessage(const Navigation& navigation, Instant now) {
  IonMessage ion;
  const Klobuchar model = navigation.ionosphere.value_or(Klobuchar{});
  std::ranges::copy(model.alpha, ion.alpha.begin());
  std::ranges::copy(model.beta, ion.beta.begin());
  ion.leapSeconds = ion.leapSecondsBeforeEvent = static_cast<std::int16_t>(LeapSecondsAt(now).count());
  ion.week = ion.receivedWeek = ion.utcReferenceWeek = static_cast<std::int16_t>(WeekOf(now));
  ion.timeOfWeek = ion.receivedTime = WholeSecondsOfWeek(now);
  return ion;
}

std::vector<AlmMessage> ToAlmanac(const Navigation& navigation, Instant now) {
  std::vector<AlmMessage> almanac;
  for (int prn = 1; prn <= kGpsSatelliteCount; ++prn) {
    if (const Ephemeris* ephemeris = navigation.Find(prn, now)) almanac.push_back(ToAlmMessage(*ephemeris));
  }
  int number = 0;
  for (AlmMessage& message : almanac) {
    message.messageCount = static_cast<int>(almanac.size());
    message.messageNumber = ++number;
  }
  return almanac;
}

}  // namespace plotvista::sky
