// The program is killed, or its disk runs full, while it logs features, records raw data, stores survey points and
// saves waypoints. It must start again, and all that the screen had shown as done must be there.
//
// $PLOTVISTA_MISHAPS sets the number of kills and of full disks, and $PLOTVISTA_RANDOM_SEED their moments.

#include <gmock/gmock.h>
#include <poll.h>
#include <sys/inotify.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <random>

#include "core/store/waypoint_store.h"
#include "jobs/logging/job_store.h"
#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/new_feature_screen.h"
#include "shell/screens/navigation_page.h"
#include "survey/survey_session_screen.h"
#include "tests/scenario/environment.h"
#include "tests/scenario/unit.h"
#include "tests/support/jobs/office_job_reader.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr int kDefaultKillCount = 12;
constexpr int kDefaultFullDiskCount = 12;
constexpr std::string_view kJobFile = "JOB1.QPJ";

/// How many there were when the screen last showed one as completed.
struct Done {
  std::atomic<int> features;
  /// By their numbers. One that was cut short keeps its number, and may have no geometry.
  std::array<std::atomic<bool>, 4096> isFeatureComplete;
  std::atomic<int> waypoints;
  std::atomic<int> surveyPoints;
};

class NothingLost : public testing::Test, protected Unit {
 protected:
  NothingLost() {
    WithStoredData([] {
      WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
      WriteSettings(setting::TimeOnSite, 1);
      WriteSettings(setting::LogIntervalTime, 1);
    });
    StartAtPage();
    NewJob("Post-processing");
    Exit();
  }
  ~NothingLost() override { munmap(&done_, sizeof done_); }

  int Below(int limit) { return static_cast<int>(random_() % limit); }

  /// Up to a page, with a position, the job open and a survey under the page.
  void BeginWork() {
    sky::Station rover;
    rover.track = sky::CircleAround(sky::PlaceAt(43.735, 7.42, 60), 50, 1.4);
    PlugInReceiver(rover);
    StartAtPage();
    ASSERT_TRUE(WaitForPosition());
    OpenTheJob();
    Screen().Press({Key::NextPage, Key::Survey});
    Choose({"Start"});
    Screen().Press(Key::NextPage);
  }

  /// False at the first thing that the screen does not confirm.
  bool WorkOneRound() { return LogAFeature() && SaveAWaypoint() && StoreASurveyPoint(); }

  /// A save needs room for a second MEMORY.DAT, so a waypoint in every round would end each run in the same way.
  void WorkUntilRefused() {
    while (LogAFeature() && StoreASurveyPoint() && (Below(3) > 0 || SaveAWaypoint())) continue;
  }

  /// In a process of its own, which is killed when it has changed its files that often.
  void WorkUntilKilled(int changeCount) {
    int lifeline[2];
    ASSERT_EQ(pipe(lifeline), 0);
    std::fflush(nullptr);
    const pid_t child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      BeginWork();
      while (!HasFailure() && WorkOneRound()) continue;
      ADD_FAILURE() << "the work stops at " << testing::PrintToString(Screen().Texts());
      std::fflush(nullptr);
      _exit(EXIT_FAILURE);
    }
    close(lifeline[1]);
    AwaitChanges(changeCount, Descriptor(lifeline[0]));
    kill(child, SIGKILL);
    int status = 0;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL) << "status " << status;
    // The dead receiver's link must not lead to whichever terminal gets its number next.
    PlugIn(kReceiverPortName);
    Advance(10min);
  }

  void ExpectEverythingAfterAStart() {
    Start();
    ASSERT_TRUE(IsRunning());
    EXPECT_EQ(ReadSettings(setting::ReceiverMode), ReceiverMode::RealTime);
    EXPECT_GE(CountUserWaypoints(), done_.waypoints);
    EXPECT_GE(CountSurveyPoints(), done_.surveyPoints);
    Screen().Do([] { EXPECT_EQ(JobStore::Instance().OpenJob(std::string(kJobFile)), JobOutcome::Opened); });
    ASSERT_TRUE(JobStore::Instance().IsJobOpen());
    EXPECT_GE(FeatureCount(), done_.features);
    Exit();
    const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf(kJobFile));
    ASSERT_GE(std::ssize(features), done_.features);
    for (int number = 0; number < done_.features; ++number) {
      EXPECT_FALSE(done_.isFeatureComplete[number] && features[number].vertices.empty()) << "feature " << number;
    }
  }

  void ExpectSomeOfEachWasDone() {
    std::cout << done_.features << " features, " << done_.waypoints << " waypoints, " << done_.surveyPoints
              << " survey points\n";
    EXPECT_GT(std::min({done_.features.load(), done_.waypoints.load(), done_.surveyPoints.load()}), 0);
  }

 private:
  /// In memory that a forked process shares.
  static Done& MakeShared() {
    return *new (mmap(nullptr, sizeof(Done), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Done{};
  }

  static int FeatureCount() { return std::ssize(JobStore::Instance().Job()->container.features.Entries()); }

  void OpenTheJob() {
    OpenFromMenu("Open Job");
    Choose({kJobFile});
  }

  /// A point or a line.
  bool LogAFeature() {
    const int before = FeatureCount();
    Screen().Press(Key::Menu);
    if (!Screen().GuiDriver::Choose("New Feature") || !Screen().GuiDriver::Choose(before % 2 ? "Road" : "Str Light")) {
      return false;
    }
    RunFor(3s);
    AcknowledgeAlarms();
    if (!Screen().Front<FeatureLoggingScreen>()) return false;
    PressDone();
    if (!Screen().Front<NewFeatureScreen>()) return false;
    done_.isFeatureComplete.at(before) = true;
    done_.features = before + 1;
    Screen().Press(Key::NextPage);
    return true;
  }

  bool SaveAWaypoint() {
    const int before = CountUserWaypoints();
    Screen().Press({Key::Mark, Key::Enter});
    if (!Screen().Front<NavigationPage>()) return false;
    done_.waypoints = before + 1;
    return true;
  }

  bool StoreASurveyPoint() {
    const int before = CountSurveyPoints();
    Screen().Press(Key::Survey, 2);
    RunFor(2s);
    AcknowledgeAlarms();
    if (!Screen().Front<SurveySessionScreen>()) return false;
    done_.surveyPoints = before + 1;
    Screen().Press(Key::NextPage);
    return true;
  }

  /// By the sizes of the vector files, as the count in a header is only right once its file is closed.
  int CountSurveyPoints() const {
    constexpr std::size_t kHeaderSize = 84, kPointSize = 2180;
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(PathOf(""))) {
      if (!entry.is_regular_file() || entry.file_size() < kHeaderSize) continue;
      if (ReadText(entry.path()).starts_with("VECTOR FILE")) count += (entry.file_size() - kHeaderSize) / kPointSize;
    }
    return count;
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

  Done& done_ = MakeShared();
  std::mt19937 random_{static_cast<unsigned>(RandomSeed())};
};

TEST_F(NothingLost, WhenTheProgramIsKilled) {
  constexpr int kMostChanges = 80;
  for (int left = FromEnvironment("PLOTVISTA_MISHAPS", kDefaultKillCount); left > 0 && !HasFailure(); --left) {
    const int changeCount = 1 + Below(kMostChanges);
    SCOPED_TRACE(testing::Message() << left << " kills left, this one after " << changeCount << " changes");
    WorkUntilKilled(changeCount);
    ExpectEverythingAfterAStart();
  }
  ExpectSomeOfEachWasDone();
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
  for (int left = FromEnvironment("PLOTVISTA_MISHAPS", kDefaultFullDiskCount); left > 0 && !HasFailure(); --left) {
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
  ExpectSomeOfEachWasDone();
}

}  // namespace
}  // namespace plotvista::test
