// The program is killed, or its disk runs full or fails, while it logs and edits features, walks a grid, records raw
// data, stores survey points and saves waypoints. It must start again, and all that the screen had shown as done must
// be there.
//
// In the same way, whatever was recorded is looked for after days on media that come and go and fail for a moment.
//
// $PLOTVISTA_MISHAPS sets the number of mishaps of each kind, and of those days. $PLOTVISTA_RANDOM_SEED sets their
// moments.

#include <gmock/gmock.h>
#include <poll.h>
#include <sys/inotify.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <random>

#include "base/text.h"
#include "core/store/waypoint_store.h"
#include "jobs/logging/job_store.h"
#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/new_feature_screen.h"
#include "shell/screens/message_boxes.h"
#include "shell/screens/navigation_page.h"
#include "survey/survey_session_screen.h"
#include "tests/scenario/recording_day.h"
#include "tests/scenario/work_done.h"
#include "tests/support/environment.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/storage/bad_sectors.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr std::string_view kJobFile = "JOB1.QPJ";

int MishapCount() { return FromEnvironment("PLOTVISTA_MISHAPS", 12); }

class NothingLost : public testing::Test, protected Unit {
 protected:
  NothingLost() {
    WithStoredData([] {
      WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
      WriteSettings(setting::TimeOnSite, 1);
      WriteSettings(setting::LogIntervalTime, 1);
      WriteSettings(setting::RawDataInterval, 1);
    });
    PlugInWalker();
    StartAtPage();
    EXPECT_TRUE(WaitForPosition());
    NewJob("Post-processing");
    Choose({"Soil dpth"});
    PressButton("OK");
    Exit();
    Receiver().Unplug();
  }
  ~NothingLost() override { munmap(&done_, sizeof done_); }

  const WorkDone& Done() const { return done_; }
  int Below(int limit) { return static_cast<int>(random_() % limit); }

  /// Up to a page, with a position, the job open and a survey under the page.
  void BeginWork() {
    PlugInWalker();
    StartAtPage();
    ASSERT_TRUE(WaitForPosition());
    OpenTheJob();
    Screen().Press({Key::NextPage, Key::Survey});
    Choose({"Start"});
    Screen().Press(Key::NextPage);
  }

  /// False at the first thing that the screen does not confirm.
  bool WorkOneRound() { return LogAFeature() && LogAGridPoint() && SaveAWaypoint() && StoreASurveyPoint(); }

  /// A save needs room for a second MEMORY.DAT, so a waypoint in every round would end each run in the same way.
  void WorkUntilRefused() {
    while (LogAFeature() && LogAGridPoint() && StoreASurveyPoint() && (Below(3) > 0 || SaveAWaypoint())) continue;
  }

  /// In a process of its own, which is killed when it has changed its files that often.
  void WorkUntilKilled(int changeCount) {
    int lifeline[2];
    ASSERT_EQ(pipe(lifeline), 0);
    const pid_t child = Fork([this] {
      BeginWork();
      while (!HasFailure() && WorkOneRound()) continue;
      ADD_FAILURE() << "the work stops at " << testing::PrintToString(Screen().Texts());
    });
    ASSERT_GT(child, 0);
    close(lifeline[1]);
    AwaitChanges(changeCount, Descriptor(lifeline[0]));
    kill(child, SIGKILL);
    const int status = Bury(child);
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL) << "status " << status;
  }

  /// In a process of its own, in which no file may grow beyond what the file `fullFile()` holds after one round of
  /// work, plus `room`. Unlike a volume's limit this gives no warning, and lets the write at the limit succeed in part.
  void WorkUntilWritesFail(const std::function<std::string()>& fullFile, int room) {
    const pid_t child = Fork([&] {
      BeginWork();
      EXPECT_TRUE(WorkOneRound());
      const rlim_t size = std::filesystem::file_size(PathOf(fullFile())) + room;
      const rlimit limit{size, size};
      std::signal(SIGXFSZ, SIG_IGN);
      EXPECT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
      WorkThroughRefusals();
      Exit();
    });
    ASSERT_GT(child, 0);
    EXPECT_EQ(Bury(child), 0);
  }

  void ExpectEverythingAfterAStart(Ending ending = Ending::Whole) {
    Start();
    ASSERT_TRUE(IsRunning());
    EXPECT_EQ(ReadSettings(setting::ReceiverMode), ReceiverMode::RealTime);
    done_.ExpectWaypoints();
    Screen().Do([] { EXPECT_EQ(JobStore::Instance().OpenJob(std::string(kJobFile)), JobOutcome::Opened); });
    ASSERT_TRUE(JobStore::Instance().IsJobOpen());
    Exit();
    done_.ExpectFiles(*this, kJobFile, ending);
  }

 private:
  /// In memory that a forked process shares.
  static WorkDone& MakeShared() {
    return *new (mmap(nullptr, sizeof(WorkDone), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) WorkDone;
  }

  /// The process ends after `work`, with 0 unless an expectation has failed.
  static pid_t Fork(const std::function<void()>& work) {
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child != 0) return child;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    work();
    std::fflush(nullptr);
    _exit(HasFailure() ? EXIT_FAILURE : EXIT_SUCCESS);
  }

  /// Waits for the child's end, and gives its status.
  int Bury(pid_t child) {
    int status = 0;
    EXPECT_EQ(waitpid(child, &status, 0), child);
    // The dead receiver's link must not lead to whichever terminal gets its number next.
    PlugIn(kReceiverPortName);
    Advance(10min);
    return status;
  }

  /// As a user who dismisses each message and goes on with the next thing.
  void WorkThroughRefusals() {
    constexpr int kRounds = 4;
    for (int round = 0; round < kRounds; ++round) {
      for (const auto work :
           {&NothingLost::StoreASurveyPoint, &NothingLost::SaveAWaypoint, &NothingLost::LogAFeature}) {
        if (!(this->*work)() && !ReturnToAPage()) return;
      }
    }
  }

  bool ReturnToAPage() {
    for (const Key key : {Key::Enter, Key::NextPage, Key::Enter, Key::NextPage}) {
      if (!Screen().Front<NavigationPage>()) Screen().Press(key);
    }
    return Screen().Front<NavigationPage>();
  }

  void PlugInWalker() {
    sky::Station rover;
    rover.track = sky::CircleAround(sky::PlaceAt(43.735, 7.42, 60), 50, 1.4);
    PlugInReceiver(rover);
  }

  bool PressButton(std::string_view text) {
    for (int i = 0; i < 6 && Screen().FocusedText() != text; ++i) Screen().Press(Key::Right);
    if (Screen().FocusedText() != text) return false;
    Screen().Press(Key::Enter);
    return true;
  }

  static int FeatureCount() { return std::ssize(JobStore::Instance().Job()->container.features.Entries()); }

  void OpenTheJob() {
    OpenFromMenu("Open Job");
    Choose({kJobFile});
  }

  /// A point or a line.
  bool LogAFeature() {
    if (!JobStore::Instance().IsJobOpen()) return false;
    const int before = FeatureCount();
    const std::string_view type = before % 2 ? "Road" : "Str Light";
    Screen().Press(Key::Menu);
    if (!Screen().GuiDriver::Choose("New Feature") || !Screen().GuiDriver::Choose(type)) return false;
    RunFor(3s);
    AcknowledgeAlarms();
    if (!Screen().Front<FeatureLoggingScreen>()) return false;
    PressDone();
    if (!Screen().Front<NewFeatureScreen>()) return false;
    done_.NoteFeature(before, type);
    done_.NoteRawData();
    Screen().Press(Key::NextPage);
    return true;
  }

  /// Edits the next of the points that were planned with the job, as when the user picks it on the map.
  bool LogAGridPoint() {
    if (!JobStore::Instance().IsJobOpen()) return false;
    const std::span<const FeatureIndexEntry> features = JobStore::Instance().Job()->container.features.Entries();
    const auto next = std::ranges::find(features, false, &FeatureIndexEntry::updated);
    if (JobStore::Instance().Job()->FindTypeOf(next->id)->shape != FeatureShape::Grid) return true;  // All are done.
    const int number = static_cast<int>(next - features.begin());
    const std::string depth = std::to_string(10 + number % 40);
    Screen().Do([id = next->id] { EditFeature(id); });
    if (!Screen().Front<FeatureLoggingScreen>() || !PressButton("Log")) return false;
    RunFor(3s);
    AcknowledgeAlarms();
    Screen().Press(Key::Right);
    // A visit that was interrupted may have left a depth.
    const std::vector<std::string> texts = Screen().Texts();
    const auto row = std::ranges::find_if(texts, [](const std::string& text) { return text.starts_with("Depth "); });
    if (row == texts.end() || !Screen().GuiDriver::Choose(*row)) return false;
    Screen().Type(depth);
    Screen().Press(Key::Enter);
    if (!PressButton("Done") || !Screen().Front<NewFeatureScreen>()) return false;
    done_.NoteFeature(number, "Soil dpth", depth);
    Screen().Press(Key::NextPage);
    return true;
  }

  bool SaveAWaypoint() {
    const int before = CountUserWaypoints();
    Screen().Press({Key::Mark, Key::Enter});
    if (!Screen().Front<NavigationPage>()) return false;
    done_.NoteWaypoint(before);  // None is ever deleted, so it has taken the next slot.
    return true;
  }

  bool StoreASurveyPoint() {
    const int before = TheVectorFile().RecordCount();
    Screen().Press(Key::Survey, 2);
    RunFor(2s);
    AcknowledgeAlarms();
    if (!Screen().Front<SurveySessionScreen>()) return false;
    EXPECT_EQ(TheVectorFile().RecordCount(), before + 1);
    done_.NoteSurveyPoint();
    done_.NoteRawData();
    Screen().Press(Key::NextPage);
    return true;
  }

  /// Returns early when the other end of `lifeline` closes.
  void AwaitChanges(int count, const Descriptor& lifeline) const {
    const Descriptor changes(inotify_init1(IN_CLOEXEC));
    ASSERT_GE(inotify_add_watch(changes.Get(), PathOf("").c_str(), IN_CREATE | IN_MODIFY | IN_MOVE | IN_DELETE), 0);
    pollfd waiting[] = {{changes.Get(), POLLIN, 0}, {lifeline.Get(), POLLIN, 0}};
    alignas(inotify_event) char events[4096];
    while (count > 0 && poll(waiting, 2, -1) > 0 && waiting[1].revents == 0) {
      const ssize_t size = read(changes.Get(), events, sizeof events);
      for (ssize_t at = 0; at < size; --count) {
        at += sizeof(inotify_event) + reinterpret_cast<const inotify_event*>(events + at)->len;
      }
    }
  }

  WorkDone& done_ = MakeShared();
  std::mt19937 random_{static_cast<unsigned>(RandomSeed())};
};

TEST_F(NothingLost, WhenTheProgramIsKilled) {
  constexpr int kMostChanges = 80;
  for (int left = MishapCount(); left > 0 && !HasFailure(); --left) {
    const int changeCount = 1 + Below(kMostChanges);
    SCOPED_TRACE(testing::Message() << left << " kills left, this one after " << changeCount << " changes");
    WorkUntilKilled(changeCount);
    ExpectEverythingAfterAStart(Ending::PerhapsCut);
    for (const OfficeFeature& feature : ReadJobInTheOffice(PathOf(kJobFile))) {
      EXPECT_FALSE(feature.type == "Soil dpth" && feature.vertices.empty()) << "a planned point has lost its place";
    }
  }
  Done().ExpectSomeOfEach();
}

TEST_F(NothingLost, WhenTheDiskRunsFull) {
  constexpr std::uint64_t kPlenty = 1 << 30;
  // Not a record's worth, a few records, and a little more than the reserve at which a job stops logging.
  constexpr std::pair<int, int> kFreeRanges[] = {{0, 60}, {0, 6000}, {64000, 70000}};
  int ticksLeft = 0, freeBytes = 0;
  passTime_ = [&, pass = passTime_](Milliseconds time) {
    if (ticksLeft > 0 && --ticksLeft == 0) FillVolume(Volume::Internal, freeBytes);
    pass(time);
  };
  for (int left = MishapCount(); left > 0 && !HasFailure(); --left) {
    FillVolume(Volume::Internal, kPlenty);
    ASSERT_NO_FATAL_FAILURE(BeginWork());
    ASSERT_TRUE(WorkOneRound());
    const auto [least, most] = kFreeRanges[left % std::size(kFreeRanges)];
    freeBytes = least + Below(most - least);
    ticksLeft = 1 + Below(10s / kTickPeriod);
    SCOPED_TRACE(testing::Message() << left << " left, this one with " << freeBytes << " bytes free");
    WorkUntilRefused();
    Exit();
    Receiver().Unplug();
    ExpectEverythingAfterAStart();
  }
  Done().ExpectSomeOfEach();
}

TEST_F(NothingLost, WhenWritesFailWithoutWarning) {
  constexpr int kMostRoom = 3000;
  const std::function<std::string()> files[] = {[] { return std::string(kJobFile); },
                                                [] { return TheVectorFile().FileName().value(); },
                                                [] { return TheRawDataRecorder().FileName().value(); }};
  for (int left = MishapCount(); left > 0 && !HasFailure(); --left) {
    const int room = Below(kMostRoom);
    SCOPED_TRACE(testing::Message() << left << " left, this one with room for " << room << " bytes");
    WorkUntilWritesFail(files[left % std::size(files)], room);
    ExpectEverythingAfterAStart();
  }
  Done().ExpectSomeOfEach();
}

/// A day with a card that comes and goes, while reads and syncs fail for a moment now and then.
class DayOfMishaps : public RecordingDay {
 public:
  DayOfMishaps(const Activity& activity, std::mt19937& random) : RecordingDay(activity), random_(random) {}

  void Play() {
    Start();
    for (int round = 0; round < 2; ++round) {
      WorkAmid(Mishaps::Some);
      WorkAmid(Mishaps::None);
    }
    SCOPED_TRACE(story_);
    ExpectAllInTheEvening();
  }

 private:
  enum class Mishaps { None, Some };

  int Below(int limit) { return static_cast<int>(random_() % limit); }

  void WorkAmid(Mishaps mishaps) {
    isToldOfALoss_ = hasFailed_ = false;
    Begin();
    const int from = Now();
    for (int left = 10 + Below(5); left > 0; --left) {
      if (mishaps == Mishaps::Some && Below(4) == 0) CauseAMishap();
      RunFor(1s);
      CloseMessages();
    }
    if (mishaps == Mishaps::Some && Below(3) == 0) CauseAMishap();
    SCOPED_TRACE(story_);
    Finish();
    const int to = Now();
    FailNextSyncOf("");
    badSectors_.reset();
    RunFor(3s);
    CloseMessages();
    story_ += "done, ";
    // A failure may cost something, but never unsaid. A card that comes and goes costs nothing.
    if (hasFailed_ && isToldOfALoss_) return;
    Expect(mishaps == Mishaps::Some ? "what met the mishaps" : "what followed them", from, to);
  }

  void CauseAMishap() {
    badSectors_.reset();
    const int kind = Below(6);
    if (kind < 3) return FailForAMoment(kind);
    const bool isIn = IsVolumePresent(Volume::Card);
    isIn ? PullCard() : ReturnCard();
    story_ += isIn ? "card out, " : "card in, ";
  }

  void FailForAMoment(int kind) {
    hasFailed_ = true;
    if (kind == 0) {
      badSectors_.emplace("");
      story_ += "no reads, ";
    } else {
      const char* const extension = kind == 1 ? ".QPJ" : ".360";
      FailNextSyncOf(extension);
      story_ += Format("no sync of %s, ", extension);
    }
  }

  /// As a user who reads them.
  void CloseMessages() {
    while (Screen().Front<AlarmPopup>() || Screen().Front<MessageDialog>()) {
      for (const char* loss : {"Cannot", "stopped", "STOPPED", "Error"}) isToldOfALoss_ |= Screen().Shows(loss);
      Screen().Press(Key::Enter);
      if (Screen().Front<AlarmPopup>()) Screen().Refresh();
    }
  }

  std::mt19937& random_;
  std::optional<BadSectors> badSectors_;
  bool hasFailed_ = false;
  bool isToldOfALoss_ = false;
  std::string story_;
};

TEST(NothingLostOnMedia, ThatComeAndGoAndFail) {
  std::vector<Activity> activities;
  for (const auto& some : {kSurveysOnTheCard, kJobsOnTheCard, kJobsInTheMemory}) {
    activities.insert(activities.end(), some.begin(), some.end());
  }
  // Each day has a seed of its own, and can be played again alone.
  for (int seed = RandomSeed(); seed < RandomSeed() + MishapCount(); ++seed) {
    std::mt19937 random(static_cast<unsigned>(seed));
    DayOfMishaps day(activities[random() % activities.size()], random);
    SCOPED_TRACE(testing::Message() << "PLOTVISTA_RANDOM_SEED=" << seed << ' ' << day.What().name);
    day.Play();
  }
}

}  // namespace
}  // namespace plotvista::test
