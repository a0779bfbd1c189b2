#include "receiver/host/route_sentences.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "core/editing/route_editing.h"
#include "core/store/route_store.h"
#include "core/store/waypoint_icons.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"
#include "receiver/host/transfer_sentence.h"
#include "receiver/host/waypoint_sentences.h"

namespace plotvista {
namespace {

constexpr int kPointsPerSentence = 2;
// The types of sentence. The unit keeps no route messages.
constexpr char kPointsType = 'c';
constexpr char kMessageType = 'm';

void AppendRouteSentences(std::vector<std::string>& sentences, int index, RouteRecord route) {
  if (route.reversed) std::ranges::reverse(route.points);
  const int total = route.LegCount() / kPointsPerSentence + 1;
  std::size_t point = 0;
  for (int number = 1; number <= total; ++number) {
    FormatSentence sentence("RTE");
    sentence.Number(total).Number(number).Text({&kPointsType, 1}).Number(index + 1);
    for (int i = 0; i < kPointsPerSentence; ++i, ++point) {
      const auto waypoint = point < route.points.size() ? GetWaypoint(route.points[point].slot) : std::nullopt;
      if (waypoint) {
        sentence.Text(waypoint->name).Text(GetWaypointIconCode(waypoint->symbol).substr(0, 1));
      } else {
        sentence.Text("").Text("");
      }
    }
    sentences.push_back(sentence.Finish());
  }
}

bool IsIconCode(std::string_view field) {
  return !field.empty() && field.size() <= 2 && std::ranges::all_of(field, IsLower);
}

bool IsPossibleLeg(std::optional<int> from, int to) {
  return from &&
         ComputeDistanceBearing(GetWaypoint(*from)->position, GetWaypoint(to)->position).length > kShortestRouteLeg;
}

bool IsRouteThrough(const RoutePoints& points) {
  for (int route = 0; route < kRouteCount; ++route) {
    if (GetRoutePoints(route) == points) return true;
  }
  return false;
}

/// Whether a route has two of the points, as one that has been laid out anew would.
bool IsRouteThroughTwoOf(const RoutePoints& points) {
  const auto isOneOf = [&points](RoutePointRef point) { return std::ranges::count(points, point) > 0; };
  for (int route = 0; route < kRouteCount; ++route) {
    if (std::ranges::count_if(GetRoutePoints(route), isOneOf) >= 2) return true;
  }
  return false;
}

}  // namespace

std::vector<std::string> BuildRouteSentences() {
  std::vector<std::string> sentences;
  for (int index = 0; index < kRouteCount; ++index) {
    const Lock lock = LockGlobalData();
    if (const std::optional<RouteRecord> route = GetRoute(index)) AppendRouteSentences(sentences, index, *route);
  }
  return sentences;
}

bool DeleteRouteByIndex(std::string_view fields) {
  const std::optional<int> index = ParseNumber<int>(Trim(SentenceFields(fields).NextNmeaField()));
  const Lock lock = LockGlobalData();
  if (!index || !GetRoute(*index)) return false;
  ClearRoute(*index);
  return true;
}

bool RouteUpload::ParseRouteSentence(std::string_view fields) {
  if (!fields.empty() && fields == lastContinuation_) return true;
  lastContinuation_.clear();
  const Lock lock = LockGlobalData();
  if (TakeSentence(fields)) return true;
  series_.reset();
  return false;
}

bool RouteUpload::TakeSentence(std::string_view fields) {
  SentenceFields scanner(fields);
  const int total = ScanInteger(scanner.NextNmeaField());
  const int number = ScanInteger(scanner.NextNmeaField());
  const std::string_view type = scanner.NextNmeaField();
  const int route = ScanInteger(scanner.NextNmeaField()) - 1;
  if (route < 0 || route >= kRouteCount || (type.starts_with(kMessageType) && total <= 1)) return false;

  if (number == 1) {
    if (taken_ == Taken::Replace) ClearRoute(route);
    series_ = Series{.route = route};
  }
  const bool inSeries = series_ && series_->route == route;
  if (!type.empty()) {
    if (type.front() != kPointsType || !inSeries || number != series_->lastNumber + 1) return false;
    if (!TakePoints(scanner)) return false;
  }
  if (!inSeries) return true;

  series_->lastNumber = number;
  if (number == total && !Commit()) return false;
  if (number > 1) lastContinuation_ = fields;
  return true;
}

/// Each name may be followed by its icon, which the waypoint has already.
bool RouteUpload::TakePoints(SentenceFields& names) {
  std::vector<std::string>& points = series_->points;
  for (std::string_view field = names.NextNmeaField(); !field.empty();) {
    if (points.size() == kMaxRoutePoints) return false;
    const std::optional<int> slot = FindUploadedWaypoint(field);
    if (!slot || (!points.empty() && !IsPossibleLeg(FindWaypointByName(points.back()), *slot))) return false;
    points.emplace_back(GetWaypointName(*slot)->View());
    field = names.NextNmeaField();
    if (IsIconCode(field)) field = names.NextNmeaField();
  }
  return true;
}

/// A series without a leg leaves the route empty, and is no failure.
bool RouteUpload::Commit() {
  const Series series = *std::exchange(series_, std::nullopt);
  RoutePoints points;
  for (const std::string& name : series.points) {
    const std::optional<int> slot = FindWaypointByName(name);
    if (!slot) return false;
    points.push_back({*slot});
  }
  if (points.size() < 2) return true;
  if (taken_ != Taken::Replace && IsRouteThrough(points)) return true;
  const auto isAvoided = [this](const std::string& name) { return std::ranges::count(avoided_, name) > 0; };
  if (std::ranges::any_of(series.points, isAvoided)) return hasLeftOut_ = true;
  std::optional<int> route = series.route;
  if (GetRoute(*route)) {
    if (taken_ == Taken::Skip && IsRouteThroughTwoOf(points)) return true;
    // With `Replace`, the user has taken the emptied route meanwhile.
    route = taken_ == Taken::Replace ? std::nullopt : FindFreeRoute();
  }
  return route && BuildRoute(*route, points) && SetRouteCurrentPoint(*route, 0);
}

}  // namespace plotvista
