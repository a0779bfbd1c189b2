#include <gmock/gmock.h>

#include <future>

#include "jobs/format/job_memory.h"
#include "jobs/format/job_reader.h"
#include "jobs/format/job_record_codec.h"
#include "mapstore/map_store.h"
#include "tests/jobs/logging/job_fixture.h"
#include "tests/support/shell_command.h"
#include "tests/support/storage/bad_sectors.h"
#include "tests/support/storage/sync_watch.h"
#include "tests/support/storage/write_watch.h"

namespace plotvista::test {
namespace {

using JobStoreTest = JobFixture;

TEST_F(JobStoreTest, TheGenericLibraryIsExactToTheByte) {
  EXPECT_THAT(RunCommand({"sha256sum", PathOf("GENERIC.QPF")}).output,
              testing::StartsWith("84d7fbd0fb282d746aff89d1d64c4c1d7f37df0b37b2327f1ae7efc5e9a2d6d7"));
}

TEST_F(JobStoreTest, AFileCutAtAnyByteKeepsWhatWasCompleted) {
  const auto size = [this] { return std::filesystem::file_size(PathOf("JOB1.QPJ")); };
  Begin(kLight);
  Logger().SetValue(2, TextValue{"first"});
  Logger().EndFeature();
  const std::size_t lightDone = size();
  Begin(kRoad);
  WalkTo(0, 0);
  WalkTo(50, 0);
  Logger().EndFeature();
  const std::size_t roadDone = size();
  Logger().ResumeFeature(Feature(0).id);
  Logger().SetValue(2, TextValue{"second"});
  store_.CloseJob();

  const Bytes whole = ReadBytes(PathOf("JOB1.QPJ"));
  for (std::size_t cut = lightDone; cut <= whole.size(); ++cut) {
    SCOPED_TRACE(cut);
    const ByteSpan file = ByteSpan(whole).first(cut);
    const LoadedJob job = ReadJob(file).value();
    const auto features = job.container.features.Entries();
    ASSERT_TRUE(job.appendPosition && features[0].geometry);
    ASSERT_TRUE(cut < roadDone || features[1].geometry->LastPart().vertices.size() == 2);
    const AttributeValues values =
        ReadAttributeValues(file.subspan(features[0].valuePosition), job.container.types[0].attributes);
    ASSERT_THAT(std::get<TextValue>(values[2]).text, testing::AnyOf("first", "second"));
  }

  WriteBytes(PathOf("JOB1.QPJ"), ByteSpan(whole).first(roadDone - 5));
  Reopen();
  LogLight(5, 5);
  EXPECT_EQ(InTheOffice().at(2).parts, 1);
}

TEST_F(JobStoreTest, ValuesThatCannotBeReadAreNotReplacedByDefaults) {
  Begin(kLight);
  Logger().SetValue(2, TextValue{"Old Mill"});
  Logger().EndFeature();
  {
    const BadSectors broken("JOB1.QPJ");
    EXPECT_FALSE(Logger().ResumeFeature(Feature(0).id));
    EXPECT_FALSE(Logger().RepeatLastFeature());
    store_.CloseJob();
  }
  for (const OfficeFeature& light : InTheOffice()) EXPECT_EQ(light.values.at(2), "Old Mill");
}

TEST_F(JobStoreTest, AllReadersAgreeOnTheLastWholeEditOfARoadInParts) {
  const std::vector<JobVertex> first{{0, 0}, {0, 9}}, second{{5, 0}, {5, 9}}, other{{7, 0}, {7, 9}};
  store_.CloseJob();
  Bytes file = ReadBytes(PathOf("JOB1.QPJ"));
  const auto write = [&file](const std::vector<std::vector<JobVertex>>& parts) {
    WriteJobRecord(FeatureMarker{0, kRoad}, file);
    for (const JobRecord& value : {JobRecord(TextValue{"Coast Road"}), {MenuValue{1}}, {NumericValue{2}}}) {
      WriteJobRecord(value, file);
    }
    WriteJobRecord(SkippedBlockRecord{}, file);
    for (const std::vector<JobVertex>& part : parts) WriteJobRecord(LineVerticesRecord{.vertices = part}, file);
  };
  write({first, second});
  const Bytes before = file;

  struct Edit {
    std::vector<std::vector<JobVertex>> written;
    std::size_t parts;
  };
  for (const Edit& edit : {Edit{{other}, 1}, {{first}, 2}, {{first, second, other}, 3}, {{}, 2}}) {
    SCOPED_TRACE(edit.written.size());
    file = before;
    write(edit.written);
    WriteBytes(PathOf("JOB1.QPJ"), file);
    Reopen();
    EXPECT_EQ(Feature(0).geometry->Parts().size(), edit.parts);
    LogLight(1, 1);
    EXPECT_EQ(InTheOffice().at(0).parts, static_cast<int>(edit.parts));
    EXPECT_THAT(InTheOffice().at(0).values, testing::ElementsAre("Coast Road", "1", "2"));
    store_.CloseJob();
  }
}

TEST_F(JobStoreTest, DamageBeforeCompletedFeaturesIsNeverCutOff) {
  LogLight(1, 1);
  const std::size_t firstDone = std::filesystem::file_size(PathOf("JOB1.QPJ"));
  LogLight(2, 2);
  store_.CloseJob();
  const Bytes whole = ReadBytes(PathOf("JOB1.QPJ"));
  for (std::size_t at = 28; at < firstDone; ++at) {
    Bytes damaged = whole;
    damaged[at] ^= 0x41;
    const std::optional<std::uint64_t> append = ReadJob(damaged).value().appendPosition;
    ASSERT_TRUE(!append || append == whole.size()) << at;
  }

  Bytes damaged = whole;
  ++damaged[firstDone - 3];
  WriteBytes(PathOf("JOB1.QPJ"), damaged);
  ASSERT_EQ(store_.OpenJob("JOB1.QPJ"), JobOutcome::Opened);
  EXPECT_FALSE(store_.ReopenForAppend());
  EXPECT_EQ(ReadBytes(PathOf("JOB1.QPJ")), damaged);
}

TEST_F(JobStoreTest, TakesMoreAfterATransferThatFilledItsLastBlock) {
  LogLight(1, 1);
  store_.CloseJob();
  const Bytes whole = ReadBytes(PathOf("JOB1.QPJ"));
  for (const std::string& padding : {std::string(127, '\x1A'), std::string(900, '\0') + std::string(100, '\x1A')}) {
    for (const std::size_t cut : {0, 5}) {
      Bytes file(whole.begin(), whole.end() - cut);
      std::ranges::copy(padding, std::back_inserter(file));
      WriteBytes(PathOf("JOB1.QPJ"), file);
      Reopen();
      LogLight(2, 2);
      store_.CloseJob();
      EXPECT_EQ(InTheOffice().size(), 2U);
    }
  }
}

TEST_F(JobStoreTest, AJobOfAThousandFeaturesTakesMoreOnceReopened) {
  for (int i = 0; i < 1000; ++i) ASSERT_TRUE(Logger().AddPlannedPoint(kLight, {i, i}));
  EXPECT_FALSE(Logger().StartFeature(kLight));
  Reopen();
  LogLight(0, 0);
  EXPECT_EQ(InTheOffice().size(), 1001U);
}

/// A job that has room for about `spare` more of the memory count, which one long road takes up.
class NearlyFullJobTest : public JobFixture {
 protected:
  void FillUpTo(std::uint64_t spare) {
    constexpr std::size_t kVertices = 999;
    Reopen();
    const std::uint64_t room = job_memory::kLimit - spare - Job().container.jobMemoryCount;
    Bytes file = ReadBytes(PathOf("JOB1.QPJ"));
    WriteJobRecord(FeatureMarker{static_cast<std::uint16_t>(Job().container.features.Count()), kRoad}, file);
    for (auto parts = room / (job_memory::kLinePart + kVertices * job_memory::kVertex); parts > 0; --parts) {
      WriteJobRecord(LineVerticesRecord{.vertices = std::vector<JobVertex>(kVertices)}, file);
    }
    store_.CloseJob();
    WriteBytes(PathOf("JOB1.QPJ"), file);
    Reopen();
  }
};

TEST_F(NearlyFullJobTest, OpensAfterAnyNumberOfEdits) {
  FillUpTo(100'000);
  const std::uint64_t count = Job().container.jobMemoryCount;
  const std::size_t parts = Feature(0).geometry->Parts().size();
  ASSERT_TRUE(Logger().ResumeFeature(Feature(0).id));
  Logger().SetValue(0, TextValue{"Coast Road"});
  ASSERT_TRUE(store_.CloseJob());

  ASSERT_EQ(store_.OpenJob("JOB1.QPJ"), JobOutcome::Opened);
  EXPECT_EQ(Job().container.jobMemoryCount, count);
  EXPECT_EQ(Feature(0).geometry->Parts().size(), parts);
  EXPECT_EQ(Logger().ReadFeatureRecords(Feature(0).id)->at(0), AttributeValue(TextValue{"Coast Road"}));
}

TEST_F(NearlyFullJobTest, StopsExtendingOldLinesWhileItCanStillBeOpened) {
  constexpr int kRoads = 6;
  for (int road = 0; road < kRoads; ++road) Begin(kRoad);
  FillUpTo(5'000);
  for (int road = 0; road < kRoads && Logger().ResumeFeature(Feature(road).id); ++road) {
    ASSERT_TRUE(Logger().StartLogging());
    for (int step = 0; step < 900; ++step) WalkTo(step, road);
  }
  EXPECT_TRUE(Logger().IsFull());
  const std::size_t vertices = Feature(0).geometry->LastPart().vertices.size();
  ASSERT_TRUE(store_.CloseJob());

  ASSERT_EQ(store_.OpenJob("JOB1.QPJ"), JobOutcome::Opened);
  EXPECT_EQ(Feature(0).geometry->LastPart().vertices.size(), vertices);
}

TEST_F(JobStoreTest, OpeningAndClosingLookAfterTheSurroundings) {
  const TrackMode track = ReadSettings(setting::TrackMode);
  ASSERT_EQ(store_.NewJob("LONGJOBNAME", "GENERIC.QPF", JobMode::PostProcessing), JobOutcome::Opened);
  EXPECT_TRUE(surroundings_.recordingRawData);
  LogLight(0, 0);
  EXPECT_EQ(ReadSettings(setting::TrackMode), TrackMode::Off);
  store_.CloseJob();
  store_.CloseJob();
  EXPECT_EQ(ReadSettings(setting::TrackMode), track);
  EXPECT_FALSE(surroundings_.recordingRawData);

  surroundings_.recordingRawData = true;  // For a host
  ASSERT_EQ(store_.OpenJob("JOB1.QPJ"), JobOutcome::Opened);
  store_.CloseJob();
  EXPECT_TRUE(surroundings_.recordingRawData);

  ASSERT_EQ(store_.OpenJob("LONGJOBN.QPJ"), JobOutcome::Opened);
  std::filesystem::remove(PathOf("LONGJOBN.QPJ"));
  ASSERT_TRUE(store_.ReopenForAppend());
  EXPECT_EQ(Job().container.features.Count(), 0) << "what was deleted is not shown as if it were there";
  EXPECT_EQ(store_.OpenJob("LONGJOBN.QPJ"), JobOutcome::CannotRead);
  EXPECT_EQ(NextFreeJobName(), "JOB2");
}

TEST_F(JobStoreTest, NoNameIsOfferedThatMayBeTaken) {
  InsertCard();
  WriteSettings(setting::DataVolume, DataVolume::Card);
  ASSERT_EQ(NextFreeJobName(), "JOB2");
  const BadNames broken("JOB1.QPJ");
  EXPECT_NE(NextFreeJobName(), "JOB1");
}

TEST_F(JobStoreTest, AJobThatHasLostItsFileTakesNoNameThatMayBeAnothers) {
  struct {
    const char *name, *next;
  } const jobs[] = {{"FARM", "FARMZ"},        {"FARMZ", "FARMZZ"},      {"SECTIONA", "SECTIONZ"},
                    {"SECTIONZ", "SECTIONY"}, {"sectionz", "sectionY"}, {"A LONG NAME", "A LONG Z"}};
  for (const auto& [name, next] : jobs) {
    const std::string fileName = std::string(name) + ".QPJ";
    std::filesystem::copy_file(PathOf("JOB1.QPJ"), PathOf(fileName));
    ASSERT_EQ(store_.OpenJob(fileName), JobOutcome::Opened);
    std::filesystem::remove(PathOf(fileName));
    ASSERT_TRUE(store_.ReopenForAppend());
    EXPECT_EQ(Job().Name(), next);
    std::filesystem::remove(PathOf(Job().file.name));
  }
}

TEST_F(JobStoreTest, TheFileIsInUseForAsLongAsTheJobIsOpen) {
  const Folder& folder = VolumeFolder(Volume::Internal);
  ASSERT_TRUE(store_.CloseJob());
  EXPECT_FALSE(folder.IsInUse("JOB1.QPJ"));
  ASSERT_EQ(store_.OpenJob("JOB1.QPJ"), JobOutcome::Opened);
  EXPECT_TRUE(folder.IsInUse("job1.qpj"));
}

TEST_F(JobStoreTest, WhatTheMediumHasForgottenIsWrittenAgainWithTheNextFeature) {
  LogLight(1, 1);
  const auto secured = std::filesystem::file_size(PathOf("JOB1.QPJ"));
  Begin(kLight);
  {
    const SyncWatch medium([&](const std::filesystem::path& path) {
      resize_file(path, secured);
      throw MediumFailure();
    });
    EXPECT_FALSE(Logger().EndFeature());
  }
  ASSERT_TRUE(store_.ReopenForAppend());
  LogLight(3, 3);
  EXPECT_EQ(Job().Name(), "JOB1");
  EXPECT_EQ(InTheOffice().size(), 3u);
}

using JobStoreThreads = JobFixture;

TEST_F(JobStoreThreads, FixesComeInWhileASlowCardStoresAFeature) {
  std::vector<std::future<void>> fixes;
  const SyncWatch slowCard([&](const std::filesystem::path&) {
    fixes.push_back(std::async(std::launch::async, [this] { WalkTo(1, 1); }));
    EXPECT_EQ(fixes.back().wait_for(std::chrono::seconds(5)), std::future_status::ready);
  });
  const std::function<void()> waysToEndAFeature[] = {
      [&] { Logger().EndFeature(); },
      [&] { Logger().StartFeature(kRoad); },
      [&] { Logger().ResumeFeature(Feature(0).id); },
      [&] { Logger().RepeatLastFeature(); },
      [&] { Logger().DeleteCurrentFeature(); },
      [&] { Job().grid.CreateGrid(kSoilGrid); },
      [&] { store_.CloseJob(); },
  };
  for (const auto& end : waysToEndAFeature) {
    Begin(kRoad);
    Begin(kLight, true);
    const std::size_t before = fixes.size();
    end();
    EXPECT_GT(fixes.size(), before) << "it was not stored";
  }
}

TEST_F(JobStoreTest, ASlowCardDoesNotHoldUpEachFixOfARoad) {
  constexpr int kFixes = 60;
  WriteSettings(setting::LogIntervalTime, 1);
  Begin(kRoad);
  Duration writing{};
  {
    const WriteWatch slowCard([&](const std::filesystem::path&) {
      Advance(std::chrono::milliseconds(1300));
      writing += std::chrono::milliseconds(1300);
    });
    for (int fix = 0; fix < kFixes; ++fix) WalkTo(fix, 0);
    EXPECT_LT(ToSeconds(writing), kFixes / 5);
    EXPECT_FALSE(Logger().IsFull());
  }
  EXPECT_TRUE(Logger().EndFeature());
  EXPECT_EQ(InTheOffice().back().vertices.size(), kFixes);
}

TEST_F(JobStoreTest, OnlyAMapOfTheSameNameIsLinked) {
  MapStore maps;
  WriteText(PathOf("job12.imi"), "map");
  maps.catalogs.ListDetailMaps();
  EXPECT_FALSE(FindMapOfJob("JOB1.QPJ", Volume::Internal));
  ASSERT_TRUE(FindMapOfJob("JOB12.QPJ", Volume::Internal));
  LinkMapOfJob("JOB12.QPJ", *FindMapOfJob("JOB12.QPJ", Volume::Internal));
  EXPECT_EQ(ReadSettings(setting::DetailMapName), "job12.imi");
  EXPECT_EQ(ReadSettings(setting::JobToReopen), "JOB12.QPJ");
}

}  // namespace
}  // namespace plotvista::test
