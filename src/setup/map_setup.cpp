// What the map shows, and which map files it is drawn from.

#include <algorithm>
#include <iterator>

#include "core/store/map_link.h"
#include "core/store/storage_volume.h"
#include "core/store/track_log.h"
#include "jobs/logging/job_store.h"
#include "mapstore/config/poi_category_list.h"
#include "mapstore/container/map_catalog.h"
#include "mapstore/map_store.h"
#include "mapview/raster/raster_map_overlay.h"
#include "mapview/world/layer_styles.h"
#include "mapview/world/map_world.h"
#include "platform/files/unreadable_files.h"
#include "setup/setup_pages.h"
#include "texts/format_text.h"

namespace plotvista {
namespace {

/// The seven fixed spacings are named in the large distance unit.
Options TrackModeOptions() {
  Options options = InOrder({TextId::TrackModeOff, TextId::TrackModeAuto, TextId::TrackModeAutoDetailed});
  const DistanceUnit unit = ReadSettings(setting::DistanceUnit);
  const TextId first = unit == DistanceUnit::KilometresMetres     ? TextId::Every0Point01Km
                       : unit == DistanceUnit::NauticalMilesYards ? TextId::Every0Point01Nm
                                                                  : TextId::Every0Point01Mi;
  for (int step = 0; std::ssize(options) <= setting::TrackMode.last; ++step)
    options.emplace_back(first + step, options.size());
  return options;
}

void AddPoiSwitches(FormScreen& form) {
  if (!MapWorld::Exists()) return;
  PoiCategoryList categories(MapWorld::Instance().Set().search);
  if (categories.Count() > 0) form.AddSeparator();
  for (std::size_t i = 0; i < std::min(categories.Count(), setting::kPoiCategoryCount); ++i) {
    form.AddSwitch(categories.Name(i), Bind(setting::PoiVisibility(i), ApplyMapSettings));
  }
}

/// Null without an open job.
std::shared_ptr<std::vector<bool>> FeatureTypeVisibility() {
  const ActiveJob* const job = JobStore::Exists() ? JobStore::Instance().Job() : nullptr;
  return job ? job->isFeatureTypeVisible : nullptr;
}

void AddFeatureTypeSwitches(FormScreen& form) {
  const auto isVisible = FeatureTypeVisibility();
  if (!isVisible) return;
  form.AddSeparator();
  for (std::size_t i = 0; i < isVisible->size(); ++i) {
    form.AddSwitch(TheOpenJob().container.types[i].name, {[isVisible, i] { return (*isVisible)[i]; },
                                                          [isVisible, i](bool visible) {
                                                            (*isVisible)[i] = visible;
                                                            ApplyMapSettings();
                                                          }});
  }
}

/// The arrival at a feature can lead to the end of the job, or to another one, while the page is open.
class LayerScreen : public FormScreen {
 public:
  LayerScreen() : FormScreen(TextId::Layer) {
    SetRows([this] { AddRows(); });
  }

  /// While it is the same job, the list stays where the user has scrolled to.
  void OnFocusGained() override {
    if (FeatureTypeVisibility() != listed_) Rebuild();
  }

 private:
  void AddRows() {
    listed_ = FeatureTypeVisibility();
    AddSwitch(TextId::Waypoints, Bind(setting::ShowWaypoints, ApplyMapSettings));
    AddSwitch(TextId::TrackLines, Bind(setting::ShowTrackLines, ApplyMapSettings));
    AddSwitch(TextId::TopoLines, Bind(setting::ShowTopoLines, ApplyMapSettings));
    AddSwitch(TextId::DepartDestLine, Bind(setting::ShowDepartDestLine, ApplyMapSettings));
    AddSwitch(TextId::PosDestLine, Bind(setting::ShowPosDestLine, ApplyMapSettings));
    AddFeatureTypeSwitches(*this);
    AddPoiSwitches(*this);
  }

  std::shared_ptr<std::vector<bool>> listed_;
};

/// One of the three kinds of map file: the settings that name it, and how a file is put to use.
struct MapSlot {
  TextId title;
  Setting<std::string> name;
  Setting<int> volume;
  std::optional<TextId> offText;
  std::string_view offName;
  std::optional<std::string_view> markerMember;  ///< What a container must hold; the raster map is none.
  std::vector<MapCatalogEntry> files;
  std::function<const WatchedFile*()> fileInUse;  ///< Null for none. The settings may name one that did not open.

  bool IsOff(const MapCatalogEntry& file) const { return offText && file.name == offName; }
  bool IsInUse(const MapCatalogEntry& file) const {
    const WatchedFile* const open = fileInUse();
    return open ? file.IsAt(open->Path()) && !open->HasChanged() : IsOff(file);
  }
};

void StoreChoice(const MapSlot& slot, const MapCatalogEntry& file) {
  WriteSettings(slot.name, file.name);
  WriteSettings(slot.volume, static_cast<int>(file.volume));
}

void UseRasterMap(const MapSlot& slot, const MapCatalogEntry& file) {
  std::optional<RasterMap> raster;
  if (!slot.IsOff(file)) {
    Result<RasterMap> opened = RasterMap::Open(file.name, file.volume);
    if (!opened) return ShowError(FormatText(TextId::InvalidFile, file.name), opened.Error().message);
    raster.emplace(std::move(*opened));
  }
  StoreChoice(slot, file);
  RasterMapOverlay::Instance().Show(std::move(raster));
}

void UseMap(const MapSlot& slot, const MapCatalogEntry& file) {
  if (!slot.markerMember) return UseRasterMap(slot, file);
  if (!slot.IsOff(file) && !CheckMapFile(file.name, file.volume, *slot.markerMember)) {
    return ShowError(FormatText(TextId::InvalidFile, file.name));
  }
  if (!TheShell().ConfirmEndOfActivities()) return;
  const Result<void> saved = TheShell().SaveAll();  // Or the restart would bring the old map back.
  if (!saved) return ShowError(TextId::CouldNotBeSaved, saved.Error().message);
  StoreChoice(slot, file);
  // The storage may have been changed since it was opened, and have another job of that name.
  const ActiveJob* const job = JobStore::Exists() ? JobStore::Instance().Job() : nullptr;
  if (job && job->file.volume == SettleVolumeToRead()) {
    WriteSettings(setting::JobToReopen, job->file.name);
  }
  RestartWithoutStartUpScreens();
}

/// The map in use or, without one, that which the settings name. Empty for none.
std::filesystem::path PresentMap(const MapSlot& slot) {
  if (const WatchedFile* const open = slot.fileInUse()) return open->Path();
  const MapCatalogEntry named{ReadSettings(slot.name), 0, Volume{ReadSettings(slot.volume)}};
  const Result<std::filesystem::path> path = BuildVolumePath(named.name, named.volume);
  return slot.IsOff(named) || !path ? std::filesystem::path() : *path;
}

/// The present map is on offer also while it is away with its card. A container that did not open is not: the settings
/// name it only for lack of another.
std::vector<MapCatalogEntry> MapsOnOffer(const MapSlot& slot, const std::filesystem::path& present) {
  std::vector<MapCatalogEntry> files = slot.files;
  const bool isListed = std::ranges::any_of(files, [&](const MapCatalogEntry& file) { return file.IsAt(present); });
  if (isListed || present.empty() || (slot.markerMember && !slot.fileInUse())) return files;
  MapCatalogEntry& away = files.emplace_back(FileNameOf(present));
  if (!away.IsAt(present)) away.volume = Volume::Card;
  return files;
}

void ChooseMap(const MapSlot& slot) {
  constexpr int kOff = -1;
  const std::filesystem::path present = PresentMap(slot);
  const std::vector<MapCatalogEntry> files = MapsOnOffer(slot, present);
  Options options;
  int presentId = kOff;
  if (slot.offText) options.emplace_back(*slot.offText, kOff);
  for (int i = 0; const MapCatalogEntry& file : files) {
    options.emplace_back(file.volume == Volume::Card ? file.name + " (SD)" : file.name, i);
    if (file.IsAt(present)) presentId = i;
    ++i;
  }
  TheDesktop().Add<ChoiceList>(slot.title, options, presentId, [slot, files, presentId](int chosen) {
    const MapCatalogEntry file = chosen == kOff ? MapCatalogEntry{std::string(slot.offName)} : files[chosen];
    if (!slot.IsInUse(file)) return UseMap(slot, file);
    // The settings may name another than the map in use by now. Where there is none, the one that they name may come.
    if (slot.fileInUse() || chosen != presentId) StoreChoice(slot, file);
  });
}

std::vector<MapCatalogEntry> ListRasterMaps() {
  std::vector<MapCatalogEntry> files;
  for (const Volume volume : kStorageVolumes)
    std::ranges::copy(ListMatchingFiles(volume, "*.TIF"), std::back_inserter(files));
  return files;
}

std::vector<MapCatalogEntry> EntriesOf(const MapCatalog& catalog) {
  return {catalog.Entries().begin(), catalog.Entries().end()};
}

/// The default base map may be named like a detail map, and is then in neither catalog.
std::vector<MapCatalogEntry> BaseMapsOnOffer(const MapCatalogs& catalogs) {
  std::vector<MapCatalogEntry> files = EntriesOf(catalogs.BaseMaps());
  if (catalogs.DefaultBaseMapName() == kDefaultBaseMapName) return files;
  for (const Volume volume : kStorageVolumes) {
    std::ranges::copy(ListMatchingFiles(volume, catalogs.DefaultBaseMapName()), std::back_inserter(files));
  }
  return files;
}

const WatchedFile* ContainerInUse(ContainerSlot slot) {
  const MapContainer* const container = MapContainers::Instance().Get(slot);
  return container ? &container->Watched() : nullptr;
}

const WatchedFile* RasterInUse() {
  const RasterMap* const raster = RasterMapOverlay::Exists() ? RasterMapOverlay::Instance().Raster() : nullptr;
  return raster ? &raster->Watched() : nullptr;
}

}  // namespace

void ApplyMapSettings() {
  if (MapWorld::Exists()) {
    MapWorld& world = MapWorld::Instance();
    PoiCategoryList(world.Set().search).ApplyVisibility();
    SwitchLayerStyleVariant(world.Set(), ReadSettings(setting::MapPrimaryUsage));
    world.UpdateLayerVisibility();
  }
  if (RasterMapOverlay::Exists() && ReadSettings(setting::RasterMapName).empty())
    RasterMapOverlay::Instance().Show(std::nullopt);
  NotifyMap(MapChange::Content);
}

void OpenMapSetup() {
  FormScreen& form = OpenForm(TextId::MapSetup);
  form.AddChoice(TextId::Orientation, Bind(setting::MapOrientation, ApplyMapSettings),
                 InOrder({TextId::TrackUp, TextId::CourseUp, TextId::NorthUp}));
  form.AddChoice(TextId::MapDetail, Bind(setting::MapDetail, ApplyMapSettings),
                 InOrder({TextId::Highest, TextId::High, TextId::Medium, TextId::Low, TextId::Lowest}));
  form.AddChoice(TextId::PrimaryUsage, Bind(setting::MapPrimaryUsage, ApplyMapSettings),
                 InOrder({TextId::Land, TextId::Marine}));
  form.AddChoice<TrackMode>(TextId::TrackMode, {[] { return ReadSettings(setting::TrackMode); }, ChooseTrackMode},
                            TrackModeOptions());
  form.AddAction(TextId::Layer, [] { TheDesktop().Add<LayerScreen>(); });
}

void OpenMapSelection() {
  MapCatalogs& catalogs = MapCatalogs::Instance();
  catalogs.ListDetailMaps();
  catalogs.ListBaseMaps();
  const MapSlot slots[] = {
      {TextId::Basemap, setting::BaseMapName, setting::BaseMapVolume, std::nullopt, "", kBaseMarkerMember,
       BaseMapsOnOffer(catalogs), [] { return ContainerInUse(ContainerSlot::Base); }},
      {TextId::DetailMap, setting::DetailMapName, setting::DetailMapVolume, TextId::DetailMapOff, kNoDetailMapName,
       kMapListMember, EntriesOf(catalogs.DetailMaps()), [] { return ContainerInUse(ContainerSlot::Detail); }},
      {TextId::RasterMap, setting::RasterMapName, setting::RasterMapVolume, TextId::RasterMapOff, "", std::nullopt,
       ListRasterMaps(), RasterInUse},
  };
  FormScreen& form = OpenForm(TextId::SelectMap);
  for (const MapSlot& slot : slots) {
    form.AddAction(
        slot.title, [slot] { ChooseMap(slot); },
        [inUse = slot.fileInUse] {
          const WatchedFile* const open = inUse();
          return open ? FileNameOf(open->Path()) : std::string(Text(TextId::Off));
        });
  }
}

}  // namespace plotvista
