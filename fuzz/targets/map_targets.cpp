// Maps: a whole container; one member of a sound container, as its name and its content; a relief file; a relief tile.

#include "fuzz/targets/handheld.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/targets.h"
#include "mapstore/config/map_set.h"
#include "mapstore/elevation/elevation_tile_store.h"
#include "mapstore/map_store.h"
#include "tests/support/test_paths.h"
#include "tools/mkmap/encode/elevation_encoder.h"
#include "tools/mkmap/encode/icon_set_encoder.h"
#include "tools/mkmap/import/map_builder.h"

namespace plotvista::fuzz {
namespace {

using mkmap::Member;

constexpr std::string_view kVillage = R"({"type": "FeatureCollection", "features": [
  {"type": "Feature", "properties": {"landuse": "forest", "name": "Wood"}, "geometry": {"type": "Polygon",
   "coordinates": [[[9.9, 49.2], [9.92, 49.2], [9.92, 49.22], [9.9, 49.2]],
                   [[9.91, 49.202], [9.915, 49.202], [9.915, 49.206], [9.91, 49.202]]]}},
  {"type": "Feature", "properties": {"highway": "track", "name": "Mill Lane"}, "geometry": {"type": "LineString",
   "coordinates": [[9.9, 49.2], [9.901, 49.2005], [9.93, 49.21]]}},
  {"type": "Feature", "properties": {"place": "village", "name": "Ashby"},
   "geometry": {"type": "Point", "coordinates": [9.905, 49.205]}},
  {"type": "Feature", "properties": {"natural": "peak", "name": "Beacon"},
   "geometry": {"type": "Point", "coordinates": [9.91, 49.21]}}]})";
constexpr MapPoint kInVillage{9.91, -49.205};

const std::vector<Member>& SoundMembers() {
  static const std::vector<Member> members =
      *mkmap::BuildMap(*mkmap::ParseGeoJson(kVillage),
                       *mkmap::ParseLayerTable(test::ReadText(test::SourcePath("data/maps/detail_layers.txt"))),
                       {.slot = ContainerSlot::Base});
  return members;
}

/// A device with this file as its base map.
struct MountedMap : Handheld {
  explicit MountedMap(ByteSpan container) {
    Store("map", container);
    store.containers.Set(ContainerSlot::Base,
                         MapContainer::Open(std::move(*OpenFileOnVolume("map", Volume::Internal))));
  }

  MapStore store;
};

/// Gives the number that have a name.
int ReadFeatures(MapSet& set, const MapQuerySpec& query) {
  int named = 0;
  if (!set.databases->BeginQuery(query)) return named;
  while (const std::optional<std::size_t> layer = set.databases->NextMap()) {
    while (const FeatureReader* feature = set.databases->NextFeature()) {
      feature->NearestPoint(kInVillage, NearestMode::Surface);
      feature->DistanceSquared(kInVillage);
      set.databases->ReadFeature(feature->Address());
      set.search.IsPoiObjectShown(*layer, *feature);
      named += set.search.ReadFeatureName(*layer, *feature).has_value();
    }
  }
  return named;
}

void ReadNames(SearchTable& table) {
  constexpr std::uint32_t kMostRecords = 20;
  table.FindFirstFrom("M");
  for (std::uint32_t number = 1; number <= std::min(table.RecordCount(), kMostRecords); ++number)
    table.ReadRecord(number);
}

bool ReadContainer(ByteSpan container) {
  const MountedMap map(container);
  if (OpenIconSetFile(IconSetKind::BaseMap, kBaseIconsMember)) {
    for (int position = 0; position < 4; ++position) ReadIconImage(IconSetKind::BaseMap, position);
  }
  Result<MapSet> set = LoadMapSet();
  if (!set) return false;

  const int named = ReadFeatures(*set, {{{-180, -90}, {180, 90}}});
  for (const QueryMode mode : {QueryMode::Meets, QueryMode::At})
    ReadFeatures(*set, {{{9.9, -49.21}, kInVillage}, mode});
  for (std::size_t i = 0; i < set->search.TableCount(); ++i) ReadNames(set->search.Table(i));
  return named > 0;
}

std::vector<Bytes> MakeContainerSeeds() { return {*mkmap::EncodeContainer(SoundMembers())}; }

bool ReadMember(ByteSpan input) {
  const ByteSpan name = SplitPieces(input).front();
  std::vector<Member> members = SoundMembers();
  std::erase_if(members, [&](const Member& member) { return member.name == AsText(name); });
  members.push_back(
      {std::string(AsText(name)), ToBytes(input.subspan(std::min(input.size(), name.size() + kSeparator.size())))});
  const Result<Bytes> container = mkmap::EncodeContainer(members);
  return container && ReadContainer(*container);
}

std::vector<Bytes> MakeMemberSeeds() {
  std::vector<Member> members = SoundMembers();
  const MapIcon icon{.width = 8, .height = 2, .bitsPerPixel = 4, .image = Bytes(8, 0x12), .mask = Bytes(8, 0xFF)};
  members.push_back({std::string(kBaseIconsMember), *mkmap::EncodeIconSet(std::array{icon})});

  std::vector<Bytes> seeds;
  for (const Member& member : members) Append(seeds.emplace_back(JoinTexts({member.name})), member.content);
  return seeds;
}

// Relief: one tile of 1/8 degree, south-east of 0 N 0 E.

bool ReadReliefFile(ByteSpan input) {
  const MountedMap map(*mkmap::EncodeContainer(std::array{Member{"relief", ToBytes(input)}}));
  std::optional<ReliefLevel> level = ReliefLevel::Open({.fileNames = {"relief"}});
  if (!level) return false;
  ElevationTileStore store(std::move(*level));
  const ElevationFileHeader header = ElevationTileFile::Open("relief")->Header();
  store.ElevationAt(header.cornerX, header.cornerY);
  return store.ElevationAt(0.01, 0.01).has_value();
}

std::vector<Bytes> MakeReliefFileSeeds() {
  const auto slope = [](double longitude, double) { return static_cast<std::int16_t>(300 + 1024 * longitude); };
  return {*mkmap::EncodeElevationFile({1440, 720, 1440, 720}, 1.0 / 1024, slope)};
}

bool ReadReliefTile(ByteSpan input) {
  ElevationTile tile;
  return DecodeTileStream(input, tile);
}

std::vector<Bytes> MakeReliefTileSeeds() {
  ElevationTile tile{};
  tile[kTileSize + 1] = 300;
  return {mkmap::EncodeTileStream(tile)};
}

}  // namespace

const Target kMapContainer{"map-container", ReadContainer, MakeContainerSeeds, 200};
const Target kMapMember{"map-member", ReadMember, MakeMemberSeeds, 200};
const Target kReliefFile{"relief-file", ReadReliefFile, MakeReliefFileSeeds, 100};
const Target kReliefTile{"relief-tile", ReadReliefTile, MakeReliefTileSeeds, 200};

}  // namespace plotvista::fuzz
