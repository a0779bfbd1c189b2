#include "jobs/screens/about_screen.h"

#include "base/text.h"
#include "base/version.h"
#include "core/store/route_store.h"
#include "core/store/storage_volume.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "jobs/files/data_files.h"
#include "mapstore/container/map_containers.h"
#include "mapview/world/map_world.h"

namespace plotvista {
namespace {

constexpr int kLineHeight = 20;
constexpr int kGapAboveHeading = 12;
constexpr int kShareWidth = 54;
constexpr TextStyle kLineStyle{.font = theme::kBodyFont};

/// Stands for a volume that does not tell.
constexpr std::uint64_t kAssumedFreeBytes = 16 * 1024 * 1024;

std::string SizeLine(ContainerSlot slot) {
  const MapContainer* const container = MapWorld::Exists() ? MapContainers::Instance().Get(slot) : nullptr;
  return FormatPattern("   %s:  %d %s",
                       {Text(TextId::Size), container ? container->FileSize() : 0, Text(TextId::BytesLabel)});
}

/// Against the user's own files, not against all else that the volume holds.
int FreeShareOfStorage() {
  const Volume volume = SettleVolumeToRead();
  const std::optional<VolumeSpace> space = QueryVolumeSpace(volume);
  const std::uint64_t free = space ? space->freeBytes : kAssumedFreeBytes;
  const std::uint64_t total = free + TotalSize(ListDataFiles(volume, Companions::With).entries);
  return total == 0 ? 0 : static_cast<int>((free * 100 + total / 2) / total);
}

int FreeShare(int used, int capacity) { return 100 - used * 100 / capacity; }

}  // namespace

AboutScreen::AboutScreen() {
  AddTitle(kModelName, true, Align::Centre);
  room_ = Client().Inset(4, 0);
  room_.CutTop(kGapAboveHeading);
  Add<KitLabel>(room_.CutTop(kLineHeight), FormatPattern("Rev. %s  %s", {VersionText(), __DATE__}),
                TextStyle{.font = FontId::BArial15, .align = Align::Centre});
  AddMaps();
  AddFreeShares();
}

void AboutScreen::AddMaps() {
  const std::span<const MapInfo> maps =
      MapWorld::Exists() ? std::span<const MapInfo>(MapWorld::Instance().Set().maps) : std::span<const MapInfo>();
  AddHeading(TextId::BasemapLabel);
  AddLine(maps.empty() ? "   No Base Map" : FormatPattern("   %s - %s", {maps[0].name, maps[0].version}));
  AddLine(SizeLine(ContainerSlot::Base));
  AddHeading(TextId::DetailMapLabel);
  AddLine(maps.size() < 2 ? FormatPattern("   %s", {Text(TextId::NoDetailMaps)})
                          : FormatPattern("   # of Maps: %d - Ver. %s", {maps.size() - 1, maps[1].version}));
  AddLine(SizeLine(ContainerSlot::Detail));
}

void AboutScreen::AddFreeShares() {
  AddHeading(TextId::FreeMemoryLabel);
  AddShare(TextId::MemoryDataAndMaps, FreeShareOfStorage());
  AddShare(TextId::MemoryRoutes, FreeShare(CountRoutesInUse(), kRouteCount));
  AddShare(TextId::MemoryWaypoints, FreeShare(CountUserWaypoints(), kWaypointSlotCount));
  AddShare(TextId::MemoryTrackHistory, FreeShare(GetTrackExtent().count, kTrackCapacity));
}

void AboutScreen::AddHeading(TextId text) {
  room_.CutTop(kGapAboveHeading);
  Add<KitLabel>(room_.CutTop(kLineHeight), text, TextStyle{.font = FontId::BArial15});
}

void AboutScreen::AddLine(KitText text) { Add<KitLabel>(room_.CutTop(kLineHeight), std::move(text), kLineStyle); }

void AboutScreen::AddShare(TextId store, int percentFree) {
  Rect line = room_.CutTop(kLineHeight);
  Add<KitLabel>(line.CutRight(kShareWidth), Format("%3d%%   ", percentFree),
                TextStyle{.font = kLineStyle.font, .align = Align::Right});
  Add<KitLabel>(line, store, kLineStyle);
}

}  // namespace plotvista
