// Worn cards take many seconds for a sync, and so do all while a map is copied to them. The walk goes on meanwhile.

#include <gmock/gmock.h>

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "receiver/recording/raw_data_recorder.h"
#include "tests/scenario/unit.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/storage/sync_watch.h"
#include "tests/support/storage/write_watch.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

struct Card {
  const char* name;
  Milliseconds sync, write;

  friend void PrintTo(const Card& card, std::ostream* out) { *out << card.name; }
};

/// The whole program with all its threads. The card takes the walker's time.
class SlowCardThreads : public Unit, public testing::TestWithParam<Card> {
 protected:
  SlowCardThreads() : Unit(engine::Scheduling::Threads) {
    const sky::Ecef start = sky::PlaceAt(43.735, 7.42, 60);
    sky::Station walker;
    walker.track = sky::WalkAlong({{start, 1}, {sky::Horizon(start).Offset({5000, 0, 0})}}, 1.4);
    PlugInReceiver(walker);
    WithStoredData([] {
      WriteSettings(setting::RawDataInterval, 1);
      WriteSettings(setting::ReceiverMode, ReceiverMode::PostProcessing);
    });
  }

  void Take(Milliseconds time, const std::filesystem::path& file) {
    const Duration end = Time().Now() + time;
    if (file.extension() == ".360") std::ignore = Eventually([&] { return !isSlow_ || Time().Now() >= end; });
  }

  /// From the fix on the screen to the walker.
  double Lag() {
    const Ecef error = GetCurrentFix().value().ecef - TruePosition(EpochTime());
    return std::hypot(error.x, error.y, error.z);
  }

  std::atomic<bool> isSlow_ = false;
  const SyncWatch syncs_{[this](const auto& file) { Take(GetParam().sync, file); }};
  std::atomic<int> writeCount_ = 0;
  const WriteWatch writes_{[this](const auto& file) {
    writeCount_ += file.extension() == ".360";
    Take(GetParam().write, file);
  }};
};

TEST_P(SlowCardThreads, CostNeitherAnEpochNorThePosition) {
  StartAtPage();
  ASSERT_TRUE(WaitForPosition());
  RunFor(10s);
  const int from = static_cast<int>(EpochTime().seconds);
  isSlow_ = true;
  for (int second = 0; second < 150; ++second) {
    RunFor(1s);
    ASSERT_TRUE(Eventually([&] { return HasStatus(Status::PositionAvailable) && Lag() < 2; })) << second;
  }
  isSlow_ = false;
  const int to = static_cast<int>(EpochTime().seconds);
  RunFor(5s);
  Exit();

  std::set<int> seconds;
  for (const auto& epoch : ReadRawFileInTheOffice(PathOf("R1234A26.360")).epochs) {
    seconds.insert(epoch.milliseconds / 1000);
  }
  EXPECT_EQ(std::distance(seconds.lower_bound(from), seconds.upper_bound(to)), to - from + 1);
}

class SlowWritesThreads : public SlowCardThreads {};

/// However far behind the recorder is, whoever asks it for something comes next.
TEST_P(SlowWritesThreads, DoNotKeepTheUserWaiting) {
  StartAtPage();
  ASSERT_TRUE(WaitForPosition());
  isSlow_ = true;
  int promptCount = 0;
  for (int time = 0; time < 8; ++time) {
    RunFor(5s);
    int writes = 0;
    std::atomic<bool> isSecured = false;
    std::jthread user([&] {
      const int before = writeCount_;
      EXPECT_TRUE(TheRawDataRecorder().SecureRawData());
      writes = writeCount_ - before;
      isSecured = true;
    });
    while (!isSecured) RunFor(1s);
    user.join();
    promptCount += writes <= 3;  // The user's own, and one or two that were begun before.
  }
  isSlow_ = false;
  EXPECT_GE(promptCount, 5) << "a busy machine may start the user's thread late, but not each time";
}

INSTANTIATE_TEST_SUITE_P(, SlowCardThreads,
                         testing::Values(Card{"ThatSyncsFor12s", 12s, 0s}, Card{"ThatSyncsFor30s", 30s, 0s},
                                         Card{"ThatWritesFor1300ms", 0s, 1300ms}),
                         [](const auto& card) { return card.param.name; });

INSTANTIATE_TEST_SUITE_P(, SlowWritesThreads, testing::Values(Card{"ThatTake1300ms", 0s, 1300ms}),
                         [](const auto& card) { return card.param.name; });

}  // namespace
}  // namespace plotvista::test
