#include "tests/scenario/recording_day.h"

#include <sys/stat.h>

#include "core/store/track_log.h"
#include "jobs/logging/job_store.h"
#include "jobs/screens/feature_logging_screen.h"
#include "surveydata/control_points.h"
#include "tests/support/core/test_core.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/receiver/office_survey_files.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr int kTimeOnSite = 8;

/// The smallest of their counts.
long LeastOf(auto&& items, const auto& count) {
  long least = 9999;
  for (const auto& item : items) least = std::min(least, count(item));
  return least;
}

ino_t InodeOf(const std::filesystem::path& path) {
  struct stat status {};
  stat(path.c_str(), &status);
  return status.st_ino;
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
std::vector<OfficeFile> RawData(RecordingDay&, const std::filesystem::path& medium) {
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
std::vector<OfficeFile> Points(RecordingDay&, const std::filesystem::path& medium) {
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

std::vector<OfficeFile> Features(RecordingDay&, const std::filesystem::path& medium) {
  std::vector<OfficeFile> files;
  std::set<double> fixes;
  for (const auto& other : std::filesystem::directory_iterator(medium.parent_path())) {
    for (const auto& path : FilesOn(other, "", ".QPJ")) {
      OfficeFile features;
      for (const OfficeFeature& feature : ReadJobInTheOffice(path)) {
        if (feature.vertices.empty()) continue;  // It was never ended there.
        features.emplace_back();
        for (const OfficeFeature::Fix& fix : feature.fixes) {
          features.back().insert(static_cast<int>(fix.seconds));
          EXPECT_TRUE(fixes.insert(fix.seconds).second) << path.filename() << " has a feature that is there twice";
        }
      }
      if (other.path() == medium) files.push_back(features);
    }
  }
  return files;
}

std::vector<OfficeFile> Track(RecordingDay& day, const std::filesystem::path&) {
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

void PressSurvey(RecordingDay& day) { day.Screen().Press(Key::Survey); }
void MarkPlace(RecordingDay& day) { day.Screen().Press({Key::Mark, Key::Enter}); }
void Pause(RecordingDay& day) { day.Choose({"Pause"}); }

void RecordStatically(RecordingDay& day) {
  day.Screen().Front<SurveySessionScreen>() ? PressSurvey(day) : day.StartSurvey("Static");
}

void SendCorrections(RecordingDay& day) {
  if (day.Screen().Shows("Base Station Status")) return PressSurvey(day);
  day.OpenFromMenu("Base Station");
  day.Choose({"Start"});
  if (day.Screen().Shows("not Fixed")) day.AnswerYes();
}

void StopTheBase(RecordingDay& day) {
  day.Choose({"Stop"});
  day.AnswerYes();
}

Keys Open(const char* survey) {
  return [survey](RecordingDay& day) { day.StartSurvey(survey); };
}

Keys OpenOnPillar(const char* survey) {
  return [survey](RecordingDay& day) {
    WriteSettings(setting::SurveyOption, static_cast<int>(SurveyStart::KnownPoint));
    day.StartSurvey(survey);
  };
}

/// From the pillar, whenever the screen asks for that.
void SetOff(RecordingDay& day) {
  if (day.Screen().Shows("Initialize")) day.Initialise();
  PressSurvey(day);
}

Activity LogFeature(const char* name, Volume volume, const char* type) {
  const auto begin = [type](RecordingDay& day) {
    if (!JobStore::Instance().IsJobOpen()) day.NewJob("Post-processing");
    if (day.Screen().Shows("Pause")) day.PressDone();
    if (!day.Screen().Front<FeatureLoggingScreen>()) day.Choose({type});
  };
  return {name,
          ReceiverMode::Navigation,
          volume,
          [](RecordingDay& day) { day.NewJob("Post-processing"); },
          begin,
          [](RecordingDay& day) { day.PressDone(); },
          {Features, RawData}};
}

}  // namespace

const std::vector<Activity> kSurveysOnTheCard = {
    {"Static", ReceiverMode::Navigation, Volume::Card, {}, RecordStatically, &RecordingDay::EndSurvey, {RawData}},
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
    {"Track", ReceiverMode::Navigation, Volume::Internal, {}, [](RecordingDay&) {}, MarkPlace, {Track}, 3},
};

RecordingDay::RecordingDay(Activity activity) : activity_(std::move(activity)) {
  WithStoredData([this] {
    WriteSettings(setting::DataVolume, What().volume == Volume::Card ? DataVolume::Card : DataVolume::Internal);
    WriteSettings(setting::TimeOnSite, kTimeOnSite);
    WriteSettings(setting::LogIntervalTime, 1);
    WriteSettings(setting::TrackMode, TrackMode::EveryHundredth);
    WriteSettings(setting::TrackModeSaved, TrackMode::EveryHundredth);
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43.735, 7.42), 58}}));
  });
  InsertCard();
}

void RecordingDay::PlugInWalker() {
  sky::Station rover;
  rover.track = sky::CircleAround(AntennaOver(kMark), 50, What().speed);
  PlugInReceiver(rover);
}

void RecordingDay::Start() {
  PlugInWalker();
  StartIn(What().mode);
  if (What().open) What().open(*this);
}

void RecordingDay::Work(const char* what) {
  Begin();
  const int from = Now();
  RunFor(10s);
  Finish();
  Expect(what, from, Now());
}

void RecordingDay::Initialise() {
  Choose({"Survey Settings", "Known Point", "PIL1"});
  Screen().Press(Key::Escape);
  const int from = Now();
  Choose({"Initialize"});
  RunFor(10s);
  AcknowledgeAlarms();
  initialisation_ = {from, from + kTimeOnSite};
}

void RecordingDay::Expect(const char* what, int from, int to) {
  if (!What().finish) to = std::min(to, from + kTimeOnSite);
  stretches_.push_back({what, {{from, to}}});
  if (initialisation_) stretches_.back().spans.push_back(*initialisation_);
}

void RecordingDay::ExpectAllInTheEvening() {
  Exit();
  BringToTheOffice(Volume::Internal, "memory");
  BringToTheOffice(Volume::Card, "card");
  if (!pulled_.empty()) {
    remove_all(PathOf("", Volume::Card));
    ReturnCard();
    BringToTheOffice(Volume::Card, "pulled card");
  }
  for (const Stretch& stretch : stretches_) {
    const auto countMissing = [&](const auto& medium) { return CountMissing(stretch, medium); };
    EXPECT_EQ(LeastOf(std::filesystem::directory_iterator(office_.Path()), countMissing), 0) << stretch.what;
  }
}

long RecordingDay::Span::CountMissing(const Seconds& seconds) const {
  return to - from - std::distance(seconds.upper_bound(from), seconds.upper_bound(to));
}

long RecordingDay::Stretch::CountMissing(const OfficeFile& file) const {
  long count = 0;
  for (const Span& span : spans) {
    count += LeastOf(file, [&](const Seconds& seconds) { return span.CountMissing(seconds); });
  }
  return count;
}

long RecordingDay::CountMissing(const Stretch& stretch, const std::filesystem::path& medium) {
  long count = 0;
  for (const Reader& read : What().records) {
    count += LeastOf(read(*this, medium), [&](const OfficeFile& file) { return stretch.CountMissing(file); });
  }
  return count;
}

void RecordingDay::BringToTheOffice(Volume volume, std::string_view medium) {
  create_directory(office_ / medium);
  for (const auto& path : DataFiles(volume)) {
    for (const auto& other : std::filesystem::directory_iterator(office_.Path())) {
      EXPECT_FALSE(exists(other.path() / path.filename())) << path << " would replace another file";
    }
    std::filesystem::copy(path, office_ / medium / path.filename());
  }
}

std::vector<std::filesystem::path> RecordingDay::DataFiles(Volume volume) const {
  std::vector<std::filesystem::path> files;
  if (!exists(PathOf("", volume))) return files;
  for (const auto& entry : std::filesystem::directory_iterator(PathOf("", volume))) {
    const std::string extension = entry.path().extension();
    if (extension == ".360" || extension == ".QPJ") files.push_back(entry.path());
  }
  return files;
}

void RecordingDay::PullCard() {
  for (const auto& path : DataFiles(Volume::Card)) pulled_[path.filename()] = secured_[InodeOf(path)];
  secured_.clear();  // Other files may get their inodes.
  RemoveCard();
}

void RecordingDay::ReturnCard() {
  InsertCard();
  for (const auto& [name, contents] : pulled_) {
    const std::filesystem::path path = PathOf(name, Volume::Card);
    WriteText(path, contents);
    secured_[InodeOf(path)] = contents;
    if (contents.empty()) remove(path);
  }
  pulled_.clear();
}

void RecordingDay::InsertAnotherCard() {
  PullCard();
  create_directory(PathOf("", Volume::Card));
}

void RecordingDay::LockCard(bool locked) {
  for (const auto& path : DataFiles(Volume::Card)) permissions(path, std::filesystem::perms(locked ? 0444 : 0644));
  permissions(PathOf("", Volume::Card), std::filesystem::perms(locked ? 0555 : 0755));
}

void RecordingDay::DeleteFiles() {
  for (const auto& path : DataFiles(What().volume)) remove(path);
  stretches_.clear();
}

void RecordingDay::NoteSync(const std::filesystem::path& path) {
  if (!failingSync_.empty() && path.extension() == failingSync_) {
    failingSync_.clear();
    throw MediumFailure();
  }
  const bool isOnCard = path.parent_path() == PathOf("", Volume::Card).parent_path();
  if (isOnCard && exists(path)) secured_[InodeOf(path)] = ReadText(path);
}

}  // namespace plotvista::test
