#include "mapview/view/position_view.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/angles.h"
#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr double kOldestFixSeconds = 30;
constexpr float kLookAheadSeconds = 15;
constexpr float kShortestLookAhead = 50;
constexpr double kLookAheadCourseChange = ToRadians(1);
constexpr int kProposalsToAccept = 2;
constexpr double kFullTurn = 360;

/// Within [0, 360); 0 for what is no number.
double FoldDegrees(double degrees) {
  return std::isfinite(degrees) ? std::fmod(std::fmod(degrees, kFullTurn) + kFullTurn, kFullTurn) : 0;
}

double DegreesApart(double a, double b) { return std::abs(std::remainder(a - b, kFullTurn)); }

/// The course of the leg being navigated, in degrees; north without one.
double LegBearing() {
  std::optional<NavigationLeg> leg = GetGoToLeg();
  if (const std::optional<int> route = GetActiveRoute(); route && !leg) {
    leg = GetRoutePoint(*route, GetRouteCurrentPoint(*route).value_or(0));
  }
  if (leg) return ToDegrees(leg->leg.initialCourse);
  const std::optional<int> point = GetTrackBackPoint();
  const std::optional<RouteLeg> back = point ? ComputeTrackBackLeg(*point) : std::nullopt;
  return back ? ToDegrees(back->initialCourse) : 0;
}

bool IsFresh(const FixRecord& fix) {
  return HasStatus(Status::GpsTimeKnown) && GetGpsTime() - fix.time <= kOldestFixSeconds;
}

}  // namespace

int DirectionSymbol(double degrees) {
  constexpr double kDegreesPerMarker = kFullTurn / kNoDirectionMarker;
  return static_cast<int>(std::lround(std::trunc(FoldDegrees(degrees)) / kDegreesPerMarker)) % kNoDirectionMarker;
}

void RotationFilter::Propose(double degrees, int threshold) {
  ++proposals_;
  if (DegreesApart(degrees, lastCandidate_) >= threshold && std::exchange(ready_, false)) proposals_ = 0;
  lastCandidate_ = degrees;
  if (proposals_ >= kProposalsToAccept) Accept(degrees);
}

void RotationFilter::Accept(double degrees) {
  accepted_ = lastCandidate_ = degrees;
  proposals_ = 0;
  ready_ = true;
}

void RotationFilter::Applied() {
  Accept(accepted_);
  ready_ = false;
}

PositionView::PositionView(LatLon fallback) {
  const std::optional<FixRecord> fix = GetCurrentFix();
  position_ = fix ? GeodeticPosition{fix->position, fix->height} : GeodeticPosition{fallback};
}

bool PositionView::IsPolar() const { return std::abs(ToDegrees(position_.latLon.latitude)) > kPolarLatitude; }

bool PositionView::UpdatePositionView(MapOrientation orientation, bool cursorActive) {
  const bool forced = TakeMode({orientation, ReadSettings(setting::NorthReference), cursorActive});
  const std::optional<FixRecord> fix = GetCurrentFix();
  const std::optional<VelocityRecord> velocity = GetVelocityRecord();
  const bool located = fix && fix->mode != FixMode::NoPosition;
  const bool hasCourse = located && velocity && velocity->course && IsFresh(*fix);
  const std::optional<double> course = hasCourse ? std::optional(ToDegrees(*velocity->course)) : std::nullopt;
  if (located) position_ = {fix->position, fix->height};

  ProposeRotation(course, forced);
  const bool turned = TakeAcceptedRotation(located);
  marker_ = course ? DirectionSymbol(MarkerAngle(*course)) : kNoDirectionMarker;
  UpdateLookAhead(located ? velocity : std::nullopt);
  return turned;
}

bool PositionView::TakeMode(const Mode& now) {
  const Mode before = std::exchange(mode_, now);
  return now.orientation != before.orientation || now.north != before.north ||
         (before.cursorActive && !now.cursorActive);
}

void PositionView::ProposeRotation(std::optional<double> course, bool forced) {
  if (mode_.orientation == MapOrientation::NorthUp) return filter_.Accept(0);
  if (mode_.orientation == MapOrientation::CourseUp) return filter_.Accept(FoldDegrees(-LegBearing()));
  if (!course) return;
  if (forced) return filter_.Accept(FoldDegrees(-*course));
  // The map holds still under the cursor.
  if (!mode_.cursorActive) filter_.Propose(FoldDegrees(-*course), ReadSettings(setting::MapRotationThreshold));
}

bool PositionView::TakeAcceptedRotation(bool located) {
  const std::optional<double> accepted = filter_.Accepted();
  if (!accepted || IsPolar()) return false;
  const bool due = mode_.orientation == MapOrientation::NorthUp ? rotation_ != 0
                                                                : located && DegreesApart(*accepted, rotation_) >= 1;
  if (!due) return false;
  rotation_ = *accepted;
  filter_.Applied();
  return true;
}

double PositionView::MarkerAngle(double course) const {
  return mode_.orientation == MapOrientation::TrackUp && !mode_.cursorActive ? 0 : course + rotation_;
}

/// The point stays put while the unit approaches it, so that the names there can be read.
void PositionView::UpdateLookAhead(const std::optional<VelocityRecord>& velocity) {
  const bool moves = velocity && velocity->course && velocity->speed >= kSlowestMotion;
  if (!moves || !HasStatus(Status::PositionAvailable)) return lookAhead_.reset();
  if (lookAhead_ && std::abs(WrapToPi(*velocity->course - lookAhead_->course)) <= kLookAheadCourseChange) {
    const float left = ComputeDistanceFast(position_.latLon, lookAhead_->point);
    if (left >= kShortestLookAhead && left <= lookAhead_->distance) return;
  }
  const float distance = std::max(velocity->speed * kLookAheadSeconds, kShortestLookAhead);
  lookAhead_ = {ProjectPosition(position_.latLon, distance, *velocity->course), distance, *velocity->course};
}

}  // namespace plotvista
