// "MEMORY.DAT" is large and mostly empty, so an input is a list of changes to a sound file. A piece is a byte that
// picks the region, an offset in two bytes, and what to write there; the check words are then put right. A piece that
// picks no region writes anywhere in the finished file.

#include "core/fields/nav_fields.h"
#include "core/navigate/navigation.h"
#include "core/store/word_check.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/running_unit.h"
#include "fuzz/targets/targets.h"
#include "receiver/host/route_sentences.h"
#include "receiver/host/track_sentences.h"
#include "receiver/host/unit_reports.h"
#include "receiver/host/waypoint_sentences.h"

namespace plotvista::fuzz {
namespace {

struct CheckedRegion {
  Region region;
  std::size_t recordSize;
  std::size_t checkOffset;
};

constexpr CheckedRegion kRegions[] = {
    {Region::Almanac, 56, 48},
    {Region::UtcModelBlock, 32, 30},
    {Region::Waypoints, WaypointStore::kStoredSize, 48384},
    {Region::Routes, RouteStore::kStoredRouteSize, 490},
    {Region::Settings, Settings::kStoredSize, SettingsBlock::kSize},
    {Region::CurrentFix, FixStore::kStoredSize, 120},
    {Region::TrackLog, TrackLog::kStoredSize, 64016},
    {Region::LongNames, WaypointStore::kStoredLongNamesSize, 6432},
    {Region::UserDatums, UserGeodesy::kStoredDatumsSize, 178},
    {Region::UserGrids, UserGeodesy::kStoredGridsSize, 256},
};

/// With a fix, two waypoints, a route and a track.
const Regions& SoundRegions() {
  static const Regions regions = [] {
    const RunningUnit unit;
    DeliverFix();
    ParseWaypointSentence("4916.450,N,00207.500,E,123,M,GATE,North gate,a");
    ParseWaypointSentence("4917.450,N,00207.500,E,123,M,HOME,,c");
    RouteUpload().ParseRouteSentence("1,1,c,1,GATE,a,HOME,c");
    ParseTrackSentence("4916.450,N,00207.500,E,123,M,115942.00,A,,261226");
    ParseTrackSentence("4917.450,N,00207.500,E,123,M,115952.00,A,,261226");
    if (!SaveMemoryFile()) std::abort();
    return DecodeMemoryFile(*VolumeFolder(Volume::Internal).Read(kMemoryFileName));
  }();
  return regions;
}

/// Each writes what is there already: the start and the end of a region.
std::vector<Bytes> MakeSeeds() {
  constexpr std::size_t kLongestStart = Settings::kStoredSize, kEnd = 24;
  std::vector<Bytes> seeds;
  for (std::size_t i = 0; i < std::size(kRegions); ++i) {
    const ByteSpan stored = SoundRegions().at(kRegions[i].region);
    const std::size_t start = stored.size() <= kLongestStart ? stored.size() : 256;
    Bytes& seed = seeds.emplace_back();
    for (const auto& [offset, size] : {std::pair<std::size_t, std::size_t>{0, start}, {stored.size() - kEnd, kEnd}}) {
      ByteWriter out(seed, ByteOrder::Little);
      out.Unsigned(i, 1);
      out.Unsigned(offset, 2);
      AddPiece(seed, stored.subspan(offset, size));
    }
  }
  return seeds;
}

void Overwrite(MutableByteSpan bytes, ByteSpan piece) {
  ByteReader in(piece.subspan(1), ByteOrder::Little);
  const MutableByteSpan place = bytes.subspan(in.U16() % bytes.size());
  std::ranges::copy(in.Take(std::min(in.Remaining(), place.size())), place.begin());
}

void PutCheckWordsRight(MutableByteSpan bytes, const CheckedRegion& layout) {
  for (; !bytes.empty(); bytes = bytes.subspan(layout.recordSize)) {
    ByteWriter(bytes.subspan(layout.checkOffset), ByteOrder::Little)
        .U16(ComputeWordCheck(bytes.first(layout.checkOffset)));
  }
}

Bytes ChangedFile(ByteSpan input) {
  const std::vector<ByteSpan> pieces = SplitPieces(input);
  Regions regions = SoundRegions();
  for (std::size_t i = 0; i < std::size(kRegions); ++i) {
    Bytes& region = regions.at(kRegions[i].region);
    bool changed = false;
    for (const ByteSpan piece : pieces) {
      if (piece.empty() || piece[0] != i) continue;
      Overwrite(region, piece);
      changed = true;
    }
    if (changed) PutCheckWordsRight(region, kRegions[i]);
  }
  Bytes file = EncodeMemoryFile(regions, 1);
  for (const ByteSpan piece : pieces) {
    if (!piece.empty() && piece[0] >= std::size(kRegions)) Overwrite(file, piece);
  }
  return file;
}

void ShowNavigation() {
  DeliverFix();
  for (const NavFieldChoice& choice : NavDataFieldChoices()) FormatNavField(choice.kind);
}

bool Read(ByteSpan input) {
  const RunningUnit unit(ChangedFile(input));
  const bool whole =
      BuildWaypointSentences().size() == 2 && !BuildRouteSentences().empty() && GetCurrentFix().has_value();
  BuildTrackSentences(TrackForm::WithDate);
  BuildAlmanacSentences();
  ShowNavigation();
  if (GetRoute(0)) StartRouteNavigation(0);
  ShowNavigation();
  if (!SaveMemoryFile()) std::abort();
  return whole;
}

}  // namespace

const Target kMemoryFile{"memory-file", Read, MakeSeeds, 60};

}  // namespace plotvista::fuzz
