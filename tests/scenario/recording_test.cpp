// Each way of recording meets each thing that can happen to the medium it records on. What the screen has shown as
// stored is held against what the office finds on all media in the evening.

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <map>
#include <set>

#include "core/store/track_log.h"
#include "jobs/screens/feature_logging_screen.h"
#include "tests/scenario/surveyor.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/storage/file_rights.h"
#include "tests/support/storage/sync_watch.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

class Recording;
using Keys = std::function<void(Recording&)>;

/// The seconds of the GPS week from which the office has data.
using Records = std::function<std::set<int>(Recording&)>;

struct Activity {
  const char* name;
  ReceiverMode mode;
  Volume volume;
  Keys open;    ///< from a page to where one key begins it
  Keys begin;   ///< changes nothing while it records
  Keys finish;  ///< what is being recorded, which is shown as stored then
  /// How many of ten seconds there must be at least.
  std::vector<std::pair<Records, int>> records;
};

struct Event {
  const char* name;
  enum {
    GoesOn,    ///< with recording, at once and on its own
    Ends,      ///< it, until there is room and one key begins again
    Waits,     ///< for data
    Restarts,  ///< the program
  } outcome;
  const char* notice;  ///< what is on the screen then, as a regular expression
  Keys happen;
  Keys putRight = [](Recording&) {};
};

class Recording : public Surveyor, public testing::WithParamInterface<std::tuple<Activity, Event>> {
 public:
  using Surveyor::AnswerYes;
  using Surveyor::Choose;
  using Surveyor::EndSurvey;
  using Surveyor::Exit;
  using Surveyor::FillVolume;
  using Surveyor::Kill;
  using Surveyor::NewJob;
  using Surveyor::OpenFromMenu;
  using Surveyor::PressDone;
  using Surveyor::Receiver;
  using Surveyor::RunFor;
  using Surveyor::Screen;
  using Surveyor::StartSurvey;
  using Surveyor::WithStoredData;

  const Activity& What() const { return std::get<Activity>(GetParam()); }

  void PlugIn();

  /// It keeps what was forced onto it.
  void PullCard() {
    for (const auto& path : DataFiles(Volume::Card)) pulled_[path.filename()] = secured_[InodeOf(path)];
    RemoveCard();
  }
  void ReturnCard() {
    InsertCard();
    for (const auto& [name, contents] : pulled_) {
      WriteText(PathOf(name, Volume::Card), contents);
      if (contents.empty()) remove(PathOf(name, Volume::Card));
    }
    pulled_.clear();
  }
  void InsertAnotherCard() {
    PullCard();
    create_directory(PathOf("", Volume::Card));
  }
  void LockCard(bool locked) {
    for (const auto& path : DataFiles(Volume::Card)) permissions(path, std::filesystem::perms(locked ? 0444 : 0644));
    permissions(PathOf("", Volume::Card), std::filesystem::perms(locked ? 0555 : 0755));
  }
  void DeleteFiles() {
    for (const auto& path : DataFiles(What().volume)) remove(path);
    stretches_.clear();
  }

  std::vector<std::filesystem::path> FilesInTheOffice(std::string_view start, std::string_view extension) const {
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(office_.Path())) {
      const std::string name = entry.path().filename();
      if (name.starts_with(start) && name.ends_with(extension)) files.push_back(entry.path());
    }
    return files;
  }

 protected:
  void Play();

 private:
  void Start();
  void Work(const char* what);
  void MeetTheEvent();
  /// What a surveyor watches.
  std::vector<std::string> Counters();
  void BringToTheOffice(Volume volume);
  std::vector<std::filesystem::path> DataFiles(Volume volume) const;

  int Now() { return static_cast<int>(EpochTime().seconds); }

  static ino_t InodeOf(const std::filesystem::path& path) {
    struct stat status {};
    stat(path.c_str(), &status);
    return status.st_ino;
  }

  struct Stretch {
    const char* what;
    int from, to;
  };
  std::vector<Stretch> stretches_;  ///< that must be in the office

  std::map<ino_t, std::string> secured_;
  std::map<std::string, std::string> pulled_;
  TempFolder office_;
  const SyncWatch watch_{[this](const std::filesystem::path& path) {
    const bool isOnCard = path.parent_path() == PathOf("", Volume::Card).parent_path();
    if (isOnCard && exists(path)) secured_[InodeOf(path)] = ReadText(path);
  }};
};

void Recording::PlugIn() {
  sky::Station rover;
  rover.track = sky::CircleAround(AntennaOver(kMark), 50, 3);
  PlugInReceiver(rover);
}

void Recording::Start() {
  PlugIn();
  StartIn(What().mode);
  if (What().open) What().open(*this);
}

void Recording::Work(const char* what) {
  const int from = Now();
  What().begin(*this);
  RunFor(10s);
  if (What().finish) What().finish(*this);
  stretches_.push_back({what, from, Now()});
}

void Recording::MeetTheEvent() {
  const Event& event = std::get<Event>(GetParam());
  What().begin(*this);
  RunFor(3s);
  const int from = Now();
  event.happen(*this);
  if (event.outcome == Event::Restarts) return Start();

  RunFor(10s);
  EXPECT_THAT(testing::PrintToString(Screen().Texts()), testing::ContainsRegex(event.notice));
  if (event.outcome == Event::GoesOn) stretches_.push_back({"while the message stood", from, Now()});
  AcknowledgeAlarms();
  if (event.outcome == Event::Ends) {
    RunFor(2s);
    AcknowledgeAlarms();  // That of the raw data comes second.
    const std::vector<std::string> counters = Counters();
    RunFor(5s);
    EXPECT_EQ(Counters(), counters) << "counts on";
  }
  event.putRight(*this);
  RunFor(1s);
}

std::vector<std::string> Recording::Counters() {
  std::vector<std::string> counters;
  for (const char* caption : {"Elapsed", "Obs. Range", "Remain", "Distance", "Site ID"}) {
    counters.push_back(Value(caption));
  }
  for (const std::string& text : Screen().Texts()) {
    if (text.starts_with("Log") || text.starts_with("Time") || text.starts_with("Length")) counters.push_back(text);
  }
  return counters;
}

std::vector<std::filesystem::path> Recording::DataFiles(Volume volume) const {
  std::vector<std::filesystem::path> files;
  if (!exists(PathOf("", volume))) return files;
  for (const auto& entry : std::filesystem::directory_iterator(PathOf("", volume))) {
    const std::string extension = entry.path().extension();
    if (extension == ".360" || extension == ".QPJ") files.push_back(entry.path());
  }
  return files;
}

void Recording::BringToTheOffice(Volume volume) {
  for (const auto& path : DataFiles(volume)) {
    const std::string name = path.filename();
    ASSERT_FALSE(exists(office_ / name)) << name << " would replace another file";
    std::filesystem::copy(path, office_ / name);
  }
}

void Recording::Play() {
  Start();
  Work("what was shown as stored");
  MeetTheEvent();
  Work("what was recorded afterwards");
  Exit();
  BringToTheOffice(Volume::Internal);
  BringToTheOffice(Volume::Card);
  if (!pulled_.empty()) {
    remove_all(PathOf("", Volume::Card));
    ReturnCard();
    BringToTheOffice(Volume::Card);
  }
  for (const auto& [records, least] : What().records) {
    const std::set<int> seconds = records(*this);
    for (const auto& [what, from, to] : stretches_) {
      const auto count = std::distance(seconds.lower_bound(from), seconds.upper_bound(to));
      EXPECT_GE(count, least) << what << ", record " << &records - &What().records[0].first;
    }
  }
}

TEST_P(Recording, GoesOnOrEndsAloudAndKeepsWhatWasShown) {
  WithStoredData([this] {
    WriteSettings(setting::DataVolume, What().volume == Volume::Card ? DataVolume::Card : DataVolume::Internal);
    WriteSettings(setting::TimeOnSite, 8);
    WriteSettings(setting::LogIntervalTime, 1);
    WriteSettings(setting::TrackMode, TrackMode::EveryHundredth);
    WriteSettings(setting::TrackModeSaved, TrackMode::EveryHundredth);
  });
  InsertCard();
  const PseudoTerminal radio = PlugInDataPort("COM1:");
  ObeyPermissionsIn([this] { Play(); });
}

std::set<int> RawData(Recording& day) {
  std::set<int> seconds;
  for (const auto& path : day.FilesInTheOffice("R", ".360")) {
    for (const OfficeEpoch& epoch : ReadRawFileInTheOffice(path, Ending::PerhapsCut).epochs) {
      seconds.insert(epoch.milliseconds / 1000);
    }
  }
  return seconds;
}

std::set<int> Points(Recording& day) {
  std::set<int> seconds;
  std::set<std::string> sites;
  for (const auto& path : day.FilesInTheOffice("O", ".360")) {
    for (const OfficeVector& point : ReadVectorFileInTheOffice(path, Ending::PerhapsCut).points) {
      seconds.insert(static_cast<int>(point.taken.second));
      EXPECT_TRUE(sites.insert(point.siteId).second) << point.siteId << " is there twice";
    }
  }
  return seconds;
}

std::set<int> Features(Recording& day) {
  std::set<int> seconds;
  for (const auto& path : day.FilesInTheOffice("", ".QPJ")) {
    for (const OfficeFeature& feature : ReadJobInTheOffice(path)) {
      for (const OfficeFeature::Fix& fix : feature.fixes) seconds.insert(static_cast<int>(fix.seconds));
    }
  }
  return seconds;
}

std::set<int> Track(Recording& day) {
  std::set<int> seconds;
  day.WithStoredData([&seconds] {
    for (const TrackPoint& point : GetTrackPoints()) seconds.insert(static_cast<int>(point.time.seconds));
  });
  return seconds;
}

void PressSurvey(Recording& day) { day.Screen().Press(Key::Survey); }
void MarkPlace(Recording& day) { day.Screen().Press({Key::Mark, Key::Enter}); }
void Pause(Recording& day) { day.Choose({"Pause"}); }

void RecordStatically(Recording& day) {
  day.Screen().Front<SurveySessionScreen>() ? PressSurvey(day) : day.StartSurvey("Static");
}

void SendCorrections(Recording& day) {
  if (day.Screen().Shows("Base Station Status")) return PressSurvey(day);
  day.OpenFromMenu("Base Station");
  day.Choose({"Start"});
  if (day.Screen().Shows("not Fixed")) day.AnswerYes();
}

void StopTheBase(Recording& day) {
  day.Choose({"Stop"});
  day.AnswerYes();
}

Keys Open(const char* survey) {
  return [survey](Recording& day) { day.StartSurvey(survey); };
}

Activity LogFeature(const char* name, Volume volume, const char* type) {
  const auto begin = [type](Recording& day) {
    if (day.Screen().Shows("Pause")) day.PressDone();
    if (!day.Screen().Front<FeatureLoggingScreen>()) day.Choose({type});
  };
  return {name,
          ReceiverMode::Navigation,
          volume,
          [](Recording& day) { day.NewJob("Post-processing"); },
          begin,
          [](Recording& day) { day.PressDone(); },
          {{Features, 8}, {RawData, 8}}};
}

const std::vector<Activity> kOnTheCard = {
    {"Static", ReceiverMode::Navigation, Volume::Card, {}, RecordStatically, &Recording::EndSurvey, {{RawData, 8}}},
    {"StopAndGo", ReceiverMode::Navigation, Volume::Card, Open("Stop-and-go"), PressSurvey, {}, {{RawData, 8}}},
    {"Kinematic", ReceiverMode::Navigation, Volume::Card, Open("Kinematic"), PressSurvey, Pause, {{RawData, 8}}},
    {"Points", ReceiverMode::RealTime, Volume::Card, Open("Logging Point"), PressSurvey, {}, {{Points, 1}}},
    {"Line", ReceiverMode::RealTime, Volume::Card, Open("Kinematic"), PressSurvey, Pause, {{Points, 8}}},
    {"Stakeout", ReceiverMode::RealTime, Volume::Card, Open("Stakeout"), PressSurvey, {}, {{Points, 1}}},
    {"BaseStation", ReceiverMode::RealTime, Volume::Card, {}, SendCorrections, StopTheBase, {{RawData, 8}}},
    LogFeature("PointFeature", Volume::Card, "Str Light"),
    LogFeature("LineFeature", Volume::Card, "Road"),
    LogFeature("AreaFeature", Volume::Card, "Park"),
};

const std::vector<Activity> kInTheMemory = {
    LogFeature("PointFeatureInMemory", Volume::Internal, "Str Light"),
    LogFeature("LineFeatureInMemory", Volume::Internal, "Road"),
    LogFeature("AreaFeatureInMemory", Volume::Internal, "Park"),
};

const std::vector<Activity> kOfTheUnit = {
    {"Track", ReceiverMode::Navigation, Volume::Internal, {}, [](Recording&) {}, MarkPlace, {{Track, 1}}},
};

void Fill(Recording& day) { day.FillVolume(day.What().volume, 0); }
void MakeRoom(Recording& day) { day.FillVolume(day.What().volume, kPlenty); }

void SwapCards(Recording& day) {
  day.PullCard();
  day.ReturnCard();
}

const std::vector<Event> kOfTheCard = {
    {"Pulled", Event::GoesOn, "to internal memory", &Recording::PullCard},
    {"PulledAndBack", Event::GoesOn, "", SwapCards},
    {"AnotherCard", Event::GoesOn, "", &Recording::InsertAnotherCard},
    {"Locked", Event::GoesOn, "to internal memory",
     [](Recording& day) {
       SwapCards(day);
       day.LockCard(true);
     },
     [](Recording& day) { day.LockCard(false); }},
};

const std::vector<Event> kOfAnyMedium = {
    {"Full", Event::Ends, "stopped|STOPPED", Fill, MakeRoom},
    {"FilesDeleted", Event::GoesOn, "", &Recording::DeleteFiles},
    {"ReceiverLost", Event::Waits, "NOT ENOUGH SATELLITES", [](Recording& day) { day.Receiver().Unplug(); },
     [](Recording& day) {
       day.PlugIn();
       day.RunFor(30s);
     }},
};

const std::vector<Event> kOfTheProgram = {
    {"Killed", Event::Restarts, "", [](Recording& day) { day.Kill(); }},
    {"Exited", Event::Restarts, "", [](Recording& day) { day.Exit(); }},
};

auto Cells(std::initializer_list<std::vector<Activity>> activities, const std::vector<Event>& events) {
  std::vector<Activity> rows;
  for (const std::vector<Activity>& some : activities) rows.insert(rows.end(), some.begin(), some.end());
  return testing::Combine(testing::ValuesIn(rows), testing::ValuesIn(events));
}

const auto kNameOfCell = [](const auto& cell) {
  return std::string(std::get<Activity>(cell.param).name) + std::get<Event>(cell.param).name;
};

INSTANTIATE_TEST_SUITE_P(Card, Recording, Cells({kOnTheCard}, kOfTheCard), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Medium, Recording, Cells({kOnTheCard, kInTheMemory}, kOfAnyMedium), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Program, Recording, Cells({kOnTheCard, kInTheMemory, kOfTheUnit}, kOfTheProgram), kNameOfCell);

}  // namespace
}  // namespace plotvista::test
