#include "fuzz/targets/village_map.h"

#include "fuzz/targets/pieces.h"
#include "mapstore/icons/icon_set_reader.h"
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
  {"type": "Feature", "properties": {"highway": "track"}, "geometry": {"type": "LineString",
   "coordinates": [[9.9, 49.2], [9.9001, 49.2001], [9.9003, 49.2001], [9.9003, 49.2004]]}},
  {"type": "Feature", "properties": {"place": "village", "name": "Ashby"},
   "geometry": {"type": "Point", "coordinates": [9.905, 49.205]}},
  {"type": "Feature", "properties": {"natural": "peak", "name": "Beacon"},
   "geometry": {"type": "Point", "coordinates": [9.91, 49.21]}}]})";

constexpr std::string_view kBaseLayers = R"(group | Parks | searched
areas | Woods | Parks | GREEN | SOLID_FILL | 1-8 | 1-6 | landuse=forest
points | Names | Parks | BLACK | TEXT_POINT | 1-8 | 1-6 | place=village
lines | Paths | Parks | BROWN | TRAIL_LINE | 1-8 | 1-6 | highway=track
)";

constexpr std::string_view kDetailLayers = R"(group | Streets | streets
group | Cities | cities
lines  | Tracks   | Streets | BROWN | TRAIL_LINE    | 1-5 | along 1-4 | highway=track
points | Villages | Cities  | BLACK | MEDIUM_CITIES | 1-8 | 1-7       | place=village
pois | Landmarks | 1-5
category | Summits | SUMMIT
  kind | Summit | natural=peak
)";

/// Keys that other maps have and our map maker never writes, each behind the line that it is to follow.
constexpr std::pair<std::string_view, std::string_view> kMoreKeys[] = {
    {"[LAYERS]", "ORDERDRAW=1 0\rS_LAYS=1 1\rTOT_INSP_ORDER=2 0 1\rHELP_INDEX=0"},
    {"[GROUPS]",
     "0_ADD_FLDS=1 ZIP\r0_PREFIXES=1 N\r0_SUFFIXES=1 W\r0_TYPES=# meta.cfg\rABB_NUM=11 10\rABB_LIST=ON QC\r"
     "NEW_DB_FLD_LOGIC=1"},
    {"[MAP_INFO]", "MAP_ID=7\rMAPTYPE=STR_ROUTE\rIS_ADD=0\rREGION=3 9 -49 11 -49 10 -50"},
    {"[TRANSFORMCOORD]", "INITIAL_CENTER=9 10 -50 -49"},
};
constexpr std::string_view kMoreSections =
    "[COLORS4BITS]\rLAY_COLOR=1 0 BLUE SOLID_FILL\rATTR2POINT=1 7 MARINA\rATTR2LINE=1 2 DOT_LINE\r"
    "ATTR2AREA=1 3 NO_FILL\rMYCOLORS=1 1 15 0 0\r[MARINE_MODE]\rLAY_COLOR4BITS=1 0 RED 5\rBKCOLOR4BITS=CYAN\r"
    "[DYNA_LBLS_ACLV_INFO]\rREDUNDANCY_LBLS_LAYS=1 0\rFORBIDDEN_SEM_TYPES=1 0 1 4\rHIGHWAY_SHIELDS=1 2 US_STATE_SHLD\r"
    "[SYMBOLS]\rSUPERLAYER_OFF=1\rNAVAIDS_RNG=3 FLOAT_BUOY\r"
    "[LAYER_CTRL]\rNUM_MAPS=1\rSCREEN_CENTER_REF=1\rMAP0=0 9 9 10 49 50 0 1\r"
    "[TABLES]\rZIP_TABLE=1 0\rMARINE_TABLE=1 0\rEXTENDED_ADDR_INFO=1 0\r[SIMPLE_ADDRESS_INFO]\rINFO=1 6 7\r"
    "[FLDS_INTERPRETATORS]\rNUMBER=1\r0=!STATE_IND_FLD! 1 0 1\r[UNVISIBLE_FIELDS]\rFIELDS=1 0 2\r";

void AddMoreKeys(Member& profile) {
  std::string text(AsText(profile.content));
  for (const auto& [line, keys] : kMoreKeys) {
    if (const std::size_t at = text.find(line); at != text.npos)
      text.insert(at + line.size(), "\r" + std::string(keys));
  }
  profile.content = ToBytes(AsBytes(text.append(kMoreSections)));
}

/// Our map maker writes no boxes, and no records with attributes or a text. These two layers of the base map have them,
/// in a quadtree of some depth.
void ReplaceWithRareRecords(std::vector<Member>& members) {
  const mkmap::MapNaming naming = mkmap::MapNaming::Of(ContainerSlot::Base);
  const auto replace = [&](std::uint16_t layer, GeometryKind kind, const std::vector<mkmap::MapFeature>& features) {
    const auto mapId = static_cast<std::uint16_t>(naming.firstMapId + layer);
    const mkmap::EncodedMapDb encoded = *mkmap::EncodeMapDatabase({mapId, kind, naming.unit, 3}, features);
    std::ranges::find(members, naming.LayerMember(layer) + ".lay", &Member::name)->content = encoded.data;
    std::ranges::find(members, naming.LayerMember(layer) + ".clt", &Member::name)->content = encoded.index;
  };
  const mkmap::Vertex start{{99'050, -492'080}}, near{{99'060, -492'070}}, far{{199'050, -392'080}};
  replace(1, GeometryKind::Box, {{.parts = {{start, near}}, .id = 1}});
  replace(2, GeometryKind::Line,
          {{.parts = {{start, near}}, .id = 1, .attributes = FeatureAttributes{1, 8}, .text = "A7"},
           {.parts = {{near, far, start}}}});
}

std::vector<Member> Build(std::string_view layers, ContainerSlot slot) {
  const mkmap::LayerTable table = *mkmap::ParseLayerTable(layers);
  mkmap::MapBuilder builder(table, {.slot = slot, .name = "Village", .notices = {"Invented"}});
  std::istringstream village{std::string(kVillage)};
  const Result<void> read =
      mkmap::ReadGeoJson(village, [&](const mkmap::SourceFeature& feature) { builder.Add(feature); });
  assert(read);
  return *std::move(builder).Build();
}

}  // namespace

const std::vector<Member>& VillageMembers() {
  static const std::vector<Member> village = [] {
    std::vector<Member> members = Build(kBaseLayers, ContainerSlot::Base);
    ReplaceWithRareRecords(members);
    std::ranges::move(Build(kDetailLayers, ContainerSlot::Detail), std::back_inserter(members));
    const IconBitmap icon{.width = 8, .height = 2, .bitsPerPixel = 4, .image = Bytes(8, 0x12), .mask = Bytes(8, 0xFF)};
    for (Member& member : members) {
      if (member.name == "lay_info.ini" || member.name == "detail.ini") AddMoreKeys(member);
      if (member.name == kBaseIconsMember) member.content = *mkmap::EncodeIconSet(std::array{icon});
    }
    return members;
  }();
  return village;
}

}  // namespace plotvista::fuzz
