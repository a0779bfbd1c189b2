#include <gmock/gmock.h>

#include "kit/controls.h"
#include "kit/system_message.h"
#include "platform/display/unattended_display.h"
#include "tests/support/screen/test_screen.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using Log = std::vector<std::string>;

/// Writes down what happens to it.
class Witness : public KitWindow {
 public:
  Witness(std::string name, Log& log, Rect bounds = kScreenRect)
      : KitWindow(bounds), name_(std::move(name)), log_(log) {}
  ~Witness() override { Note("freed"); }

  void Note(const std::string& event) { log_.push_back(name_ + " " + event); }

  void OnFocusGained() override { Note("gained"); }
  void OnFocusLost() override { Note("lost"); }
  void OnRenew() override { Note("renew"); }
  void OnRefresh() override { Note("refresh"); }
  void OnPenOutside() override { Note("outside"); }
  bool OnTap(Point) override {
    Note("tap");
    return true;
  }
  bool OnNotice(const KitNotice& notice) override {
    Note(notice.As<int>() ? std::to_string(*notice.As<int>()) : "other");
    return true;
  }

 private:
  std::string name_;
  Log& log_;
};

/// 1 for Yes, 2 for No, 0 without an answer.
int Ask(std::string_view question) {
  int answer = 0;
  auto& box = TheDesktop().Add<KitDialog>(Rect{20, 100, 219, 179}, question);
  const auto answerWith = [&](int choice) {
    return [&, choice] {
      answer = choice;
      box.Destroy();
    };
  };
  box.Add<KitTextButton>(Rect{30, 140, 109, 165}, "Yes", answerWith(1));
  box.Add<KitTextButton>(Rect{130, 140, 209, 165}, "No", answerWith(2));
  box.Execute();
  return answer;
}

class DesktopThreads : public testing::Test {
 protected:
  Log Taken() { return std::exchange(log, {}); }

  Log log;
  TestScreen screen;
};

TEST_F(DesktopThreads, NestedModalLoopsEndInnermostFirst) {
  std::vector<int> answers;
  screen.Do([&] { answers.push_back(Ask("Outer")); });
  screen.Do([&] { answers.push_back(Ask("Inner")); });
  EXPECT_THAT(screen.Texts(), ElementsAre("Inner", "Yes", "No"));
  screen.Press({Key::Right, Key::Enter});
  EXPECT_THAT(answers, ElementsAre(2));
  screen.TapText("Yes");
  screen.Do([&] { answers.push_back(Ask("Again")); });
  screen.Press(Key::Escape);
  EXPECT_THAT(answers, ElementsAre(2, 1, 0));
}

TEST_F(DesktopThreads, ADestroyedWindowOutlivesItsHandlerAndGetsNothingMore) {
  auto& menu = screen.Open<Witness>("menu", log);
  const KitRef<Witness> reference = menu;
  screen.Do([&] {
    menu.PostNotice(1);
    menu.SetTimer(50ms, [&] { menu.Note("timer"); });
    menu.Destroy();
    menu.Destroy();
    Ask("Sure?");
    menu.Note("still here");
  });
  EXPECT_FALSE(reference);
  screen.Refresh();
  screen.Press(Key::Enter);
  EXPECT_THAT(log, ElementsAre("menu gained", "menu still here", "menu freed"));
}

TEST_F(DesktopThreads, OnlyTheFrontWindowGetsFocusRefreshAndPen) {
  screen.Open<Witness>("hidden", log);
  screen.Open<Witness>("page", log);
  Taken();
  auto& popup = screen.Open<Witness>("popup", log, Rect{50, 50, 150, 150});
  screen.Advance(650ms);
  EXPECT_THAT(Taken(), ElementsAre("page lost", "popup gained"));
  screen.Advance(50ms);
  screen.Tap({10, 10});
  screen.Tap({60, 60});
  EXPECT_THAT(Taken(), ElementsAre("page renew", "popup renew", "popup refresh", "popup outside", "popup tap"));

  screen.Do([&] {
    popup.Destroy();
    TheDesktop().Add<Witness>("next", log);
  });
  EXPECT_THAT(Taken(), ElementsAre("popup freed", "next gained"));
}

TEST_F(DesktopThreads, WhatATapEndsIsOverBeforeIt) {
  auto& page = screen.Open<KitWindow>();
  struct Field : KitTextButton {
    using KitTextButton::KitTextButton;
    void OnFocusLost() override { Post(onEnd); }
    std::function<void()> onEnd;
  };
  page.Add<Field>(Rect{20, 20, 80, 40}, "Field", [] {}).onEnd = [&] { log.emplace_back("kept"); };
  page.Add<KitTextButton>(Rect{20, 60, 80, 80}, "Save", [&] { log.emplace_back("saved"); });
  screen.TapText("Field");
  screen.TapText("Save");
  EXPECT_THAT(Taken(), ElementsAre("kept", "saved"));
}

TEST_F(DesktopThreads, TheSecondTapOfADoubleTapIsOnlyForWhatTheFirstOneHit) {
  const Point place{60, 60}, beside{60, 78};
  const Rect area = Rect::At(place, 1, 1).Inset(-20, -10);
  const auto note = [&](std::string_view event) { return [&, event] { log.emplace_back(event); }; };
  auto& page = screen.Open<KitWindow>();
  page.Add<KitTextButton>(area, "Zoom", note("zoom"));
  screen.Tap(place);
  screen.TapAgain(place);
  EXPECT_THAT(Taken(), ElementsAre("zoom", "zoom"));

  // What the first tap opens gets nothing, until the next tap that was meant for it; nor does what it uncovers.
  auto& lower = screen.Open<KitWindow>();
  lower.Add<KitTextButton>(area, "Open", [&] {
    note("open")();
    auto& upper = TheDesktop().Add<KitWindow>();
    upper.Add<KitTextButton>(area.Union({60, 60, 60, 90}), "Close", [&] {
      note("close")();
      upper.Destroy();
    });
  });
  screen.Tap(place);
  for (const Point again : {place, beside, place}) screen.TapAgain(again);
  EXPECT_THAT(Taken(), ElementsAre("open"));
  screen.TapAgain(place, 250ms);
  screen.TapAgain(place);
  EXPECT_THAT(Taken(), ElementsAre("close"));

  // The same goes for a row that has come to mean something else, but not for its neighbour.
  auto& list = screen.Open<KitWindow>().Add<KitVerticalList>(Rect{0, 50, 239, 200});
  bool logging = false;
  list.AddToEnd([&] { return logging ? "Cancel" : "Log"; }, [&] { logging = !logging; });
  list.AddToEnd("Next", note("next"));
  screen.Tap(place);
  screen.TapAgain(place);
  EXPECT_TRUE(logging);
  screen.Tap(beside);
  screen.TapAgain(place);
  EXPECT_FALSE(logging);
  EXPECT_THAT(Taken(), ElementsAre("next"));

  // A keypad is tapped, too.
  for (const bool isLogging : {true, false}) {
    screen.Press(Key::Enter);
    screen.PressAgain(Key::Enter);
    EXPECT_EQ(logging, isLogging);
  }
  screen.Press(Key::Enter);
  for (const bool isLogging : {true, false}) {
    screen.PressAgain(Key::Enter, 250ms);
    EXPECT_EQ(logging, isLogging);
  }
  screen.Press(Key::Down);
  screen.Press(Key::Enter);
  screen.PressAgain(Key::Enter);
  EXPECT_THAT(Taken(), ElementsAre("next", "next"));
  screen.PressAgain(Key::Up, 400ms);  // On the keyboard, with the other hand.
  screen.PressAgain(Key::Enter);
  EXPECT_TRUE(logging);

  // Nor does a row lose a quick tap because the one beside it has changed.
  screen.Tap(place);
  screen.TapAgain(beside);
  EXPECT_FALSE(logging);
  EXPECT_THAT(Taken(), ElementsAre("next"));
}

TEST_F(DesktopThreads, AWindowRemembersItsFocusUnderAPopup) {
  auto form = std::make_unique<KitWindow>();
  form->Add<KitTextButton>(Rect{0, 0, 99, 20}, "First", [] {});
  auto& second = form->Add<KitTextButton>(Rect{0, 30, 99, 50}, "Second", [] {});
  second.TakeFocus();
  TheDesktop().Add(std::move(form));
  screen.Do([] { Ask("Sure?"); });
  screen.Press(Key::Escape);
  EXPECT_EQ(screen.FocusedText(), "Second");
  second.Destroy();
  EXPECT_EQ(screen.FocusedText(), "First");
}

TEST_F(DesktopThreads, NoticesFromAnotherThreadKeepTheirOrder) {
  auto& page = screen.Open<Witness>("page", log);
  page.SetTimer(120ms, [&] { page.Note("timer"); });
  Taken();
  std::thread([] {
    TheDesktop().PostNotice(1);
    TheDesktop().PostNotice(2.5);
    TheDesktop().PostNotice(3);
  }).join();
  screen.Advance(100ms);
  EXPECT_THAT(Taken(), ElementsAre("page 1", "page other", "page 3"));
  screen.Advance(200ms);
  EXPECT_THAT(Taken(), ElementsAre("page timer"));
}

TEST(ProgramThreads, QuitFromAnotherThreadEndsEveryLoop) {
  Log log;
  TestScreen screen([&](Display& display) {
    KitDesktop desktop(display);
    ShowSystemMessage("Basemap not found", "Error");
    log.push_back("confirmed");
    desktop.Post([&] { log.push_back(std::to_string(Ask("Sure?"))); });
    desktop.Execute();
  });
  screen.ExpectTidy("kit-system-message");
  EXPECT_THAT(log, IsEmpty());
  screen.Press(Key::Enter);
  std::thread([] { TheDesktop().Quit(); }).join();
  screen.Settle();
  EXPECT_TRUE(screen.HasEnded());
  EXPECT_THAT(log, ElementsAre("confirmed", "0"));
}

TEST(ProgramThreads, WithoutAUserNothingWaitsForOneAndTimeStillPasses) {
  UnattendedDisplay display;
  KitDesktop desktop(display);
  ShowSystemMessage("Basemap not found", "Error");
  std::jthread other;
  desktop.Add<KitWindow>().SetTimer(100ms, [&] { other = std::jthread([&] { desktop.Quit(); }); });
  desktop.Execute();
  EXPECT_TRUE(other.joinable());
}

TEST(KeyTranslator, EachStrokeGivesAtMostOneKey) {
  struct Case {
    KeyStroke stroke;
    Key plain;
    Key withPanel;
  };
  const Case kCases[] = {
      {{VirtualKey::Enter, '\r'}, Key::Enter, Key::Enter},
      {{VirtualKey::KeypadAdd, '+'}, Key::ZoomIn, CharacterKey('+')},
      {{VirtualKey::KeypadDivide, '/'}, Key::Survey, CharacterKey('/')},
      {{VirtualKey::Other, 'Z'}, Key::ZoomIn, CharacterKey('Z')},
      {{VirtualKey::Other, 'z'}, Key::ZoomOut, CharacterKey('z')},
      {{VirtualKey::Other, 't'}, Key::NextPage, CharacterKey('t')},
      {{VirtualKey::Other, 'M'}, Key::Mark, CharacterKey('M')},
      {{VirtualKey::Digit3, '#'}, Key::Menu, Key::None},
      {{VirtualKey::Other, '#'}, Key::None, CharacterKey('#')},
      {{VirtualKey::Digit3, '3'}, CharacterKey('3'), CharacterKey('3')},
      {{VirtualKey::Other, kPowerCharacter}, Key::Power, Key::Power},
      {{VirtualKey::Tab, '\t'}, Key::Down, Key::Down},
  };
  KeyTranslator translator;
  for (const Case& each : kCases) {
    for (const bool panel : {false, true}) {
      std::vector<Key> keys;
      for (const DisplayEvent& event : each.stroke.Press()) keys.push_back(translator.Translate(event, panel));
      keys.push_back(translator.Translate(each.stroke.Release(), panel));
      EXPECT_THAT(keys, testing::UnorderedElementsAre(panel ? each.withPanel : each.plain, Key::None, Key::None))
          << each.stroke.character << panel;
    }
  }

  translator.Translate(KeyStroke{VirtualKey::Shift}.Press()[0], false);
  EXPECT_EQ(translator.Translate(KeyStroke{VirtualKey::Tab}.Press()[0], false), Key::Up);
  EXPECT_EQ(translator.KeyRepeatCount(), 2);
}

}  // namespace
}  // namespace plotvista::test
