#include "jobs/format/built_in_libraries.h"

#include "core/store/storage_volume.h"

namespace plotvista {
namespace {

AttributeDef MenuOf(const char* name, std::vector<std::string> items) {
  return MenuAttributeDef{{name}, std::move(items)};
}

AttributeDef CountUpTo(const char* name, double maximum, double defaultValue) {
  return NumericAttributeDef{{name}, /*decimals*/ 0, /*minimum*/ 0, maximum, defaultValue};
}

AttributeDef FreeText(const char* name, const char* defaultText = "") {
  TextAttributeDef definition{{name}};
  definition.defaultText = defaultText;
  return definition;
}

}  // namespace

JobContainer BuildGenericLibrary() {
  using enum FeatureShape;
  return {.types = {
              {{.name = "Point", .shape = Point}, {FreeText("Comment")}},
              {{.name = "Line", .shape = Line}, {FreeText("Comment")}},
              {{.name = "Area", .shape = Area, .lineWidth = 2}, {FreeText("Comment")}},
              {{.name = "Grid", .shape = Grid}, {FreeText("Comment")}},
          }};
}

JobContainer BuildTutorialLibrary() {
  using enum FeatureShape;
  return {.types = {
              {{.name = "Str Light", .shape = Point, .symbol = 19},
               {MenuOf("Condition", {"Good", "Needs repair", "Needs paint"}), CountUpTo("# of bulbs", 4, 1),
                FreeText("Closest Ad", "Unknown")}},
              {{.name = "Road", .shape = Line},
               {FreeText("Name", "Unknown"), MenuOf("Pavement", {"Asphalt", "Concrete", "Gravel", "Dirt"}),
                CountUpTo("# of lanes", 16, 2)}},
              {{.name = "Park", .shape = Area},
               {FreeText("Name", "Unknown"), MenuOf("Type", {"City", "County", "Regional", "State", "National"}),
                FreeText("Str Addres")}},
              {{.name = "Soil dpth", .shape = Grid},
               {CountUpTo("Depth", 50, 0)},
               {.columns = 8, .rows = 12, .spacing = 20, .heading = 45}},
          }};
}

bool CreateBuiltInLibraries() {
  const bool isCardRefused = GetStorageVolume() != GetChosenVolume();
  if (isCardRefused && CountMatchingFiles(Volume::Card, "*.QPF") > 0) return true;
  const Folder& folder = VolumeFolder(SettleStorageVolume());
  const auto create = [&](std::string_view name, JobContainer (*build)()) {
    return folder.Has(name) || folder.Replace(name, build().EncodeLibrary());
  };
  const bool generic = create("GENERIC.QPF", BuildGenericLibrary);
  return create("TUTORIAL.QPF", BuildTutorialLibrary) && generic;
}

}  // namespace plotvista
