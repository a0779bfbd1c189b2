// Each file that the program reads becomes unreadable, before the start and while it runs.

#include <gmock/gmock.h>

#include "jobs/screens/new_feature_screen.h"
#include "mapstore/container/container_directory.h"
#include "mapview/view/map_view.h"
#include "receiver/recording/vector_records.h"
#include "shell/screens/message_boxes.h"
#include "tests/scenario/fed_unit.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/raster/test_geotiff.h"
#include "tests/support/storage/bad_sectors.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

struct FileInUse {
  std::string_view name;
  /// From the map page and back to it: what the program has not needed the file for so far. Empty for a file that is
  /// read at the start only.
  std::function<void(FedUnit&)> need;
};

void PrintTo(const FileInUse& file, std::ostream* out) { *out << file.name; }

void OpenTheJob(FedUnit& unit) {
  unit.OpenFromMenu("Open Job");
  unit.Choose({"JOB1.QPJ"});
  if (unit.Screen().Front<NewFeatureScreen>()) unit.Screen().Press(Key::NextPage);
}

const FileInUse kFiles[] = {
    {"my.vxb", [](FedUnit& unit) { unit.Screen().Press(Key::ZoomOut, 4); }},
    {"detail00.imi", [](FedUnit& unit) { unit.Screen().Press(Key::ZoomIn, 5); }},
    {"photo.tif", [](FedUnit& unit) { unit.Screen().Press(Key::ZoomIn, 5); }},
    {"CustomStrings", {}},
    {"CustomFonts", {}},
    {"kintable.par", {}},
    {"O0001A26.360", {}},
    {"ctrlpnt.dat",
     [](FedUnit& unit) {
       unit.Screen().Press(Key::Survey);
       unit.Choose({"Control Points"});
     }},
    {"sitedesc.dat",
     [](FedUnit& unit) {
       unit.Screen().Press(Key::Survey);
       unit.Choose({"Site Description"});
     }},
    {"registry.ini", OpenTheJob},
    {"JOB1.QPJ", OpenTheJob},
    {"JOB1.QPW", OpenTheJob},
    {"MINE.QPF",
     [](FedUnit& unit) {
       unit.OpenFromMenu("New Job");
       unit.Screen().Press(Key::Enter);
       unit.Choose({"MINE.QPF", "Real-time"});
     }},
};

class UnreadableFile : public testing::TestWithParam<FileInUse> {
 protected:
  UnreadableFile() {
    InstallBuiltMap(ContainerSlot::Base);
    InstallBuiltMap(ContainerSlot::Detail);
    std::filesystem::copy_file(unit_.PathOf(kDefaultBaseMapName), unit_.PathOf("my.vxb"));
    TestGeoTiff{.width = 3000, .height = 3000, .mark = {5, 1500}, .markAt = {9.904, 49.2}}.Write(
        unit_.PathOf("photo.tif"));
    for (const auto& [name, text] : {std::pair{"ctrlpnt.dat", "PIL1\tPillar\t49.2\t9.9\t430\r\n"},
                                     {"sitedesc.dat", "Old mill\r\n"},
                                     {"CustomStrings", "2.14\r\nDansk\r\n"},
                                     {"CustomFonts", "0 0\r\n"},
                                     {"JOB1.QPW", "$PQVWWPL,4912.000,N,00954.000,E,0000100,M,GATE,,a\r\n"}}) {
      WriteText(unit_.PathOf(name), text);
    }
    WriteText(unit_.Root() / "Temp" / "kintable.par", "0\r\n");
    WriteBytes(unit_.PathOf("O0001A26.360"), Bytes(VectorFileHeader::kSize + VectorRecord::kSize, '1'));
    unit_.StartAtPage(PageId::Map);
    MakeAJobAndALibrary();
    unit_.Exit();
    unit_.WithStoredData([] {
      WriteSettings(setting::BaseMapName, "my.vxb");
      WriteSettings(setting::RasterMapName, "photo.tif");
      WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
      WriteSettings(setting::ShowMapTips, false);
      WriteSettings(setting::ZoomLevel, 10);
      StoreManualFix(MakeFix(kTown));
    });
  }

  void MakeAJobAndALibrary() {
    unit_.NewJob("Real-time");
    unit_.Screen().Press(Key::NextPage);
    unit_.OpenFromMenu("Close Job");
    std::filesystem::copy_file(unit_.PathOf("TUTORIAL.QPF"), unit_.PathOf("MINE.QPF"));
  }

  /// The messages that name the file, until the program has been left alone for a while. Closes them.
  int CountMessages() {
    int count = 0;
    for (int quiet = 0; quiet < 5; ++quiet) {
      unit_.Screen().Refresh();
      for (; unit_.Screen().Front<MessageDialog>() || unit_.Screen().Front<AlarmPopup>(); quiet = 0) {
        unit_.Screen().ExpectTidy("unreadable-" + std::string(GetParam().name));
        count += unit_.Screen().Shows(GetParam().name);
        unit_.Screen().Refresh(3);  // Until then no key closes an alarm.
        unit_.Screen().Press(Key::Enter);
      }
    }
    return count;
  }

  void ExpectTheRestToGoOn() {
    unit_.Screen().Press(Key::Escape, unit_.Screen().Front<NavigationPage>() ? 0 : 2);
    unit_.StandAt({Offset(kTown, 30, 0), 430}, 3s);
    const std::tuple<std::string_view, int, Colour> maps[] = {
        {"detail00.imi", 5, colour::Red}, {"my.vxb", 14, colour::Blue}, {"photo.tif", 5, kRasterPaper}};
    for (const auto& [name, zoomLevel, colour] : maps) {
      unit_.Screen().Do([level = zoomLevel] { TheMapView().SetZoomLevel(level); });
      unit_.Screen().ExpectTidy(Format("unreadable-%s-%d", GetParam().name.data(), zoomLevel));
      EXPECT_TRUE(name == GetParam().name || std::ranges::count(unit_.Screen().Picture().Pixels(), colour) > 0) << name;
    }
    const int waypoints = CountUserWaypoints();
    unit_.Screen().Press(Key::Mark);
    unit_.Screen().TapText("Save");
    EXPECT_EQ(CountUserWaypoints(), waypoints + 1);
    EXPECT_EQ(unit_.Exit(), Application::Outcome::Ended);
  }

  inline static const LatLon kTown = Degrees(49.2, 9.9);
  FedUnit unit_;
};

TEST_P(UnreadableFile, BeforeTheStartIsNamedOnceAndEverythingElseGoesOn) {
  const BadSectors broken(GetParam().name);
  unit_.StartAtPage(PageId::Map);
  int messages = CountMessages();
  if (GetParam().need) GetParam().need(unit_);
  EXPECT_EQ(messages + CountMessages(), 1);
  ExpectTheRestToGoOn();
}

TEST_P(UnreadableFile, WhileItRunsIsNamedOnceAndEverythingElseGoesOn) {
  unit_.StartAtPage(PageId::Map);
  EXPECT_EQ(CountMessages(), 0);
  const BadSectors broken(GetParam().name);
  if (GetParam().need) GetParam().need(unit_);
  EXPECT_EQ(CountMessages(), GetParam().need ? 1 : 0);
  ExpectTheRestToGoOn();
}

INSTANTIATE_TEST_SUITE_P(Files, UnreadableFile, testing::ValuesIn(kFiles), [](const auto& file) {
  std::string name(file.param.name);
  std::erase(name, '.');
  return name;
});

/// Two of these lie on the shore of Lake Constance, which only the base map has.
constexpr std::string_view kRoad =
    R"({"type": "Feature", "properties": {"highway": "primary"},
        "geometry": {"type": "LineString", "coordinates": [[9.35, 47.58], [9.45, 47.62]]}})";
constexpr std::string_view kWood =
    R"({"type": "Feature", "properties": {"landuse": "forest"}, "geometry": {"type": "Polygon",
        "coordinates": [[[9.39, 47.602], [9.4, 47.602], [9.4, 47.61], [9.39, 47.602]]]}})";

/// The map is on the card, and in use.
struct ShoreMapOnTheCard : testing::Test {
  ShoreMapOnTheCard() {
    InstallBuiltMap(ContainerSlot::Base);
    unit.InsertCard();
    WriteMap({kRoad, kWood});
    unit.WithStoredData([] {
      WriteSettings(setting::DetailMapName, "shore.imi");
      WriteSettings(setting::DetailMapVolume, static_cast<int>(Volume::Card));
      WriteSettings(setting::ShowMapTips, false);
      WriteSettings(setting::ZoomLevel, 6);
      StoreManualFix(MakeFix(Degrees(47.6, 9.4)));
    });
    unit.StartAtPage(PageId::Map).Refresh();
    ExpectColours({.road = true, .wood = true, .lake = false});
  }

  static void WriteMap(std::initializer_list<std::string_view> features, std::string_view fileName = "shore.imi") {
    std::string list;
    for (const std::string_view feature : features) list.append(list.empty() ? "" : ",").append(feature);
    WriteContainer(fileName, ImportDetailMap(R"({"type": "FeatureCollection", "features": [)" + list + "]}"),
                   Volume::Card);
  }

  struct Shown {
    bool road, wood, lake;
  };
  void ExpectColours(Shown expected) {
    const auto pixels = unit.Screen().Picture().Pixels();
    EXPECT_EQ(std::ranges::count(pixels, colour::Red) > 0, expected.road);
    EXPECT_EQ(std::ranges::count(pixels, colour::Green) > 0, expected.wood);
    EXPECT_EQ(std::ranges::count(pixels, colour::Cyan) > 0, expected.lake);
  }

  /// As when other maps have needed the memory.
  void ReadTheMapAnew() {
    unit.Screen().Do([] { MapWorld::Instance().Set().databases->CloseIdleDatabases(); });
    unit.Screen().Press({Key::ZoomIn, Key::ZoomOut});
  }

  void ExpectToBeToldOnce() {
    unit.Screen().Refresh(2);
    unit.Screen().ExpectTexts({"Cannot", "shore.imi"});
    unit.Screen().Press(Key::Enter);
    unit.Screen().Refresh(4);
    EXPECT_FALSE(unit.Screen().Front<MessageDialog>());
  }

  /// The last byte of the main roads.
  BadSectors SpoilTheRoad() {
    const Bytes map = ReadBytes(unit.PathOf("shore.imi", Volume::Card));
    const auto directory = ContainerDirectory::ReadContainerDirectory(map, map.size());
    const ContainerDirEntry mainRoads = *directory->FindMember("detail20.lay");
    const std::uint32_t end = mainRoads.offset + mainRoads.size;
    return BadSectors("shore.imi", end - 1, end);
  }

  void ExpectQuietWithoutTheRoad(const BadSectors& sector) {
    const int before = sector.CountTries();
    unit.Screen().Advance(14min);
    EXPECT_FALSE(unit.Screen().Front<MessageDialog>());
    EXPECT_LE(sector.CountTries() - before, 3) << "each takes seconds";
    ExpectColours({.road = false, .wood = true, .lake = true});
  }

  FedUnit unit;
};

TEST_F(ShoreMapOnTheCard, LacksOnlyWhatABadSectorHas) {
  {
    const BadSectors sector = SpoilTheRoad();
    ReadTheMapAnew();
    ExpectToBeToldOnce();
    unit.Screen().ExpectTidy("map-bad-sector");
    ExpectQuietWithoutTheRoad(sector);
    unit.RemoveCard();
    unit.Screen().Refresh();
    unit.InsertCard();
    ExpectToBeToldOnce();
    ExpectQuietWithoutTheRoad(sector);
  }
  unit.Screen().Advance(2min);
  ExpectColours({.road = true, .wood = true, .lake = false});
}

TEST_F(ShoreMapOnTheCard, GivesWayToTheBaseMapUntilTheCardIsBack) {
  {
    const BadSectors pulled("shore.imi");
    unit.RemoveCard();
    ReadTheMapAnew();
    ExpectToBeToldOnce();
    unit.Screen().ExpectTidy("map-card-out");
    ExpectColours({.road = false, .wood = false, .lake = true});
  }
  unit.InsertCard();
  unit.Screen().Refresh(2);
  ExpectColours({.road = true, .wood = true, .lake = false});
}

TEST_F(ShoreMapOnTheCard, IsLoadedWhenItIsChosenAfterTheOfficeHasReplacedIt) {
  unit.NewJob("Real-time");
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Close Job");
  std::filesystem::copy_file(unit.PathOf("JOB1.QPJ"), unit.PathOf("SHORE.QPJ", Volume::Card));
  unit.Change({"Storage", "SD Card"});
  unit.Screen().Press(Key::Enter);

  const auto replace = [this](std::initializer_list<std::string_view> features) {
    unit.RemoveCard();
    unit.Screen().Refresh();
    unit.InsertCard();
    WriteMap(features);
    unit.Screen().Refresh();
  };
  const auto openJob = [this](std::string_view name) {
    unit.OpenFromMenu("Open Job");
    unit.Choose({name});
  };
  const auto expectAfterRestart = [this](bool wood) {
    ASSERT_EQ(unit.Exit(), Application::Outcome::Restart);
    unit.StartAtPage(PageId::Map).Refresh();
    ExpectColours({.road = true, .wood = wood, .lake = false});
  };
  replace({kRoad});
  openJob("SHORE.QPJ");
  expectAfterRestart(false);

  replace({kRoad, kWood});
  unit.OpenFromMenu("Setup");
  unit.Choose({"Select Map", "Detail Map", "shore.imi (SD)"});
  expectAfterRestart(true);

  WriteText(unit.PathOf("shore.imi", Volume::Card), "no map");
  unit.StartAtPage(PageId::Map).Refresh(2);
  unit.Screen().ExpectTexts({"Cannot", "shore.imi"});
  unit.Screen().Press(Key::Enter);
  replace({kRoad});
  openJob("SHORE.QPJ");
  expectAfterRestart(false);

  std::filesystem::copy_file(unit.PathOf("JOB1.QPJ"), unit.PathOf("PARK.QPJ", Volume::Card));
  WriteMap({kRoad, kWood}, "park.imi");
  openJob("PARK.QPJ");
  expectAfterRestart(true);
}

/// Of the job and of what has gone on elsewhere.
std::size_t CountFeaturesInTheOffice(FedUnit& unit) {
  std::size_t count = 0;
  for (const Volume volume : kStorageVolumes) {
    for (const char* name : {"JOB1.QPJ", "JOB1Z.QPJ"}) {
      const std::filesystem::path file = unit.PathOf(name, volume);
      if (exists(file)) count += ReadJobInTheOffice(file).size();
    }
  }
  return count;
}

TEST(JobWithABadSector, KeepsItsFeaturesWhenTheNextBegins) {
  constexpr std::size_t kFeatures = 20;
  struct {
    Volume volume;
    bool isOpenedAnew, isCardOutMeanwhile;
  } const cases[] = {{Volume::Internal, true, false},
                     {Volume::Card, true, false},
                     {Volume::Card, true, true},
                     {Volume::Card, false, true}};
  for (const auto& [volume, isOpenedAnew, isCardOutMeanwhile] : cases) {
    const std::string name =
        Format("job-bad-sector-%d%d%d", static_cast<int>(volume), isOpenedAnew, isCardOutMeanwhile);
    SCOPED_TRACE(name);
    FedUnit unit;
    unit.InsertCard();
    unit.StartAtPage();
    unit.StandAt({FedUnit::At(0, 0), 60});
    WriteSettings(setting::DataVolume, volume == Volume::Card ? DataVolume::Card : DataVolume::Internal);
    unit.NewJob("Real-time");
    const auto begin = [&unit] {
      unit.Choose({"Str Light"});
      unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
    };
    for (std::size_t i = 0; i < kFeatures; ++i) {
      begin();
      unit.PressDone();
    }
    if (isOpenedAnew) {
      unit.Screen().Press(Key::NextPage);
      unit.OpenFromMenu("Close Job");
      unit.OpenFromMenu("Open Job");
      unit.Choose({"JOB1.QPJ"});
    }
    const std::filesystem::path job = unit.PathOf("JOB1.QPJ", volume);
    const std::string stored = ReadText(job);
    if (isCardOutMeanwhile) {
      unit.RemoveCard();
      unit.InsertCard();
    }
    {
      const BadSectors broken("JOB1.QPJ", 4096, 8192);
      begin();
      unit.Screen().ExpectTidy(name);
      EXPECT_TRUE(unit.Screen().Front<MessageDialog>() || unit.Screen().Front<AlarmPopup>()) << "nobody was told";
      unit.Screen().Refresh(3);
      unit.Screen().Press(Key::Enter);
    }
    if (unit.Screen().Shows("New Feature")) begin();
    unit.PressDone();
    unit.Exit();
    EXPECT_TRUE(ReadText(job).starts_with(stored));
    EXPECT_EQ(CountFeaturesInTheOffice(unit), kFeatures + 1);
  }
}

}  // namespace
}  // namespace plotvista::test
