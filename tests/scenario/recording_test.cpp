// Each way of recording meets each thing that can happen to the medium it records on. Whatever the screen has counted,
// also of what was under way just then, must be on one medium in the evening, together with all that it needs.

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <map>
#include <set>

#include "core/store/storage_volume.h"
#include "core/store/track_log.h"
#include "jobs/logging/job_store.h"
#include "jobs/screens/feature_logging_screen.h"
#include "surveydata/control_points.h"
#include "tests/scenario/surveyor.h"
#include "tests/support/core/test_core.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/storage/file_rights.h"
#include "tests/support/storage/sync_watch.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

class Recording;
using Keys = std::function<void(Recording&)>;

constexpr int kTimeOnSite = 8;

/// Of the GPS week.
using Seconds = std::set<int>;
struct Span {
  int from, to;  ///< without its first second
  long CountMissing(const Seconds& seconds) const {
    return to - from - std::distance(seconds.upper_bound(from), seconds.upper_bound(to));
  }
};

/// What the office has from a file: the seconds of each site, line or feature.
using OfficeFile = std::vector<Seconds>;
/// Its files of one kind from a medium.
using Reader = std::function<std::vector<OfficeFile>(Recording&, const std::filesystem::path& medium)>;

/// The smallest of their counts.
long LeastOf(auto&& items, const auto& count) {
  long least = 9999;
  for (const auto& item : items) least = std::min(least, count(item));
  return least;
}

struct Activity {
  const char* name;
  ReceiverMode mode;
  Volume volume;
  Keys open;    ///< from a page to where one key begins it
  Keys begin;   ///< also after it has ended for want of a medium
  Keys finish;  ///< what is being recorded, which is shown as stored then; else it is after the time on site
  std::vector<Reader> records;

  friend void PrintTo(const Activity& activity, std::ostream* out) { *out << activity.name; }
};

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
  Keys putRight = [](Recording&) {};

  friend void PrintTo(const Event& event, std::ostream* out) { *out << event.name; }
};

class Recording : public Surveyor, public testing::WithParamInterface<std::tuple<Activity, Event>> {
 public:
  using Surveyor::AcknowledgeAlarms;
  using Surveyor::AnswerYes;
  using Surveyor::Choose;
  using Surveyor::EndSurvey;
  using Surveyor::Exit;
  using Surveyor::FillVolume;
  using Surveyor::Kill;
  using Surveyor::NewJob;
  using Surveyor::OpenFromMenu;
  using Surveyor::PathOf;
  using Surveyor::PressDone;
  using Surveyor::Receiver;
  using Surveyor::RunFor;
  using Surveyor::Screen;
  using Surveyor::StartSurvey;
  using Surveyor::WithStoredData;

  const Activity& What() const { return std::get<Activity>(GetParam()); }

  void PlugIn();
  void Begin() { What().begin(*this); }
  void Finish() {
    if (What().finish) What().finish(*this);
  }
  /// On "PIL1". What follows rests on it, and so must be in one file with it.
  void Initialise();

  /// It keeps what was forced onto it.
  void PullCard() {
    for (const auto& path : DataFiles(Volume::Card)) pulled_[path.filename()] = secured_[InodeOf(path)];
    RemoveCard();
  }
  void ReturnCard() {
    InsertCard();
    for (const auto& [name, contents] : pulled_) {
      const std::filesystem::path path = PathOf(name, Volume::Card);
      WriteText(path, contents);
      secured_[InodeOf(path)] = contents;
      if (contents.empty()) remove(path);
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
  void FailNextSyncOf(std::string_view extension) { failingSync_ = extension; }

 protected:
  void Play();

 private:
  void Start();
  void Work(const char* what);
  void MeetTheEvent();
  void Expect(const char* what, int from, int to);
  /// What a surveyor watches.
  std::vector<std::string> Counters();
  void BringToTheOffice(Volume volume, std::string_view medium);
  std::vector<std::filesystem::path> DataFiles(Volume volume) const;

  int Now() { return static_cast<int>(EpochTime().seconds); }

  static ino_t InodeOf(const std::filesystem::path& path) {
    struct stat status {};
    stat(path.c_str(), &status);
    return status.st_ino;
  }

  struct Stretch {
    const char* what;
    std::vector<Span> spans;

    long CountMissing(const OfficeFile& file) const {
      long count = 0;
      for (const Span& span : spans) {
        count += LeastOf(file, [&](const Seconds& seconds) { return span.CountMissing(seconds); });
      }
      return count;
    }
  };
  std::vector<Stretch> stretches_;  ///< that must be in the office
  std::optional<Span> initialisation_;

  std::map<ino_t, std::string> secured_;
  std::map<std::string, std::string> pulled_;
  std::string failingSync_;
  TempFolder office_;
  const SyncWatch watch_{[this](const std::filesystem::path& path) {
    if (!failingSync_.empty() && path.extension() == failingSync_) {
      failingSync_.clear();
      throw MediumFailure();
    }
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

void Recording::Initialise() {
  Choose({"Survey Settings", "Known Point", "PIL1"});
  Screen().Press(Key::Escape);
  const int from = Now();
  Choose({"Initialize"});
  RunFor(10s);
  initialisation_ = {from, from + kTimeOnSite};
}

void Recording::Expect(const char* what, int from, int to) {
  if (!What().finish) to = std::min(to, from + kTimeOnSite);
  stretches_.push_back({what, {{from, to}}});
  if (initialisation_) stretches_.back().spans.push_back(*initialisation_);
}

void Recording::Work(const char* what) {
  Begin();
  const int from = Now();
  RunFor(10s);
  Finish();
  Expect(what, from, Now());
}

void Recording::MeetTheEvent() {
  const Event& event = std::get<Event>(GetParam());
  Begin();
  const int from = Now();
  RunFor(3s);
  // What ends by itself counts only when it has.
  const bool isCounted = What().finish && event.outcome != Event::GoesOn && event.outcome != Event::Dies;
  if (isCounted) Expect("what was under way", from, Now());
  event.happen(*this);
  if (event.outcome == Event::Restarts || event.outcome == Event::Dies) return Start();

  RunFor(10s);
  EXPECT_THAT(testing::PrintToString(Screen().Texts()), testing::ContainsRegex(event.notice));
  AcknowledgeAlarms();
  if (event.outcome == Event::GoesOn) {
    if (What().finish) EXPECT_GE(Value("Elapsed"), "00:00:12") << "counts anew";
    Finish();
    Expect("what went on", from, Now());
  }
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

void Recording::BringToTheOffice(Volume volume, std::string_view medium) {
  create_directory(office_ / medium);
  for (const auto& path : DataFiles(volume)) {
    for (const auto& other : std::filesystem::directory_iterator(office_.Path())) {
      EXPECT_FALSE(exists(other.path() / path.filename())) << path << " would replace another file";
    }
    std::filesystem::copy(path, office_ / medium / path.filename());
  }
}

void Recording::Play() {
  Start();
  Work("what was shown as stored");
  MeetTheEvent();
  Work("what was recorded afterwards");
  Exit();
  BringToTheOffice(Volume::Internal, "memory");
  BringToTheOffice(Volume::Card, "card");
  if (!pulled_.empty()) {
    remove_all(PathOf("", Volume::Card));
    ReturnCard();
    BringToTheOffice(Volume::Card, "pulled card");
  }
  for (const Stretch& stretch : stretches_) {
    const auto countMissing = [&](const std::filesystem::directory_entry& medium) {
      long count = 0;
      for (const Reader& read : What().records) {
        count += LeastOf(read(*this, medium), [&](const OfficeFile& file) { return stretch.CountMissing(file); });
      }
      return count;
    };
    EXPECT_EQ(LeastOf(std::filesystem::directory_iterator(office_.Path()), countMissing), 0) << stretch.what;
  }
}

TEST_P(Recording, GoesOnOrEndsAloudAndKeepsWhatWasCounted) {
  WithStoredData([this] {
    WriteSettings(setting::DataVolume, What().volume == Volume::Card ? DataVolume::Card : DataVolume::Internal);
    WriteSettings(setting::TimeOnSite, kTimeOnSite);
    WriteSettings(setting::LogIntervalTime, 1);
    WriteSettings(setting::TrackMode, TrackMode::EveryHundredth);
    WriteSettings(setting::TrackModeSaved, TrackMode::EveryHundredth);
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43.735, 7.42), 58}}));
  });
  InsertCard();
  const PseudoTerminal radio = PlugInDataPort("COM1:");
  ObeyPermissionsIn([this] { Play(); });
}

std::vector<std::filesystem::path> FilesOn(const std::filesystem::path& medium, std::string_view start,
                                           std::string_view extension) {
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::directory_iterator(medium)) {
    const std::string name = entry.path().filename();
    if (name.starts_with(start) && name.ends_with(extension)) files.push_back(entry.path());
  }
  return files;
}

/// By the site that the last note before them names.
std::vector<OfficeFile> RawData(Recording&, const std::filesystem::path& medium) {
  std::vector<OfficeFile> files;
  for (const auto& path : FilesOn(medium, "R", ".360")) {
    const OfficeRawFile file = ReadRawFileInTheOffice(path, Ending::PerhapsCut);
    auto note = file.notes.begin();
    auto epoch = file.epochs.begin();
    std::map<std::string, Seconds> sites;
    std::string site;
    for (const char record : file.order) {
      if (record == 'M') sites[site].insert(epoch++->milliseconds / 1000);
      if (record != 'N') continue;
      if (const std::size_t at = note->find("%FTR="); at != note->npos) site = note->substr(at, 11);
      ++note;
    }
    files.emplace_back();
    for (const auto& [name, seconds] : sites) files.back().push_back(seconds);
  }
  return files;
}

/// From all media at once, as each point is there for itself: the seconds for which the antenna was on its mark.
std::vector<OfficeFile> Points(Recording&, const std::filesystem::path& medium) {
  Seconds seconds;
  std::set<std::string> sites;
  for (const auto& other : std::filesystem::directory_iterator(medium.parent_path())) {
    for (const auto& path : FilesOn(other, "O", ".360")) {
      for (const OfficeVector& point : ReadVectorFileInTheOffice(path, Ending::PerhapsCut).points) {
        for (int second = static_cast<int>(point.start.second); second <= point.taken.second; ++second) {
          seconds.insert(second);
        }
        EXPECT_TRUE(sites.insert(point.siteId).second) << point.siteId << " is there twice";
      }
    }
  }
  return {{seconds}};
}

std::vector<OfficeFile> Features(Recording&, const std::filesystem::path& medium) {
  std::vector<OfficeFile> files;
  for (const auto& path : FilesOn(medium, "", ".QPJ")) {
    files.emplace_back();
    for (const OfficeFeature& feature : ReadJobInTheOffice(path)) {
      files.back().emplace_back();
      for (const OfficeFeature::Fix& fix : feature.fixes) files.back().back().insert(static_cast<int>(fix.seconds));
    }
  }
  return files;
}

std::vector<OfficeFile> Track(Recording& day, const std::filesystem::path&) {
  constexpr int kBetweenPoints = 5;
  Seconds seconds;
  day.WithStoredData([&seconds] {
    for (const TrackPoint& point : GetTrackPoints()) {
      const int taken = static_cast<int>(point.time.seconds);
      for (int second = taken - kBetweenPoints; second <= taken + kBetweenPoints; ++second) seconds.insert(second);
    }
  });
  return {{seconds}};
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

Keys OpenOnPillar(const char* survey) {
  return [survey](Recording& day) {
    WriteSettings(setting::SurveyOption, static_cast<int>(SurveyStart::KnownPoint));
    day.StartSurvey(survey);
  };
}

/// From the pillar, whenever the screen asks for that.
void SetOff(Recording& day) {
  if (day.Screen().Shows("Initialize")) day.Initialise();
  PressSurvey(day);
}

Activity LogFeature(const char* name, Volume volume, const char* type) {
  const auto begin = [type](Recording& day) {
    if (!JobStore::Instance().IsJobOpen()) day.NewJob("Post-processing");
    if (day.Screen().Shows("Pause")) day.PressDone();
    if (!day.Screen().Front<FeatureLoggingScreen>()) day.Choose({type});
  };
  return {name,
          ReceiverMode::Navigation,
          volume,
          [](Recording& day) { day.NewJob("Post-processing"); },
          begin,
          [](Recording& day) { day.PressDone(); },
          {Features, RawData}};
}

const std::vector<Activity> kOnTheCard = {
    {"Static", ReceiverMode::Navigation, Volume::Card, {}, RecordStatically, &Recording::EndSurvey, {RawData}},
    {"StopAndGo", ReceiverMode::Navigation, Volume::Card, Open("Stop-and-go"), PressSurvey, {}, {RawData}},
    {"StopAndGoFromPillar", ReceiverMode::Navigation, Volume::Card, OpenOnPillar("Stop-and-go"), SetOff, {}, {RawData}},
    {"Kinematic", ReceiverMode::Navigation, Volume::Card, Open("Kinematic"), PressSurvey, Pause, {RawData}},
    {"KinematicFromPillar",
     ReceiverMode::Navigation,
     Volume::Card,
     OpenOnPillar("Kinematic"),
     SetOff,
     Pause,
     {RawData}},
    {"Points", ReceiverMode::RealTime, Volume::Card, Open("Logging Point"), PressSurvey, {}, {Points}},
    {"Line", ReceiverMode::RealTime, Volume::Card, Open("Kinematic"), PressSurvey, Pause, {Points}},
    {"Stakeout", ReceiverMode::RealTime, Volume::Card, Open("Stakeout"), PressSurvey, {}, {Points}},
    {"BaseStation", ReceiverMode::RealTime, Volume::Card, {}, SendCorrections, StopTheBase, {RawData}},
};

const std::vector<Activity> kJobsOnTheCard = {
    LogFeature("PointFeature", Volume::Card, "Str Light"),
    LogFeature("LineFeature", Volume::Card, "Road"),
    LogFeature("AreaFeature", Volume::Card, "Park"),
};

const std::vector<Activity> kJobsInTheMemory = {
    LogFeature("PointFeatureInMemory", Volume::Internal, "Str Light"),
    LogFeature("LineFeatureInMemory", Volume::Internal, "Road"),
    LogFeature("AreaFeatureInMemory", Volume::Internal, "Park"),
};

const std::vector<Activity> kOfTheUnit = {
    {"Track", ReceiverMode::Navigation, Volume::Internal, {}, [](Recording&) {}, MarkPlace, {Track}},
};

void Fill(Recording& day) { day.FillVolume(day.What().volume, 0); }
void MakeRoom(Recording& day) { day.FillVolume(day.What().volume, kPlenty); }

void SwapCards(Recording& day) {
  day.PullCard();
  day.ReturnCard();
}

void TakeCardOutForAWhile(Recording& day) {
  day.PullCard();
  day.RunFor(5s);
  day.AcknowledgeAlarms();
  day.ReturnCard();
}

Keys AndThen(Keys first, Keys second) {
  return [=](Recording& day) {
    first(day);
    second(day);
  };
}

void CloseJob(Recording& day) { day.OpenFromMenu("Close Job"); }

void WriteProtectTheJob(Recording& day) {
  const std::filesystem::path job = day.PathOf("JOB1.QPJ", day.What().volume);
  day.Finish();
  CloseJob(day);
  permissions(job, std::filesystem::perms(0444));
  day.OpenFromMenu("Open Job");
  day.Choose({"JOB1.QPJ"});
  day.Begin();
}

void UnprotectTheJob(Recording& day) {
  day.Screen().Press(Key::Enter);
  EXPECT_EQ(GetChosenVolume(), day.What().volume);
  permissions(day.PathOf("JOB1.QPJ", day.What().volume), std::filesystem::perms(0644));
}

const std::vector<Event> kOfTheCard = {
    {"Pulled", Event::GoesOn, "to internal memory", &Recording::PullCard},
    {"PulledAndBack", Event::GoesOn, "", SwapCards},
    {"OutForAWhile", Event::GoesOn, "", TakeCardOutForAWhile},
    {"OutBetweenTwo", Event::Ends, "", AndThen(&Recording::Finish, TakeCardOutForAWhile)},
    {"PulledAtTheEnd", Event::Ends, "", AndThen(&Recording::PullCard, &Recording::Finish)},
    {"PulledAtTheExit", Event::Restarts, "", AndThen(&Recording::PullCard, [](Recording& day) { day.Exit(); })},
    {"AnotherCard", Event::GoesOn, "", &Recording::InsertAnotherCard},
    {"Locked", Event::GoesOn, "[Ww]rite.protected",
     [](Recording& day) {
       SwapCards(day);
       day.LockCard(true);
     },
     [](Recording& day) { day.LockCard(false); }},
    {"PowerCut", Event::Dies, "",
     [](Recording& day) {
       day.PullCard();
       day.Kill();
       day.ReturnCard();
     }},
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
    {"Killed", Event::Dies, "", [](Recording& day) { day.Kill(); }},
    {"Exited", Event::Restarts, "", [](Recording& day) { day.Exit(); }},
};

Keys FailToSecureIt(const char* extension) {
  return [extension](Recording& day) {
    day.FailNextSyncOf(extension);
    day.Finish();
  };
}

void CloseTheMessage(Recording& day) {
  if (day.Screen().Shows("Cannot update")) day.Screen().Press(Key::Enter);
}

const std::vector<Event> kOfAJobOnTheCard = {
    {"NotSecured", Event::Ends, "to internal memory", FailToSecureIt(".QPJ")},
    {"RawDataNotSecured", Event::Ends, "to internal memory", FailToSecureIt(".360")},
    {"PulledAndClosed", Event::Ends, "", AndThen(&Recording::PullCard, CloseJob)},
};

const std::vector<Event> kOfAJob = {
    {"WriteProtected", Event::Ends, "Cannot update", WriteProtectTheJob, UnprotectTheJob},
};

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

INSTANTIATE_TEST_SUITE_P(Card, Recording, Cells({kOnTheCard, kJobsOnTheCard}, kOfTheCard), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Medium, Recording, Cells({kOnTheCard, kJobsOnTheCard, kJobsInTheMemory}, kOfAnyMedium),
                         kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Program, Recording,
                         Cells({kOnTheCard, kJobsOnTheCard, kJobsInTheMemory, kOfTheUnit}, kOfTheProgram), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(JobOnTheCard, Recording, Cells({kJobsOnTheCard}, kOfAJobOnTheCard), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(JobInTheMemory, Recording, Cells({kJobsInTheMemory}, kOfAJobInTheMemory), kNameOfCell);
INSTANTIATE_TEST_SUITE_P(Job, Recording, Cells({kJobsOnTheCard, kJobsInTheMemory}, kOfAJob), kNameOfCell);

}  // namespace
}  // namespace plotvista::test
