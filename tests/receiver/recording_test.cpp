#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "base/text.h"
#include "core/alarms/alarm_list.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "platform/time/gps_time_base.h"
#include "receiver/recording/raw_records.h"
#include "receiver/recording/session_names.h"
#include "receiver/recording/stored_sites.h"
#include "surveydata/control_points.h"
#include "tests/support/heap/allocation_count.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/receiver/test_positioning.h"
#include "tests/support/storage/bad_sectors.h"
#include "tests/support/storage/write_watch.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

class Recording : public testing::Test, public test::TestPositioning {
 protected:
  Recording() { WriteSettings(setting::ReceiverId, "12"); }

  /// At the present time, with the last `count` PRNs and values from all over each field's range.
  MeasurementEpoch MakeEpoch(int count = 5) {
    const auto real = [this](double limit) { return std::uniform_real_distribution(-limit, limit)(random_); };
    const auto whole = [&](int limit) { return static_cast<int>(real(limit)); };
    const auto byte = [this] { return static_cast<std::uint8_t>(random_()); };
    MeasurementEpoch epoch;
    epoch.week = GetGpsTime().week;
    for (int i = 0; i < count; ++i) {
      const SignalMeasurement signal{.warning = Flags<SignalWarning>::FromBits(byte() & 0x3F),
                                     .signalToNoise = byte(),
                                     .fullPhase = real(2.6e8),
                                     .rawRange = 0.08 + real(0.01),
                                     .doppler = whole(160'000'000),
                                     .smoothing = {byte(), whole(8000)}};
      epoch.measurements.push_back({32 - i, i + 1, signal});
    }
    epoch.solution = {.millisecondsOfWeek = static_cast<int>(GetGpsTime().seconds) * 1000,
                      .siteName = {'S', '\xE9', '0', '1'},
                      .position = {real(6.4e6), real(6.4e6), real(6.4e6)},
                      .clockOffset = static_cast<float>(real(1.5e5)),
                      .velocity = {-12.344f, 0.126f, 300},
                      .pdop = 251};
    return epoch;
  }

  void RecordSeconds(int count) {
    for (int i = 0; i < count; ++i, Advance(1s)) recorder_.RunRecordingCycle(MakeEpoch(), true);
  }

  static void Broadcast(int prn, int issue, double sqrtA = 5153.6) {
    StoreEphemeris({.week = 2450, .iodc = 777, .iode = issue, .sqrtA = sqrtA, .prnIndex = std::uint8_t(prn - 1)});
  }

  test::OfficeRawFile Read(std::string_view name = "R__12A26.360") {
    return test::ReadRawFileInTheOffice(PathOf(name));
  }

  std::mt19937 random_;
  RawDataRecorder& recorder_ = TheRawDataRecorder();
};

TEST_F(Recording, TheOfficeGetsTheMeasurementsBack) {
  ASSERT_TRUE(recorder_.StartRawDataSession());
  std::vector<MeasurementEpoch> sent;
  for (int count = 4; count <= 14; ++count, Advance(1s)) {
    sent.push_back(MakeEpoch(count));
    sent.back().measurements[0].signal.warning.Set(SignalWarning::LossOfLock);
    sent.back().measurements[1].signal.fullPhase = -1234.9999;
    recorder_.RunRecordingCycle(sent.back(), true);
  }
  recorder_.RunRecordingCycle(MakeEpoch(8), false);
  recorder_.RunRecordingCycle(MakeEpoch(3), true);
  EXPECT_EQ(recorder_.RecordedEpochCount(), 11);
  recorder_.StopRawDataSession();

  const test::OfficeRawFile file = Read();
  EXPECT_EQ(std::tie(file.version, file.receiverId, file.week), std::tuple("2.14", "12", 2450));
  ASSERT_EQ(file.epochs.size(), sent.size());
  EXPECT_EQ(file.epochs.front().bodySize, 132);
  EXPECT_EQ(file.epochs.back().bodySize, 362);
  for (std::size_t e = 0; e < sent.size(); ++e) {
    const test::OfficeEpoch& got = file.epochs[e];
    const PbnMessage& solution = sent[e].solution;
    EXPECT_EQ(std::tie(got.milliseconds, got.shortWeek, got.site, got.pdop),
              std::tuple(solution.millisecondsOfWeek, 402,
                         "S\xE9"
                         "01",
                         3));
    EXPECT_THAT(got.position, testing::Pointwise(testing::DoubleNear(0.005), solution.position));
    EXPECT_THAT(got.velocity, ElementsAre(-12.34, 0.13, 300));
    EXPECT_NEAR(got.clockOffset, solution.clockOffset, 0.5);
    ASSERT_EQ(got.measurements.size(), sent[e].measurements.size());
    for (std::size_t i = 0; i < got.measurements.size(); ++i) {
      const test::OfficeMeasurement& m = got.measurements[i];
      const auto& [satellite, channel, signal] = sent[e].measurements[i];
      EXPECT_EQ(
          std::tie(m.prn, m.channel, m.warning, m.range, m.doppler, m.signalToNoise, m.smoothing, m.smoothingCount),
          std::tuple(satellite, channel, signal.warning.ToBits(), signal.rawRange, signal.doppler / 10,
                     signal.signalToNoise, signal.smoothing.centimetres, signal.smoothing.count));
      EXPECT_NEAR(m.phase, signal.fullPhase, 1.0 / 4000 + 1e-7);
    }
  }
}

TEST_F(Recording, SessionLettersRunThroughTheDayAndStopBeforeOtherCharacters) {
  const auto take = [] { return TakeSessionFileName(SessionFile::RawData); };
  InsertCard();
  test::WriteText(PathOf("r__12b26.360"), "earlier");
  test::WriteText(PathOf("R__12C26.360", Volume::Card), "earlier");
  EXPECT_EQ(take(), "R__12A26.360");
  {
    const test::BadNames broken("R__12C26.360");
    EXPECT_EQ(take(), "R__12D26.360") << "a copy of one volume would replace the other's file";
  }
  EXPECT_FALSE(RecordFile::Create("R__12B26.360", Volume::Internal)) << "had it been taken for free";
  for (const auto& [after, name] : {std::pair("Z", "R__12AA6.360"), {"AA", "R__12BA6.360"}, {"ZA", "R__12AB6.360"}}) {
    WriteSettings(setting::RecordingSessionLetters, after);
    EXPECT_EQ(take(), name);
  }

  WriteSettings(setting::RecordingSessionLetters, "ZZ");
  recorder_.StartWithNextEpoch();
  RecordSeconds(1);
  EXPECT_FALSE(recorder_.IsRecording());
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmRecordingStopped));

  Advance(6 * 24h);
  WriteSettings(setting::ReceiverId, "ABCDE");
  EXPECT_EQ(take(), "RABCDA27.001");
}

TEST_F(Recording, SitesAreFoundWhereverTheyLieInALongFileThatIsNeverWholeInMemory) {
  constexpr std::size_t kEpochSize = 1024, kEpochs = 1000;  // So that all begin at the same place in each piece
  const std::string epoch = "VFIL" + std::string(kEpochSize - 5, '.') + '\n';
  std::string line;
  for (std::size_t i = 0; i < kEpochs; ++i) line += epoch;
  for (std::size_t shift = 0; shift < 20; ++shift) {
    test::WriteText(PathOf("R__12A26.360"), "%FTR=0,0007,\r\n" + line.substr(shift + 14) + "%FTR=1,0100,\r\n" + line +
                                                "%FTR=1,????,\r\n" + line);
    WriteSettings(setting::PointName, "0100");
    TheSurveyState().volumesSkipped.clear();
    test::TakeLargestAllocation();
    SkipStoredSites();
    EXPECT_LT(test::TakeLargestAllocation(), line.size());
    EXPECT_EQ(ReadSettings(setting::PointName), "1100") << shift;
  }
}

TEST_F(Recording, OnlyALongFileIsAnnouncedBeforeItsSitesAreRead) {
  test::WriteText(PathOf("R__12A26.360"), "%FTR=0,0007,\r\n");
  for (const auto& [size, announcements] : {std::pair(1'000'000, 0), {100'000'000, 1}}) {
    std::filesystem::resize_file(PathOf("R__12A26.360"), size);
    TheSurveyState().volumesSkipped.clear();
    int count = 0;
    SkipStoredSites([&count] { ++count; });
    EXPECT_EQ(count, announcements) << size;
  }
}

TEST_F(Recording, SitesCountAlsoWhenTheirFilesAreListedLate) {
  test::WriteText(PathOf("R__12A26.360"), "%FTR=0,0007,\r\n");
  WriteSettings(setting::PointName, "0007");
  {
    const test::BadNames broken("R__12A26.360");
    SkipStoredSites();
  }
  SkipStoredSites();
  EXPECT_EQ(ReadSettings(setting::PointName), "0008");
}

TEST_F(Recording, SitesAndNotesFollowTheHeader) {
  SetStatus(Status::GpsTimeKnown);
  WriteSettings(setting::SiteDescription, "100% rock");
  WriteSettings(setting::AntennaHeight, 1.5);
  TheSurveyState().newSiteEntered = true;
  EXPECT_FALSE(recorder_.WriteRawDataEvent("%EARLY\r\n"));
  ASSERT_TRUE(recorder_.SetRawDataSite({}, SurveyStart::Bar));
  ASSERT_TRUE(recorder_.StartRawDataSession());
  recorder_.RecordReceiverEphemeris('A', {});
  Advance(5s);
  RecordSeconds(2);

  WriteSettings(setting::SurveyKind, SurveyKind::StopAndGo);
  WriteSettings(setting::SiteDescription, "");
  WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
  ASSERT_TRUE(recorder_.SetRawDataSite("????"));
  EXPECT_TRUE(recorder_.WriteRawDataEvent("%ODD\r\n.", RawDataRecorder::Stamp::None));
  EXPECT_TRUE(recorder_.WriteRawDataEvent(std::string(232, 'x')));
  EXPECT_FALSE(recorder_.WriteRawDataEvent(std::string(233, 'x')));
  recorder_.RecordReceiverEphemeris('B', {});
  recorder_.WriteRawReceiverRecord("IREC", Bytes(76, 1), 2450);
  recorder_.WriteRawReceiverRecord("SBAS", AsBytes("33,1,AB*5C"), 2450);
  recorder_.StopRawDataSession();
  recorder_.WriteRawReceiverRecord("IREC", Bytes(76, 1), 2450);
  EXPECT_FALSE(recorder_.FileName());

  const test::OfficeRawFile file = Read();
  EXPECT_EQ(file.order, "HNNMMNNNEIS");
  EXPECT_THAT(
      file.notes,
      ElementsAre("561600.0000000\r\n%FTR=0,0001,100% rock\r\n%INB=0001\r\n%ANT=001.500,0.092,000.000,,\r\n",
                  "561605.0000000\r\n%ANI=QANTREL3-EXT\r\n",
                  "561607.0000000\r\n%FTR=1,????,\r\n%ANT=000.000,0.000,001.500,,\r\n", "%ODD\r\n.", HasSubstr("xx")));
  EXPECT_THAT(GetControlPoints(), ElementsAre(ControlPointRecord{"0001", "100% rock", std::nullopt}));
}

TEST_F(Recording, AKinematicSiteIsStaticOnlyWhileItInitialises) {
  SetStatus(Status::GpsTimeKnown);
  WriteSettings(setting::SurveyKind, SurveyKind::Kinematic);
  ASSERT_TRUE(recorder_.StartRawDataSession());
  RecordSeconds(1);
  const std::tuple<bool, int, const char*> cases[] = {
      {false, 0, "%FTR=1"}, {true, 0, "%FTR=0"}, {true, static_cast<int>(SurveyStart::None), "%FTR=1"}};
  for (const auto& [occupying, option, line] : cases) {
    TheSurveyState().occupying = occupying;
    WriteSettings(setting::SurveyOption, option);
    ASSERT_TRUE(recorder_.SetRawDataSite());
    EXPECT_THAT(Read().notes.back(), HasSubstr(line));
  }
}

TEST_F(Recording, EphemeridesOfRecordedSatellitesAreWrittenWhenNewAndEachQuarterHour) {
  const auto written = [this] {
    std::string list;
    for (const auto& [prn, block] : Read().ephemerides) list += Format("%d/%d/%d ", prn, block[10], block[30]);
    return list;
  };
  for (const int prn : {1, 31, 32}) Broadcast(prn, 10);
  Broadcast(30, 10, 4000);
  ASSERT_TRUE(recorder_.StartRawDataSession());
  RecordSeconds(1);
  EXPECT_EQ(written(), "31/10/10 32/10/10 ");

  Advance(100s);
  Broadcast(29, 10);
  Broadcast(32, 11);
  RecordSeconds(6);
  EXPECT_EQ(Read().order, "HNMEEMEMEMMMM");
  Advance(794s);
  RecordSeconds(6);
  EXPECT_EQ(written(), "31/10/10 32/10/10 29/10/10 32/11/11 31/10/10 ");
}

TEST_F(Recording, AFullVolumeWarnsThenEndsTheSessionOnAWholeRecord) {
  FillVolume(Volume::Internal, 25'000);
  ASSERT_TRUE(recorder_.StartRawDataSession());
  RecordSeconds(120);
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmRecordingMemoryLow));
  EXPECT_TRUE(recorder_.IsRecording());
  RecordSeconds(60);
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmRecordingStopped));
  EXPECT_FALSE(recorder_.IsRecording());
  EXPECT_GT(Read().epochs.size(), 150u);
  EXPECT_EQ(ReadSettings(setting::RecordingSessionLetters), "A");
}

TEST_F(Recording, OfADayTheLastHoursGoAlongWithAllThatTheOfficeNeedsForThem) {
  constexpr int kEpochs = 40'000, kSatellites = 14, kToPillar = 20, kOnPillar = 10;
  InsertCard();
  WriteSettings(setting::DataVolume, DataVolume::Card);
  SetStatus(Status::GpsTimeKnown);
  for (int prn = 32; prn > 32 - kSatellites; --prn) Broadcast(prn, 10);
  ASSERT_TRUE(recorder_.SetRawDataSite("????"));
  ASSERT_TRUE(recorder_.StartRawDataSession());
  MeasurementEpoch epoch = MakeEpoch(kSatellites);
  const int atPillar = epoch.solution.millisecondsOfWeek + 1000 * kToPillar;
  for (int i = 0; i < kEpochs; ++i, epoch.solution.millisecondsOfWeek += 1000, Advance(1s)) {
    if (i == kEpochs / 2) RemoveCard();
    if (i == kEpochs / 2 + 1) {
      EXPECT_EQ(Read("R__12B26.360").epochs.size(), kEpochs / 2 + 1u) << "half a day goes along whole";
      InsertCard();
    }
    if (i == kToPillar) std::ignore = recorder_.SetRawDataSite("PIL1", SurveyStart::KnownPoint);
    if (i == kToPillar + kOnPillar) std::ignore = recorder_.SetRawDataSite("LINE");
    recorder_.RunRecordingCycle(epoch, true);
  }
  ASSERT_TRUE(recorder_.SecureRawData(Volume::Card));
  recorder_.StopRawDataSession();

  const test::OfficeRawFile file = test::ReadRawFileInTheOffice(PathOf("R__12C26.360", Volume::Card));
  const std::string initialisation = 'M' + std::string(kSatellites, 'E') + std::string(kOnPillar - 1, 'M');
  EXPECT_TRUE(file.order.starts_with("HNNN" + initialisation + 'N')) << file.order.substr(0, 40);
  EXPECT_EQ(file.epochs.front().milliseconds, atPillar);
  EXPECT_THAT(file.notes,
              ElementsAre(HasSubstr("????"), HasSubstr("%ANI="), HasSubstr("%FTR=0,PIL1"), HasSubstr("LINE")));
  EXPECT_THAT(file.epochs.size(), testing::AllOf(testing::Gt(kEpochs * 9u / 10), testing::Lt(kEpochs * 1u)));
  std::set<int> orbits;
  for (const auto& [prn, block] : file.ephemerides) orbits.insert(prn);
  EXPECT_EQ(orbits.size(), kSatellites);
}

TEST_F(Recording, GoesOnWithItsNewestDataWhereThereIsNoRoomForAll) {
  InsertCard();
  WriteSettings(setting::DataVolume, DataVolume::Card);
  SetStatus(Status::GpsTimeKnown);
  ASSERT_TRUE(recorder_.SetRawDataSite("BASE"));
  ASSERT_TRUE(recorder_.StartRawDataSession());
  RecordSeconds(100);
  FillVolume(Volume::Internal, 10'000);
  RemoveCard();
  RecordSeconds(20);
  EXPECT_TRUE(recorder_.IsRecording());
  recorder_.StopRawDataSession();
  const test::OfficeRawFile file = Read("R__12B26.360");
  EXPECT_THAT(file.notes, Contains(HasSubstr("%FTR=0,BASE")));
  EXPECT_THAT(file.epochs.size(), testing::AllOf(testing::Gt(40U), testing::Lt(100U)));
}

TEST_F(Recording, TakesNoSiteAlongWithoutTheInitialisationThatItRestsOn) {
  SetStatus(Status::GpsTimeKnown);
  for (const auto& [room, order] : {std::pair(24'000, "HNNM{10}NM+NM{10}NM{40}"), {16'000, "HNNNNM{10}NM+"}}) {
    FillVolume(Volume::Internal, 1'000'000);
    InsertCard();
    WriteSettings(setting::DataVolume, DataVolume::Card);
    ASSERT_TRUE(recorder_.StartRawDataSession());
    for (const auto& [pillar, site] : {std::pair("PIL1", "0001"), {"PIL2", "0002"}}) {
      ASSERT_TRUE(recorder_.SetRawDataSite(pillar, SurveyStart::KnownPoint));
      RecordSeconds(10);
      ASSERT_TRUE(recorder_.SetRawDataSite(site));
      RecordSeconds(40);
    }
    FillVolume(Volume::Internal, room);
    RemoveCard();
    ASSERT_TRUE(recorder_.SecureRawData());
    EXPECT_THAT(Read(recorder_.FileName().value()).order, testing::MatchesRegex(order));
    recorder_.StopRawDataSession();
  }
}

TEST_F(Recording, StaysInAGoodFileWhenTheOtherVolumeHasNoRoomForAll) {
  ASSERT_TRUE(recorder_.StartRawDataSession());
  RecordSeconds(50);
  InsertCard();
  FillVolume(Volume::Card, 5'000);
  EXPECT_FALSE(recorder_.SecureRawData(Volume::Card));
  RecordSeconds(50);
  recorder_.StopRawDataSession();
  EXPECT_EQ(Read().epochs.size(), 100U);
  EXPECT_FALSE(IsAlarmActive(AlarmType::AlarmRecordingStopped));
}

TEST_F(Recording, IsNotEndedByFoldersThatCannotBeReadForAMoment) {
  InsertCard();
  test::WriteText(PathOf("NOTE.TXT", Volume::Card), "");
  ASSERT_TRUE(recorder_.StartRawDataSession());
  RecordSeconds(5);
  {
    const test::BadNames broken("NOTE.TXT");
    EXPECT_FALSE(recorder_.SecureRawData(Volume::Card));
    RecordSeconds(5);
  }
  EXPECT_EQ(Read().epochs.size(), 10U) << "what is recorded can stay where it is";
  for (const int failures : {1, 2, 3}) {
    ASSERT_TRUE(recorder_.SecureRawData(Volume::Card));
    const test::BadNames broken("MEMORY.DAT", failures);
    RemoveCard();
    RecordSeconds(5);
    ASSERT_TRUE(recorder_.IsRecording()) << failures;
    EXPECT_EQ(Read(recorder_.FileName().value()).epochs.size(), 10U + 5 * failures);
    InsertCard();
  }
}

TEST_F(Recording, LossOfLockIsAnAlarmOnlyWhenTheSurveyAsks) {
  ASSERT_TRUE(recorder_.StartRawDataSession());
  for (const bool asked : {false, true}) {
    TheSurveyState().checkLossOfLock = asked;
    RecordSeconds(1);
    EXPECT_FALSE(IsAlarmActive(AlarmType::AlarmLossOfLock));
    recorder_.RunRecordingCycle(MakeEpoch(4), true);
    Advance(1s);
    EXPECT_EQ(IsAlarmActive(AlarmType::AlarmLossOfLock), asked);
  }
}

using RecordingThreads = Recording;

TEST_F(RecordingThreads, StartsAndStopsBetweenCyclesLeaveWholeFiles) {
  {
    MeasurementEpoch epoch = MakeEpoch();
    const Thread receiver("receiver", [&](std::stop_token stop) {
      for (; !stop.stop_requested(); std::this_thread::yield()) {
        epoch.solution.millisecondsOfWeek ^= 1;
        recorder_.RunRecordingCycle(epoch, true);
      }
    });
    for (int session = 0; session < 10; ++session) {
      recorder_.StartWithNextEpoch();
      ASSERT_TRUE(recorder_.StartRawDataSession());
      EXPECT_TRUE(recorder_.WriteRawDataEvent("%NOTE\r\n"));
      ASSERT_TRUE(test::Eventually([&] { return recorder_.RecordedEpochCount() > 0; }));
      recorder_.StopRawDataSession();
    }
  }
  const std::vector<FileListEntry> files = VolumeFolder(Volume::Internal).List("R*").entries;
  EXPECT_EQ(files.size(), 10u);
  for (const FileListEntry& file : files) EXPECT_EQ(Read(file.name).order.rfind('H'), 0u);
}

TEST_F(RecordingThreads, ACardThatRunsFullWhileItIsSlowTakesWhatFitsAndEndsTheSession) {
  InsertCard();
  WriteSettings(setting::DataVolume, DataVolume::Card);
  recorder_.StartThread();
  ASSERT_TRUE(recorder_.StartRawDataSession());
  std::atomic<bool> isWriting = false, isSlow = true;
  const test::WriteWatch writes([&](const auto&) {
    isWriting = true;
    EXPECT_TRUE(test::Eventually([&] { return !isSlow; }));
  });
  RecordSeconds(1);
  ASSERT_TRUE(test::Eventually([&] { return isWriting.load(); }));
  RecordSeconds(3);
  FillVolume(Volume::Card, 5 * BuildRawMeasurementRecord(MakeEpoch()).size() / 2);
  isSlow = false;
  EXPECT_TRUE(test::Eventually([&] { return !recorder_.IsRecording(); }));
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmRecordingStopped));
  EXPECT_EQ(ReadSettings(setting::DataVolume), DataVolume::Card) << "it passes for a broken one";
  EXPECT_EQ(test::ReadRawFileInTheOffice(PathOf("R__12A26.360", Volume::Card)).epochs.size(), 3u);
  EXPECT_EQ(recorder_.EpochCountAtSite(), 3) << "the next line would have their site IDs again";
}

}  // namespace
}  // namespace plotvista
