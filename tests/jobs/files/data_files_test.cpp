#include "jobs/files/data_files.h"

#include <gmock/gmock.h>

#include "tests/jobs/logging/job_fixture.h"
#include "tests/support/heap/allocation_count.h"
#include "tests/support/storage/bad_sectors.h"
#include "tests/support/storage/sync_watch.h"

namespace plotvista::test {
namespace {

using testing::UnorderedElementsAre;

class DataFilesTest : public JobFixture {
 protected:
  void Put(std::initializer_list<std::string_view> names) {
    for (const std::string_view name : names) WriteText(PathOf(name), "1234567890");
  }

  static std::vector<std::string> NamesOf(const std::vector<FileListEntry>& files) {
    std::vector<std::string> names;
    for (const FileListEntry& file : files) names.push_back(file.name);
    return names;
  }

  static std::vector<std::string> FilesOn(Volume volume) { return NamesOf(ListFilesWithDates(volume).entries); }
};

TEST(DataFileNames, AreKnownByTheirWholeExtension) {
  for (const char* name : {"A.QPJ", "a.qpf", "town.imi", "survey.tif", "R1234A07.123", "o1234A07.001"}) {
    EXPECT_TRUE(IsDataFileName(name, Companions::Without)) << name;
  }
  for (const char* name : {"A.QPW", "A.R07", "a.r99"}) {
    EXPECT_FALSE(IsDataFileName(name, Companions::Without)) << name;
    EXPECT_TRUE(IsDataFileName(name, Companions::With)) << name;
  }
  for (const char* name : {"notes.txt", "a.t", "a.im", "QPJ", "R", "R.", "A.123", "R1.12", "A.R1", "A.QPJ.bak"}) {
    EXPECT_FALSE(IsDataFileName(name, Companions::With)) << name;
  }
}

TEST_F(DataFilesTest, AJobIsSizedAndDeletedWithItsCompanions) {
  Put({"JOB2.QPJ", "job2.qpw", "JOB2.R00", "JOB2.R01", "JOB2.R03", "JOB21.R00"});
  EXPECT_EQ(SizeWithRawData(*FindFileWithDate("JOB2.QPJ", Volume::Internal), Volume::Internal), 40u);
  EXPECT_TRUE(DeleteDataFile("JOB2.QPJ", Volume::Internal));
  EXPECT_THAT(FilesOn(Volume::Internal),
              UnorderedElementsAre("GENERIC.QPF", "TUTORIAL.QPF", "JOB1.QPJ", "JOB2.R03", "JOB21.R00"));
}

TEST_F(DataFilesTest, FilesInUseAreNeverDeleted) {
  Put({"JOB1.R00", "GONE.R00", "notes.t", "R0001A26.360", "R0001B26.360", "TOWN.IMI"});
  create_directory(PathOf("OLD.QPJ"));
  const Result<File> recording = OpenFileOnVolume("R0001B26.360", Volume::Internal, OpenMode::Append);
  const Result<File> map = OpenFileOnVolume("TOWN.IMI", Volume::Internal);
  ASSERT_EQ(store_.OpenJob("JOB1.QPJ"), JobOutcome::Opened);

  EXPECT_FALSE(DeleteDataFile("job1.qpj", Volume::Internal));
  EXPECT_TRUE(exists(PathOf("JOB1.R00")));
  EXPECT_FALSE(DeleteDataFile("R0001B26.360", Volume::Internal));
  EXPECT_FALSE(DeleteDataFiles(ListDataFiles(Volume::Internal, Companions::Without).entries, Volume::Internal));
  EXPECT_THAT(FilesOn(Volume::Internal),
              UnorderedElementsAre("JOB1.QPJ", "JOB1.R00", "notes.t", "OLD.QPJ", "R0001B26.360", "TOWN.IMI"));
}

TEST_F(DataFilesTest, NotAllAreDeletedWhereSomeCannotBeListed) {
  Put({"JOB2.QPJ", "JOB2.R00"});
  ASSERT_TRUE(store_.CloseJob());
  const BadNames broken("JOB2.QPJ");
  EXPECT_FALSE(DeleteDataFiles(ListDataFiles(Volume::Internal, Companions::Without).entries, Volume::Internal));
  EXPECT_TRUE(exists(PathOf("JOB2.R00")));
}

TEST_F(DataFilesTest, ACopyNeverReplacesAFileInUse) {
  InsertCard();
  const Result<File> logged = OpenFileOnVolume("JOB1.QPJ", Volume::Card, OpenMode::Create);
  ASSERT_TRUE(logged);
  EXPECT_FALSE(CopyFilesToSdCard(FilesToCopyWith("JOB1.QPJ")));
  EXPECT_EQ(FindFileWithDate("JOB1.QPJ", Volume::Card)->size, 0u);
}

TEST_F(DataFilesTest, WhatIsOnACardThatIsAwayForAMomentIsNotReplacedUnasked) {
  InsertCard();
  WriteText(PathOf("JOB1.QPJ", Volume::Card), "another unit's work");
  const FileList files = FilesToCopyWith("JOB1.QPJ");
  RemoveCard();
  const bool isAsked = !FilesWithOwnWorkOnSdCard(files.entries).empty();
  InsertCard();
  EXPECT_TRUE(isAsked || !CopyFilesToSdCard(files));
}

TEST_F(DataFilesTest, TheWorkInALongFileIsComparedPieceByPiece) {
  constexpr std::size_t kSize = 1'000'000;
  const std::string work(kSize, 'x');
  const struct {
    std::string name, onCard;
    bool isAsked;
  } cases[] = {
      {"R0001A26.360", work, false},
      {"R0001B26.360", work.substr(1), false},
      {"R0001C26.360", work + 'x', true},
      {"R0001D26.360", work.substr(1) + 'y', true},
      {"O0001A26.360", std::string(84, 'y') + work.substr(84), false},  // The header counts the points.
      {"O0001B26.360", "short", false},
      {"TREES.QPF", work, false},
      {"GRASS.QPF", work.substr(1), true},
      {"TOWN.IMI", work, false},
      {"COAST.IMI", work + 'x', true},
  };
  InsertCard();
  for (const auto& [name, onCard, isAsked] : cases) {
    WriteText(PathOf(name), work);
    WriteText(PathOf(name, Volume::Card), onCard);
    const FileList files = FilesToCopyWith(name);
    TakeLargestAllocation();
    EXPECT_EQ(FilesWithOwnWorkOnSdCard(files.entries).size(), isAsked) << name;
    EXPECT_LT(TakeLargestAllocation(), kSize / 5) << name;
  }
}

TEST_F(DataFilesTest, ACopiedJobIsNewAgainOnceItGrows) {
  Put({"JOB1.QPW", "JOB12.QPJ"});
  InsertCard();
  WriteText(PathOf("job1.qpj", Volume::Card), "");
  EXPECT_TRUE(CopyFilesToSdCard(FilesToCopyWith("JOB1.QPJ")));
  EXPECT_THAT(FilesOn(Volume::Card), UnorderedElementsAre("job1.qpj", "JOB1.QPW"));
  EXPECT_GT(FindFileWithDate("JOB1.QPJ", Volume::Card)->size, 0u);
  EXPECT_THAT(NamesOf(NewFilesToCopy().entries), UnorderedElementsAre("GENERIC.QPF", "TUTORIAL.QPF", "JOB12.QPJ"));

  LogLight(5, 5);
  EXPECT_THAT(NamesOf(NewFilesToCopy().entries), testing::Contains("JOB1.QPJ"));
  FillVolume(Volume::Card, 100);
  EXPECT_FALSE(HasRoomOnSdCard(NewFilesToCopy().entries));
  EXPECT_FALSE(CopyFilesToSdCard(FilesToCopyWith("JOB1.QPJ")));
  EXPECT_THAT(NamesOf(NewFilesToCopy().entries), testing::Contains("JOB1.QPJ"));
  EXPECT_FALSE(CopyFilesToSdCard(FilesToCopyWith("GONE.QPJ")));
}

TEST_F(DataFilesTest, ARecordingThatGoesOnWhileItIsCopiedStaysNew) {
  Put({"R0001A26.360"});
  InsertCard();
  const SyncWatch slowCard([this](const auto&) { WriteText(PathOf("R0001A26.360"), "1234567890 and an epoch"); });
  EXPECT_TRUE(CopyFilesToSdCard(FilesToCopyWith("R0001A26.360")));
  EXPECT_THAT(NamesOf(NewFilesToCopy().entries), testing::Contains("R0001A26.360"));
}

}  // namespace
}  // namespace plotvista::test
