#include "mapview/relief/relief_layer.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/measures.h"
#include "core/store/settings.h"
#include "mapview/labels/label_segments.h"
#include "mapview/labels/street_name_placer.h"
#include "mapview/relief/relief_config.h"

namespace plotvista {
namespace {

/// Pixels. A shorter segment does not tell which way its contour runs.
constexpr int kShortestLabelledSegment = 4;
/// More than the image has pixels: only damaged heights or intervals get there.
constexpr int kMostSegments = 200'000;
constexpr double kLowestElevation = -10'000;

/// The contours of one drawing.
class ContourPainter {
 public:
  /// Also sets the tracer's interval. `origin` is the pixel from which the tracer counts.
  ContourPainter(ContourTracer& tracer, const ReliefLevel& level, int zoomLevel, Point origin)
      : settings_(level.Settings()),
        row_(*level.ParametersFor(zoomLevel)),
        origin_(origin),
        interval_(Interval()),
        base_(tracer.SetInterval(interval_)) {}

  void Draw(const ContourSegment& contour, MapPainter& painter, StreetNamePlacer& labels) {
    if (contour.level < 0) return;
    const Segment segment{ToPixel(contour.from), ToPixel(contour.to)};
    const bool isIndex = contour.level % kLevelsPerIndexContour == 0;
    painter.DrawLine(segment, kContourColour, isIndex && onLand_ ? 2 : 1);
    if (row_.labelFrequency != 0 && (isIndex || settings_.labelEveryContour))
      OfferLabel(segment, contour.level, labels);
  }

 private:
  /// Metres.
  double Interval() const {
    const int interval = metric_ ? row_.intervalMetres : row_.intervalFeet;
    if (!settings_.intervalFollowsZoom || interval < 1) return kDefaultContourInterval;
    return metric_ ? interval : interval * kMetresPerFoot;
  }

  Point ToPixel(ScreenOffset offset) const { return origin_ + RoundToPixel(MapPoint{offset.x, offset.y}); }

  /// The label stands beside its contour, which so stays unbroken.
  void OfferLabel(Segment segment, int level, StreetNamePlacer& labels) {
    const Point extent = segment.to - segment.from;
    int& count = segmentsSinceLabel_[level];
    if (++count < row_.labelFrequency || std::max(std::abs(extent.x), std::abs(extent.y)) < kShortestLabelledSegment) {
      return;
    }
    count = 0;
    const double metres = base_ + level * interval_;
    const long elevation = std::lround(metric_ ? metres : metres / kMetresPerFoot);
    if (elevation == 0) return;
    labels.AddCandidate(std::to_string(elevation), OrderSegmentForText(segment, labels.CharacterHeight() / 2));
  }

  const bool metric_ = ReadSettings(setting::DistanceUnit) == DistanceUnit::KilometresMetres;
  const bool onLand_ = ReadSettings(setting::MapPrimaryUsage) == MapUsage::Land;
  const ReliefLevelSettings& settings_;
  const ContourParameters& row_;
  const Point origin_;
  const double interval_;
  const double base_;
  std::map<int, int> segmentsSinceLabel_;  ///< By contour level.
};

bool OpenReliefLevels(const ProfileFile& profile, std::vector<ReliefLevel>& levels) {
  std::optional<std::vector<ReliefLevelSettings>> config = ReadReliefConfig(profile);
  if (!config) return false;
  for (ReliefLevelSettings& settings : *config) {
    std::optional<ReliefLevel> level = ReliefLevel::Open(std::move(settings));
    if (!level) return false;
    levels.push_back(std::move(*level));
  }
  return true;
}

}  // namespace

std::unique_ptr<ReliefLayer> ReliefLayer::Open(const ProfileFile& mainProfile) {
  std::vector<ReliefLevel> levels;
  const bool valid = OpenReliefLevels(ProfileFile::Open(kReliefConfigMember).value_or(ProfileFile()), levels) &&
                     OpenReliefLevels(mainProfile, levels);
  return valid && !levels.empty() ? std::make_unique<ReliefLayer>(std::move(levels)) : nullptr;
}

ReliefLayer::ReliefLayer(std::vector<ReliefLevel> levels) {
  for (ReliefLevel& level : levels) levels_.emplace_back(std::move(level));
}

void ReliefLayer::PrepareForZoom(const ViewTransform& view, int zoomLevel) {
  view_ = view;
  zoomLevel_ = zoomLevel;
  const auto level =
      std::ranges::find_if(levels_, [=](const Level& each) { return each.store.Level().ParametersFor(zoomLevel); });
  current_ = level == levels_.end() ? nullptr : &*level;
}

bool ReliefLayer::PrepareTracer() {
  if (!current_) return false;
  const ReliefLevel& level = current_->store.Level();
  const auto tileUnitsOf = [&](Point pixel) {
    const MapPoint world = view_.ScreenToWorld(pixel);
    return level.WorldToTileUnits(world.x, world.y);
  };
  const TilePoint origin = tileUnitsOf(rect_.TopLeft());
  const TileParallelogram area{origin, tileUnitsOf({rect_.right, rect_.top}) - origin,
                               tileUnitsOf({rect_.left, rect_.bottom}) - origin};
  if (!area.HasArea() || !level.ReliefLevelMeetsView(area.ParallelogramBox())) return false;
  current_->tracer.PrepareView({area, rect_.right - rect_.left, rect_.bottom - rect_.top});
  return true;
}

void ReliefLayer::Draw(MapPainter& painter, const ViewTransform& view, Rect rect, StreetNamePlacer& labels) {
  view_ = view;
  rect_ = rect;
  shown_ = PrepareTracer();
  if (!shown_ || !ReadSettings(setting::ShowTopoLines)) return;

  ContourPainter contours(current_->tracer, current_->store.Level(), zoomLevel_, rect.TopLeft());
  int segments = 0;
  current_->tracer.Trace([&](const ContourSegment& segment) {
    contours.Draw(segment, painter, labels);
    return ++segments < kMostSegments;
  });
}

std::optional<float> ReliefLayer::ElevationAt(MapPoint world) {
  if (!PrepareTracer()) return std::nullopt;
  const std::optional<double> metres =
      current_->tracer.ElevationAtPoint(current_->store.Level().WorldToTileUnits(world.x, world.y));
  return metres >= kLowestElevation ? std::optional<float>(*metres) : std::nullopt;
}

std::optional<int> ReliefLayer::SampleReliefElevation(MapPoint world) {
  return levels_.front().store.ElevationAt(world.x, world.y);
}

}  // namespace plotvista
