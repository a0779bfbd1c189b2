// Someone who has never seen the unit presses its keys, taps and swipes its screen, pulls and inserts its card, and
// closes its lid, while the fixes flow. Whatever happens, the program must not crash or hang, must always show a
// screen, and must be able to save and to start again.
//
//   PLOTVISTA_RANDOM_KEYS=100000 PLOTVISTA_RANDOM_SEED=7 scenario-tests --gtest_filter='RandomKeys*RealTime'
//
// makes a longer or another run. With PLOTVISTA_RANDOM_TRACE set, each input is printed with the screen it goes to.

#include <cxxabi.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <iostream>
#include <random>
#include <set>

#include "base/text.h"
#include "core/store/status_word.h"
#include "core/store/waypoint_store.h"
#include "tests/support/core/test_core.h"
#include "tests/support/environment.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/scenario/scenario.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr int kDefaultInputCount = 1500;
constexpr double kTownLatitude = 49.2;
constexpr double kTownLongitude = 9.9;

std::string ClassOf(const KitWidget& widget) {
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(typeid(widget).name(), nullptr, nullptr, nullptr), std::free);
  const std::string_view qualified = name.get();
  return std::string(qualified.substr(qualified.rfind(':') + 1));
}

/// Evenly random keys would seldom get past the first menu, so most moves are short habits, such as going down a list
/// and pressing Enter.
class RandomUser {
 public:
  RandomUser(Scenario& unit, int seed) : unit_(unit), random_(seed) {}

  void Move() {
    struct Habit {
      int percent;
      void (RandomUser::*move)();
    };
    static constexpr Habit kHabits[] = {
        {32, &RandomUser::ChooseSomething},    {9, &RandomUser::OpenMenu},   {10, &RandomUser::TapAText},
        {4, &RandomUser::TapAnywhere},         {23, &RandomUser::PressAKey}, {5, &RandomUser::TypeSomething},
        {2, &RandomUser::HoldAnArrow},         {4, &RandomUser::BackOut},    {7, &RandomUser::Wait},
        {1, &RandomUser::PullOrInsertTheCard}, {2, &RandomUser::Swipe},      {1, &RandomUser::CloseTheLid}};
    int draw = Below(100);
    for (const Habit& habit : kHabits) {
      if ((draw -= habit.percent) < 0) return (this->*habit.move)();
    }
  }

  int InputCount() const { return inputCount_; }
  const std::set<std::string>& ScreensUsed() const { return screensUsed_; }

 private:
  static constexpr Key kArrows[] = {Key::Up, Key::Down, Key::Left, Key::Right};

  /// Not a standard distribution, whose numbers differ from one library to the next.
  int Below(std::size_t limit) { return static_cast<int>(random_() % limit); }
  auto OneOf(const auto& choices) { return choices[Below(std::size(choices))]; }

  void ChooseSomething() {
    const std::size_t rows = unit_.Screen().ListRows().size();
    const Key arrow = rows > 0 ? Key::Down : OneOf(kArrows);
    const int steps = Below(rows > 0 ? std::min<std::size_t>(rows, 24) : 3);
    for (int step = 0; step < steps; ++step) Press(arrow);
    Press(Key::Enter);
  }

  void OpenMenu() {
    Press(Key::Menu);
    ChooseSomething();
  }

  void PressAKey() {
    using enum Key;
    static constexpr Key kKeys[] = {Enter,  Enter,  Enter,  Enter,  Escape,   Escape,   Up,       Up,
                                    Down,   Down,   Left,   Left,   Right,    Right,    NextPage, NextPage,
                                    Menu,   Survey, Survey, Mark,   ZoomIn,   ZoomOut,  Power,    Delete,
                                    Insert, Home,   End,    PageUp, PageDown, Backspace};
    Press(OneOf(kKeys));
  }

  void TypeSomething() {
    static constexpr std::string_view kAlphabets[] = {
        "0123456789", "0", "9", "0123456789+-.NSEW", "abcdefghijklmnopqrstuvwxyz", " $%*,/\\.\"^~\xE4\xFF"};
    const std::string_view alphabet = OneOf(kAlphabets);
    for (int left = 1 + Below(Below(8) == 0 ? 40 : 8); left > 0; --left) Press(CharacterKey(OneOf(alphabet)));
    Press(Key::Enter);
  }

  void HoldAnArrow() {
    const Key arrow = OneOf(kArrows);
    const int repeats = 2 + Below(12);
    if (!Begin(Format("hold %d for %d", static_cast<int>(arrow), repeats))) return;
    unit_.Screen().Hold(arrow, repeats);
    unit_.Screen().Release(arrow);
  }

  void BackOut() {
    for (int left = 1 + Below(4); left > 0; --left) Press(Key::Escape);
  }

  void TapAText() {
    const std::vector<std::string> texts = unit_.Screen().Texts();
    if (texts.empty()) return;
    const std::string text = OneOf(texts);
    if (Begin("tap \"" + text + '"')) unit_.Screen().TapText(text);
  }

  void TapAnywhere() {
    const Point point{Below(kScreenWidth), Below(kScreenHeight)};
    if (!Begin(Format("tap %d, %d", point.x, point.y))) return;
    unit_.Screen().Tap(point);
    if (Below(2) == 0) unit_.Screen().TapAgain(point);
  }

  void Swipe() {
    const Point from{Below(kScreenWidth), Below(kScreenHeight)}, to{Below(kScreenWidth), Below(kScreenHeight)};
    if (Begin(Format("swipe %d, %d to %d, %d", from.x, from.y, to.x, to.y))) unit_.Screen().Swipe({from, to});
  }

  void Wait() { unit_.Screen().Refresh(1 + Below(Below(8) == 0 ? 16 : 2)); }

  void CloseTheLid() {
    const int seconds = 1 + Below(Below(2) == 0 ? 100 : 3000);
    if (Begin(Format("asleep for %d s", seconds))) unit_.PassAsleep(std::chrono::seconds(seconds));
  }

  void PullOrInsertTheCard() {
    if (!Begin("the card")) return;
    IsVolumePresent(Volume::Card) ? unit_.RemoveCard() : unit_.InsertCard();
  }

  void Press(Key key) {
    if (Begin(Format("key %d", static_cast<int>(key)))) unit_.Screen().Press(key);
  }

  /// False when there is nothing to take the input.
  bool Begin(const std::string& input) {
    if (!unit_.IsRunning()) return false;
    const KitWidget* const window = unit_.Screen().Front<KitWidget>();
    EXPECT_TRUE(window) << "no screen after " << inputCount_ << " inputs";
    if (!window) return false;
    ++inputCount_;
    screensUsed_.insert(ClassOf(*window));
    if (tracing_) {
      std::cerr << inputCount_ << ' ' << ClassOf(*window) << " [" << unit_.Screen().FocusedText() << "] " << input
                << '\n';
    }
    return true;
  }

  Scenario& unit_;
  std::mt19937 random_;
  const bool tracing_ = std::getenv("PLOTVISTA_RANDOM_TRACE");
  int inputCount_ = 0;
  std::set<std::string> screensUsed_;
};

struct Beginning {
  const char* name;
  ReceiverMode mode;
};

class RandomKeys : public testing::TestWithParam<Beginning>, protected Scenario {
 protected:
  /// Walking in the demo town, near a base station and a few waypoints.
  void SetUp() override {
    InstallBuiltMap(ContainerSlot::Base);
    InstallBuiltMap(ContainerSlot::Detail);
    InsertCard();
    WithStoredData([] {
      WriteSettings(setting::ReceiverMode, GetParam().mode);
      for (int i = 0; i < 6; ++i) {
        const LatLon position = Offset(Degrees(kTownLatitude, kTownLongitude), 10.0 * i * i, 60 - 25.0 * i);
        EXPECT_TRUE(AddWaypoint({.name = WaypointName("PEG" + std::to_string(i)), .position = position}));
      }
    });
    const sky::Ecef town = sky::PlaceAt(kTownLatitude, kTownLongitude, 400);
    sky::Station rover;
    rover.track = sky::CircleAround(town, 60, 1.4);
    sky::Station base;
    base.track = sky::StandAt(sky::Horizon(town).Offset({300, -400, 10}));
    base.seed = 2;
    PlugInReceiver(rover, base);
    StartAtPage(PageId::Map);
    ASSERT_TRUE(RunUntil([] { return HasStatus(Status::PositionAvailable); }));
  }

  void ExpectACleanEnd() {
    const Application::Outcome outcome = Exit();
    EXPECT_TRUE(outcome == Application::Outcome::Ended || outcome == Application::Outcome::Restart)
        << "outcome " << static_cast<int>(outcome);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(Root())) {
      if (entry.path().extension() == ".QPJ") ReadJobInTheOffice(entry.path());
    }
  }
};

TEST_P(RandomKeys, NeverBringTheProgramDown) {
  const int inputCount = FromEnvironment("PLOTVISTA_RANDOM_KEYS", kDefaultInputCount);
  RandomUser user(*this, RandomSeed() * 10 + static_cast<int>(GetParam().mode));
  int restarts = 0;
  while (user.InputCount() < inputCount && !HasFailure()) {
    user.Move();
    if (IsRunning()) continue;
    ExpectACleanEnd();
    Start();
    ++restarts;
  }
  ExpectACleanEnd();
  Start();
  EXPECT_TRUE(IsRunning());

  std::cout << user.InputCount() << " inputs, " << restarts << " restarts, " << user.ScreensUsed().size()
            << " kinds of screen:";
  for (const std::string& name : user.ScreensUsed()) std::cout << ' ' << name;
  std::cout << '\n';
}

INSTANTIATE_TEST_SUITE_P(, RandomKeys,
                         testing::Values(Beginning{"Navigation", ReceiverMode::Navigation},
                                         Beginning{"PostProcessing", ReceiverMode::PostProcessing},
                                         Beginning{"RealTime", ReceiverMode::RealTime}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace plotvista::test
