#include "mapstore/map_store.h"

#include <initializer_list>
#include <iterator>
#include <string>

#include "base/text.h"
#include "core/store/settings.h"
#include "platform/files/names.h"
#include "platform/files/unreadable_files.h"

namespace plotvista {
namespace {

constexpr char kFallbackBaseMap[] = "basemap.img";
constexpr char kFallbackDetailMap[] = "detail00.imi";

// A detail-map setting that begins with one of these names no file.
constexpr std::string_view kUseDefaultDetailMap = "SECNDMAP";
constexpr std::string_view kUseNoDetailMap = "invalidX";

struct MapChoice {
  std::string name;
  Volume volume;

  bool operator==(const MapChoice&) const = default;
};

/// The two settings that remember a choice.
struct ChoiceSettings {
  Setting<std::string> name;
  Setting<int> volume;

  MapChoice Read() const { return {ReadSettings(name), Volume{ReadSettings(volume)}}; }
  void Write(const MapChoice& choice) const {
    WriteSettings(name, choice.name);
    WriteSettings(volume, static_cast<int>(choice.volume));
  }
};

constexpr ChoiceSettings kBaseChoice{setting::BaseMapName, setting::BaseMapVolume};
constexpr ChoiceSettings kDetailChoice{setting::DetailMapName, setting::DetailMapVolume};

/// A unit may lack a default map, or have it elsewhere. On the card it was chosen by the user.
bool IsDefault(const MapChoice& choice, std::string_view defaultName) {
  return choice.volume != Volume::Card && CompareFolded(choice.name, defaultName) == 0;
}

struct Attempt {
  MapChoice choice;  ///< The one that was found, or else the last.
  bool found = false;
  const MapContainer* container = nullptr;  ///< Null also when the file was found but is no container.
};

/// Puts the first of the files that exists into the slot.
Attempt LoadFirstFound(ContainerSlot slot, std::initializer_list<MapChoice> choices) {
  MapContainers& containers = MapContainers::Instance();
  for (const MapChoice& choice : choices) {
    Result<File> file = OpenFileOnVolume(choice.name, choice.volume);
    if (!file) continue;
    containers.Set(slot, MapContainer::Open(std::move(*file)));
    return {choice, true, containers.Get(slot)};
  }
  return {*std::rbegin(choices)};
}

bool OpenIcons(const MapContainer& container, IconSetKind kind, std::string_view member) {
  return container.HasMember(member) && OpenIconSetFile(kind, member);
}

void Unload(ContainerSlot slot, IconSetKind icons) {
  MapContainers::Instance().Set(slot, std::nullopt);
  IconSets::Instance().Close(icons);
}

/// A container that calls itself a base map must have its icons. One that does not is trusted, except on the card,
/// where any file may have been dropped.
bool AcceptChosenBaseMap(const MapContainer& container, Volume volume) {
  const bool iconsOpen = OpenIcons(container, IconSetKind::BaseMap, kBaseIconsMember);
  return container.HasMember(kBaseMarkerMember) ? iconsOpen : volume != Volume::Card;
}

/// The last resort is taken whatever members it lacks.
Attempt LoadBuiltInBaseMap() {
  Unload(ContainerSlot::Base, IconSetKind::BaseMap);
  const Attempt attempt = LoadFirstFound(ContainerSlot::Base, {{std::string(kDefaultBaseMapName), Volume::Internal},
                                                               {kFallbackBaseMap, Volume::Internal}});
  if (attempt.container) OpenIcons(*attempt.container, IconSetKind::BaseMap, kBaseIconsMember);
  return attempt;
}

bool OpenBaseContainer() {
  const MapChoice chosen = kBaseChoice.Read();
  Attempt attempt = LoadFirstFound(ContainerSlot::Base, {chosen, {kFallbackBaseMap, Volume::Card}});
  const bool chosenFound = attempt.found && attempt.choice == chosen;
  const bool accepted = attempt.container && AcceptChosenBaseMap(*attempt.container, attempt.choice.volume);
  if (chosenFound ? !accepted : !IsDefault(chosen, kDefaultBaseMapName)) ReportUnreadableFile(chosen.name);
  if (!accepted) attempt = LoadBuiltInBaseMap();
  kBaseChoice.Write(attempt.choice);
  return attempt.container != nullptr;
}

MapChoice SubstituteDetailMap() {
  const std::span<const MapCatalogEntry> maps = MapCatalogs::Instance().DetailMaps().Entries();
  if (maps.empty()) return {kFallbackDetailMap, Volume::Internal};
  return {maps.front().name, maps.front().volume};
}

Attempt LoadDetailMap(const MapChoice& chosen) {
  if (StartsWithIgnoringCase(chosen.name, kUseDefaultDetailMap)) {
    return LoadFirstFound(ContainerSlot::Detail,
                          {{kFallbackDetailMap, Volume::Card}, {kFallbackDetailMap, Volume::Internal}});
  }
  Attempt attempt = LoadFirstFound(ContainerSlot::Detail, {chosen, SubstituteDetailMap()});
  kDetailChoice.Write(attempt.choice);
  if (attempt.choice != chosen && !IsDefault(chosen, kFallbackDetailMap)) ReportUnreadableFile(chosen.name);
  return attempt;
}

void OpenDetailContainer() {
  const MapChoice chosen = kDetailChoice.Read();
  if (StartsWithIgnoringCase(chosen.name, kUseNoDetailMap)) return;
  const Attempt attempt = LoadDetailMap(chosen);
  if (attempt.container && attempt.container->HasMember(kMapListMember) &&
      OpenIcons(*attempt.container, IconSetKind::DetailMap, kDetailIconsMember)) {
    return;
  }
  MapContainers::Instance().RefuseDetailMap();
  IconSets::Instance().Close(IconSetKind::DetailMap);
  if (attempt.found) ReportUnreadableFile(attempt.choice.name);
}

}  // namespace

bool OpenMapContainers() {
  Unload(ContainerSlot::Base, IconSetKind::BaseMap);
  Unload(ContainerSlot::Detail, IconSetKind::DetailMap);
  if (!OpenBaseContainer()) return false;
  OpenDetailContainer();
  return true;
}

bool FallBackOnBuiltInBaseMap() {
  const std::filesystem::path refused = MapContainers::Instance().Get(ContainerSlot::Base)->Path();
  const Attempt attempt = LoadBuiltInBaseMap();
  if (!attempt.container || attempt.container->Path() == refused) return false;
  kBaseChoice.Write(attempt.choice);
  ReportUnreadableFile(FileNameOf(refused));
  OpenDetailContainer();
  return true;
}

}  // namespace plotvista
