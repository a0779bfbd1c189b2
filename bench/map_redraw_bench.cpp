// A full redraw of the map image, centred on Monaco, at every zoom level. With 100 copies of the town in the detail
// map, 99 of them out of sight, it should take little longer than with one. The first redraw also fills the caches,
// and is given apart.

#include <benchmark/benchmark.h>

#include <ctime>
#include <map>

#include "mapview/render/map_image.h"
#include "tests/support/map_world/test_map_world.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

constexpr std::string_view kMonacoSource = "maps/monaco.geojson";
constexpr int kCopiesInRow = 10;
/// In degrees: more than the widest view in which a detail map is drawn.
constexpr double kCopySpacing = 0.3;

mkmap::SourceFeature Moved(mkmap::SourceFeature feature, MapPoint offset) {
  const auto move = [offset](mkmap::MapPath& path) {
    for (MapPoint& point : path) point = point + offset;
  };
  move(feature.points);
  std::ranges::for_each(feature.lines, move);
  for (auto& rings : feature.polygons) std::ranges::for_each(rings, move);
  return feature;
}

Members BuildMonacoCopies(int copies) {
  const auto town = ReadFeatures(ReadText(FieldDataPath(kMonacoSource)));
  std::vector<mkmap::SourceFeature> features;
  for (int copy = 0; copy < copies; ++copy) {
    const MapPoint offset = ToExact({copy % kCopiesInRow, copy / kCopiesInRow}) * kCopySpacing;
    for (const mkmap::SourceFeature& feature : town) features.push_back(Moved(feature, offset));
  }
  return ImportDetailMap(features);
}

const Members& MonacoCopies(int copies) {
  static std::map<int, Members> maps;
  if (!maps.contains(copies)) maps[copies] = BuildMonacoCopies(copies);
  return maps[copies];
}

void RedrawMonaco(benchmark::State& state) {
  if (!std::filesystem::exists(FieldDataPath(kMonacoSource))) return state.SkipWithError("no field data");
  TestMapWorld maps;
  MountBuiltMap(ContainerSlot::Base);
  MountContainer(MonacoCopies(static_cast<int>(state.range(0))), ContainerSlot::Detail);
  MapWorld& world = maps.Load();
  maps.Show(kMonacoCentre, static_cast<int>(state.range(1)));

  MapImage image(world);
  const auto redraw = [&] {
    world.UpdateLayerVisibility();
    image.RebuildMapImage();
  };
  const std::clock_t start = std::clock();
  redraw();
  state.counters["first_ms"] = static_cast<double>(std::clock() - start) * 1000 / CLOCKS_PER_SEC;
  for (auto _ : state) redraw();
}

BENCHMARK(RedrawMonaco)
    ->ArgNames({"copies", "level"})
    ->ArgsProduct({{1, kCopiesInRow* kCopiesInRow}, benchmark::CreateDenseRange(1, ScaleLevels::kLastLevel, 1)})
    ->Iterations(50)
    ->Repetitions(7)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace plotvista::test
