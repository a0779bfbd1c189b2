// Each way of recording meets each thing that can happen to the medium it records on. Whatever the screen has counted,
// also of what was under way just then, must be on one medium in the evening, together with all that it needs.

#include <gmock/gmock.h>

#include "core/store/storage_volume.h"
#include "jobs/screens/feature_logging_screen.h"
#include "receiver/recording/raw_data_recorder.h"
#include "tests/scenario/recording_day.h"
#include "tests/support/storage/file_rights.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

struct Event {
  const char* name;
  enum {
    GoesOn,    ///< with recording, at once and on its own
    Ends,      ///< it, until one key begins again
    Waits,     ///< for data
    Restarts,  ///< the program
    Dies,      ///< it, with what was not yet forced onto the medium
  } outcome;
  const char* notice;  ///< what is on the screen then, as a regular expression
  Keys happen;
  Keys putRight = [](RecordingDay&) {};

  friend void PrintTo(const Event& event, std::ostream* out) { *out << event.name; }
};

/// What a surveyor watches.
std::vector<std::string> Counters(RecordingDay& day) {
  std::vector<std::string> counters;
  for (const char* caption : {"Elapsed", "Obs. Range", "Remain", "Distance", "Site ID"}) {
    counters.push_back(day.Value(caption));
  }
  for (const std::string& text : day.Screen().Texts()) {
    if (text.starts_with("Log") || text.starts_with("Time") || text.starts_with("Length")) counters.push_back(text);
  }
  return counters;
}

void Meet(const Event& event, RecordingDay& day) {
  day.Begin();
  const int from = day.Now();
  day.RunFor(3s);
  // What ends by itself counts only when it has.
  const bool isCounted = day.What().finish && event.outcome != Event::GoesOn && event.outcome != Event::Dies;
  if (isCounted) day.Expect("what was under way", from, day.Now());
  event.happen(day);
  if (event.outcome == Event::Restarts || event.outcome == Event::Dies) return day.Start();

  day.RunFor(10s);
  EXPECT_THAT(testing::PrintToString(day.Screen().Texts()), testing::ContainsRegex(event.notice));
  day.AcknowledgeAlarms();
  if (event.outcome == Event::GoesOn) {
    EXPECT_TRUE(!day.What().finish || day.Value("Elapsed") >= "00:00:12") << "counts anew";
    day.Finish();
    day.Expect("what went on", from, day.Now());
  }
  if (event.outcome == Event::Ends) {
    day.RunFor(2s);
    day.AcknowledgeAlarms();  // That of the raw data comes second.
    const std::vector<std::string> counters = Counters(day);
    day.RunFor(5s);
    EXPECT_EQ(Counters(day), counters) << "counts on";
  }
  event.putRight(day);
  day.RunFor(1s);
}

class Recording : public testing::TestWithParam<std::tuple<Activity, Event>> {};

TEST_P(Recording, GoesOnOrEndsAloudAndKeepsWhatWasCounted) {
  const auto& [activity, event] = GetParam();
  RecordingDay day(activity);
  ObeyPermissionsIn([&] {
    day.Start();
    day.Work("what was shown as stored");
    Meet(event, day);
    day.Work("what was recorded afterwards");
    day.ExpectAllInTheEvening();
  });
}

void Fill(RecordingDay& day) { day.FillVolume(day.What().volume, 0); }
void MakeRoom(RecordingDay& day) { day.FillVolume(day.What().volume, kPlenty); }

void SwapCards(RecordingDay& day) {
  day.PullCard();
  day.ReturnCard();
}

void TakeCardOutForAWhile(RecordingDay& day) {
  day.PullCard();
  day.RunFor(5s);
  day.AcknowledgeAlarms();
  day.ReturnCard();
}

Keys AndThen(Keys first, Keys second) {
  return [=](RecordingDay& day) {
    first(day);
    second(day);
  };
}

void CloseJob(RecordingDay& day) { day.OpenFromMenu("Close Job"); }

void WriteProtectTheJob(RecordingDay& day) {
  const std::filesystem::path job = day.PathOf("JOB1.QPJ", day.What().volume);
  day.Finish();
  CloseJob(day);
  permissions(job, std::filesystem::perms(0444));
  day.OpenFromMenu("Open Job");
  day.Choose({"JOB1.QPJ"});
  day.Begin();
}

void UnprotectTheJob(RecordingDay& day) {
  day.Screen().Press(Key::Enter);
  EXPECT_EQ(GetChosenVolume(), day.What().volume);
  permissions(day.PathOf("JOB1.QPJ", day.What().volume), std::filesystem::perms(0644));
}

const std::vector<Event> kOfTheCard = {
    {"Pulled", Event::GoesOn, "to internal memory", &RecordingDay::PullCard},
    {"PulledAndBack", Event::GoesOn, "", SwapCards},
    {"OutForAWhile", Event::GoesOn, "", TakeCardOutForAWhile},
    {"OutBetweenTwo", Event::Ends, "", AndThen(&RecordingDay::Finish, TakeCardOutForAWhile)},
    {"PulledAtTheEnd", Event::Ends, "", AndThen(&RecordingDay::PullCard, &RecordingDay::Finish)},
    {"PulledAtTheExit", Event::Restarts, "", AndThen(&RecordingDay::PullCard, [](RecordingDay& day) { day.Exit(); })},
    {"AnotherCard", Event::GoesOn, "", &RecordingDay::InsertAnotherCard},
    {"Locked", Event::GoesOn, "[Ww]rite.protected",
     [](RecordingDay& day) {
       SwapCards(day);
       day.LockCard(true);
     },
     [](RecordingDay& day) { day.LockCard(false); }},
    {"PowerCut", Event::Dies, "",
     [](RecordingDay& day) {
       day.PullCard();
       day.Kill();
       day.ReturnCard();
     }},
};

void PlugInAgain(RecordingDay& day) {
  day.PlugInWalker();
  day.RunFor(30s);
}

const std::vector<Event> kOfAnyMedium = {
    {"Full", Event::Ends, "stopped|STOPPED", Fill, MakeRoom},
    {"FilesDeleted", Event::GoesOn, "", &RecordingDay::DeleteFiles},
    {"ReceiverLost", Event::Waits, "NOT ENOUGH SATELLITES", [](RecordingDay& day) { day.Receiver().Unplug(); },
     PlugInAgain},
};

const std::vector<Event> kOfTheMachine = {
    {"Slept", Event::Ends, "asleep", [](RecordingDay& day) { day.PassAsleep(5min); }},
};

const std::vector<Event> kOfTheProgram = {
    {"Killed", Event::Dies, "", [](RecordingDay& day) { day.Kill(); }},
    {"Exited", Event::Restarts, "", [](RecordingDay& day) { day.Exit(); }},
};

Keys FailToSecureIt(const char* extension) {
  return [extension](RecordingDay& day) {
    day.FailNextSyncOf(extension);
    day.Finish();
  };
}

void CloseTheMessage(RecordingDay& day) {
  if (day.Screen().Shows("Cannot update")) day.Screen().Press(Key::Enter);
}

const std::vector<Event> kOfASurveyOnTheCard = {
    {"NotSecuredWithAFullMemory", Event::Restarts, "",
     [](RecordingDay& day) {
       day.FillVolume(Volume::Internal, 0);
       FailToSecureIt(".360")(day);
       day.Exit();
       day.FillVolume(Volume::Internal, kPlenty);
     }},
};

std::vector<Activity> SurveysFromAPillar() {
  std::vector<Activity> surveys = kSurveysOnTheCard;
  std::erase_if(surveys, [](const Activity& survey) { return !std::string_view(survey.name).ends_with("FromPillar"); });
  return surveys;
}

/// Half of what is free is less than has been recorded.
void PullCardWithLittleRoomLeft(RecordingDay& day) {
  day.RunFor(20s);
  const std::string file = TheRawDataRecorder().FileName(Volume::Card).value();
  day.FillVolume(Volume::Internal, file_size(day.PathOf(file, Volume::Card)) * 7 / 4);
  day.PullCard();
}

const std::vector<Event> kOfASurveyFromAPillar = {
    {"PulledWithLittleRoomLeft", Event::GoesOn, "to internal memory", PullCardWithLittleRoomLeft,
     [](RecordingDay& day) { day.FillVolume(Volume::Internal, kPlenty); }},
};

/// "Repeat Feature" ends the one, whose raw data find no room. Then the card refuses the next one.
void RepeatWithoutRoomForRawData(RecordingDay& day) {
  day.FillVolume(Volume::Internal, 0);
  day.FailNextSyncOf(".360");
  day.OpenFromMenu("Repeat Feature");
  day.RunFor(3s);
  day.AcknowledgeAlarms();
  day.FillVolume(Volume::Internal, kPlenty);
  FailToSecureIt(".QPJ")(day);
}

const std::vector<Event> kOfAJobOnTheCard = {
    {"NotSecured", Event::Ends, "Error Writing File.*to internal memory", FailToSecureIt(".QPJ")},
    {"RawDataNotSecured", Event::Ends, "Error Writing File.*to internal memory", FailToSecureIt(".360")},
    {"RepeatedWithoutRoom", Event::Ends, "", RepeatWithoutRoomForRawData},
    {"PulledAndClosed", Event::Ends, "", AndThen(AndThen(&RecordingDay::PullCard, CloseJob), &RecordingDay::AnswerYes)},
};

void SleepBetweenEditAndLog(RecordingDay& day) {
  day.Finish();
  day.Screen().Do([] { EditFeature(TheOpenJob().container.features.Entries().back().id); });
  day.PassAsleep(5min);
  EXPECT_TRUE(day.WaitForPosition());
}

void LogAfterEdit(RecordingDay& day) {
  day.Screen().TapText("Log");
  if (day.Screen().Shows("Replace it?")) day.AnswerYes();
}

const std::vector<Event> kOfAJob = {
    {"WriteProtected", Event::Ends, "Cannot update", WriteProtectTheJob, UnprotectTheJob},
    {"SleptBeforeLog", Event::Waits, "Log", SleepBetweenEditAndLog, LogAfterEdit},
};

/// The receiver stays on its pole.
void SleepAndFinish(RecordingDay& day) {
  day.Receiver().Unplug();
  day.PassAsleep(5min);
  day.RunFor(1s);
  day.AcknowledgeAlarms();
  day.Finish();
}

const std::vector<Event> kOfAJobInTheModeThatRecords = {
    {"SleptBeforeDone", Event::Waits, "New Feature", SleepAndFinish, PlugInAgain},
    {"PulledAsleep", Event::Waits, "New Feature.*to internal memory", AndThen(&RecordingDay::PullCard, SleepAndFinish),
     PlugInAgain},
};

std::vector<Activity> JobsInTheModeThatRecords() {
  std::vector<Activity> jobs = kJobsOnTheCard;
  for (Activity& job : jobs) job.mode = ReceiverMode::PostProcessing;
  return jobs;
}

const std::vector<Event> kOfAJobInTheMemory = {
    {"NotSecured", Event::Ends, "", FailToSecureIt(".QPJ"), CloseTheMessage},
    {"RawDataNotSecured", Event::Ends, "", FailToSecureIt(".360"), CloseTheMessage},
};

auto Cells(std::initializer_list<std::vector<Activity>> activities, const std::vector<Event>& events) {
  std::vector<Activity> rows;
  for (const std::vector<Activity>& some : activities) rows.insert(rows.end(), some.begin(), some.end());
  return testing::Combine(testing::ValuesIn(rows), testing::ValuesIn(events));
}

const auto kNameOfCell = [](const auto& cell) {
  return std::string(std::get<Activity>(cell.param).name) + std::get<Event>(cell.param).name;
};

INSTANTIATE_TEST_SUITE_P(Card, Recording, Cells({kSurveysOnTheCard, kJobsOnTheCard}, kOfTheCard), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Medium, Recording, Cells({kSurveysOnTheCard, kJobsOnTheCard, kJobsInTheMemory}, kOfAnyMedium),
                         kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Machine, Recording,
                         Cells({kSurveysOnTheCard, kJobsOnTheCard, kJobsInTheMemory}, kOfTheMachine), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Program, Recording,
                         Cells({kSurveysOnTheCard, kJobsOnTheCard, kJobsInTheMemory, kOfTheUnit}, kOfTheProgram),
                         kNameOfCell);
INSTANTIATE_TEST_SUITE_P(SurveyOnTheCard, Recording, Cells({kSurveysOnTheCard}, kOfASurveyOnTheCard), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(FromAPillar, Recording, Cells({SurveysFromAPillar()}, kOfASurveyFromAPillar), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(JobOnTheCard, Recording, Cells({kJobsOnTheCard}, kOfAJobOnTheCard), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(JobInTheMemory, Recording, Cells({kJobsInTheMemory}, kOfAJobInTheMemory), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(JobInTheModeThatRecords, Recording,
                         Cells({JobsInTheModeThatRecords()}, kOfAJobInTheModeThatRecords), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Job, Recording, Cells({kJobsOnTheCard, kJobsInTheMemory}, kOfAJob), kNameOfCell);

class MissingAntenna : public testing::TestWithParam<Activity> {
 protected:
  /// In the next seconds.
  static int CountAlarms(RecordingDay& day) {
    int count = 0;
    for (int second = 0; second < 5; ++second) {
      day.RunFor(1s);
      count += day.Screen().Shows("NO EXTERNAL ANTENNA");
      day.AcknowledgeAlarms();
    }
    return count;
  }

  /// Where the screen says how long has been recorded.
  static void ExpectElapsed(RecordingDay& day, std::string_view least, std::string_view most) {
    const std::string elapsed = day.Value("Elapsed");
    EXPECT_TRUE(elapsed == "no Elapsed" || (elapsed >= least && elapsed <= most)) << elapsed;
  }
};

TEST_P(MissingAntenna, IsAnAlarmAtEachStartAndNothingIsLostOnceItIsThere) {
  RecordingDay day(GetParam());
  day.Receiver().ConnectExternalAntenna(false);
  day.Start();
  day.RunFor(20s);
  day.AcknowledgeAlarms();
  for (int site = 0; site < 3; ++site) {
    day.Begin();
    EXPECT_EQ(CountAlarms(day), 1);
    ExpectElapsed(day, "00:00:00", "00:00:00");
    day.Receiver().ConnectExternalAntenna(true);
    day.RunFor(2s);
    const int from = day.Now();
    EXPECT_EQ(CountAlarms(day), 0);
    day.Expect("what the antenna received", from, day.Now());
    day.Receiver().ConnectExternalAntenna(false);
    EXPECT_EQ(CountAlarms(day), 1);
    ExpectElapsed(day, "00:00:05", "00:00:08");
    day.Finish();
    EXPECT_EQ(CountAlarms(day), 0);
  }
  day.ExpectAllInTheEvening();
}

/// In the receiver modes that need the antenna all the time, and so have told of it before.
std::vector<Activity> InModesThatRecord() {
  const std::set<std::string_view> names{"Static", "Kinematic", "BaseStation", "PointFeature"};
  std::vector<Activity> activities;
  for (const std::vector<Activity>& some : {kSurveysOnTheCard, kJobsOnTheCard}) {
    std::ranges::copy_if(some, std::back_inserter(activities),
                         [&names](const Activity& activity) { return names.contains(activity.name); });
  }
  for (Activity& activity : activities) {
    if (activity.mode == ReceiverMode::Navigation) activity.mode = ReceiverMode::PostProcessing;
  }
  return activities;
}

INSTANTIATE_TEST_SUITE_P(, MissingAntenna, testing::ValuesIn(InModesThatRecord()),
                         [](const auto& test) { return std::string(test.param.name); });

}  // namespace
}  // namespace plotvista::test
