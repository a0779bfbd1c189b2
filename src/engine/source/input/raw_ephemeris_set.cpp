#include "engine/source/input/raw_ephemeris_set.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace plotvista::engine {
namespace {

constexpr double kMetresPerKilometre = 1000;

template <typename Number>
Vector3 ToVector(const std::array<Number, 3>& v) {
  return {v[0], v[1], v[2]};
}

GpsEphemeris ConvertSnv(const SnvMessage& m) {
  return {.week = m.week,
          .timeOfWeek = m.timeOfWeek,
          .issue = m.iode,
          .iodc = m.iodc,
          .quality = m.accuracy,
          .health = m.health,
          .toc = m.toc,
          .af0 = m.af0,
          .af1 = m.af1,
          .af2 = m.af2,
          .groupDelay = m.tgd,
          .toe = m.toe,
          .sqrtA = m.sqrtA,
          .eccentricity = m.eccentricity,
          .m0 = m.m0,
          .omega0 = m.omega0,
          .omega = m.omega,
          .i0 = m.i0,
          .deltaN = m.deltaN,
          .omegaDot = m.omegaDot,
          .iDot = m.iDot,
          .cuc = m.cuc,
          .cus = m.cus,
          .crc = m.crc,
          .crs = m.crs,
          .cic = m.cic,
          .cis = m.cis};
}

GloEphemeris ConvertSng(const SngMessage& m, GpsTime lastSnvTime, int leapSeconds) {
  const GpsTime time = GlonassDayToGpsTime(m.day, m.frameTime, lastSnvTime);
  return {.week = time.week,
          .timeOfWeek = static_cast<int>(time.seconds),
          .timeOfFrame = static_cast<int>(m.frameTime),
          .issue = m.issue,
          .health = m.health,
          .channel = m.frequencyChannel,
          .tb = static_cast<double>(m.referenceTime),
          .leapSeconds = leapSeconds,
          .tauN = m.clockBias,
          .gammaN = m.frequencyOffset,
          .smallClockTerm = m.systemClockTerm,
          .position = ToVector(m.position) * kMetresPerKilometre,
          .velocity = ToVector(m.velocity) * kMetresPerKilometre,
          .acceleration = ToVector(m.acceleration) * kMetresPerKilometre};
}

SbasEphemeris ConvertSnw(const SnwMessage& m, GpsTime lastSnvTime) {
  return {.week = ResolveWeek(lastSnvTime, m.timeOfWeek).week,
          .timeOfWeek = static_cast<int>(m.timeOfWeek),
          .issue = m.issue,
          .quality = m.accuracy,
          .t0 = m.referenceTime,
          .position = ToVector(m.position),
          .velocity = ToVector(m.velocity),
          .acceleration = ToVector(m.acceleration),
          .aGf0 = m.clockBias,
          .aGf1 = m.clockDrift};
}

IonoUtcBlock ConvertIon(const IonMessage& m) {
  IonoUtcBlock block{.leapSeconds = m.leapSeconds};
  std::ranges::copy(m.alpha, block.klobuchar.alpha.begin());
  std::ranges::copy(m.beta, block.klobuchar.beta.begin());
  return block;
}

/// The receiver names an SBAS satellite by its place among them, from 0, or by its number in the measurements.
std::optional<SvIndex> SbasSatelliteOf(const SnwMessage& message) {
  return SvIndex::FromSbasPrn(message.prnIndex +
                              (message.prnIndex <= kSatellitesPerSystem ? kFirstSbasPrn : kSbasPrnOffset));
}

}  // namespace

GpsTime GlonassDayToGpsTime(int day, double secondsOfDay, GpsTime near) {
  // Day 0 of the period from 2000 began on 1999-12-30 at 21:00 UTC, midnight in Moscow.
  constexpr double kDayZero = 630622800;
  constexpr double kPeriod = 1461.0 * kSecondsPerDay;
  double seconds = kDayZero + static_cast<double>(day) * kSecondsPerDay + secondsOfDay;
  if (near.IsValid()) seconds += kPeriod * std::round((near - GpsTime{0, seconds}) / kPeriod);
  const double week = std::floor(seconds / kSecondsPerWeek);
  return {static_cast<int>(week), seconds - week * kSecondsPerWeek};
}

void RawEphemerisSet::Add(const SnvMessage& message) {
  Deliver();
  lastSnvTime_ = {message.week, static_cast<double>(message.timeOfWeek)};
  if (const auto sv = SvIndex::FromGpsPrn(message.Prn())) ephemeris_ = {ToSvNumber(*sv), ConvertSnv(message)};
}

void RawEphemerisSet::Add(const SngMessage& message) {
  Deliver();
  if (const auto sv = SvIndex::FromGlonassSlot(message.slot)) {
    ephemeris_ = {ToSvNumber(*sv), ConvertSng(message, lastSnvTime_, leapSeconds_)};
  }
}

void RawEphemerisSet::Add(const SnwMessage& message) {
  Deliver();
  if (const auto sv = SbasSatelliteOf(message)) ephemeris_ = {ToSvNumber(*sv), ConvertSnw(message, lastSnvTime_)};
}

void RawEphemerisSet::Add(const IonMessage& message) {
  const IonoUtcBlock parameters = ConvertIon(message);
  if (parameters.IsEmpty()) return;
  ionoUtc_ = parameters;
  leapSeconds_ = parameters.leapSeconds;
}

void RawEphemerisSet::Deliver() {
  if (const auto ephemeris = std::exchange(ephemeris_, std::nullopt)) output_.AddEphemeris(*ephemeris);
  if (const auto parameters = std::exchange(ionoUtc_, std::nullopt)) output_.SetIonoUtc(*parameters);
}

}  // namespace plotvista::engine
