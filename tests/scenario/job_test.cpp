#include <gtest/gtest.h>

#include "base/angles.h"
#include "core/alarms/alarms.h"
#include "core/store/memory_file.h"
#include "core/store/status_word.h"
#include "jobs/logging/job_store.h"
#include "jobs/screens/feature_logging_screen.h"
#include "tests/scenario/fed_unit.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/storage/bad_sectors.h"
#include "tests/support/storage/file_rights.h"
#include "tests/support/storage/sync_watch.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

void LogALight(FedUnit& unit) {
  unit.Choose({"Str Light"});
  unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
  unit.PressDone();
}

void BeginALightInANewJob(FedUnit& unit) {
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  unit.NewJob("Real-time");
  unit.Choose({"Str Light"});
  unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
}

void StartAJobOnTheCard(FedUnit& unit) {
  unit.InsertCard();
  unit.WithStoredData([] { WriteSettings(setting::DataVolume, DataVolume::Card); });
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  unit.NewJob("Real-time");
}

/// In the internal memory, and closes it.
void MakeAJobBesideACard(FedUnit& unit) {
  unit.InsertCard();
  unit.StartAtPage();
  unit.NewJob("Real-time");
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Close Job");
}

TEST(JobScenario, AWalkRoundAParkIsLoggedFromTheEnginesSolutions) {
  constexpr double kRadius = 40;
  constexpr std::chrono::seconds kRound = 100s;
  sky::Station rover;
  rover.track = sky::CircleAround(sky::PlaceAt(43.735, 7.42, 60), kRadius, kTwoPi * kRadius / kRound.count());
  Scenario app;
  app.PlugInReceiver(rover);
  TestScreen& screen = app.StartAtPage(PageId::Map);
  ASSERT_TRUE(app.RunUntil([] { return HasStatus(Status::PositionAvailable); }));

  screen.Press(Key::Menu);
  screen.Choose("New Job");
  screen.Press(Key::Enter);
  for (const char* row : {"TUTORIAL.QPF", "Real-time", "Park"}) screen.Choose(row);
  app.RunFor(kRound);
  screen.Press({Key::Left, Key::Enter});
  screen.ExpectTexts({"New Feature"});

  const std::vector<OfficeFeature> features = ReadJobInTheOffice(app.PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 1u);
  // A vertex every 5 s makes a polygon of 20 corners, which has 98.4 % of the circle's area.
  EXPECT_EQ(features[0].vertices.size(), 21u);
  EXPECT_NEAR(std::abs(features[0].area) / (kPi * kRadius * kRadius), 0.984, 0.03);
  for (const OfficeFeature::Fix& fix : features[0].fixes) {
    const Ecef truth = app.TruePosition({TestDevice::kStartTime.week, fix.seconds});
    EXPECT_LT(std::hypot(fix.x - truth.x, fix.y - truth.y, fix.z - truth.z), 10);
  }
}

TEST(JobScenario, AParkKeepsEachCornerThatTheSurveyorHasStoodOn) {
  constexpr double kSide = 12;
  const sky::Horizon horizon(sky::PlaceAt(43.735, 7.42, 60));
  const auto corner = [&](double north, double east, double pause) {
    return sky::Waypoint{horizon.Offset({east, north, 0}), pause};
  };
  sky::Station rover;
  rover.track =
      sky::WalkAlong({corner(0, 0, 65), corner(0, kSide, 30), corner(kSide, kSide, 30), corner(kSide, 0, 30)}, 1.3);
  Unit unit;
  unit.PlugInReceiver(rover);
  unit.StartAtPage();
  ASSERT_TRUE(unit.WaitForPosition());
  WriteSettings(setting::LogIntervalTime, 20);  // Longer than the walk from corner to corner
  unit.NewJob("Real-time");
  unit.Choose({"Park"});
  unit.RunFor(4min);
  unit.PressDone();

  const std::vector<OfficeFeature> features = ReadJobInTheOffice(unit.PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 1u);
  EXPECT_NEAR(std::abs(features[0].area), kSide * kSide, 6);
}

TEST(JobScenario, AnotherMapEndsTheFeatureBeingLoggedOnlyWithConsent) {
  FedUnit unit;
  InstallBuiltMap(ContainerSlot::Detail);
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  unit.NewJob("Real-time");
  unit.Choose({"Road"});
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Setup");
  unit.Choose({"Select Map", "Detail Map", "Detail Map Off"});
  unit.Screen().ExpectTidy("feature-or-map");
  unit.Screen().Press(Key::Enter);
  ASSERT_TRUE(unit.IsRunning()) << "the offered answer is No";
  EXPECT_TRUE(JobStore::Instance().Job()->logger.IsLogging());
  unit.Choose({"Detail Map", "Detail Map Off"});
  unit.AnswerYes();
  EXPECT_FALSE(unit.IsRunning());
}

TEST(JobScenario, AnotherMapBringsBackNoNamesakeOfTheOpenJob) {
  for (const bool isCardPulled : {false, true}) {
    FedUnit unit;
    unit.InsertCard();
    InstallBuiltMap(ContainerSlot::Detail);
    unit.StartAtPage();
    unit.NewJob("Real-time");
    unit.Screen().Press(Key::NextPage);
    unit.OpenFromMenu("Close Job");
    std::filesystem::copy_file(unit.PathOf("JOB1.QPJ"), unit.PathOf("JOB1.QPJ", Volume::Card));
    WriteSettings(setting::DataVolume, DataVolume::Card);
    unit.OpenFromMenu("Open Job");
    unit.Choose({"JOB1.QPJ"});
    unit.Screen().Press(Key::NextPage);
    if (isCardPulled) unit.RemoveCard();
    unit.OpenFromMenu("Setup");
    unit.Choose({"Select Map", "Detail Map", "Detail Map Off"});
    ASSERT_FALSE(unit.IsRunning());
    unit.Start();
    EXPECT_EQ(JobStore::Instance().IsJobOpen(), !isCardPulled);
  }
}

TEST(JobScenario, TheStorageIsNotChangedWhileAJobIsOpenElsewhere) {
  FedUnit unit;
  MakeAJobBesideACard(unit);
  unit.OpenFromMenu("Open Job");
  unit.Choose({"JOB1.QPJ"});
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Setup");
  unit.Choose({"Storage", "SD Card"});
  unit.Screen().ExpectTexts({"Cannot change"});
  EXPECT_EQ(ReadSettings(setting::DataVolume), DataVolume::Internal);
}

TEST(JobScenario, ANewJobIsOfferedNoNameThatIsTakenOnTheOtherVolume) {
  FedUnit unit;
  MakeAJobBesideACard(unit);
  unit.OpenFromMenu("Setup");
  unit.Choose({"Storage", "SD Card"});
  unit.Screen().Press({Key::Enter, Key::Escape});
  unit.NewJob("Real-time");
  // Of two jobs with one name, copying the files to the card would leave only one.
  EXPECT_EQ(JobStore::Instance().Job()->file.name, "JOB2.QPJ");
}

TEST(JobScenario, ANewJobForACardThatIsPulledReplacesNoneInTheInternalMemory) {
  FedUnit unit;
  unit.InsertCard();
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  unit.NewJob("Real-time");
  LogALight(unit);
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Close Job");
  const std::string logged = ReadText(unit.PathOf("JOB1.QPJ"));
  unit.OpenFromMenu("Setup");
  unit.Choose({"Storage", "SD Card"});
  unit.Screen().Press({Key::Enter, Key::Escape});

  unit.OpenFromMenu("New Job");
  unit.Screen().Type("JOB1");
  unit.Screen().Press(Key::Enter);
  unit.Choose({"TUTORIAL.QPF"});
  unit.RemoveCard();
  unit.Choose({"Real-time"});
  EXPECT_TRUE(ReadText(unit.PathOf("JOB1.QPJ")) == logged);
  EXPECT_FALSE(JobStore::Instance().IsJobOpen());
  unit.AcknowledgeAlarms();
  unit.Screen().ExpectTexts({"Cannot", "TUTORIAL.QPF"});
}

TEST(JobScenario, WhatIsChosenFromACardsListIsNoNamesakeFromElsewhere) {
  struct {
    std::string_view command, file;
  } const lists[] = {{"Open Job", "JOB1.QPJ"}, {"New Job", "TREES.QPF"}};
  for (const bool isSwapped : {false, true}) {
    for (const auto& [command, file] : lists) {
      SCOPED_TRACE(testing::Message() << command << (isSwapped ? " with another card" : " without the card"));
      FedUnit unit;
      MakeAJobBesideACard(unit);
      const std::string job = ReadText(unit.PathOf("JOB1.QPJ"));
      WriteText(unit.PathOf("TREES.QPF"), job);
      WriteText(unit.PathOf(file, Volume::Card), job);
      WriteSettings(setting::DataVolume, DataVolume::Card);
      unit.OpenFromMenu(command);
      if (command == "New Job") unit.Screen().Press(Key::Enter);
      unit.RemoveCard();
      if (isSwapped) {
        std::filesystem::create_directory(unit.PathOf("", Volume::Card));
        WriteText(unit.PathOf(file, Volume::Card), job + std::string(100, '\0'));
      }
      unit.Choose({file});
      unit.AcknowledgeAlarms();
      unit.Screen().ExpectTexts({"Cannot", file});
      EXPECT_FALSE(JobStore::Instance().IsJobOpen());
    }
  }
}

/// A second and five metres for each step.
void Walk(FedUnit& unit, int from, int to) {
  unit.speedOverGround = 5;
  for (int step = from; step < to; ++step) unit.StandAt({FedUnit::At(5 * step, 0), 60});
  unit.speedOverGround = 0;
}

/// With a vertex at each of its steps.
void BeginARoadInANewJob(FedUnit& unit) {
  unit.WithStoredData([] { WriteSettings(setting::LogIntervalTime, 1); });
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  unit.NewJob("Real-time");
  unit.Choose({"Road"});
  Walk(unit, 0, 3);
}

struct PulledCard : testing::TestWithParam<std::tuple<const char*, int, int, int>> {
  /// Begins a feature of that kind and logs some of it.
  static void Begin(FedUnit& unit, std::string_view kind) {
    if (kind == "Edit") {
      unit.Screen().Do([] { EditFeature(TheOpenJob().container.features.Entries()[0].id); });
      unit.Enter("Closest Ad Mill", {"Hill"});
      unit.Screen().TapText("Log");
      unit.AnswerYes();
    } else if (kind == "Nested") {
      unit.Choose({"Road"});
      Walk(unit, 1, 3);
      unit.Screen().TapText("Options");
      unit.Choose({"Nest Feature", "Str Light"});
    } else {
      unit.Choose({kind});
    }
    Walk(unit, 3, 7);
  }
};

TEST_P(PulledCard, TakesNothingOfTheFeatureBeingLogged) {
  const auto& [kind, featureCount, fixCount, vertexCount] = GetParam();
  FedUnit unit;
  unit.WithStoredData([] { WriteSettings(setting::LogIntervalTime, 1); });
  StartAJobOnTheCard(unit);
  unit.Choose({"Str Light"});
  unit.Enter("Closest Ad Unknown", {"Mill"});
  unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
  unit.Screen().TapText("Done");
  const std::string onCard = ReadText(unit.PathOf("JOB1.QPJ", Volume::Card));

  Begin(unit, kind);
  unit.RemoveCard();
  Walk(unit, 7, 10);
  unit.Screen().ExpectTexts({"No SD card", "logged to internal memory"});
  unit.AcknowledgeAlarms();
  unit.Screen().ExpectTexts({"Logging"});
  Walk(unit, 10, 12);
  unit.Screen().TapText("Done");
  if (kind == std::string_view("Nested")) unit.Screen().TapText("Done");
  EXPECT_FALSE(unit.Screen().Shows("Cannot"));
  if (!unit.Screen().Shows("New Feature")) unit.OpenFromMenu("New Feature");
  LogALight(unit);
  unit.Kill();

  const std::vector<OfficeFeature> features = ReadJobInTheOffice(unit.PathOf("JOB1Z.QPJ"));
  ASSERT_EQ(std::ssize(features), featureCount + 1) << "and nothing of what is on the card";
  const OfficeFeature& feature = features[featureCount - 1];
  EXPECT_EQ(std::ssize(feature.fixes), fixCount);
  EXPECT_EQ(std::ssize(feature.vertices), vertexCount);
  EXPECT_EQ(features[featureCount].vertices.size(), 1u);
  if (kind == std::string_view("Edit")) {
    EXPECT_TRUE(feature.updated);
    EXPECT_EQ(feature.values.back(), "Hill");
  }
  unit.InsertCard();
  EXPECT_TRUE(ReadText(unit.PathOf("JOB1.QPJ", Volume::Card)).starts_with(onCard));
  unit.StartAtPage();
  EXPECT_EQ(ReadSettings(setting::DataVolume), DataVolume::Internal) << "the job is looked for where it went on";
}

INSTANTIATE_TEST_SUITE_P(JobScenario, PulledCard,
                         testing::Values(std::tuple("Str Light", 1, 9, 1), std::tuple("Road", 1, 9, 9),
                                         std::tuple("Park", 1, 9, 10), std::tuple("Nested", 2, 9, 1),
                                         std::tuple("Edit", 1, 9, 1)),
                         [](const auto& test) {
                           const std::string_view kind = std::get<0>(test.param);
                           return std::string(kind.substr(kind.find(' ') + 1));
                         });

TEST(JobScenario, AfterAKillItIsListedAlsoWhenACardWasOutForAWhile) {
  for (const Volume volume : kStorageVolumes) {
    SCOPED_TRACE(static_cast<int>(volume));
    FedUnit unit;
    StartAJobOnTheCard(unit);
    LogALight(unit);
    unit.Screen().Press(Key::NextPage);
    unit.RemoveCard();
    if (volume == Volume::Internal) {
      unit.NewJob("Real-time");
    } else {
      unit.OpenFromMenu("File Manager");
      unit.AcknowledgeAlarms();
      unit.Screen().Press(Key::Escape);
      ASSERT_TRUE(SaveMemoryFile());  // As with each new waypoint.
      unit.InsertCard();
      unit.OpenFromMenu("New Feature");
    }
    unit.AcknowledgeAlarms();
    LogALight(unit);
    unit.Kill();
    unit.InsertCard();
    unit.StartAtPage();
    unit.OpenFromMenu("Open Job");
    ASSERT_TRUE(unit.Screen().Shows("JOB1.QPJ"));
    unit.Choose({"JOB1.QPJ"});
    EXPECT_EQ(JobStore::Instance().Job()->file.volume, volume);
  }
}

TEST(JobScenario, ARoadIsNotNestedInItselfForAFeatureThatHasGoneWithItsCard) {
  for (const bool isAnotherEdited : {false, true}) {
    SCOPED_TRACE(isAnotherEdited);
    FedUnit unit;
    StartAJobOnTheCard(unit);
    LogALight(unit);
    unit.Choose({"Road"});
    Walk(unit, 0, 2);
    unit.Screen().TapText("Options");
    unit.Choose({"Nest Feature", "Str Light"});
    Walk(unit, 2, 4);
    if (isAnotherEdited) {
      unit.Screen().Do([] { EditFeature(TheOpenJob().container.features.Entries()[0].id); });
      unit.AnswerYes();
    } else {
      unit.PressDone();
    }
    unit.RemoveCard();
    unit.OpenFromMenu("Repeat Feature");
    unit.AcknowledgeAlarms();
    unit.Screen().ExpectTexts({"JOB1", isAnotherEdited ? "Str Light" : "Road"});
    EXPECT_EQ(JobStore::Instance().Job()->logger.IsNested(), isAnotherEdited);
    if (isAnotherEdited) unit.PressDone();
    unit.Screen().ExpectTexts({"Road"});
    unit.PressDone();
    unit.Screen().ExpectTexts({"New Feature"});
  }
}

TEST(JobScenario, ARoadGoesOnAfterAFeatureThatWasNestedInItUnlessItWaitsForTheUser) {
  const auto nothing = [](FedUnit&) {};
  const auto choose = [](std::string_view option) {
    return [option](FedUnit& unit) {
      unit.Screen().TapText("Options");
      unit.Choose({option});
      if (unit.Screen().Shows("?")) unit.AnswerYes();
    };
  };
  const struct {
    const char* name;
    std::function<void(FedUnit&)> before, end;
    bool goesOn;
  } cases[] = {
      {"done", nothing, &FedUnit::PressDone, true},
      {"deleted", nothing, choose("Delete Str Light"), true},
      {"repeated", nothing,
       [](FedUnit& unit) {
         unit.PressDone();
         for (int light = 0; light < 2; ++light) {
           unit.OpenFromMenu("Repeat Feature");
           unit.StandAt({FedUnit::At(15, 0), 60});
           unit.PressDone();
         }
       },
       true},
      {"replaced by the road", nothing,
       [](FedUnit& unit) {
         unit.Screen().Do([] { EditFeature(TheOpenJob().container.features.Entries()[0].id); });
         unit.AnswerYes();
       },
       true},
      {"road paused", choose("Pause Road"),
       [](FedUnit& unit) {
         Walk(unit, 4, 9);
         unit.PressDone();
       },
       false},
      {"asleep", nothing,
       [](FedUnit& unit) {
         unit.PassAsleep(5min);
         unit.StandAt({FedUnit::At(15, 0), 60}, 20s);
         unit.Screen().ExpectTexts({"asleep"});
         unit.AcknowledgeAlarms();
         unit.PressDone();
       },
       false},
  };
  for (const auto& [name, before, end, goesOn] : cases) {
    SCOPED_TRACE(name);
    FedUnit unit;
    BeginARoadInANewJob(unit);
    before(unit);
    unit.Screen().TapText("Options");
    unit.Choose({"Nest Feature", "Str Light"});
    unit.speedOverGround = 1;  // It is carried round the pole.
    unit.StandAt({FedUnit::At(15, 4), 60}, 10s);
    unit.speedOverGround = 0;
    end(unit);
    unit.Screen().ExpectTexts({"Road", goesOn ? "Logging..." : "Pause", "Options"});
    Walk(unit, 4, 9);
    unit.PressDone();

    const OfficeFeature road = ReadJobInTheOffice(unit.PathOf("JOB1.QPJ")).at(0);
    EXPECT_EQ(road.vertices.size(), goesOn ? 8u : 3u) << "without the way to the light";
    EXPECT_EQ(road.fixes.size(), road.vertices.size());
    EXPECT_NEAR(road.length, goesOn ? 40 : 10, 0.1);
    EXPECT_NEAR(road.occupied, goesOn ? 8 : 3, 1);
  }
}

TEST(JobScenario, ARoadGoesOnFromANestedPointWhateverIsChosenThere) {
  const auto repeat = [](FedUnit& unit) { unit.OpenFromMenu("Repeat Feature"); };
  const auto nest = [](FedUnit& unit) {
    unit.Screen().TapText("Options");
    unit.Choose({"Nest Feature", "Str Light"});
  };
  const struct {
    const char* name;
    int apart, lights, occupied;
    std::function<void(FedUnit&)> choose;
  } habits[] = {{"repeated", 60, 3, 85, repeat},
                {"repeated in a close row", 6, 21, 170, repeat},
                {"done and repeated", 60, 3, 85,
                 [&](FedUnit& unit) {
                   unit.PressDone();
                   repeat(unit);
                 }},
                {"done and nested", 60, 3, 85,
                 [&](FedUnit& unit) {
                   unit.PressDone();
                   nest(unit);
                 }},
                {"forgotten", 60, 1, 85, [](FedUnit&) {}}};
  // Round two corners with a light at each.
  const auto placeAfter = [](int metres) {
    return FedUnit::At(std::min(metres, 60) + std::max(metres - 120, 0), std::clamp(metres - 60, 0, 60));
  };
  const auto walk = [&](FedUnit& unit, int from, int to) {
    unit.speedOverGround = 3;
    for (int metres = from + 3; metres <= to; metres += 3) {
      unit.courseOverGround = metres > 60 && metres <= 120 ? kHalfPi : 0;
      unit.StandAt({placeAfter(metres), 60});
      if (metres != from + 30) continue;
      unit.speedOverGround = 0.1;  // At a gate
      unit.StandAt({placeAfter(metres), 60});
      unit.speedOverGround = 3;
    }
    unit.speedOverGround = 0.1;
  };
  const auto stand = [&](FedUnit& unit, int metres) {
    const GeodeticPosition echo{Offset(placeAfter(metres), 9, -9), 60};
    unit.StandAt(echo, 4s);
    for (const double course : {0.0, kPi, 0.0, kPi}) {  // Round the pole, and back
      unit.speedOverGround = 1;
      unit.courseOverGround = course;
      unit.StandAt(echo);
      unit.speedOverGround = 0.1;
      unit.StandAt(echo);
    }
    unit.StandAt({placeAfter(metres), 60}, 3s);
  };
  for (const auto& [name, apart, lights, occupied, choose] : habits) {
    for (const bool sleeps : {false, true}) {
      SCOPED_TRACE(testing::Message() << name << (sleeps ? ", each second, asleep at the end" : ", every 50 m"));
      FedUnit unit;
      unit.WithStoredData([sleeps] {
        WriteSettings(setting::LogIntervalKind, sleeps ? LogIntervalKind::Time : LogIntervalKind::Distance);
        WriteSettings(setting::LogIntervalTime, 1);
        WriteSettings(setting::LogIntervalDistance, 50);
        WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      });
      unit.StartAtPage();
      unit.StandAt({placeAfter(0), 60});
      unit.NewJob("Real-time");
      unit.Choose({"Road"});
      walk(unit, 0, 60);
      nest(unit);
      for (int metres = 60; metres < 180; metres += apart) {
        stand(unit, metres);
        choose(unit);
        walk(unit, metres, metres + apart);
      }
      stand(unit, 180);
      if (sleeps) {
        unit.PassAsleep(5min);
        unit.StandAt({placeAfter(180), 60}, 20s);
        unit.AcknowledgeAlarms();
      }
      unit.PressDone();
      unit.StandAt({placeAfter(180), 60});
      unit.PressDone();

      const std::vector<OfficeFeature> features = ReadJobInTheOffice(unit.PathOf("JOB1.QPJ"));
      ASSERT_EQ(features.size(), 1u + lights);
      const OfficeFeature& road = features[0];
      EXPECT_NEAR(road.length, 180, 20);
      EXPECT_EQ(road.fixes.size(), road.vertices.size());
      EXPECT_LE(road.vertices.size(), sleeps ? 60u : 14u);
      EXPECT_GE(road.vertices.size(), sleeps && apart == 60 ? 52u : 4u) << "also just after the gates";
      EXPECT_NEAR(road.occupied, occupied, 5) << "but the first light, and the first steps from each";
      EXPECT_EQ(features.back().vertices, std::vector{road.vertices.back()});
    }
  }
}

TEST(JobScenario, ValuesThatHaveGoneWithTheirCardCannotBeRepeated) {
  FedUnit unit;
  StartAJobOnTheCard(unit);
  LogALight(unit);
  unit.Choose({"Str Light"});
  unit.Screen().TapText("Options");
  unit.RemoveCard();
  unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
  unit.AcknowledgeAlarms();
  unit.Choose({"Repeat Attributes"});
  unit.Screen().ExpectTexts({"JOB1Z", "Cannot open file JOB1.QPJ"});
}

TEST(JobScenario, BothPartsOfItAreOnTheCardInTheEvening) {
  FedUnit unit;
  StartAJobOnTheCard(unit);
  for (int day = 0; day < 2; ++day) {
    LogALight(unit);
    unit.RemoveCard();
    unit.Choose({"Str Light"});
    unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
    unit.AcknowledgeAlarms();
    unit.PressDone();
    unit.OpenFromMenu("New Job");
    unit.Screen().ExpectTexts({"Job Name", "JOB2"});
    unit.Screen().Press(Key::Escape);

    unit.InsertCard();
    unit.OpenFromMenu("File Manager");
    unit.Screen().Press({Key::Left, Key::Down, Key::Enter});
    unit.Choose({"All Files"});
    if (unit.Screen().Shows("Replace it?")) unit.AnswerYes();
    unit.Screen().TapText("Delete All");
    unit.AnswerYes();
    unit.Screen().Press(Key::Escape);
    unit.OpenFromMenu("Setup");
    unit.Choose({"Storage", "SD Card"});
    unit.Screen().Press({Key::Enter, Key::Escape});
    unit.OpenFromMenu("Open Job");
    unit.Choose({"JOB1.QPJ"});
  }
  std::size_t lights = 0;
  for (const FileListEntry& file : ListFilesWithDates(Volume::Card).entries) {
    if (file.name.ends_with(".QPJ")) lights += ReadJobInTheOffice(unit.PathOf(file.name, Volume::Card)).size();
  }
  EXPECT_EQ(lights, 4u);
}

TEST(JobScenario, AJobTakenOverIntoTheInternalMemoryReplacesNoneThere) {
  FedUnit unit;
  StartAJobOnTheCard(unit);
  WriteText(unit.PathOf("job1z.qpj"), "another job");
  unit.Choose({"Str Light"});
  unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
  unit.RemoveCard();
  unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
  unit.AcknowledgeAlarms();
  unit.Screen().ExpectTexts({"JOB1ZZ", "Str Light"});
  unit.PressDone();
  EXPECT_EQ(ReadText(unit.PathOf("job1z.qpj")), "another job");
  EXPECT_EQ(ReadJobInTheOffice(unit.PathOf("JOB1ZZ.QPJ")).at(0).fixes.size(), 4u);
}

TEST(JobScenario, ItGoesOnOnItsCardThatWasOutBetweenTwoFeatures) {
  for (const bool wasReopened : {false, true}) {
    FedUnit unit;
    StartAJobOnTheCard(unit);
    LogALight(unit);
    if (wasReopened) {
      unit.Screen().Press(Key::NextPage);
      unit.OpenFromMenu("Open Job");
      unit.Choose({"JOB1.QPJ"});
    }
    unit.RemoveCard();
    unit.StandAt({FedUnit::At(0, 0), 60}, 5s);
    unit.InsertCard();
    LogALight(unit);
    EXPECT_FALSE(unit.Screen().Front<AlarmPopup>());
    unit.OpenFromMenu("Close Job");
    EXPECT_EQ(ReadJobInTheOffice(unit.PathOf("JOB1.QPJ", Volume::Card)).size(), 2u);
    EXPECT_FALSE(exists(unit.PathOf("JOB1.QPJ")));
  }
}

TEST(JobScenario, AFeatureThatGoesWithItsCardWhileTheUserIsAskedIsNotEdited) {
  struct {
    bool isNested, isAlarmFirst;
    const char* next;
  } const cases[] = {{false, false, "New Feature"}, {true, false, "Road"}, {false, true, "Road"}};
  for (const auto& [isNested, isAlarmFirst, next] : cases) {
    SCOPED_TRACE(testing::Message() << isNested << isAlarmFirst);
    FedUnit unit;
    StartAJobOnTheCard(unit);
    LogALight(unit);
    unit.Choose({"Road"});
    Walk(unit, 0, 6);
    if (isNested) {
      unit.Screen().TapText("Options");
      unit.Choose({"Nest Feature", "Str Light"});
      unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
    }
    unit.Screen().Do([] { EditFeature(TheOpenJob().container.features.Entries()[0].id); });
    unit.Screen().ExpectTexts({isNested ? "Close Str Light?" : "Close Road?"});
    unit.RemoveCard();
    if (isAlarmFirst) {
      unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
      unit.AcknowledgeAlarms();
    }
    unit.AnswerYes();
    unit.Screen().ExpectTexts({"Cannot", "JOB1.QPJ"});
    unit.AcknowledgeAlarms();
    unit.Screen().Press(Key::Enter);
    unit.Screen().ExpectTexts({next});
    unit.OpenFromMenu("Close Job");
    if (unit.Screen().Shows("Close Road?")) unit.AnswerYes();
    const std::vector<OfficeFeature> features = ReadJobInTheOffice(unit.PathOf("JOB1Z.QPJ"));
    ASSERT_EQ(features.size(), isNested ? 2u : 1u);
    EXPECT_FALSE(features[0].vertices.empty());
  }
}

TEST(JobScenario, AFeatureForPostProcessingOutlastsAPowerCutWithItsRawData) {
  const TempFolder medium;
  const SyncWatch watch([&](const std::filesystem::path& path) {
    if (!is_regular_file(path)) return;
    std::filesystem::copy_file(path, medium / path.filename().native(),
                               std::filesystem::copy_options::overwrite_existing);
  });
  Unit unit;
  unit.WithStoredData([] { WriteSettings(setting::RawDataInterval, 1); });
  sky::Station rover;
  rover.track = sky::StandAt(sky::PlaceAt(43.735, 7.42, 60));
  unit.PlugInReceiver(rover);
  unit.StartAtPage();
  ASSERT_TRUE(unit.WaitForPosition());
  unit.NewJob("Post-processing");
  unit.Choose({"Str Light"});
  unit.RunFor(10s);
  unit.PressDone();

  const std::vector<OfficeFeature> lights = ReadJobInTheOffice(medium / "JOB1.QPJ");
  ASSERT_EQ(lights.size(), 1u);
  EXPECT_EQ(lights[0].vertices.size(), 1u);
  const std::vector<OfficeEpoch> epochs = ReadRawFileInTheOffice(medium / "R1234A26.360").epochs;
  ASSERT_FALSE(epochs.empty());
  EXPECT_GE(epochs.back().milliseconds, lights[0].fixes.back().seconds * 1000);
}

TEST(JobScenario, ItsNamesakeOnAnotherCardIsLeftAlone) {
  FedUnit unit;
  StartAJobOnTheCard(unit);
  const std::filesystem::path file = unit.PathOf("JOB1.QPJ", Volume::Card);
  LogALight(unit);
  const std::string shorter = ReadText(file);
  LogALight(unit);
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Close Job");
  const std::string longer = ReadText(file);
  WriteText(file, shorter);
  unit.OpenFromMenu("Open Job");
  unit.Choose({"JOB1.QPJ"});

  unit.RemoveCard();
  std::filesystem::create_directory(file.parent_path());
  WriteText(file, longer);
  unit.Choose({"Str Light"});
  unit.Screen().ExpectTexts({"JOB1Z", "Str Light"});
  EXPECT_TRUE(ReadText(file) == longer);
}

TEST(JobScenario, ItIsClosedWithoutAWordWhenAllOfItIsOnThePulledCard) {
  FedUnit unit;
  StartAJobOnTheCard(unit);
  LogALight(unit);
  unit.RemoveCard();
  unit.OpenFromMenu("Close Job");
  EXPECT_FALSE(unit.Screen().Shows("Cannot"));
  unit.InsertCard();
  EXPECT_EQ(ReadJobInTheOffice(unit.PathOf("JOB1.QPJ", Volume::Card)).size(), 1u);
}

TEST(JobScenario, AFeatureThatTheMediumRefusesIsNotPassedOffAsStored) {
  FedUnit unit;
  BeginALightInANewJob(unit);
  bool told = false;
  const SyncWatch failsOnce([&](const std::filesystem::path& path) {
    if (path.filename() == "JOB1.QPJ" && !std::exchange(told, true)) throw MediumFailure();
  });
  unit.OpenFromMenu("Close Job");
  unit.AnswerYes();
  EXPECT_TRUE(told);
  unit.Screen().ExpectTexts({"Cannot", "JOB1.QPJ"});
}

TEST(JobScenario, TheProgramEndsWithoutItsLastFeatureOnlyWhenTheUserSaysSo) {
  FedUnit unit;
  BeginALightInANewJob(unit);
  {
    const SyncWatch broken([&](const std::filesystem::path& path) {
      if (path.filename() == "JOB1.QPJ") throw MediumFailure();
    });
    unit.OpenFromMenu("Exit");
    unit.AnswerYes();
    ASSERT_TRUE(unit.IsRunning());
    unit.Screen().ExpectTidy("exit-without-last-feature");
    unit.Screen().ExpectTexts({"Data could not be saved. Exit anyway?"});
    unit.Screen().Press(Key::Enter);
    ASSERT_TRUE(unit.IsRunning());
  }
  unit.OpenFromMenu("Exit");
  EXPECT_EQ(unit.Exit(), Application::Outcome::Ended);
  EXPECT_EQ(ReadJobInTheOffice(unit.PathOf("JOB1.QPJ")).at(0).fixes.size(), 2u);
}

TEST(JobScenario, ANewJobTellsWhyItsLibrariesCannotBeMade) {
  FedUnit unit;
  unit.StartAtPage();
  const auto beginAJob = [&unit] {
    unit.OpenFromMenu("New Job");
    unit.Screen().Press(Key::Enter);
  };
  {
    const SyncWatch broken([](const auto&) { throw MediumFailure(); });
    beginAJob();
    unit.Screen().ExpectTexts({"Error Writing File"});
  }
  unit.Screen().Press({Key::Enter, Key::Escape});
  unit.FillVolume(Volume::Internal, 0);
  beginAJob();
  unit.Screen().ExpectTexts({"Not enough space"});
}

TEST(JobScenario, TellsThatAFullCardTakesNoJobAndNoFeature) {
  FedUnit unit;
  StartAJobOnTheCard(unit);
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Close Job");
  unit.FillVolume(Volume::Card, 0);
  unit.OpenFromMenu("New Job");
  unit.Screen().Press(Key::Enter);
  unit.Choose({"TUTORIAL.QPF", "Real-time"});
  unit.Screen().ExpectTexts({"Cannot create file JOB2.QPJ", "Not enough space"});
  unit.Screen().ExpectTidy("job-card-full");
  unit.Screen().Press(Key::Enter);
  unit.OpenFromMenu("Open Job");
  unit.Choose({"JOB1.QPJ", "Str Light"});
  unit.Screen().ExpectTexts({"Cannot update file JOB1.QPJ", "Not enough space"});
}

TEST(JobScenario, GoesOnOnceTheUserHasMadeRoomInsteadOfEndingTheProgram) {
  for (const bool isMadeInTheOffice : {false, true}) {
    FedUnit unit;
    StartAJobOnTheCard(unit);
    unit.Choose({"Str Light"});
    unit.FillVolume(Volume::Card, 0);
    unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
    unit.AcknowledgeAlarms();
    unit.OpenFromMenu("Exit");
    unit.AnswerYes();
    unit.Screen().ExpectTexts({"Exit anyway?"});
    unit.Screen().Press(Key::Enter);

    if (isMadeInTheOffice) unit.RemoveCard();
    unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
    unit.FillVolume(Volume::Card, 1 << 30);
    if (isMadeInTheOffice) unit.InsertCard();
    unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
    unit.OpenFromMenu("New Feature");
    unit.Choose({"Str Light"});
    unit.Screen().ExpectTexts({"Logging..."});
  }
}

TEST(JobScenario, ThatItIsFullIsSaidAlsoAfterALineThatRanOutOfRoom) {
  FedUnit unit;
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  unit.NewJob("Real-time");
  unit.Screen().Press(Key::NextPage);
  UpdateLoggingMemoryFullAlarm(true);  // As such a line does.
  unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
  unit.AcknowledgeAlarms();
  unit.FillVolume(Volume::Internal, 50'000);
  unit.OpenFromMenu("New Feature");
  unit.Choose({"Road"});
  unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
  unit.Screen().ExpectTexts({"Out of data memory"});
}

TEST(JobScenario, AWriteProtectedCardIsReadAndNewDataGoToTheInternalMemory) {
  ObeyPermissionsIn([] {
    FedUnit unit;
    StartAJobOnTheCard(unit);
    LogALight(unit);
    unit.Exit();
    const std::filesystem::path job = unit.PathOf("JOB1.QPJ", Volume::Card);
    const std::filesystem::path card = job.parent_path();
    std::filesystem::copy_file(card / "TUTORIAL.QPF", card / "TREES.QPF");
    permissions(job, std::filesystem::perms(0444));
    permissions(card, std::filesystem::perms(0555));

    unit.WithStoredData([] { WriteSettings(setting::LanguageChosen, false); });
    unit.Start().Press(Key::Enter, 3);
    unit.Screen().ExpectTexts({"Card write-protected", "to internal memory."});
    unit.Screen().ExpectTidy("write-protected-card");
    unit.StartAtPage();
    unit.StandAt({FedUnit::At(0, 0), 60});

    unit.OpenFromMenu("Open Job");
    unit.Choose({"JOB1.QPJ"});
    ASSERT_TRUE(JobStore::Instance().IsJobOpen());
    EXPECT_NE(JobStore::Instance().Job()->FindTypeOfFirstFeature(), nullptr);
    unit.Screen().Press(Key::NextPage);
    unit.OpenFromMenu("Close Job");

    unit.OpenFromMenu("File Manager");
    unit.Screen().ExpectTexts({"SD Card", "JOB1.QPJ", "Free: 0 KB"});
    unit.Screen().Press({Key::Left, Key::Enter});
    unit.AnswerYes();
    unit.Screen().ExpectTexts({"Can not", "write-protected"});
    unit.Screen().Press({Key::Enter, Key::Escape});

    unit.OpenFromMenu("New Job");
    unit.Screen().Press(Key::Enter);
    unit.Choose({"TREES.QPF", "Real-time"});
    unit.Screen().Refresh();
    unit.Screen().ExpectTexts({"Card write-protected", "internal memory"});
    unit.Screen().ExpectTidy("recording-beside-a-write-protected-card");
    unit.AcknowledgeAlarms();
    LogALight(unit);
    EXPECT_EQ(ReadJobInTheOffice(unit.PathOf("JOB2.QPJ")).size(), 1u);
    unit.Screen().Press(Key::NextPage);
    unit.OpenFromMenu("Close Job");
    unit.OpenFromMenu("File Manager");
    unit.Screen().Press({Key::Left, Key::Down, Key::Enter});
    unit.Screen().ExpectTexts({"Cannot copy", "write-protected"});
    unit.Screen().Press({Key::Enter, Key::Escape});

    unit.OpenFromMenu("Setup");
    unit.Choose({"Storage", "SD Card"});
    unit.Screen().ExpectTexts({"write-protected", "to internal memory."});
    unit.Screen().Press({Key::Enter, Key::Escape});
    unit.OpenFromMenu("Open Job");
    unit.Choose({"JOB1.QPJ", "Str Light"});
    unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
    unit.AcknowledgeAlarms();
    unit.PressDone();
    EXPECT_EQ(ReadJobInTheOffice(unit.PathOf("JOB1Z.QPJ")).size(), 1u);
    permissions(card, std::filesystem::perms::owner_all);
  });
}

TEST(JobScenario, AnInternalMemoryThatTurnsReadOnlyIsNotCalledACard) {
  ObeyPermissionsIn([] {
    FedUnit unit;
    unit.StartAtPage();
    unit.NewJob("Real-time");
    unit.Screen().Press(Key::NextPage);
    unit.OpenFromMenu("Close Job");
    permissions(unit.PathOf(""), std::filesystem::perms(0555));
    unit.NewJob("Real-time");
    unit.Screen().ExpectTexts({"Cannot create file JOB2.QPJ Error Writing File"});
    permissions(unit.PathOf(""), std::filesystem::perms::owner_all);
  });
}

TEST(JobScenario, ItGoesOnElsewhereWhenItsCardTurnsReadOnlyOrUnreadable) {
  ObeyPermissionsIn([] {
    // As Linux makes it after an error in the card's file system: what is open for writing stays so. After a worse one,
    // not even the names of its files can be read.
    for (const auto& [rights, isLogging] : {std::pair(0555, false), std::pair(0555, true), std::pair(0, true)}) {
      SCOPED_TRACE(testing::Message() << rights << ' ' << isLogging);
      FedUnit unit;
      StartAJobOnTheCard(unit);
      LogALight(unit);
      if (isLogging) unit.Choose({"Str Light"});
      const std::filesystem::path card = unit.PathOf("", Volume::Card);
      permissions(card, std::filesystem::perms(rights));
      if (!isLogging) unit.Choose({"Str Light"});
      unit.StandAt({FedUnit::At(0, 0), 60}, 3s);
      unit.Screen().ExpectTexts({"logged to internal memory"});
      unit.AcknowledgeAlarms();
      unit.Screen().ExpectTexts({"JOB1Z", "Logging"});
      unit.PressDone();
      const std::filesystem::path job = unit.PathOf("JOB1Z.QPJ");
      ASSERT_TRUE(exists(job));
      EXPECT_EQ(ReadJobInTheOffice(job).size(), 1u);
      permissions(card, std::filesystem::perms::owner_all);
    }
  });
}

TEST(JobScenario, ACardWhoseNamesCannotBeReadDoesNotPassForEmpty) {
  FedUnit unit;
  StartAJobOnTheCard(unit);
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Close Job");
  const BadNames broken("JOB1.QPJ");
  for (const char* list : {"File Manager", "Open Job"}) {
    unit.OpenFromMenu(list);
    EXPECT_EQ(unit.Screen().ListRows().back(), "Error");
    unit.Screen().Press(Key::Escape);
  }
}

TEST(JobScenario, ARoadThatRanOutOfRoomGoesOnOnceThereIsSome) {
  FedUnit unit;
  BeginARoadInANewJob(unit);
  unit.FillVolume(Volume::Internal, 50'000);
  Walk(unit, 3, 6);
  unit.AcknowledgeAlarms();
  unit.Screen().ExpectTexts({"Pause"});
  unit.FillVolume(Volume::Internal, 1 << 30);
  Walk(unit, 6, 7);
  unit.Screen().TapText("Options");
  unit.Choose({"Resume Road"});
  Walk(unit, 7, 9);
  unit.Screen().TapText("Done");
  unit.Screen().ExpectTexts({"New Feature"});
  EXPECT_EQ(ReadJobInTheOffice(unit.PathOf("JOB1.QPJ")).at(0).fixes.size(), 6u);
}

TEST(JobScenario, AFileIsNotDeletedFromACardThatCameInAfterItWasListed) {
  FedUnit unit;
  unit.InsertCard();
  unit.WithStoredData([] { WriteSettings(setting::DataVolume, DataVolume::Card); });
  const std::filesystem::path file = unit.PathOf("JOB1.QPJ", Volume::Card);
  WriteText(file, "the first card's");
  unit.StartAtPage();
  unit.OpenFromMenu("File Manager");
  unit.RemoveCard();
  std::filesystem::create_directory(file.parent_path());
  WriteText(file, "the second card's job");
  const auto deleteIt = [&unit] {
    unit.Screen().Press({Key::Left, Key::Enter});
    unit.AnswerYes();
  };
  deleteIt();
  unit.Screen().ExpectTexts({"Can not"});
  EXPECT_TRUE(exists(file));
  unit.Screen().Press(Key::Enter);
  const std::filesystem::path other = file.parent_path() / "JOB2.QPJ";
  WriteText(other, "another one");
  deleteIt();
  EXPECT_FALSE(exists(file)) << "now it is this card's that is listed";

  rename(other, other.parent_path() / "JOB3.QPJ");
  unit.Screen().TapText("Delete All");
  unit.Screen().Press(Key::Enter);
  EXPECT_TRUE(unit.Screen().Shows("JOB3")) << "the question was about the files of the card that is in";

  unit.Screen().TapText("Delete All");
  rename(other.parent_path() / "JOB3.QPJ", other);
  unit.AnswerYes();
  EXPECT_TRUE(exists(other)) << "of a card that came in while the question was open";
}

TEST(JobScenario, DeleteAllLeavesWhatIsNotOnItsList) {
  FedUnit unit;
  for (const char* job : {"JOB7", "JOB8", "JOB9"}) {
    for (const char* extension : {".QPJ", ".QPW", ".R01"}) WriteText(unit.PathOf(std::string(job) + extension), job);
  }
  unit.StartAtPage();
  unit.OpenFromMenu("File Manager");
  std::filesystem::path lastRead;
  for (const auto& file : std::filesystem::directory_iterator(unit.PathOf("JOB7.QPJ").parent_path())) {
    if (file.path().extension() == ".QPJ") lastRead = file.path();
  }
  {
    const BadNames broken(lastRead.filename().native());
    unit.Screen().TapText("Delete All");
  }
  unit.AnswerYes();
  for (const char* job : {"JOB7", "JOB8", "JOB9"}) {
    for (const char* extension : {".QPJ", ".QPW", ".R01"}) {
      EXPECT_EQ(exists(unit.PathOf(std::string(job) + extension)), lastRead.stem() == job) << job << extension;
    }
  }
}

TEST(JobScenario, AllFilesAreCopiedAlsoWhileTheirMapIsReadFromTheCard) {
  FedUnit unit;
  unit.InsertCard();
  InstallBuiltMap(ContainerSlot::Detail);
  const std::filesystem::path map = unit.PathOf("detail00.imi", Volume::Card);
  std::filesystem::copy_file(unit.PathOf("detail00.imi"), map);
  unit.WithStoredData([] { WriteSettings(setting::DetailMapVolume, static_cast<int>(Volume::Card)); });
  unit.StartAtPage();
  const auto copyAll = [&unit] {
    unit.OpenFromMenu("File Manager");
    unit.Screen().Press({Key::Left, Key::Down, Key::Enter});
    unit.Choose({"All Files"});
    if (unit.Screen().Shows("Replace it?")) unit.AnswerYes();
    const bool copied = !unit.Screen().Shows("Cannot copy");
    unit.Screen().Press(Key::Escape, 2);
    return copied;
  };
  unit.NewJob("Real-time");
  unit.Screen().Press(Key::NextPage);
  EXPECT_TRUE(copyAll());
  EXPECT_TRUE(exists(unit.PathOf("JOB1.QPJ", Volume::Card)));

  WriteText(unit.PathOf("detail00.imi"), "a newer map");
  last_write_time(unit.PathOf("detail00.imi"), std::filesystem::file_time_type::clock::now() - 24h);
  WriteText(unit.PathOf("NEWEST.QPF"), "copied after the map");
  EXPECT_FALSE(copyAll());
  EXPECT_TRUE(exists(unit.PathOf("NEWEST.QPF", Volume::Card)));
  EXPECT_GT(file_size(map), 1000u) << "the map that is read";
}

TEST(JobScenario, ACopyReplacesAJobThatGrewOnTheCardOnlyWithConsent) {
  FedUnit unit;
  unit.InsertCard();
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  const auto logLight = [&unit] {
    unit.Choose({"Str Light"});
    unit.StandAt({FedUnit::At(0, 0), 60}, 2s);
    unit.PressDone();
    unit.Screen().Press(Key::NextPage);
    unit.OpenFromMenu("Close Job");
  };
  const auto logOneMoreOn = [&](std::string_view volume) {
    unit.OpenFromMenu("Setup");
    unit.Choose({"Storage", volume});
    unit.Screen().Press({Key::Enter, Key::Escape});
    unit.OpenFromMenu("Open Job");
    unit.Choose({"JOB1.QPJ"});
    logLight();
  };
  const auto lightsOnCardAfterCopy = [&unit](Answer answer) {
    unit.OpenFromMenu("File Manager");
    unit.Screen().Press({Key::Left, Key::Down, Key::Enter});
    unit.Choose({"All Files"});
    unit.Screen().ExpectTidy("copied-job");
    if (unit.Screen().Shows("Replace it?")) answer == Answer::Yes ? unit.AnswerYes() : unit.Screen().Press(Key::Enter);
    unit.Screen().Press(Key::Escape);
    return ReadJobInTheOffice(unit.PathOf("JOB1.QPJ", Volume::Card)).size();
  };
  unit.NewJob("Real-time");
  logLight();
  EXPECT_EQ(lightsOnCardAfterCopy(Answer::No), 1u);
  logOneMoreOn("Internal Memory");
  EXPECT_EQ(lightsOnCardAfterCopy(Answer::No), 2u) << "the card had nothing of its own";
  logOneMoreOn("SD Card");
  logOneMoreOn("Internal Memory");
  logOneMoreOn("Internal Memory");
  WriteText(unit.PathOf("JOB1.IMI"), "the map of the job's site");
  EXPECT_EQ(lightsOnCardAfterCopy(Answer::No), 3u);
  EXPECT_TRUE(exists(unit.PathOf("JOB1.IMI", Volume::Card)));
  EXPECT_EQ(lightsOnCardAfterCopy(Answer::Yes), 4u);
}

TEST(JobScenario, ACopyAsksOnceAboutAJobThatIsBeingLoggedOnTheCard) {
  FedUnit unit;
  unit.InsertCard();
  unit.WithStoredData([] {
    WriteSettings(setting::DataVolume, DataVolume::Card);
    WriteSettings(setting::LogIntervalTime, 1);
  });
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  unit.NewJob("Real-time");
  unit.Choose({"Road"});
  Walk(unit, 0, 3);
  WriteText(unit.PathOf("JOB1.QPJ"), "another job");
  WriteSettings(setting::DataVolume, DataVolume::Internal);  // As a host may.
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("File Manager");
  unit.Screen().TapText("Copy");
  unit.Choose({"All Files"});
  unit.Screen().ExpectTexts({"JOB1.QPJ", "Replace it?"});
  Walk(unit, 3, 4);
  unit.AnswerYes();
  unit.Screen().ExpectTexts({"Cannot copy"});
}

TEST(JobScenario, ACopyReplacesAnotherUnitsSurveyOnlyWithConsent) {
  static constexpr std::string_view kName =
      "O1234A26.360";  // In the first survey of any unit with the ID it came with.
  const auto beginSurvey = [](FedUnit& unit, double north) {
    unit.WithStoredData([] {
      WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
      WriteSettings(setting::SurveyKind, SurveyKind::Kinematic);
      WriteSettings(setting::LogIntervalTime, 1);
    });
    unit.StartAtPage();
    unit.StandAt({FedUnit::At(north, 0), 60});
    unit.Screen().Press(Key::Survey);
    unit.Choose({"Start"});
    unit.Screen().Press(Key::Survey);
    unit.StandAt({FedUnit::At(north, 0), 60}, 5s);
    unit.Screen().Press(Key::NextPage);
    unit.InsertCard();
  };
  const auto copyAll = [](FedUnit& unit) {
    unit.OpenFromMenu("File Manager");
    unit.Screen().Press({Key::Left, Key::Down, Key::Enter});
    unit.Choose({"All Files"});
  };
  std::string copied;
  {
    FedUnit unit;
    beginSurvey(unit, 0);
    for (int copy = 0; copy < 2; ++copy) {
      copyAll(unit);
      EXPECT_FALSE(unit.Screen().Shows("Replace it?")) << "the survey has only gone on";
      unit.Screen().Press(Key::Escape);
      copied = ReadText(unit.PathOf(kName, Volume::Card));
      EXPECT_TRUE(copied == ReadText(unit.PathOf(kName)));
      unit.StandAt({FedUnit::At(0, 0), 60}, 5s);
    }
  }
  FedUnit unit;
  beginSurvey(unit, 100);
  WriteText(unit.PathOf(kName, Volume::Card), copied);
  copyAll(unit);
  unit.Screen().ExpectTexts({"O1234A26.360", "Replace it?"});
  unit.Screen().ExpectTidy("copied-survey");
  unit.Screen().Press(Key::Enter);
  EXPECT_TRUE(ReadText(unit.PathOf(kName, Volume::Card)) == copied);
}

TEST(JobScenario, ACopyReplacesWhatTheOfficePutOnTheCardOnlyWithConsent) {
  FedUnit unit;
  unit.InsertCard();
  const std::string_view names[] = {"GENERIC.QPF", "JOB1.QPW"};
  for (const std::string_view name : names) WriteText(unit.PathOf(name, Volume::Card), "the office's newest");
  WriteText(unit.PathOf("JOB1.QPW"), "the office's newest, and what it has deleted since");
  unit.StartAtPage();
  unit.NewJob("Real-time");
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("File Manager");
  unit.Screen().Press({Key::Left, Key::Down, Key::Enter});
  unit.Choose({"All Files"});
  std::set<std::string_view> asked;  // The newer file's question comes first.
  while (unit.Screen().Shows("Replace it?")) {
    asked.insert(names[unit.Screen().Shows("JOB1.QPW already")]);
    unit.Screen().Press(Key::Enter);
  }
  EXPECT_EQ(asked.size(), 2u);
  for (const std::string_view name : names) {
    EXPECT_EQ(ReadText(unit.PathOf(name, Volume::Card)), "the office's newest");
  }
  EXPECT_TRUE(exists(unit.PathOf("JOB1.QPJ", Volume::Card)));

  unit.Screen().TapText("Copy");
  unit.Choose({"All Files"});
  unit.RemoveCard();
  unit.Screen().Press(Key::Enter);
  unit.Screen().ExpectTexts({"No SD card"});

  for (const char* const choice : {"All Files", "Selected File"}) {
    unit.InsertCard();
    unit.Screen().Press(Key::Enter);
    unit.Screen().TapText("Copy");
    unit.RemoveCard();
    unit.Choose({choice});
    unit.Screen().ExpectTexts({"No SD card"});
  }
}

TEST(JobScenario, ACopyReplacesWhatIsOnACardThatCameInMeanwhileOnlyWithConsent) {
  for (const auto& [name, other] : {std::pair("JOB7.QPJ", "JOB8.QPJ"), {"JOB8.QPJ", "JOB7.QPJ"}}) {
    FedUnit unit;
    unit.InsertCard();
    for (const char* job : {name, other}) WriteText(unit.PathOf(job), "ours");
    WriteText(unit.PathOf("JOB7.QPJ", Volume::Card), "the first card's");
    unit.StartAtPage();
    unit.OpenFromMenu("File Manager");
    unit.Screen().TapText("Copy");
    unit.Choose({"All Files"});
    unit.Screen().ExpectTexts({"JOB7.QPJ", "Replace it?"});
    unit.RemoveCard();
    const std::filesystem::path file = unit.PathOf(name, Volume::Card);
    std::filesystem::create_directory(file.parent_path());
    WriteText(file, "the second card's");
    unit.AnswerYes();
    unit.Screen().ExpectTexts({name, "Replace it?"});
    unit.Screen().Press(Key::Enter);
    EXPECT_EQ(ReadText(file), "the second card's");
    EXPECT_EQ(ReadText(unit.PathOf(other, Volume::Card)), "ours");
  }
}

TEST(JobScenario, ACopyReplacesWhatCannotBeReadOnTheCardOnlyWithConsent) {
  for (const bool isNameReadable : {true, false}) {
    SCOPED_TRACE(isNameReadable);
    FedUnit unit;
    unit.InsertCard();
    WriteText(unit.PathOf("JOB7.QPJ"), "ours");
    const std::filesystem::path damaged = unit.PathOf("job7.qpj", Volume::Card);
    WriteText(damaged, "most of a day's work");
    unit.StartAtPage();
    std::optional<BadSectors> badFile;
    std::optional<BadNames> badFolder;
    isNameReadable ? void(badFile.emplace("job7.qpj")) : void(badFolder.emplace("job7.qpj"));
    unit.OpenFromMenu("File Manager");
    unit.Screen().Press({Key::Left, Key::Down, Key::Enter});
    unit.Choose({"All Files"});
    unit.Screen().ExpectTexts({"JOB7.QPJ", "Replace it?"});
    unit.Screen().Press(Key::Enter);
    EXPECT_EQ(file_size(damaged), 20u);
    EXPECT_FALSE(exists(unit.PathOf("JOB7.QPJ", Volume::Card)));
  }
}

TEST(JobScenario, ACopyThatMayLackFilesIsNoSuccess) {
  for (const char* choice : {"All Files", "New Files", "Selected File"}) {
    SCOPED_TRACE(choice);
    FedUnit unit;
    unit.InsertCard();
    for (const char* name : {"JOB7.QPJ", "JOB7.QPW", "JOB8.QPJ"}) WriteText(unit.PathOf(name), name);
    unit.StartAtPage();
    unit.OpenFromMenu("File Manager");
    unit.Screen().Press({Key::Left, Key::Down, Key::Enter});
    {
      const BadNames broken("JOB7.QPW");
      unit.Choose({choice});
    }
    EXPECT_FALSE(exists(unit.PathOf("JOB7.QPW", Volume::Card)));
    unit.Screen().ExpectTexts({"Cannot copy"});
  }
}

TEST(JobScenario, PositionsThatComeSeldomKeepToTheLoggingInterval) {
  static constexpr int kInterval = 7, kPositions = 28;
  constexpr double kExpected = kPositions * 5.0 / kInterval;
  FedUnit unit;
  unit.WithStoredData([] {
    WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
    WriteSettings(setting::SurveyKind, SurveyKind::Kinematic);
    WriteSettings(setting::LogIntervalKind, LogIntervalKind::Time);
    WriteSettings(setting::LogIntervalTime, kInterval);
    WriteSettings(setting::GpsFixAlarmOn, false);
  });
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  const auto walk = [&unit] {
    for (int i = 1; i <= kPositions; ++i) {
      unit.Screen().Advance(4s);
      unit.StandAt({FedUnit::At(7 * i, 0), 60});
    }
  };
  unit.NewJob("Real-time");
  unit.Choose({"Road"});
  walk();
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Close Job");
  unit.AnswerYes();
  EXPECT_NEAR(ReadJobInTheOffice(unit.PathOf("JOB1.QPJ")).at(0).vertices.size(), kExpected, 1);

  unit.Screen().Press(Key::Survey);
  unit.Choose({"Start"});
  unit.Screen().Press(Key::Survey);
  walk();
  const std::string name = TheVectorFile().FileName().value();
  unit.Screen().Press(Key::Escape);
  unit.AnswerYes();
  EXPECT_NEAR(ReadVectorFileInTheOffice(unit.PathOf(name)).points.size(), kExpected, 1);
}

TEST(JobScenario, AnotherUnitLeavesTheLoggingDistanceAsItIsOnTheGround) {
  FedUnit unit;
  unit.WithStoredData([] { WriteSettings(setting::GpsFixAlarmOn, false); });
  unit.StartAtPage();
  unit.StandAt({FedUnit::At(0, 0), 60});
  unit.Change({"Nav Units", "Distance", "Kilometers/m"});
  unit.NewJob("Real-time");
  unit.OpenFromMenu("Logging Interval");
  unit.Choose({"By Distance", "20 Meters"});
  unit.Screen().Press(Key::Escape);
  unit.Choose({"Road"});
  int north = 0;
  for (const std::string_view next : {"Miles/Ft", "Kilometers/m"}) {
    for (const int end = north + 200; north < end;) unit.StandAt({FedUnit::At(north += 2, 0), 60});
    unit.Screen().Press(Key::NextPage);
    unit.Change({"Nav Units", "Distance", next});
    unit.Screen().Press(Key::Survey);
  }
  EXPECT_EQ(ReadSettings(setting::LogIntervalDistance), 20);
  unit.Screen().Press(Key::NextPage);
  unit.OpenFromMenu("Close Job");
  unit.AnswerYes();
  EXPECT_NEAR(ReadJobInTheOffice(unit.PathOf("JOB1.QPJ")).at(0).vertices.size(), 400 / 20, 2);
}

}  // namespace
}  // namespace plotvista::test
