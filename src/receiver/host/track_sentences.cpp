#include "receiver/host/track_sentences.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/text.h"
#include "core/geodesy/great_circle.h"
#include "core/store/track_log.h"
#include "core/text/number_parse.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"
#include "receiver/host/transfer_sentence.h"
#include "receiver/nmea/nmea_fields.h"

namespace plotvista {
namespace {

constexpr int kHeightWidth = 5;
constexpr long kGreatestHeight = 99999;
/// A hundredth of a nautical mile, in metres of the track's Mercator plane.
constexpr double kShortestStep = 18.52;
constexpr int kCentury = 2000;
constexpr std::size_t kThreePairs = 6;

std::string FormatTrackSentence(const TrackPoint& point, TrackForm form) {
  const TimeAndDate utc = FormatTimeAndDate(GpsToUtc(point.time));
  FormatSentence sentence("TRK");
  sentence.Position(point.Position()).Number(std::min(std::lround(point.height), kGreatestHeight), kHeightWidth);
  sentence.Text("M").Text(utc.time).Text("A");
  if (form == TrackForm::WithDate) sentence.Text("").Text(utc.date);
  return sentence.Finish();
}

bool StartsWithThreePairs(std::string_view field) {
  return field.size() >= kThreePairs && std::ranges::all_of(field.substr(0, kThreePairs), IsDigit);
}

int Pair(std::string_view field, std::size_t index) {
  return static_cast<int>(ParseDigits(field.substr(2 * index, 2)));
}

/// From "hhmmss.ss" and "ddmmyy" in UTC. The clock supplies the one that is empty.
std::optional<WeekTime> ScanGpsTime(std::string_view time, std::string_view date) {
  CalendarTime utc = GpsTimeToCalendar(GpsToUtc(GetGpsTime()));
  double fraction = 0;
  if (!time.empty()) {
    if (!StartsWithThreePairs(time)) return std::nullopt;
    utc.hour = Pair(time, 0);
    utc.minute = Pair(time, 1);
    utc.second = Pair(time, 2);
    fraction = ParseLeadingNumber(time.substr(kThreePairs));
    if (utc.hour > 23 || utc.minute > 59 || utc.second > 60 || fraction < 0 || fraction >= 1) return std::nullopt;
  }
  if (!date.empty()) {
    if (!StartsWithThreePairs(date)) return std::nullopt;
    utc.day = Pair(date, 0);
    utc.month = Pair(date, 1);
    utc.year = kCentury + Pair(date, 2);
    if (utc.month < 1 || utc.month > 12 || utc.day < 1 || utc.day > DaysInMonth(utc.year, utc.month))
      return std::nullopt;
  }
  return UtcToGps(CalendarToGpsTime(utc, fraction));
}

/// Such a point tells nothing new. But of another day, or as the end of a long stop, it is where the next leg begins.
bool IsNextToNewestPoint(LatLon position, WeekTime time) {
  const TrackExtent extent = GetTrackExtent();
  if (extent.count == 0) return false;
  const TrackPoint newest = *GetTrackPoint(extent.head);
  const float distance = ComputeDistanceFast(newest.Position(), position);
  return distance / std::cos(position.latitude) < kShortestStep && std::abs(time - newest.time) < kTrackGapSeconds / 2;
}

/// True for a point that the host has from here. The end of a long stop may have moved on since. Only the very place
/// counts then, as another unit may have been next to this one meanwhile.
bool HasPoint(LatLon position, WeekTime time) {
  constexpr double kTimeResolution = 0.01;    // Of a sentence, in seconds
  constexpr double kPlaceResolution = 1.852;  // And in metres
  const auto isThis = [=](const TrackPoint& point) {
    return std::abs(point.time - time) < kTimeResolution &&
           ComputeDistanceFast(point.Position(), position) < kShortestStep;
  };
  const auto stoodThere = [=](const TrackPoint& from, const TrackPoint& until) {
    return from.time < time && time < until.time && from.Position() == until.Position() &&
           ComputeDistanceFast(from.Position(), position) < kPlaceResolution;
  };
  const std::vector<TrackPoint> points = GetTrackPoints();
  return std::ranges::any_of(points, isThis) || std::ranges::adjacent_find(points, stoodThere) != points.end();
}

}  // namespace

std::vector<std::string> BuildTrackSentences(TrackForm form) {
  std::vector<std::string> sentences;
  for (const TrackPoint& point : GetTrackPoints()) sentences.push_back(FormatTrackSentence(point, form));
  return sentences;
}

bool ParseTrackSentence(std::string_view fields) {
  SentenceFields scanner(fields);
  const std::optional<LatLon> position = ScanPosition(scanner);
  const int height = ScanInteger(scanner.NextNmeaField());
  scanner.NextNmeaField();  // "M"
  const std::string_view timeOfDay = scanner.NextNmeaField();
  scanner.NextNmeaField();  // "A"
  scanner.NextNmeaField();  // always empty
  const std::optional<WeekTime> time = ScanGpsTime(timeOfDay, scanner.NextNmeaField());
  if (!time || !position || std::abs(position->latitude) >= kHalfPi || std::abs(position->longitude) > kPi)
    return false;

  const Lock lock = LockGlobalData();
  if (IsNextToNewestPoint(*position, *time) || HasPoint(*position, *time)) {
    SkipSentPoint();
  } else {
    AppendSentPoint({.position = *position, .height = static_cast<float>(height), .time = *time});
  }
  return true;
}

}  // namespace plotvista
