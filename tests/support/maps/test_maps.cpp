#include "tests/support/maps/test_maps.h"

#include <gtest/gtest.h>

#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

std::string BuiltMapName(ContainerSlot slot) { return slot == ContainerSlot::Base ? "basemap.vxb" : "detail00.imi"; }

template <typename T>
T ValueOf(Result<T> result) {
  EXPECT_TRUE(result) << result.Error().message;
  return result ? std::move(*result) : T();
}

}  // namespace

mkmap::Member ProfileMember(std::string name, std::string_view lines) {
  std::string text;
  for (const std::string_view line : Split(lines, '\n')) text.append(line).append("\r\n");
  return TextMember(std::move(name), text);
}

Members SmallestBaseMap() {
  constexpr std::size_t kEmptyIconSetSize = 36;
  constexpr std::string_view kProfile =
      "[LAYERS]\nNUMBER=1\n0=Borders borders 10 1 -1 "
      "1 17 1 17 1 17 1 17 1 17 1 17 1 17 1 17 1 17 1 17 1 17 1 17 1 17 1 17 1 17 BLACK SINGLE_LINE\n"
      "[TRANSFORMCOORD]\nTRANSFORM=2 0 0 -40 -40 383 383 40 40\nMETRICINFO=257500";
  Members members{{"meta.cfg"}, {"bbmp4bit.ics", Bytes(kEmptyIconSetSize)}, ProfileMember("lay_info.ini", kProfile)};
  AddLayer(members, "borders", {.mapId = 1, .kind = GeometryKind::Line, .unit = mkmap::kBaseMapUnit}, {});
  return members;
}

std::vector<mkmap::SourceFeature> ReadFeatures(const std::string& geoJson) {
  std::istringstream file(geoJson);
  std::vector<mkmap::SourceFeature> features;
  const auto read = mkmap::ReadGeoJson(file, [&](const auto& feature) { features.push_back(feature); });
  EXPECT_TRUE(read) << read.Error().message;
  return features;
}

Members ImportDetailMap(const std::string& geoJson) { return ImportDetailMap(ReadFeatures(geoJson)); }

Members ImportDetailMap(std::span<const mkmap::SourceFeature> features) {
  const auto table = ValueOf(mkmap::ParseLayerTable(ReadText(SourcePath("data/maps/detail_layers.txt"))));
  mkmap::MapBuilder builder(table, {});
  for (const mkmap::SourceFeature& feature : features) builder.Add(feature);
  return ValueOf(std::move(builder).Build());
}

Members MonacoMap() { return ImportDetailMap(ReadText(FieldDataPath("maps/monaco.geojson"))); }

void InstallBuiltMap(ContainerSlot slot) {
  WriteBytes(VolumeFolder(Volume::Internal).Path() / BuiltMapName(slot),
             ReadBytes(BuildPath("maps/" + BuiltMapName(slot))));
}

void MountBuiltMap(ContainerSlot slot) {
  InstallBuiltMap(slot);
  Result<File> file = OpenFileOnVolume(BuiltMapName(slot), Volume::Internal);
  ASSERT_TRUE(file) << file.Error().message;
  MapContainers::Instance().Set(slot, MapContainer::Open(std::move(*file)));
}

}  // namespace plotvista::test
