#include "kit/controls.h"

#include <gmock/gmock.h>

#include "tests/kit/bitmap.h"
#include "tests/support/screen/test_screen.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

class Form : public KitDecoratedWindow {
 public:
  Form() { AddTitle("Survey form", true); }

  bool OnKey(Key key) override {
    passedKeys.push_back(key);
    return KitDecoratedWindow::OnKey(key);
  }

  std::vector<Key> passedKeys;
};

class ControlsThreads : public testing::Test {
 protected:
  KitVerticalList& AddRows(int count, Rect bounds) {
    auto& list = form.Add<KitVerticalList>(bounds, Frame::Thin);
    for (int i = 0; i < count; ++i) list.AddToEnd("Row " + std::to_string(i), 100 + i);
    return list;
  }

  TestScreen screen;
  Form& form = screen.Open<Form>();
};

TEST_F(ControlsThreads, ArrowsVisitEveryUsableControlAndClicksReachTheirOwners) {
  constexpr std::string_view kFlag[] = {"3777777", "3777777", "3777777", "3......", "3......", "3......"};
  Rect room = form.Client().Inset(4);
  int saved = 0;
  auto& count = form.Add<KitLabel>(room.CutTop(20), [&] { return "Saved " + std::to_string(saved); });
  count.SetBitmap(MakeBitmap(kFlag));
  form.Add<KitLabel>(room.CutTop(38), "12.5\x03 270\x0B", TextStyle{FontId::BArial32, Align::Centre, colour::Blue});
  std::vector<std::string> clicked;
  const auto addButton = [&, row = room.CutBottom(24)](int column, const std::string& text) -> KitTextButton& {
    return form.Add<KitTextButton>(row.Column(column, 4).Inset(2, 0), text, [&, text] {
      clicked.push_back(text);
      saved += text == "Save";
    });
  };
  addButton(0, "Save");
  addButton(1, "Delete").SetEnabled(false);
  addButton(2, "").SetBitmap(MakeBitmap(kFlag));
  addButton(3, "Annullieren");

  screen.Press({Key::Enter, Key::Right, Key::Enter, Key::Right, Key::Down});
  EXPECT_EQ(screen.FocusedText(), "Save");
  screen.TapText("Delete");
  screen.TapText("Save");
  screen.ExpectTexts({"Saved 2", "12.5km 270°T"});
  EXPECT_THAT(clicked, ElementsAre("Save", "", "Save"));

  screen.Tap({8, 8});
  EXPECT_EQ(form.passedKeys.back(), Key::Escape);

  auto& list = AddRows(9, room.CutTop(90));
  list.Item(1).detail = "metres";
  list.Item(2).bitmap = MakeBitmap(kFlag);
  list.Insert(3, std::make_unique<KitSeparator>());
  form.Add<KitTextBox>(room.Inset(0, 4),
                       "Press MENU on any page for the commands that belong to it.\n\nHold the antenna "
                       "upright and keep clear of buildings while logging.");
  screen.ExpectTidy("kit-controls");
}

TEST_F(ControlsThreads, ListSkipsSeparatorsWrapsAndKeepsTheSelectionInView) {
  auto& list = AddRows(30, form.Client());
  list.Insert(1, std::make_unique<KitSeparator>());
  int told = 0;
  list.onSelect = [&](const KitListItem& item) { told = item.id; };
  screen.Press(Key::Down);
  EXPECT_EQ(list.SelectedId(), 101);
  EXPECT_EQ(told, 101);
  screen.Press(Key::Up, 2);
  EXPECT_EQ(screen.FocusedText(), "Row 29");
  EXPECT_TRUE(screen.Shows("Row 29"));
  EXPECT_FALSE(screen.Shows("Row 0"));
  screen.Press({Key::PageUp, Key::PageUp, Key::PageUp});
  EXPECT_EQ(list.SelectedIndex(), 0);
  screen.Press(Key::PageDown, 3);
  EXPECT_EQ(list.SelectedId(), 129);

  list.Insert(0, std::make_unique<KitListItem>("New"));
  EXPECT_EQ(list.SelectedId(), 129);
  screen.Press(Key::Enter);
  EXPECT_THAT(form.passedKeys, ElementsAre(Key::Enter));
  screen.ExpectTidy("kit-list");
}

TEST_F(ControlsThreads, PenScrollsAListAndChoosesARowWhoseActionClearsIt) {
  auto& list = AddRows(20, form.Client());
  std::string chosen;
  list.AddToEnd("Last", [&, name = std::string(40, 'x')] {
    list.Clear();
    chosen = name;
  });
  screen.Tap({234, 300});
  EXPECT_EQ(list.SelectedIndex(), 0);
  screen.TapText("Last");
  EXPECT_EQ(chosen.size(), 40u);
  EXPECT_EQ(list.SelectedIndex(), KitVerticalList::kNone);
  screen.Press({Key::Down, Key::PageDown, Key::Enter});
  EXPECT_EQ(form.passedKeys.size(), 3u);
}

TEST_F(ControlsThreads, ATapGoesDownAndUpOnOnePart) {
  std::vector<std::string> chosen;
  auto& list = AddRows(8, Rect{0, 20, 239, 219});
  list.onChoose = [&](const KitListItem& item) { chosen.push_back(item.text.Get()); };
  form.Add<KitTextButton>(Rect{10, 230, 109, 259}, "Save", [&] { chosen.emplace_back("Save"); });
  const int rowHeight = list.Item(0).Height();
  const auto row = [&](int index) { return Point{50, list.Client().top + index * rowHeight + rowHeight / 2}; };
  const Point onEdge{50, row(3).y + rowHeight / 2 - 1}, save{60, 245}, back{8, 8};
  const struct {
    std::initializer_list<Point> way;
    std::vector<std::string> expected;
  } cases[] = {
      {{row(1), row(4)}, {}},
      {{row(4), row(1)}, {}},
      {{row(1), row(4), row(1)}, {}},
      {{row(2), row(2) + Point{0, -8}}, {}},
      {{row(2), row(2) + Point{90, 4}}, {}},
      {{row(2), row(2) + Point{6, 6}}, {}},
      {{row(2), row(2) + Point{5, -5}}, {"Row 2"}},
      {{onEdge, onEdge + Point{1, 7}}, {"Row 3"}},
      {{row(5), save}, {}},
      {{save, row(5)}, {}},
      {{save, row(5), save}, {"Save"}},
      {{back, {120, 8}}, {}},
      {{{120, 8}, back}, {}},
  };
  for (const auto& [way, expected] : cases) {
    screen.Swipe(way);
    EXPECT_EQ(std::exchange(chosen, {}), expected) << way.begin()->x << ' ' << way.begin()->y;
  }
  EXPECT_TRUE(form.passedKeys.empty());
}

TEST_F(ControlsThreads, ASwipeScrollsAndChoosesNothing) {
  int choices = 0;
  auto& list = AddRows(60, Rect{0, 20, 239, 169});
  list.onChoose = [&](const KitListItem&) { ++choices; };
  std::string lines = "Line 0";
  for (int i = 1; i < 60; ++i) lines += "\nLine " + std::to_string(i);
  form.Add<KitTextBox>(Rect{0, 170, 239, 319}, lines);
  const Rect areas[] = {list.Client(), Rect{0, 170, 239, 319}};
  for (const Rect& area : areas) {
    const std::string name = &area == areas ? "Row " : "Line ";
    const auto shows = [&](int first) { return screen.Shows(name + std::to_string(first)); };
    const int bar = area.right - 5;
    screen.Swipe({{60, area.bottom - 10}, {60, area.top + 10}});
    EXPECT_TRUE(!shows(5) && shows(8)) << name;
    screen.Swipe({{60, area.top + 10}, {60, area.top + 70}, {60, area.top + 10}});
    EXPECT_TRUE(!shows(5) && shows(8)) << name;
    screen.Swipe({{bar, area.top + 25}, {bar - 30, area.bottom}});
    EXPECT_TRUE(!shows(30) && shows(59)) << name;
    screen.Swipe({{60, area.top + 10}, {60, area.bottom}, {60, kScreenHeight * 9}});
    EXPECT_TRUE(shows(0)) << name;
  }
  EXPECT_EQ(choices, 0);
  EXPECT_EQ(list.SelectedIndex(), 0);

  const Point start{60, 150};
  screen.Swipe({start, {60, 50}});
  screen.TapAgain(start);
  EXPECT_EQ(choices, 1) << "a tap after a swipe is not the second one of a double tap";
}

TEST_F(ControlsThreads, TextBoxScrollsToItsLastLineAndThenPassesKeysOn) {
  form.Add<KitTextBox>(Rect{0, 20, 99, 55}, "one\ntwo\nthree\nfour\nfive\n").SetFocusable(true);
  screen.Press({Key::Down, Key::PageDown});
  EXPECT_THAT(screen.Texts(), ElementsAre("Survey form", "four", "five"));
  screen.Press(Key::Down);
  EXPECT_THAT(form.passedKeys, ElementsAre(Key::Down));
}

TEST_F(ControlsThreads, EntryTakesTheKeyboardAndTheInputPanelWithinItsLimit) {
  auto& entry = form.Add<KitEditString>(Rect{9, 57, 230, 81}, "OLD NAME", 8);
  form.Add<KitTextButton>(Rect{9, 90, 80, 112}, "Done", [] {});
  screen.ExpectTidy("kit-entry");
  screen.Type("mand+");  // Without the panel, most of these are function keys.
  screen.Press({Key::Left, Key::Backspace, Key::Home, Key::Delete, Key::End});
  for (const char* const cap : {"Q", "abc", "q", "+#?", "#", "ÀÉÖ", "àéö", "é", "ü"}) screen.TapText(cap);
  EXPECT_EQ(entry.GetText(), "an+Qq#\xE9\xFC");
  screen.ExpectTidy("kit-entry-accents");
  screen.Type("x");
  EXPECT_EQ(screen.FocusedText(), "an+Qq#éü");

  screen.Press(Key::Down);
  EXPECT_FALSE(TheDesktop().InputPanel().SipShown());
  screen.Type("m");
  EXPECT_EQ(form.passedKeys.back(), Key::Menu);
}

/// In `inputs`, "t" taps the left end of the field, and "a" does so at once again.
TEST_F(ControlsThreads, TheFirstTapLeavesAMarkedTextToBeTypedOver) {
  const struct {
    std::string_view inputs, expected;
  } cases[] = {{"2", "2"}, {"t2", "2"}, {"tt2", "21.8"}, {"ta2", "2"}, {"2t3", "32"}, {"t2t3", "32"}};
  for (const auto& [inputs, expected] : cases) {
    auto& entry = form.Add<KitEditString>(Rect{9, 57, 230, 81}, "1.8", 8);
    const Point start{12, 69};
    for (const char input : inputs) {
      input == 't' ? screen.Tap(start) : input == 'a' ? screen.TapAgain(start) : screen.Type({&input, 1});
    }
    EXPECT_EQ(entry.GetText(), expected) << inputs;
    entry.Destroy();
  }
}

TEST_F(ControlsThreads, LongEntryInTheLowerHalfScrollsUnderAPanelAtTheTop) {
  form.Add<KitEditString>(Rect{9, 250, 120, 274}, "", 60);
  screen.Type("the quick brown fox jumps");
  EXPECT_EQ(TheDesktop().InputPanel().Bounds().top, 2);
  EXPECT_TRUE(screen.Shows("fox jumps"));
  screen.Press(Key::Home);
  EXPECT_TRUE(screen.Shows("the quick"));
  screen.ExpectTidy("kit-entry-low");
}

TEST_F(ControlsThreads, DriverReportsEachKindOfLayoutFault) {
  form.Add<KitLabel>(Rect{0, 20, 60, 40}, "Far too long for this little box");
  form.Add<KitLabel>(Rect{0, 50, 99, 70}, "Under");
  form.Add<KitLabel>(Rect{9, 52, 99, 72}, "Over");
  form.Add<KitLabel>(Rect{220, 80, 299, 99}, "Beyond");
  form.Add<KitLabel>(Rect{0, 110, 99, 130}, "Half hidden");
  form.Add<KitWindow>(Rect{30, 110, 99, 130});
  form.Add<KitLabel>(Rect{0, 200, 99, 220}, "Behind a popup");
  screen.Open<KitWindow>(Rect{30, 190, 200, 230});
  EXPECT_THAT(screen.LayoutFaults(),
              ElementsAre("\"Far too long for this little box\" is shortened", "\"Under\" overlaps \"Over\"",
                          "\"Beyond\" is clipped", "\"Half hidden\" is clipped"));
  EXPECT_FALSE(screen.Shows("Behind"));
}

}  // namespace
}  // namespace plotvista::test
