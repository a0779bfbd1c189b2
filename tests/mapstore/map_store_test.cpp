#include "mapstore/map_store.h"

#include <gtest/gtest.h>

#include "core/store/settings.h"
#include "mapstore/container/map_file.h"
#include "platform/files/unreadable_files.h"
#include "tests/support/device/test_device.h"
#include "tests/support/maps/map_members.h"
#include "tools/mkmap/encode/icon_set_encoder.h"

namespace plotvista {
namespace {

using test::TextMember;

enum class Flaw { None, NoMarker, NoIcons, CutIcons, NoContainer };

struct MapOnVolume {
  const char* name;
  Volume volume;
  Flaw flaw = Flaw::None;
};

struct Choice {
  std::string name;
  Volume volume;

  bool operator==(const Choice&) const = default;
};

struct StartCase {
  const char* what;
  Choice chosen;
  std::vector<MapOnVolume> files;
  std::string opened;  ///< Empty for none.
  Choice remembered;
  std::string told = "";  ///< The map that the user is told of.
};

constexpr Volume kCard = Volume::Card;
constexpr Volume kInternal = Volume::Internal;
constexpr Volume kFirstPresent{5};

/// A device on which one slot's map is chosen.
class Start {
 public:
  Start(ContainerSlot slot, const StartCase& start)
      : isBase_(slot == ContainerSlot::Base),
        name_(isBase_ ? setting::BaseMapName : setting::DetailMapName),
        volume_(isBase_ ? setting::BaseMapVolume : setting::DetailMapVolume) {
    device_.InsertCard();
    if (!isBase_) test::WriteContainer("basemap.vxb", {TextMember("other", "")});
    for (const MapOnVolume& file : start.files) Write(file);
    WriteSettings(name_, start.chosen.name);
    WriteSettings(volume_, static_cast<int>(start.chosen.volume));
    store_.catalogs.ListDetailMaps();
  }

  Choice Remembered() const { return {ReadSettings(name_), Volume{ReadSettings(volume_)}}; }
  static std::string Opened() { return std::string(AsText(MapFile("self").ReadAll().value_or(Bytes()))); }

 private:
  void Write(const MapOnVolume& file) {
    if (file.flaw == Flaw::NoContainer) return test::WriteText(device_.PathOf(file.name, file.volume), "not a map");
    const IconBitmap dot{.width = 1, .height = 1, .bitsPerPixel = 4, .image = {1}};
    Bytes icons = *mkmap::EncodeIconSet({&dot, 1});
    if (file.flaw == Flaw::CutIcons) icons.resize(40);
    test::Members members{TextMember("self", (file.volume == kCard ? "card/" : "") + std::string(file.name))};
    if (file.flaw != Flaw::NoMarker) members.push_back({std::string(isBase_ ? kBaseMarkerMember : kMapListMember)});
    if (file.flaw != Flaw::NoIcons)
      members.push_back({std::string(isBase_ ? kBaseIconsMember : kDetailIconsMember), icons});
    test::WriteContainer(file.name, members, file.volume);
  }

  test::TestDevice device_;
  UnreadableFiles unreadableFiles_;
  Settings settings_;
  MapStore store_;
  bool isBase_;
  Setting<std::string> name_;
  Setting<int> volume_;
};

TEST(OpenMapContainers, FindsTheBaseMap) {
  const Choice mine{"my.vxb", kInternal};
  const Choice mineOnCard{"my.vxb", kCard};
  const Choice builtIn{"basemap.vxb", kInternal};
  const Choice factory{"basemap.vxb", kFirstPresent};
  const MapOnVolume builtInFile{"basemap.vxb", kInternal};
  const StartCase cases[] = {
      {"factory, card", factory, {{"basemap.vxb", kCard}, builtInFile}, "card/basemap.vxb", factory},
      {"factory, empty card", factory, {builtInFile}, "basemap.vxb", builtIn},
      {"fallback on card",
       mine,
       {{"basemap.img", kCard}, builtInFile},
       "card/basemap.img",
       {"basemap.img", kCard},
       "my.vxb"},
      {"unmarked", mine, {{"my.vxb", kInternal, Flaw::NoMarker}, builtInFile}, "my.vxb", mine},
      {"unmarked on card",
       mineOnCard,
       {{"my.vxb", kCard, Flaw::NoMarker}, builtInFile},
       "basemap.vxb",
       builtIn,
       "my.vxb"},
      {"cut icons", mine, {{"my.vxb", kInternal, Flaw::CutIcons}, builtInFile}, "basemap.vxb", builtIn, "my.vxb"},
      {"damaged", mine, {{"my.vxb", kInternal, Flaw::NoContainer}, builtInFile}, "basemap.vxb", builtIn, "my.vxb"},
      {"rejected and alone", mineOnCard, {{"my.vxb", kCard, Flaw::NoMarker}}, "", {"basemap.img", kInternal}, "my.vxb"},
  };
  for (const StartCase& expected : cases) {
    SCOPED_TRACE(expected.what);
    const Start start(ContainerSlot::Base, expected);
    EXPECT_EQ(OpenMapContainers(), !expected.opened.empty());
    EXPECT_EQ(Start::Opened(), expected.opened);
    EXPECT_EQ(start.Remembered(), expected.remembered);
    EXPECT_EQ(UnreadableFiles::Instance().TakeUntold().value_or(""), expected.told);
    EXPECT_EQ(ReadIconImage(IconSetKind::BaseMap, 0).has_value(), !expected.opened.empty());
  }
}

TEST(OpenMapContainers, TakesTheLastResortWithoutIconsAndDropsThoseOfARejectedMap) {
  const Start start(ContainerSlot::Base,
                    {.chosen = {"my.vxb", kCard},
                     .files = {{"my.vxb", kCard, Flaw::NoMarker}, {"basemap.img", kInternal, Flaw::NoIcons}}});
  EXPECT_TRUE(OpenMapContainers());
  EXPECT_EQ(Start::Opened(), "basemap.img");
  EXPECT_FALSE(ReadIconImage(IconSetKind::BaseMap, 0));
}

TEST(OpenMapContainers, FindsTheDetailMap) {
  const Choice town{"town.imi", kCard};
  const Choice byDefault{"SecndMap.DAT", kInternal};
  const Choice none{"invalidX.img", kInternal};
  const MapOnVolume alps{"alps.imi", kInternal};
  const StartCase cases[] = {
      {"chosen", town, {{"town.imi", kCard}, alps}, "card/town.imi", town},
      {"gone", town, {alps}, "alps.imi", {"alps.imi", kInternal}, "town.imi"},
      {"none at all", town, {{"basemap.imi", kCard}}, "", {"detail00.imi", kInternal}, "town.imi"},
      {"default", byDefault, {{"detail00.imi", kCard}, {"detail00.imi", kInternal}}, "card/detail00.imi", byDefault},
      {"switched off", none, {alps}, "", none},
      {"no map list", town, {{"town.imi", kCard, Flaw::NoMarker}, alps}, "", town, "town.imi"},
      {"no icons", town, {{"town.imi", kCard, Flaw::NoIcons}}, "", town, "town.imi"},
      {"damaged", town, {{"town.imi", kCard, Flaw::NoContainer}, alps}, "", town, "town.imi"},
  };
  for (const StartCase& expected : cases) {
    SCOPED_TRACE(expected.what);
    const Start start(ContainerSlot::Detail, expected);
    EXPECT_TRUE(OpenMapContainers());
    EXPECT_EQ(Start::Opened(), expected.opened);
    EXPECT_EQ(start.Remembered(), expected.remembered);
    EXPECT_EQ(UnreadableFiles::Instance().TakeUntold().value_or(""), expected.told);
    EXPECT_EQ(ReadIconImage(IconSetKind::DetailMap, 0).has_value(), !expected.opened.empty());
  }
}

}  // namespace
}  // namespace plotvista
