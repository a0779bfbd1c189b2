#include "mapview/profile/elevation_profile.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/measures.h"
#include "base/text.h"
#include "core/geodesy/great_circle.h"
#include "core/store/settings.h"
#include "core/values/date_time.h"
#include "core/values/units.h"
#include "mapview/relief/elevations.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr int kPixelsPerSample = 2;
constexpr float kGridStepMetres = 20;
constexpr float kGridStepFeet = 100;
/// Metres: the ends of the stretch are sums, and must not miss the ends of the line by a rounding.
constexpr double kSlack = 1e-3;
/// A position counts as on the line within so many metres, or this share of its length.
constexpr double kNearDistance = 30;
constexpr double kNearShare = 0.01;

/// Metres: a nautical mile, a mile or a kilometre.
double MinimumSpan() {
  constexpr double kKilometre = 1000;
  const DistanceUnit unit = ReadSettings(setting::DistanceUnit);
  const bool inMiles =
      unit == DistanceUnit::NauticalMilesYards || unit == DistanceUnit::MilesFeet || unit == DistanceUnit::MilesYards;
  return inMiles ? 1.0 / UnitsOf(unit).large.perMetre : kKilometre;
}

/// How far `distance` lies from one point to the other, from 0 to 1.
double ShareBetween(const ProfilePoint& from, const ProfilePoint& to, double distance) {
  const double length = to.distance - from.distance;
  return length > 0 ? std::clamp((distance - from.distance) / length, 0.0, 1.0) : 0;
}

}  // namespace

ElevationProfile::ElevationProfile(ProfileLine line, int width, float fallback)
    : line_(std::move(line)), width_(width), span_(Length()) {
  if (line_.points.size() == 1) line_.points.push_back(line_.points.front());
  if (FollowsRelief()) SamplePoints(fallback);
  FindExtremes();
  ChooseGrid();
}

bool ElevationProfile::FollowsRelief() const { return line_.kind != ProfileLine::Kind::Track && HasReliefLayer(); }

void ElevationProfile::SamplePoints(float fallback) {
  for (ProfilePoint& point : line_.points) {
    const std::optional<int> elevation = SampleReliefElevation(point.position);
    complete_ = complete_ && elevation;
    point.elevation = fallback = elevation ? static_cast<float>(*elevation) : fallback;
  }
}

void ElevationProfile::FindExtremes() {
  std::vector<float> heights;
  for (const ProfilePoint& point : line_.points) heights.push_back(point.elevation);
  if (FollowsRelief()) {
    for (const double distance : VisibleSampleDistances()) {
      const std::optional<int> elevation = SampleReliefElevation(PositionAt(distance));
      complete_ = complete_ && elevation;
      if (elevation) heights.push_back(static_cast<float>(*elevation));
    }
  }
  minimum_ = std::ranges::min(heights);
  maximum_ = std::ranges::max(heights);
}

void ElevationProfile::ChooseGrid() {
  gridTop_ = (std::floor(maximum_ / kGridStepMetres) + 1) * kGridStepMetres;
  gridBottom_ = std::floor(minimum_ / kGridStepMetres) * kGridStepMetres;
  const AltitudeUnit unit = ReadSettings(setting::AltitudeUnit);
  if (unit == AltitudeUnit::Metres) return;
  const double step = static_cast<double>(kGridStepFeet) / UnitOf(unit).perMetre;
  gridTop_ = static_cast<float>((std::floor(gridTop_ / step) + 1) * step);
  gridBottom_ = static_cast<float>(std::floor(gridBottom_ / step) * step);
}

bool ElevationProfile::IsVisible(double distance) const { return std::abs(distance - Centre()) <= span_ / 2 + kSlack; }

void ElevationProfile::ShowAround(double centre, double span) {
  span_ = std::min(span, Length());
  start_ = std::clamp(centre - span_ / 2, 0.0, Length() - span_);
}

void ElevationProfile::ZoomIn() {
  if (span_ / 2 > MinimumSpan()) ShowAround(Centre(), span_ / 2);
}

void ElevationProfile::ZoomOut() { ShowAround(Centre(), span_ * 2); }

void ElevationProfile::Scroll(int pixels) { ShowAround(Centre() + span_ * pixels / width_, span_); }

std::size_t ElevationProfile::SegmentAt(double distance) const {
  const auto& points = line_.points;
  return std::ranges::upper_bound(points.begin() + 1, points.end() - 1, distance, {}, &ProfilePoint::distance) -
         points.begin() - 1;
}

LatLon ElevationProfile::PositionAt(double distance) const {
  const std::size_t segment = SegmentAt(distance);
  const ProfilePoint &from = line_.points[segment], &to = line_.points[segment + 1];
  const RouteLeg chord = ComputeDistanceBearing(from.position, to.position);
  return ProjectPosition(from.position, chord.length * ShareBetween(from, to, distance), chord.initialCourse);
}

float ElevationProfile::ElevationAt(double distance) const {
  const std::size_t segment = SegmentAt(distance);
  const ProfilePoint &from = line_.points[segment], &to = line_.points[segment + 1];
  if (!FollowsRelief()) {
    return std::lerp(from.elevation, to.elevation, static_cast<float>(ShareBetween(from, to, distance)));
  }
  const std::optional<int> elevation = SampleReliefElevation(PositionAt(distance));
  return std::clamp(elevation ? static_cast<float>(*elevation) : from.elevation, minimum_, maximum_);
}

std::vector<double> ElevationProfile::VisibleSampleDistances() const {
  const int steps = width_ / kPixelsPerSample;
  std::vector<double> distances;
  for (int step = 0; step <= steps; ++step) distances.push_back(start_ + span_ * step / steps);
  for (const ProfilePoint& point : line_.points) {
    if (IsVisible(point.distance)) distances.push_back(point.distance);
  }
  std::ranges::sort(distances);
  return distances;
}

std::vector<ElevationProfile::Sample> ElevationProfile::VisibleTerrain() const {
  std::vector<Sample> terrain;
  for (const double distance : VisibleSampleDistances()) terrain.push_back({distance, ElevationAt(distance)});
  return terrain;
}

const ProfilePoint& ElevationProfile::PointNearestCentre() const {
  return *std::ranges::min_element(std::views::reverse(line_.points), {},
                                   [this](const ProfilePoint& point) { return std::abs(point.distance - Centre()); });
}

float ElevationProfile::CentreElevation() const {
  return line_.kind == ProfileLine::Kind::Track ? PointNearestCentre().elevation : ElevationAt(Centre());
}

std::string ElevationProfile::Title() const {
  if (const std::optional<WeekTime> time = PointNearestCentre().time; time && time->week > 0) {
    return FormatProfileDateTime(*time);
  }
  if (line_.kind != ProfileLine::Kind::Route || span_ == Length()) return line_.title;
  const std::size_t first = SegmentAt(start_ + kSlack) + 1, last = SegmentAt(start_ + span_ - kSlack) + 1;
  return line_.title + ' ' + std::string(Text(first == last ? TextId::Leg : TextId::Legs)) +
         (first == last ? Format(" %zu", first) : Format(" %zu-%zu", first, last));
}

std::optional<double> ElevationProfile::DistanceOf(LatLon position) const {
  std::optional<double> found;
  double nearest = std::max(kNearDistance, kNearShare * Length());
  for (std::size_t i = 1; i < line_.points.size(); ++i) {
    const ProfilePoint &from = line_.points[i - 1], &to = line_.points[i];
    const RouteLeg chord = ComputeDistanceBearing(from.position, to.position);
    const RouteLeg away = ComputeDistanceBearing(from.position, position);
    const double along = away.length * std::cos(away.initialCourse - chord.initialCourse);
    const double share = chord.length > 0 ? std::clamp(along / chord.length, 0.0, 1.0) : 0;
    const double distance = std::lerp(from.distance, to.distance, share);
    const double gap = ComputeDistanceBearing(PositionAt(distance), position).length;
    if (gap < nearest) {
      nearest = gap;
      found = distance;
    }
  }
  return found;
}

}  // namespace plotvista
