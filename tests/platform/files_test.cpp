#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <utime.h>

#include "platform/files/names.h"
#include "tests/support/device/test_device.h"
#include "tests/support/storage/bad_sectors.h"
#include "tests/support/storage/file_rights.h"
#include "tests/support/storage/mounted_medium.h"
#include "tests/support/storage/sync_watch.h"

namespace plotvista {
namespace {

using namespace std::string_view_literals;
using test::ReadText;
using test::WriteText;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

TEST(Names, CompareWithoutCase) {
  EXPECT_EQ(CompareFolded("stra\xE9\x9A\xFF", "STRA\xC9\x8A\x9F"), 0);
  EXPECT_EQ(CompareFolded("a", "C"), -2);
  EXPECT_NE(CompareFolded("\xF0", "\xD0"), 0);
  EXPECT_LT(CompareFolded("ab", "abc"), 0);
  EXPECT_EQ(CompareFoldedN("ABC\0junk"sv, "abc     ", 8), 0);
  EXPECT_EQ(CompareFoldedN("ABD", "ABC", 8), 1);
  EXPECT_EQ(CompareFoldedN("ABD", "ABC", 2), 0);
  EXPECT_EQ(CompareFoldedN("AB", "AB C", 8), -1);
}

TEST(Names, MatchPatterns) {
  for (const char* pattern : {"*.VXB", "*.*", "*", "B?SE*P.vx?", "*a*a*"}) {
    EXPECT_TRUE(MatchesPattern("basemap.vxb", pattern)) << pattern;
  }
  for (const char* pattern : {"*.VX", "?basemap.*", "base", "*a*a*a*"}) {
    EXPECT_FALSE(MatchesPattern("basemap.vxb", pattern)) << pattern;
  }
  EXPECT_TRUE(MatchesPattern("CustomStrings", "*.*"));
}

class Files : public ::testing::Test {
 protected:
  static std::vector<std::string> Names(Volume volume) {
    std::vector<std::string> names;
    for (const FileListEntry& entry : ListFilesWithDates(volume).entries) names.push_back(entry.name);
    return names;
  }

  test::TestDevice device_;
};

TEST_F(Files, NoNameLeavesItsVolume) {
  const std::string tooLong(256, 'a');
  for (const std::string_view name : {"../registry.ini"sv, "..\\registry.ini"sv, ".."sv, "."sv, "/etc/passwd"sv,
                                      "a\0b"sv, ""sv, std::string_view(tooLong)}) {
    EXPECT_FALSE(OpenFileOnVolume(name, Volume::Internal)) << name;
    EXPECT_FALSE(CreateFileOnVolume(name, Volume::Internal)) << name;
    EXPECT_FALSE(DeleteFileOnVolume(name, Volume::Internal)) << name;
    EXPECT_FALSE(FindFileWithDate(name, Volume::Internal)) << name;
  }
  EXPECT_TRUE(Names(Volume::Internal).empty());
}

TEST_F(Files, OtherNumbersMeanTheCardWhileItIsIn) {
  const auto other = static_cast<Volume>(5);
  EXPECT_EQ(*BuildVolumePath("a", other), device_.Root() / "MyDevice/a");
  EXPECT_FALSE(CreateFileOnVolume("a", Volume::Card));
  EXPECT_FALSE(QueryVolumeSpace(Volume::Card));
  device_.InsertCard();
  EXPECT_EQ(*BuildVolumePath("", other), device_.Root() / "SD Card");
  EXPECT_TRUE(IsVolumePresent(Volume::Card));
  EXPECT_FALSE(IsVolumePresent(other));
}

TEST_F(Files, NamesHaveNoCaseAndAreUtf8OnDisk) {
  WriteText(device_.PathOf("Café"), "old");
  ASSERT_TRUE(CreateFileOnVolume("CAF\xC9.", Volume::Internal)->WriteFileBytes(AsBytes("n")));
  EXPECT_EQ(ReadText(device_.PathOf("Café")), "n");
  EXPECT_THAT(Names(Volume::Internal), ElementsAre("Caf\xE9"));
  EXPECT_TRUE(DeleteFileOnVolume("caf\xE9", Volume::Internal));
  EXPECT_FALSE(DeleteFileOnVolume("caf\xE9", Volume::Internal));
}

TEST_F(Files, NoneGetsATwinWhereTheNamesCannotBeRead) {
  const Folder& folder = VolumeFolder(Volume::Internal);
  WriteText(device_.PathOf("Job"), "old");
  {
    const test::BadNames broken("Job");
    EXPECT_TRUE(folder.Has("JOB"));
    EXPECT_FALSE(folder.Replace("JOB", AsBytes("new")));
    EXPECT_FALSE(folder.Open("JOB", OpenMode::Create));
    EXPECT_FALSE(folder.List().isWhole);
  }
  EXPECT_THAT(Names(Volume::Internal), ElementsAre("Job"));
}

TEST_F(Files, ListsInOrderWithDates) {
  device_.InsertCard();
  for (const char* name : {"b.VXB", "a.vxb", "C", "a-fourteen.vxb", ".hidden", "日本.vxb"}) {
    WriteText(device_.PathOf(name), "abc");
  }
  WriteText(device_.PathOf("card.vxb", Volume::Card), "");
  mkfifo(device_.PathOf("pipe").c_str(), 0600);
  EXPECT_FALSE(OpenFileOnVolume("pipe", Volume::Internal));
  EXPECT_THAT(Names(Volume::Internal), ElementsAre("a-fourteen.vxb", "a.vxb", "b.VXB", "C"));
  EXPECT_EQ(ListMatchingFiles(Volume::Internal, "*.VXB").size(), 2U);
  EXPECT_EQ(CountFilesOnAllVolumes("*.VXB"), 4);

  const utimbuf written{1141741805, 1141741805};
  utime(device_.PathOf("C").c_str(), &written);
  const FileListEntry entry = FindFileWithDate("c", Volume::Internal).value();
  EXPECT_EQ(entry.size, 3U);
  EXPECT_EQ(entry.modified, (CalendarTime{2006, 3, 7, 14, 30, 5}));
  EXPECT_EQ(entry.TimeOfDayText(), "143005.00");
}

TEST_F(Files, ReadsSeeOwnWritesAcrossTheBuffer) {
  Result<File> file = CreateFileOnVolume("a", Volume::Internal);
  const std::string longLine = std::string(20000, 'x') + "\r\n";
  ASSERT_TRUE(file->WriteFileBytes(AsBytes("one\n" + longLine + "last")));
  ASSERT_TRUE(file->SeekFile(0));
  EXPECT_EQ(file->ReadTextLine(2), "on");
  ASSERT_TRUE(file->WriteFileBytes(AsBytes("E")));
  ASSERT_TRUE(file->SeekFile(-1, SeekOrigin::Current));
  EXPECT_EQ(file->ReadTextLine(), "E\n");
  EXPECT_EQ(file->ReadTextLine(), longLine);
  std::uint8_t rest[10];
  EXPECT_EQ(file->ReadFileBytes(rest), 4U);
  EXPECT_TRUE(file->IsEndOfFile());
  EXPECT_EQ(file->ReadTextLine(), std::nullopt);
  EXPECT_FALSE(file->SeekFile(-30000, SeekOrigin::End));
  EXPECT_TRUE(file->CloseFile());
  EXPECT_FALSE(file->WriteFileBytes(AsBytes("closed")));
}

TEST_F(Files, ALineThatCannotBeReadWholeIsStillToCome) {
  const std::string line = std::string(10000, 'x') + '\n';
  WriteText(device_.PathOf("a"), line + line);
  Result<File> file = OpenFileOnVolume("a", Volume::Internal);
  EXPECT_EQ(file->ReadTextLine(), line);
  {
    const test::BadSectors broken("a", 2 * line.size() - 1);
    EXPECT_EQ(file->ReadTextLine(), std::nullopt);
  }
  EXPECT_EQ(file->ReadTextLine(), line);
}

TEST_F(Files, EveryWriteSetsTheArchiveAttribute) {
  const auto isNew = [] { return FindFileWithDate("a", Volume::Internal)->attributes.Has(FileAttribute::Archive); };
  WriteText(device_.PathOf("a"), "abc");
  EXPECT_TRUE(isNew());
  Result<File> file = OpenFileOnVolume("a", Volume::Internal, OpenMode::Append);
  ASSERT_TRUE(ClearArchiveAttribute("A", Volume::Internal));
  EXPECT_FALSE(isNew());
  ASSERT_TRUE(file->WriteFileBytes(AsBytes("d")));
  EXPECT_TRUE(isNew());
  EXPECT_EQ(ReadText(device_.PathOf("a")), "abcd");
}

TEST_F(Files, AFileIsInUseWhileItIsOpenEvenForReading) {
  const Folder& folder = VolumeFolder(Volume::Internal);
  ASSERT_TRUE(folder.Replace("town.imi", AsBytes("map")));
  EXPECT_FALSE(folder.IsInUse("town.imi"));
  Result<File> map = folder.Open("town.imi", OpenMode::Read);
  ASSERT_TRUE(folder.Read("town.imi")) << "a second reader comes and goes";
  EXPECT_TRUE(folder.IsInUse("TOWN.IMI"));
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  const rlimit none{0, files.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  EXPECT_TRUE(folder.IsInUse("town.imi")) << "also when that cannot be told";
  setrlimit(RLIMIT_NOFILE, &files);
  ASSERT_TRUE(map->CloseFile());
  EXPECT_FALSE(folder.IsInUse("town.imi"));
  permissions(device_.PathOf("town.imi"), std::filesystem::perms::none);
  test::ObeyPermissionsIn([&folder] { EXPECT_FALSE(folder.IsInUse("town.imi")) << "it can still be deleted"; });
}

TEST_F(Files, TheStartDeletesTheDraftsOfAKilledSaveButNotOfARunningOne) {
  const Folder& folder = VolumeFolder(Volume::Internal);
  WriteText(folder.Path() / ".draft-1", "half a file");
  WriteText(folder.Path() / ".notes", "the user's");
  const Result<File> running = folder.Open(DraftFileName(), OpenMode::Create);
  ASSERT_TRUE(Volumes::Instance().Prepare());
  EXPECT_FALSE(folder.Find(".draft-1"));
  EXPECT_TRUE(folder.Find(".notes"));
  EXPECT_TRUE(folder.Find(DraftFileName()));
}

TEST_F(Files, ASaveEndsWhenTheNewNameIsOnTheMedium) {
  const Folder& folder = VolumeFolder(Volume::Internal);
  std::string stored;
  const test::SyncWatch watch([&](const std::filesystem::path& synced) {
    if (std::filesystem::equivalent(synced, folder.Path())) stored = ReadText(folder.Path() / "job");
  });
  for (const std::string contents : {"first", "second"}) {
    ASSERT_TRUE(folder.Replace("job", AsBytes(contents)));
    EXPECT_EQ(stored, contents);
  }
  WriteText(folder.Path() / "upload", "third");
  ASSERT_TRUE(folder.Rename("upload", "job"));
  EXPECT_EQ(stored, "third");
}

TEST_F(Files, AFullVolumeLosesNothing) {
  device_.InsertCard();
  const Folder& card = VolumeFolder(Volume::Card);
  WriteText(device_.PathOf("job"), "newer");
  WriteText(device_.PathOf("job", Volume::Card), "old");
  Result<File> log = CreateFileOnVolume("log", Volume::Card);
  device_.FillVolume(Volume::Card, 4);

  EXPECT_TRUE(log->WriteFileBytes(AsBytes("123")));
  EXPECT_FALSE(log->WriteFileBytes(AsBytes("45")));
  EXPECT_TRUE(log->RanOutOfSpace());
  EXPECT_EQ(QueryVolumeSpace(Volume::Card)->freeBytes, 1U);
  EXPECT_THAT(card.Replace("job", AsBytes("newer")).Error().message, HasSubstr("full"));
  EXPECT_THAT(VolumeFolder(Volume::Internal).CopyTo("job", card).Error().message, HasSubstr("full"));
  EXPECT_EQ(ReadText(device_.PathOf("job", Volume::Card)), "old");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(card.Path()), {}), 2);

  device_.FillVolume(Volume::Card, 5);
  EXPECT_TRUE(VolumeFolder(Volume::Internal).CopyTo("JOB", card));
  EXPECT_EQ(ReadText(device_.PathOf("job", Volume::Card)), "newer");
  EXPECT_TRUE(card.Replace("job", AsBytes("3rd")));
  EXPECT_EQ(ReadText(device_.PathOf("job", Volume::Card)), "3rd");
}

TEST(CardSlot, IsEmptyWithoutTheCardThatWasMountedThere) {
  const test::TempFolder folder;
  const std::filesystem::path slot = folder / "SD Card";
  const ManualClock clock;
  const auto isCardInAfterAStart = [&] {
    Device device(folder.Path(), clock);
    EXPECT_TRUE(device.Prepare());
    EXPECT_EQ(bool(CreateFileOnVolume("a", Volume::Card)), IsVolumePresent(Volume::Card));
    return IsVolumePresent(Volume::Card);
  };
  for (const bool isLink : {false, true}) {
    SCOPED_TRACE(isLink ? "a link to where the desktop mounts it" : "the folder itself");
    remove_all(slot);
    create_directory(isLink ? folder / "media" : slot);
    if (isLink) create_directory_symlink(folder / "media", slot);
    EXPECT_TRUE(isCardInAfterAStart()) << "a folder like any other";
    for (int time = 0; time < 2; ++time) {
      {
        const test::MountedMedium card(slot);
        EXPECT_TRUE(isCardInAfterAStart());
      }
      EXPECT_FALSE(isCardInAfterAStart());
    }
  }
}

}  // namespace
}  // namespace plotvista
