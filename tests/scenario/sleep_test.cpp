// The machine sleeps with its lid closed, and wakes elsewhere. The receiver has gone on by itself.

#include <gmock/gmock.h>

#include "core/geodesy/ellipsoid.h"
#include "receiver/solution/base_output.h"
#include "receiver/solution/solution_intake.h"
#include "receiver/stores/receiver_status.h"
#include "surveydata/antenna.h"
#include "surveydata/control_points.h"
#include "tests/scenario/surveyor.h"
#include "tests/support/core/test_core.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/receiver/office_survey_files.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr std::string_view kAlarm = "asleep";

class Asleep : public Surveyor {
 protected:
  /// Where the test has carried it.
  sky::Station Carried() {
    sky::Station station;
    station.track = [this](double) { return sky::Horizon(AntennaOver(kMark)).Offset({north_, 0, 0}); };
    return station;
  }

  void SleepAndWake(double metresNorth, std::chrono::seconds duration = 10min) {
    north_ = north_ + metresNorth;
    PassAsleep(duration);
  }

  void ExpectOneAlarm() {
    int count = 0;
    for (int second = 0; second < 30; ++second) {
      RunFor(1s);
      if (!Screen().Front<AlarmPopup>()) continue;
      EXPECT_TRUE(Screen().Shows(kAlarm)) << testing::PrintToString(Screen().Texts());
      Screen().ExpectTidy("slept");
      ++count;
      AcknowledgeAlarms();
    }
    EXPECT_EQ(count, 1);
  }

  void StartTheBase() {
    OpenFromMenu("Base Station");
    Choose({"Start"});
    while (Screen().Shows("Continue?") || Screen().Shows("not Fixed")) AnswerYes();
  }

  std::vector<OfficeRawFile> RawFiles() const {
    std::vector<OfficeRawFile> files;
    for (const auto& entry : std::filesystem::directory_iterator(PathOf(""))) {
      const std::string name = entry.path().filename();
      if (name.starts_with("R1234")) files.push_back(ReadRawFileInTheOffice(entry.path()));
    }
    return files;
  }

  static std::size_t Take(PseudoTerminal& radio) {
    std::array<std::uint8_t, 4096> buffer;
    std::size_t total = 0;
    while (const std::size_t count = radio.Read(buffer, 50ms)) total += count;
    return total;
  }

  std::atomic<double> north_ = 0;
};

TEST_F(Asleep, ABaseStationStopsAndIsStartedWhereItStandsThen) {
  PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::RealTime);
  StartTheBase();
  RunFor(5s);
  ASSERT_GT(Take(radio), 0U);

  SleepAndWake(300);
  ExpectOneAlarm();
  RunFor(60s);
  EXPECT_EQ(Take(radio), 0U) << "rovers take it for where it was";
  ASSERT_FALSE(TheBaseOutput().IsRunning());

  StartTheBase();
  RunFor(5s);
  EXPECT_GT(Take(radio), 0U);
  const Ecef truth = TruePosition(EpochTime()), antenna = GeodeticToEcef(AntennaPositionOver(*TheBaseOutput().Mark()));
  EXPECT_LT(std::hypot(antenna.x - truth.x, antenna.y - truth.y, antenna.z - truth.z), 10);
}

TEST_F(Asleep, ABaseStationIsNotStartedByAnAnswerFromElsewhere) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::RealTime);
  OpenFromMenu("Base Station");
  Enter("Site ID", {"NEW7"});
  Choose({"Start"});
  Screen().ExpectTexts({"not Fixed"});
  SleepAndWake(5);
  RunFor(60s);
  AnswerYes();
  EXPECT_FALSE(TheBaseOutput().IsRunning());
}

TEST_F(Asleep, AControlPointIsNotStoredByAnAnswerFromElsewhere) {
  const struct {
    const char* question;
    std::function<void()> ask;
  } questions[] = {
      {"not Fixed", [this] { Choose({"Current Position"}); }},
      {"not Fixed",
       [this] {
         Choose({"Enter Coordinates"});
         Enter("Ellipsoidal Elevation", {"58"});
       }},
      {"No elevation typed",
       [this] {
         Choose({"Enter Coordinates"});
         Enter("Position", {"434407.5", "0072513.5"});
         Screen().Press(Key::Escape);
       }},
      {"Replace it?",
       [this] {
         Choose({"Current Position"});
         AnswerYes();
         Choose({"Current Position"});
       }},
  };
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::RealTime);
  Screen().Press(Key::Survey);
  Choose({"Control Points"});
  for (const auto& [question, ask] : questions) {
    SCOPED_TRACE(question);
    Enter("New", {"PIL1"});
    ask();
    Screen().ExpectTexts({question});
    const ControlPointRecord before = GetControlPoint("PIL1").value();
    SleepAndWake(5000);
    RunFor(60s);
    AnswerYes();
    Screen().ExpectTexts({kAlarm});
    Screen().ExpectTidy("answer-after-sleep");
    Screen().Press(Key::Enter);
    EXPECT_EQ(GetControlPoint("PIL1"), before);
    Choose({"Delete"});
    AnswerYes();
  }
}

TEST_F(Asleep, NoRawDataFileHasTwoPlaces) {
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::PostProcessing);
  StartSurvey("Static");
  RunFor(20s);
  SleepAndWake(5000);
  ExpectOneAlarm();
  Screen().Press(Key::Survey);
  RunFor(20s);
  Exit();

  std::set<std::string> sites;
  for (const OfficeRawFile& file : RawFiles()) {
    ASSERT_FALSE(file.epochs.empty());
    const int duration = file.epochs.back().milliseconds - file.epochs.front().milliseconds;
    EXPECT_LT(duration, 120'000);
    for (const std::string& note : file.notes) {
      if (const std::size_t at = note.find("%FTR="); at != note.npos) sites.insert(note.substr(at + 7, 4));
    }
  }
  EXPECT_THAT(sites, testing::IsSupersetOf({"0001", "0002"}));
}

TEST_F(Asleep, TheModeThatAlwaysRecordsTellsOfTheGap) {
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::PostProcessing);
  RunFor(20s);
  for (int time = 0; time < 3; ++time) {
    SleepAndWake(0, 2h);
    RunFor(3s);
  }
  ExpectOneAlarm();
}

TEST_F(Asleep, TheModeThatAlwaysRecordsTellsOfNoGapWithoutAReceiver) {
  WithStoredData([] { WriteSettings(setting::ReceiverMode, ReceiverMode::PostProcessing); });
  StartAtPage();
  SleepAndWake(0, 2h);
  RunFor(5s);
  EXPECT_FALSE(Screen().Front<AlarmPopup>());
}

TEST_F(Asleep, ARoadWaitsUntilTheUserGoesOn) {
  WithStoredData([] { WriteSettings(setting::LogIntervalTime, 1); });
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::RealTime);
  NewJob("Real-time");
  Choose({"Road"});
  for (int step = 0; step < 10; ++step) {
    north_ = north_ + 2;
    RunFor(1s);
  }
  SleepAndWake(5000);
  ExpectOneAlarm();
  RunFor(20s);
  Screen().ExpectTexts({"Pause"});
  PressDone();
  Exit();
  const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 1U);
  EXPECT_GE(features[0].fixes.size(), 8U);
  EXPECT_LT(features[0].length, 100);
  EXPECT_NEAR(features[0].occupied, 10, 2);
}

TEST_F(Asleep, ANapEndsNothing) {
  WithStoredData([] { WriteSettings(setting::GpsFixAlarmOn, true); });
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Static");
  for (int nap = 0; nap < 4; ++nap) {
    RunFor(5s);
    SleepAndWake(0, 59s);
  }
  RunFor(5s);
  EXPECT_EQ(BeepCount(), 0) << "an alarm";
  EndSurvey();
  const std::vector<OfficeRawFile> files = RawFiles();
  ASSERT_EQ(files.size(), 1U);
  EXPECT_GE(files[0].epochs.size(), 20U);
}

TEST_F(Asleep, WithNothingUnderWayTheUnitJustFindsItself) {
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::RealTime);
  for (int time = 0; time < 3; ++time) {
    SleepAndWake(5000);
    RunFor(2s);
    EXPECT_FALSE(HasStatus(Status::PositionAvailable));
    ASSERT_TRUE(WaitForPosition());
    EXPECT_LT(FixError(), 10);
    RunFor(20s);
    EXPECT_FALSE(Screen().Front<AlarmPopup>()) << testing::PrintToString(Screen().Texts());
  }
}

TEST_F(Asleep, WhatIsMarkedOnWakingIsNotWhereTheUnitFellAsleep) {
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::Navigation);
  RunFor(5s);
  SleepAndWake(500);
  Screen().Press(Key::Mark);
  Screen().ExpectTexts({"There is no", "GPS FIX!"});
}

TEST_F(Asleep, WhatWakesTheScreenDoesNotAnswerAnAlarmThatNobodyHasSeen) {
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Static");
  RunFor(5s);
  SleepAndWake(0);
  Screen().Press(Key::Down);
  for (int tap = 0; tap < 3; ++tap) {
    Screen().Advance(500ms);
    Screen().Tap(kScreenRect.Centre());
  }
  ExpectOneAlarm();
}

TEST_F(Asleep, AReceiverThatWasLeftBehindShowsNoSatellites) {
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::Navigation);
  RunFor(5s);
  Receiver().Unplug();
  SleepAndWake(0);
  RunFor(20s);
  EXPECT_FALSE(IsReceiverSending());
  EXPECT_EQ(GetTrackedSatelliteCount(), 0);
  EXPECT_TRUE(std::ranges::all_of(GetReceiverStatusRecord().channels,
                                  [](const ChannelRecord& channel) { return channel.state == ChannelState::Idle; }));
}

TEST_F(Asleep, TheOdometerLeavesOutTheWayOfWhichTheUnitKnowsNothing) {
  PlugInReceiver(Carried());
  StartIn(ReceiverMode::Navigation);
  RunFor(5s);
  const double odometer = GetTripStatistics().odometer;
  SleepAndWake(500);
  RunFor(2s);
  ASSERT_TRUE(WaitForPosition());
  RunFor(10s);
  EXPECT_NEAR(GetTripStatistics().odometer, odometer, 10);
}

TEST_F(Asleep, AnInitialisationOnAKnownPointIsGivenUp) {
  WithStoredData([] {
    ASSERT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43.735, 7.42), 58}}));
  });
  sky::Station base;
  base.track = sky::StandAt(sky::Horizon(kMark).Offset({30, -40, 3}));
  base.seed = 2;
  PlugInReceiver(Carried(), base);
  StartIn(ReceiverMode::RealTime);
  UnplugCorrections();
  OpenFromMenu("Initialize RTK");
  Choose({"Known Point", "PIL1", "Start"});
  if (Screen().Shows("from GPS fix")) AnswerYes();
  Screen().ExpectTexts({"Known Point"});
  SleepAndWake(0.5);
  PlugInCorrections();
  ExpectOneAlarm();
  const auto isFixed = [] {
    return GetSolutionCopy().valid && GetSolutionCopy().posSolIndicator == engine::SolutionIndicator::RtkFixed;
  };
  ASSERT_TRUE(RunUntil(isFixed, 300s));
  EXPECT_LT(FixError(), 0.05);
}

}  // namespace
}  // namespace plotvista::test
