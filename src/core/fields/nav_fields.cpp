#include "core/fields/nav_fields.h"

#include <algorithm>
#include <cmath>

#include "base/measures.h"
#include "base/text.h"
#include "core/coords/coordinate_system.h"
#include "core/fields/status_texts.h"
#include "core/geodesy/great_circle.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "core/text/number_format.h"
#include "core/text/unit_glyphs.h"
#include "core/values/date_time.h"
#include "core/values/headings.h"
#include "core/values/lengths.h"
#include "core/values/units.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr const char* kNoTime = "- - : - -";

constexpr NavFieldChoice kNavFieldNameTable[] = {
    {TextId::Bearing, NavFieldKind::Bearing},
    {TextId::Distance, NavFieldKind::Distance},
    {TextId::FieldSpeed, NavFieldKind::Speed},
    {TextId::FieldHeading, NavFieldKind::Heading},
    {TextId::Vmg, NavFieldKind::Vmg},
    {TextId::Cts, NavFieldKind::Cts},
    {TextId::Eta, NavFieldKind::Eta},
    {TextId::Ete, NavFieldKind::Ete},
    {TextId::Xte, NavFieldKind::Xte},
    {TextId::Turn, NavFieldKind::Turn},
    {TextId::Elevation, NavFieldKind::Elevation},
    {TextId::Time, NavFieldKind::Time},
    {TextId::Date, NavFieldKind::Date},
    {TextId::Epe, NavFieldKind::Epe},
    {TextId::AvgSpeed, NavFieldKind::AverageSpeed},
    {TextId::MaxSpeed, NavFieldKind::MaxSpeed},
};

static_assert(std::ranges::all_of(kNavFieldNameTable,
                                  [](const NavFieldChoice& choice) {
                                    return setting::PositionPageFields[0].Accepts(choice.kind);
                                  }),
              "a stored field outside the setting's bounds reads as the factory value");

std::optional<WaypointRecord> Target() {
  const auto slot = GetTargetWaypoint();
  return slot ? GetWaypoint(*slot) : std::nullopt;
}

/// Copies of the stores. The current fix may be from an earlier run; the recent one is from this run.
struct Inputs {
  std::optional<FixRecord> fix = GetCurrentFix();
  std::optional<FixRecord> recentFix = GetRecentFix(0);
  std::optional<VelocityRecord> velocity = GetVelocityRecord();
  std::optional<NavigationData> navigation = GetNavigationData();
  std::optional<WaypointRecord> target = fix ? Target() : std::nullopt;
  TripStatistics trip = GetTripStatistics();

  bool Navigating() const { return target && navigation; }
  RouteLeg ToTarget() const { return ComputeDistanceBearing(fix->position, target->position); }
};

const DistanceUnits& Units() { return UnitsOf(ReadSettings(setting::DistanceUnit)); }

std::string InvalidSpeed() { return FormatSpeedField(std::nullopt); }

std::string HeadingAt(const FixRecord& fix, float angle) {
  return FormatHeading(angle, GetMagneticVariation(fix.position));
}

std::string CourseOverGround(const std::optional<FixRecord>& fix, const std::optional<VelocityRecord>& velocity) {
  return fix && velocity && velocity->course ? HeadingAt(*fix, *velocity->course) : FormatInvalidHeading();
}

std::string ClockTime(WeekTime gps) {
  const DateTimeText time = FormatGpsDateTime(gps);
  std::string text = time.hour + ':' + time.minute;
  if (time.suffix == "AM") text += glyph::kAm;
  if (time.suffix == "PM") text += glyph::kPm;
  return text;
}

/// "Jun21"
std::string MonthAndDay(WeekTime gps) {
  DateTimeText date = FormatGpsDateTime(gps);
  for (char& letter : std::span(date.month).subspan(1)) letter = ToLower(letter);
  return date.month + date.day;
}

std::string TimeToGo(float seconds) {
  constexpr int kShownInSeconds = 300;
  if (!(seconds > 0 && seconds < kLongestShownDuration + 1)) return kNoTime;
  const int whole = static_cast<int>(seconds);
  if (whole < kShownInSeconds) return Format("%03ds", whole);
  return Format("%02d:%02d", whole / kSecondsPerHour, whole / kSecondsPerMinute % kMinutesPerHour);
}

std::string CrossTrack(const NavigationData& navigation) {
  const DistanceUnits& units = Units();
  const char side = navigation.leftOfTrack ? 'L' : 'R';
  if (units.IsShort(navigation.crossTrack)) {
    return FormatNumber(units.small.perMetre * navigation.crossTrack, "4") + units.small.glyph + side;
  }
  const float large = std::min(units.large.perMetre * navigation.crossTrack, 99.9f);
  return FormatNumber(large, large < 9.99 ? "4.2" : "4.1") + units.large.glyph + side;
}

std::string OdometerText(double metres) {
  const LengthUnit& unit = Units().large;
  return FormatNumber(std::clamp(unit.perMetre * metres, 0.0, 9999.9), "06.1") + unit.glyph;
}

std::string TripDistanceText(double metres) {
  const LengthUnit& unit = Units().large;
  const double value = std::clamp(unit.perMetre * metres, 0.0, 99999.0);
  constexpr std::pair<double, const char*> kPatternUpTo[] = {
      {9.5, "05.3"}, {99.5, "05.2"}, {999.5, "05.1"}, {9999.499, "04"}};
  for (const auto& [limit, pattern] : kPatternUpTo) {
    if (value <= limit) return FormatNumber(value, pattern) + unit.glyph;
  }
  return FormatNumber(value, "05") + unit.glyph;
}

double AverageSpeedOf(const TripStatistics& trip) { return trip.movingTime > 0 ? trip.distance / trip.movingTime : 0; }

std::string TimerText(int seconds) {
  return FormatNumber(seconds / kSecondsPerMinute, "02") + ':' + FormatNumber(seconds % kSecondsPerMinute, "02");
}

std::string StopwatchText(const TripStatistics& trip) {
  const double running = trip.stopwatchStart ? GetGpsTimeDouble() - *trip.stopwatchStart : 0;
  return FormatHoursMinutesSeconds(std::round(trip.stopwatchAccumulated + running));
}

}  // namespace

std::optional<std::string> FormatNavField(NavFieldKind kind) {
  using enum NavFieldKind;
  const Inputs in;
  switch (kind) {
    case Bearing: return in.target ? HeadingAt(*in.fix, in.ToTarget().initialCourse) : FormatInvalidHeading();
    case Distance: return in.target ? FormatTargetDistance(in.ToTarget().length) : FormatInvalidDistance();
    case Speed: return in.recentFix && in.velocity ? FormatSpeedField(in.velocity->speed) : InvalidSpeed();
    case Heading: return CourseOverGround(in.fix, in.velocity);
    case Course: return CourseOverGround(in.recentFix, in.velocity);
    case Vmg: return in.Navigating() ? FormatSpeedField(in.navigation->vmg) : InvalidSpeed();
    case Cts:
      if (!in.Navigating()) return FormatInvalidHeading();
      return HeadingAt(*in.fix, ComputeCourseToSteer(*in.navigation, in.fix->position));
    case Eta:
      if (!in.navigation || in.navigation->eta == 0) return kNoTime;
      return ClockTime({in.navigation->time.week, in.navigation->eta});
    case Ete: return in.navigation ? TimeToGo(in.navigation->timeToGo) : kNoTime;
    case Xte: return in.Navigating() ? CrossTrack(*in.navigation) : FormatInvalidDistance();
    case Turn:
      if (!in.Navigating() || !in.recentFix || !in.velocity || !in.velocity->course) return FormatInvalidTurn();
      return FormatTurnField(in.navigation->bearing, *in.velocity->course);
    case Elevation: return FormatAltitude(in.fix ? ToDisplayDatum({in.fix->position, in.fix->height}).height : 0);
    case Time: return ClockTime(GetGpsTime());
    case Date: return MonthAndDay(GetGpsTime());
    case Epe: return FormatAccuracyField();
    case AverageSpeed: return in.velocity ? FormatSpeedField(AverageSpeedOf(in.trip)) : InvalidSpeed();
    case MaxSpeed: return in.velocity ? FormatSpeedField(in.trip.maxSpeed) : InvalidSpeed();
    case TripOdometer: return OdometerText(in.trip.tripOdometer);
    case Odometer: return OdometerText(in.trip.odometer);
    case TripDistance: return TripDistanceText(in.trip.distance);
    case MovingTime: return FormatHoursMinutesSeconds(in.trip.movingTime);
    case Timer: return TimerText(in.trip.timerSeconds);
    case Stopwatch: return StopwatchText(in.trip);
    case Blank: return "";
    case None: break;
  }
  return std::nullopt;
}

std::span<const NavFieldChoice> NavDataFieldChoices() { return kNavFieldNameTable; }

float ComputeCourseToSteer(const NavigationData& navigation, LatLon position) {
  const RouteLeg leg = ComputeDistanceBearing(navigation.from, navigation.target);
  const float alongLeg = std::abs(navigation.distance * std::cos(navigation.bearing - leg.initialCourse));
  const LatLon aim = ProjectPosition(navigation.target, alongLeg / 2, leg.reverseCourse);
  return ComputeDistanceBearing(position, aim).initialCourse;
}

}  // namespace plotvista
