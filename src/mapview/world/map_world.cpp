#include "mapview/world/map_world.h"

#include <cmath>
#include <vector>

#include "core/store/settings.h"
#include "mapstore/config/poi_category_list.h"
#include "mapstore/container/map_containers.h"
#include "mapstore/icons/icon_sets.h"
#include "mapview/world/layer_styles.h"
#include "platform/files/unreadable_files.h"

namespace plotvista {
namespace {

constexpr double kHalfTurn = kWorldWidth / 2;
constexpr double kQuarterTurn = kWorldWidth / 4;

Result<std::unique_ptr<MapWorld>> LoadWorld(std::string_view mainConfig) {
  Result<MapSet> set = LoadMapSet(mainConfig);
  if (!set) return set.Error();

  std::vector<ControlPoint> points;
  for (const CalibrationPoint& point : set->view.calibration) {
    points.push_back({{point.pixelX, point.pixelY}, point.world});
  }
  ViewTransform view;
  if (!view.CalibrateFromPoints(points)) return Failure{std::string(mainConfig) + " has a degenerate TRANSFORM"};
  view.SetMetricFactor(set->view.metricInfo);
  return std::make_unique<MapWorld>(std::move(*set), view);
}

}  // namespace

LatLon ToPosition(MapPoint world) {
  if (std::abs(world.x) >= kHalfTurn) world.x -= std::copysign(kWorldWidth, world.x);
  return {.latitude = ToRadians(-world.y), .longitude = ToRadians(world.x)};
}

MapWorld::MapWorld(MapSet set, const ViewTransform& view) : set_(std::move(set)), view_(view) {
  ComputeDetailLevelLimits();
  ApplyLayerStyleRules(set_);
  SwitchLayerStyleVariant(set_, ReadSettings(setting::MapPrimaryUsage));
  PoiCategoryList(set_.search).ApplyVisibility();
  ShowInitialView();
  UpdateLayerVisibility();
}

void MapWorld::SetRelief(std::unique_ptr<MapRelief> relief) {
  relief_ = std::move(relief);
  RefreshReliefView();
}

Point MapWorld::GeographicToScreen(LatLon position) const {
  MapPoint world = ToMapPoint(position);
  const double centre = ToMapPoint(viewCentre_).x;
  if (centre > kQuarterTurn && world.x < -kQuarterTurn) {
    world.x += kWorldWidth;
  } else if (centre < -kQuarterTurn && world.x > kQuarterTurn) {
    world.x -= kWorldWidth;
  }
  return view_.WorldToScreen(world);
}

bool MapWorld::HasRoutableDetailMap() const {
  return set_.maps.size() > 1 && set_.maps[1].type == MapType::StreetRoute;
}

bool MapWorld::PositionInsideMapBounds(LatLon position) const {
  if (!HasRoutableDetailMap()) return false;
  const MapRect& box = set_.maps[1].boundingBox;
  const MapPoint point = ToMapPoint(position);
  return box.min.x < point.x && point.x < box.max.x && box.min.y < point.y && point.y < box.max.y;
}

Result<std::unique_ptr<MapWorld>> CreateMapWorld(std::string_view mainConfig) {
  Result<std::unique_ptr<MapWorld>> world = LoadWorld(mainConfig);
  MapContainers& containers = MapContainers::Instance();
  if (world || !containers.Get(ContainerSlot::Detail)) return world;
  const std::string detailMap = FileNameOf(containers.Get(ContainerSlot::Detail)->Path());
  IconSets::Instance().Close(IconSetKind::DetailMap);
  containers.RefuseDetailMap();
  world = LoadWorld(mainConfig);
  if (world) ReportUnreadableFile(detailMap);
  return world;
}

}  // namespace plotvista
