#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <random>
#include <set>
#include <thread>

#include "base/text.h"
#include "core/navigate/clear_memory.h"
#include "core/store/word_check.h"
#include "tests/support/core/test_core.h"
#include "tests/support/shell_command.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

using Names = std::set<std::string>;

// Where the regions start in the file.
constexpr std::size_t kWaypointsAt = 2052, kRoutesAt = 50444, kSettingsAt = 60284, kFixAt = 61556, kUnusedAt = 61964,
                      kTrackAt = 64152, kLongNamesAt = 128176, kDatumsAt = 134610, kGridsAt = 134794;

void FillWaypointsAndRoutes() {
  for (int i = 0; i < kUserWaypointCount; ++i) {
    AddWaypoint({.name = WaypointName(Format("W%03d", 999 - i)),
                 .symbol = i % 100,
                 .position = {0.5 + i * 1e-4, -1.25},
                 .altitude = 12.5F,
                 .timeStamp = 1234567});
    SetWaypointLongName(i, Format("Long name %d", i));
  }
  for (int route = 0; route < kRouteCount; ++route) {
    std::vector<int> slots;
    while (slots.size() < kMaxRoutePoints) slots.push_back(route * 40 + static_cast<int>(slots.size()));
    AddTestRoute(route, slots);
  }
  ReverseRoute(19);
}

void FillStores() {
  FillWaypointsAndRoutes();
  WriteSettings(setting::ReceiverMode, ReceiverMode::PostProcessing);
  WriteSettings(setting::SiteDescription, "North gate");
  WriteSettings(setting::AntennaHeight, 1.75);
  FixRecord fix = MakeFix({0.5, 0.25});
  fix.ecef = {1, 2, 3};
  fix.differential = true;
  for (const double seconds : {1000, 1002}) {
    fix.time.seconds = seconds;
    DeliverFix(fix, MakeVelocity(3, 0));
  }
  ResetTripOdometer();
  ClearTrackLog();
  for (int i = 0; i < kTrackCapacity + 5; ++i) {
    fix.position = {0, (kTrackCapacity + 4 - i) * 1e-5 + 0.0078125};
    AppendTrackPoint(fix);
  }
  SetUserDatum({"MINE", {6378000, 0.0033}, 1, 2, 3, 6, 4, 5, 6, 7}, PositionDisplay::Secondary);
  SetUserGrid({"Site", ProjectionKind::ObliqueMercator, 1, {1, 2}, {3, 4}, {5, 6}, 7, 8, 9, 10, 11},
              PositionDisplay::Secondary);
  WriteStoredRegion(Region::UtcModelBlock, Bytes(32, 7));
}

/// The stores that no longer hold what `FillStores` put there.
Names LostStores() {
  const std::pair<const char*, bool> kept[] = {
      {"settings", ReadSettings(setting::SiteDescription) == "North gate"},
      {"fix", GetCurrentFix().has_value()},
      {"track", GetTrackExtent().count == kTrackCapacity},
      {"waypoints", CountUserWaypoints() == kUserWaypointCount},
      {"long names", GetWaypointLongName(5).has_value()},
      {"route 0", GetRoute(0).has_value()},
      {"route 1", GetRoute(1).has_value()},
      {"datums", GetUserDatum(PositionDisplay::Secondary).name == "MINE"},
      {"grids", GetUserGrid(PositionDisplay::Secondary).name == "Site"},
  };
  Names lost;
  for (const auto& [name, isKept] : kept) {
    if (!isKept) lost.insert(name);
  }
  return lost;
}

void PutWord(Bytes& file, std::size_t offset, int value) {
  ByteWriter(MutableByteSpan(file).subspan(offset), ByteOrder::Little).U16(static_cast<std::uint16_t>(value));
}

class MemoryFileTest : public testing::Test, public TestCore {
 protected:
  void SetUp() override {
    FillStores();
    ASSERT_TRUE(SaveMemoryFile());
    saved = ReadFile();
  }

  Bytes ReadFile() const { return ReadBytes(PathOf(kMemoryFileName)); }

  Names LostAfterStartFrom(ByteSpan file) {
    WriteBytes(PathOf(kMemoryFileName), file);
    EXPECT_TRUE(Restart());
    return LostStores();
  }

  Bytes saved;
};

TEST_F(MemoryFileTest, AnIndependentReaderFindsEveryFieldAndCheckWord) {
  const CommandResult result =
      RunCommand({"python3", SourcePath("tests/core/store/read_memory_file.py"), PathOf(kMemoryFileName)});
  EXPECT_EQ(result.errors, "");
  EXPECT_EQ(result.output, R"(receiver mode 2
antenna North gate| 1 1.75
fix 1 2 3 0.5 0.25 1002 100 1.8 1 1.5 2450 8 0 2 5 3 1 0 1 6 0
track 4 2000
track point 1002 0 0.0078125 100 2488671 0 2450
waypoints 1000
waypoint W000| 99 0.5999 -1.25 1234567 12.5 1
long name slots 199 -1
long name Long name 199                 |
routes 20
route 0 760 0 761 637.1
route state 30 29 1 1
datum MINE| 0.0033 6378000 1 2 3 4 5 6 7 6
grid Site| 3 1 1 2 3 4 5 6 7 8 9 10 11
saves 1
)");
}

TEST_F(MemoryFileTest, LoadingAndSavingAgainChangesNoByte) {
  saved[kUnusedAt] = 0x5A;
  EXPECT_EQ(LostAfterStartFrom(saved), Names());
  EXPECT_EQ(ReadStoredRegion(Region::UtcModelBlock), Bytes(32, 7));
  EXPECT_EQ(GetSortedWaypointList().front(), 999);
  EXPECT_FALSE(DeleteWaypoint(40)) << "route 1 uses it";
  EXPECT_EQ(GetStatus(), Flags(Status::FixStored));
  EXPECT_FALSE(GetRecentFix(0));
  ASSERT_TRUE(SaveMemoryFile());
  EXPECT_TRUE(ReadFile() == saved);
}

TEST_F(MemoryFileTest, AFlippedBitResetsOnlyItsOwnStore) {
  const std::pair<std::size_t, Names> cases[] = {
      {kWaypointsAt + 100, {"waypoints", "long names", "route 0", "route 1"}},
      {kRoutesAt + 492 + 200, {"route 1"}},
      {kSettingsAt + 1267, {"settings"}},
      {kFixAt + 119, {"fix"}},
      {kTrackAt + 31, {"track"}},
      {kLongNamesAt + 6000, {"long names"}},
      {kDatumsAt + 176, {"datums"}},
      {kGridsAt + 257, {"grids"}},
  };
  for (const auto& [offset, lost] : cases) {
    Bytes file = saved;
    file[offset] ^= 0x10;
    EXPECT_EQ(LostAfterStartFrom(file), lost) << offset;
  }
}

TEST_F(MemoryFileTest, AnImpossibleValueIsDamageEvenWithAGoodCheckWord) {
  const struct {
    std::size_t record, checkOffset, field;
    int value;
    const char* lost;
  } cases[] = {
      {kTrackAt, 64016, 64000, 2000, "track"},     {kTrackAt, 64016, 64008, 2001, "track"},
      {kRoutesAt, 490, 484, 31, "route 0"},        {kRoutesAt, 490, 484, -1, "route 0"},
      {kRoutesAt, 490, 486, 30, "route 0"},        {kRoutesAt, 490, 6, 1008, "route 0"},
      {kLongNamesAt, 6432, 0, 1001, "long names"}, {kGridsAt, 256, 32, 5, "grids"},
  };
  for (const auto& [record, checkOffset, field, value, lost] : cases) {
    Bytes file = saved;
    PutWord(file, record + field, value);
    PutWord(file, record + checkOffset, ComputeWordCheck(ByteSpan(file).subspan(record, checkOffset)));
    EXPECT_EQ(LostAfterStartFrom(file), Names{lost}) << field;
  }
}

TEST_F(MemoryFileTest, ATruncatedFileOrABadDirectoryGivesWhatCanBeRead) {
  EXPECT_EQ(LostAfterStartFrom(ByteSpan(saved).first(kDatumsAt + 183)), (Names{"datums", "grids"}));
  for (const std::size_t size : {0, 7, 11, 30, 228})
    EXPECT_EQ(LostAfterStartFrom(ByteSpan(saved).first(size)).size(), 9);

  Bytes file = saved;
  PutWord(file, 12 + 5 * 12 + 8, 1270);    // The size of the settings
  PutWord(file, 12 + 6 * 12 + 6, 0xFFFF);  // The offset of the fix
  PutWord(file, 10, 0xFFFF);               // The size of the directory
  PutWord(file, 12 + 17 * 12, 99);         // Its end mark
  EXPECT_EQ(LostAfterStartFrom(file), (Names{"settings", "fix"}));
  file[0] = 0;
  EXPECT_EQ(LostAfterStartFrom(file).size(), 9);

  std::mt19937 random(1);
  for (int round = 0; round < 300; ++round) {
    file = saved;
    for (int i = 0; i < 6; ++i) file[8 + random() % 220] = static_cast<std::uint8_t>(random());
    for (const auto& [region, bytes] : DecodeMemoryFile(file)) ASSERT_LE(bytes.size(), TrackLog::kStoredSize);
  }
}

TEST_F(MemoryFileTest, AFullDiskLeavesTheOldFile) {
  ClearTrackLog();
  for (const std::uint64_t freeBytes : {0, 228, 70000, 135061}) {
    FillVolume(Volume::Internal, freeBytes);
    const Result<void> result = SaveMemoryFile();
    ASSERT_FALSE(result);
    EXPECT_THAT(result.Error().message, testing::HasSubstr("MEMORY.DAT"));
    EXPECT_TRUE(ReadFile() == saved);
  }
}

TEST_F(MemoryFileTest, ASaveThatIsKilledLeavesAWholeFile) {
  for (int round = 0; round < 12; ++round) {
    int saving[2];
    ASSERT_EQ(pipe(saving), 0);
    const pid_t child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
      close(saving[1]);
      for (int count = 0; count < 1000 && SaveMemoryFile(); ++count) WriteSettings(setting::TimeOnSite, count);
      _exit(0);
    }
    close(saving[1]);
    char byte = 0;
    EXPECT_EQ(read(saving[0], &byte, 1), 0);
    close(saving[0]);
    std::this_thread::sleep_for(std::chrono::microseconds(450 * round));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    ASSERT_TRUE(Restart());
    ASSERT_EQ(LostStores(), Names());
  }
}

TEST_F(MemoryFileTest, ClearingTheMemoryLeavesNothingForTheNextStart) {
  bool restartRequested = false;
  ClearMemoryAndRestart([&] { restartRequested = true; });
  EXPECT_TRUE(restartRequested);
  EXPECT_TRUE(SaveMemoryFile());
  EXPECT_FALSE(Restart());
  EXPECT_EQ(LostStores().size(), 9);
  EXPECT_EQ(GetStatus(), Flags(Status::NoValidFix));
  EXPECT_EQ(GetDatum(kUserDatumIndex, PositionDisplay::Secondary), DatumRecord{.name = "USER2"});
  EXPECT_EQ(GetUserGrid(PositionDisplay::Primary), UserGridRecord{.name = " ENTER USER GRID"});
}

TEST(MemoryFileThreads, SavesWhileFixesStreamAreAlwaysConsistent) {
  TestCore core;
  const LatLon start = Degrees(47, 8);
  WriteSettings(setting::TrackMode, TrackMode::EveryHundredth);
  DeliverFix(start);
  DeliverFix(start);
  const int target = AddTestWaypoint("FAR", Degrees(60, 8));
  {
    const std::jthread receiver([&](const std::stop_token& stop) {
      for (int i = 1; !stop.stop_requested(); ++i) {
        DeliverFix(Offset(start, 100.0 * (i % 5000), 0), 10, 0);
        WriteSettings(setting::PointName, Format("%04d", i % 10000));
        std::this_thread::yield();
      }
    });
    const std::jthread hostLink([] {
      for (int i = 0; i < 5; ++i) EXPECT_TRUE(SaveMemoryFile());
    });
    for (int i = 0; i < 5; ++i) {
      GoToWaypoint(target);
      EXPECT_TRUE(SaveMemoryFile());
    }
  }
  ASSERT_TRUE(core.Restart());
  ASSERT_TRUE(GetCurrentFix() && GetWaypoint(target));
  EXPECT_EQ(ReadSettings(setting::TrackMode), TrackMode::EveryHundredth);
  EXPECT_EQ(GetTrackPoint(GetTrackExtent().head)->latitude, static_cast<float>(GetCurrentFix()->position.latitude));
}

}  // namespace
}  // namespace plotvista::test
