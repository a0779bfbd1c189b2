#include "receiver/recording/ephemeris_schedule.h"

#include <cmath>
#include <utility>

#include "receiver/stores/ephemeris_store.h"

namespace plotvista {
namespace {

constexpr double kRepeatSeconds = 900;
/// The root of the semi-major axis of anything that can be a GPS orbit.
constexpr double kTypicalSqrtA = 5100;
constexpr double kSqrtATolerance = 200;

bool IsPlausible(const SnvMessage& ephemeris) {
  return ephemeris.week > 0 && std::abs(ephemeris.sqrtA - kTypicalSqrtA) < kSqrtATolerance;
}

}  // namespace

void EphemerisSchedule::NoteEpoch(const MeasurementEpoch& epoch) {
  epochTime_ = {epoch.week, static_cast<double>(epoch.SecondOfWeek())};
  for (Satellite& satellite : satellites_) satellite.inEpoch = false;
  for (const Measurement& measurement : epoch.measurements) {
    if (!IsGpsPrn(measurement.satellite)) continue;
    Satellite& satellite = satellites_[measurement.satellite - 1];
    satellite.inEpoch = true;
    const std::optional<SnvMessage> ephemeris = GetEphemeris(measurement.satellite);
    const bool newIssue = ephemeris && ephemeris->iode != satellite.issueWritten;
    if (newIssue || epochTime_ - satellite.writtenAt > kRepeatSeconds) satellite.due = true;
  }
}

std::vector<SnvMessage> EphemerisSchedule::TakeDue() {
  std::vector<SnvMessage> due;
  if (std::exchange(firstCycle_, false)) {
    for (int prn = 1; prn <= kGpsSatelliteCount; ++prn) {
      if (const std::optional<SnvMessage> ephemeris = Take(prn)) due.push_back(*ephemeris);
    }
    return due;
  }
  while (const std::optional<int> prn = NextDueEphemeris()) {
    if (const std::optional<SnvMessage> ephemeris = Take(*prn)) return {*ephemeris};
  }
  return due;
}

/// Nothing once, at the end of each round.
std::optional<int> EphemerisSchedule::NextDueEphemeris() {
  while (cursor_ < kGpsSatelliteCount) {
    if (satellites_[cursor_++].due) return cursor_;
  }
  cursor_ = 0;
  return std::nullopt;
}

std::optional<SnvMessage> EphemerisSchedule::Take(int prn) {
  Satellite& satellite = satellites_[prn - 1];
  if (!satellite.inEpoch) return std::nullopt;
  const std::optional<SnvMessage> ephemeris = GetEphemeris(prn);
  if (!ephemeris || !IsPlausible(*ephemeris)) return std::nullopt;
  satellite.due = false;
  satellite.issueWritten = ephemeris->iode;
  satellite.writtenAt = epochTime_;
  return ephemeris;
}

}  // namespace plotvista
