// Maps: a whole container; and one member of a sound container, as its name and its content. The data files of the
// names and the compiled profiles are in the forms of sealed_members.h.

#include "fuzz/targets/mounted_map.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/sealed_members.h"
#include "fuzz/targets/targets.h"
#include "fuzz/targets/village_map.h"
#include "mapstore/config/map_set.h"

namespace plotvista::fuzz {
namespace {

using mkmap::Member;

constexpr MapRect kVillageView{{9.9, -49.21}, kInVillage};

/// Gives the number that have a name.
int ReadFeatures(MapSet& set, const MapQuerySpec& query) {
  int named = 0;
  if (!set.databases->BeginQuery(query)) return named;
  while (const std::optional<std::size_t> layer = set.databases->NextMap()) {
    while (const FeatureReader* feature = set.databases->NextFeature()) {
      feature->NearestPoint(kInVillage, NearestMode::Surface);
      feature->DistanceSquared(kInVillage);
      set.databases->ReadFeature(feature->Address());
      feature->IntersectsRect(kVillageView);
      if (feature->Kind() == GeometryKind::Box) set.search.ReadTextFeatureObject(feature->Subtype(), 1);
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

/// What the renderer does before it draws.
void ChooseLayers(MapSet& set) {
  constexpr int kLevel = 3;
  for (MapInfo& map : set.maps) map.UpdateVisibility(kVillageView, kLevel);
  set.layerControls.SelectForView(set.maps, kVillageView, kLevel, false);
  set.layerControls.ApplySelection(set.maps, set.layers, *set.databases);
  for (const MapInfo& map : set.maps) {
    for (const DrawPass pass : {DrawPass::Ordinary, DrawPass::Symbols, DrawPass::Boxes}) {
      if (const auto layers = map.BeginDrawPass(pass))
        ReadFeatures(set, {kVillageView, QueryMode::Meets, layers->first, layers->count});
    }
  }
}

bool ReadContainer(ByteSpan container) {
  constexpr int kNamesInVillage = 4;
  const MountedMap map(container);
  if (OpenIconSetFile(IconSetKind::BaseMap, kBaseIconsMember)) {
    for (int position = 0; position < 4; ++position) ReadIconImage(IconSetKind::BaseMap, position);
  }
  Result<MapSet> set = LoadMapSet();
  if (!set) return false;

  set->search.RefreshEnabledCodes(set->layers);
  const int named = ReadFeatures(*set, {{{-180, -90}, {180, 90}}});
  ReadFeatures(*set, {kVillageView, QueryMode::At});
  ChooseLayers(*set);
  for (std::size_t i = 0; i < set->search.TableCount(); ++i) ReadNames(set->search.Table(i));
  return named >= kNamesInVillage;
}

std::vector<Bytes> MakeContainerSeeds() { return {*mkmap::EncodeContainer(VillageMembers())}; }

bool IsPagedFile(std::string_view name) { return name.find(".d0") != name.npos; }

/// The member, and its companion if it has one.
std::vector<Member> SealMember(const std::string& name, ByteSpan content) {
  if (IsPagedFile(name)) return PackPages(name, content);
  return {{name, name.ends_with(".dat") ? SealCompiledProfile(content) : ToBytes(content)}};
}

bool ReadMember(ByteSpan input) {
  const std::string name(AsText(SplitPieces(input).front()));
  std::vector<Member> members =
      SealMember(name, input.subspan(std::min(input.size(), name.size() + kSeparator.size())));
  for (const Member& sound : VillageMembers()) {
    if (std::ranges::count(members, sound.name, &Member::name) == 0) members.push_back(sound);
  }
  const Result<Bytes> container = mkmap::EncodeContainer(members);
  return container && ReadContainer(*container);
}

std::vector<Bytes> MakeMemberSeeds() {
  std::vector<Bytes> seeds;
  const auto add = [&](std::string_view name, ByteSpan content) {
    Append(seeds.emplace_back(JoinTexts({name})), content);
  };
  for (const auto& [name, content] : VillageMembers()) {
    add(name, IsPagedFile(name) ? UnpackPages(content) : content);
    if (name == kMainConfigMember) add("lay_info.dat", CompileProfile(AsText(content)));
  }
  return seeds;
}

}  // namespace

const Target kMapContainer{"map-container", ReadContainer, MakeContainerSeeds, 200};
const Target kMapMember{"map-member", ReadMember, MakeMemberSeeds, 400};

}  // namespace plotvista::fuzz
