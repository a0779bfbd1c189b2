#include "core/fields/status_texts.h"

#include <algorithm>
#include <cmath>

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/text/number_format.h"
#include "core/values/date_time.h"
#include "core/values/units.h"
#include "platform/time/device_clock.h"
#include "platform/time/gps_time_base.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

const LengthUnit& SmallUnit() { return UnitsOf(ReadSettings(setting::DistanceUnit)).small; }

std::string EstimatedError(const FixRecord& fix) {
  const LengthUnit& unit = SmallUnit();
  return FormatNumber(std::min(fix.EstimatedError() * unit.perMetre, 999.0f), "3") + unit.glyph;
}

TextId AveragingLabel() {
  const auto fix = GetCurrentFix();
  if (!fix || !HasStatus({Status::GpsTimeKnown, Status::PositionAvailable})) return TextId::Averaging;
  if (fix->sbas) return TextId::SbasAvg;
  return fix->differential ? TextId::DgpsAvg : TextId::Averaging;
}

}  // namespace

ClockText FormatClockDateTime() {
  const DateTimeText text = FormatGpsDateTime(GetSystemTimeAsGps() - std::round(GetUtcMinusGps()));
  return {text.Time() + ' ' + text.suffix, text.Date()};
}

std::optional<AveragingStatus> FormatAveragingStatus() {
  const auto start = GetStationarySince();
  if (!start) return std::nullopt;
  int elapsed = static_cast<int>(GetGpsTime().seconds) - *start;
  if (elapsed < -kSecondsPerWeek / 2) elapsed += kSecondsPerWeek;
  if (elapsed < 0 || elapsed > kLongestShownDuration) return std::nullopt;
  return AveragingStatus{Text(AveragingLabel()), FormatHoursMinutesSeconds(elapsed)};
}

bool IsFixFresh(const FixRecord& fix) {
  constexpr double kStaleSeconds = 11;
  return GetGpsTime() - fix.time < kStaleSeconds;
}

std::string FormatAccuracyField() {
  const auto fix = GetRecentFix(0);
  if (!fix) return std::string("- - -") + SmallUnit().glyph;
  return IsFixFresh(*fix) ? EstimatedError(*fix) : "";
}

std::string FormatAccuracyField(std::size_t room) {
  constexpr int kSatellitesForFix = 4;
  const auto fix = GetRecentFix(0);
  if (!fix || !IsFixFresh(*fix)) {
    return std::string(Text(TextId::SearchFirstSat + std::clamp(GetTrackedSatelliteCount(), 0, kSatellitesForFix)));
  }
  std::string text(Text(TextId::Epe).substr(0, room));
  for (const std::string& piece : {std::string(" "), EstimatedError(*fix)}) {
    if (text.size() + piece.size() < room) text += piece;
  }
  return text;
}

}  // namespace plotvista
