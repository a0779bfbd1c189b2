#include <gmock/gmock.h>

#include "shell/controls/route_leg_list.h"
#include "tests/support/shell/test_shell.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

class Pages : public ScreenTest {
 protected:
  std::vector<int> PagesAfter(Key key, int quickPresses) {
    std::vector<int> pages;
    for (int i = 0; i < quickPresses; ++i) {
      screen.PressAgain(key);
      pages.push_back(static_cast<int>(ReadSettings(setting::CurrentPage)));
      EXPECT_THAT(screen.Texts(), ElementsAre("Page " + std::to_string(pages.back())));
      EXPECT_EQ(TheDesktop().Windows().size(), 1U);
    }
    return pages;
  }
};

TEST_F(Pages, CycleThroughThoseOfTheMask) {
  RecordingPage::FillIn(shell);
  screen.Do(OpenStartPage);
  EXPECT_THAT(PagesAfter(Key::NextPage, 8), ElementsAre(1, 2, 3, 4, 6, 7, 8, 0));
  EXPECT_THAT(PagesAfter(Key::Escape, 4), ElementsAre(8, 7, 6, 4));

  WriteSettings(setting::PageMask, {PageBit::Compass, PageBit::SatelliteStatus});
  EXPECT_THAT(PagesAfter(Key::NextPage, 3), ElementsAre(0, 2, 0));

  WriteSettings(setting::PageMask, {});
  const KitRef page(*screen.Front<RecordingPage>());
  screen.Press(Key::NextPage);
  EXPECT_TRUE(page);
}

TEST_F(Pages, OpenTheMarkAndSurveyScreens) {
  shell.RegisterCommand(CommandId::MarkCurrentFix, [] { TheDesktop().Add<TitledDialog>("Marking"); });
  shell.RegisterCommand(CommandId::SurveySettings, [] { TheDesktop().Add<TitledDialog>("Settings"); });
  screen.Open<TitledDialog>("Session");
  const KitRef page(screen.Open<RecordingPage>());
  screen.Press(Key::Mark);
  EXPECT_THAT(screen.Texts(), ElementsAre("Marking"));

  screen.Press(Key::Survey);
  EXPECT_THAT(screen.Texts(), ElementsAre("Settings"));
  EXPECT_FALSE(page);

  screen.Press(Key::Escape);
  screen.Open<RecordingPage>();
  shell.Queries().isSurveyOpen = [] { return true; };
  screen.Press(Key::Survey);
  EXPECT_THAT(screen.Texts(), ElementsAre("Session"));
}

TEST_F(Pages, ShowTheDestinationAndLiveFields) {
  std::string value = "12.5";
  auto& page = screen.Open<NavigationPage>(ScreenKind::DataFieldPage);
  page.AddPageTitle();
  auto& header = page.Add<PageHeader>(Rect{0, 18, 119, 70}, [&] { return value; });
  header.SetFieldByCode(NavFieldKind::Speed);
  header.SetFieldByCode(NavFieldKind::Course);
  EXPECT_THAT(screen.Texts(), ElementsAre("To:", "Speed", "12.5"));

  DeliverFix(Degrees(10, 10));
  const int slot = 0;
  PutWaypoint({.name = "WELL", .position = Degrees(11, 10), .kind = WaypointKind::Marked}, slot);
  ASSERT_TRUE(GoToWaypoint(slot));
  value = "13.0";
  EXPECT_THAT(screen.Texts(), ElementsAre("To:WELL", "Speed", "13.0"));
  ASSERT_TRUE(SetWaypointLongName(slot, "The old well by the church"));
  EXPECT_EQ(screen.Texts().front(), "To:The old well by");

  header.SetFocusMode(true);
  EXPECT_EQ(screen.FocusedText(), "Speed");
  auto& legs = page.Add<RouteLegList>(Rect{0, 80, 239, 200}, 2);
  legs.AddRow("1  WELL$    to MILL", FontId::ComicSansBold8);
  legs.AddRow("2  Empty", FontId::ComicSansBold8);
  EXPECT_EQ(legs.Item(0).Height(), legs.Item(1).Height());
  screen.ExpectTidy("shell-page");
  header.SetFocusMode(false);
  EXPECT_FALSE(header.HasFocus());
}

using Popups = ScreenTest;

TEST_F(Popups, CloseOnEscAndHandFunctionKeysDown) {
  auto& page = screen.Open<RecordingPage>();
  int cancels = 0;
  screen.Open<ListPopup>(Rect{20, 20, 200, 200}, "List").onCancel = [&] { ++cancels; };
  screen.Tap({30, 30});
  EXPECT_EQ(cancels, 1);
  EXPECT_TRUE(page.keys.empty());

  screen.Open<TitledDialog>("First").onCancel = [&] { ++cancels; };
  screen.Open<TitledDialog>("Second");
  screen.Press(Key::Menu);
  EXPECT_THAT(page.keys, ElementsAre(Key::Menu));
  EXPECT_EQ(cancels, 1);
  EXPECT_TRUE(screen.Front<ContextMenu>());
  EXPECT_EQ(TheDesktop().Windows().size(), 2U);
}

TEST_F(Popups, NoticeWaitsForOkOrItsCountdown) {
  screen.Do([] { ShowError(TextId::InvalidCoordinate); });
  screen.Refresh(20);
  EXPECT_THAT(screen.Texts(), testing::UnorderedElementsAre("Error", "Invalid Coordinate", "OK"));
  screen.ExpectTidy("shell-notice");
  screen.Press(Key::Enter);
  EXPECT_FALSE(screen.Front<MessageDialog>());

  screen.Do([] { ShowMessage("$$", "Title", 3); });
  screen.Refresh(2);
  EXPECT_TRUE(screen.Front<MessageDialog>());
  screen.Refresh();
  EXPECT_FALSE(screen.Front<MessageDialog>());
}

TEST_F(Popups, QuestionIsAnsweredOrCancelled) {
  struct Case {
    Answer offered;
    std::vector<Key> keys;
    bool yes;
    std::vector<Key> handedDown = {};
  };
  auto& page = screen.Open<RecordingPage>();
  for (const Case& test : std::vector<Case>{{Answer::No, {Key::Enter}, false},
                                            {Answer::No, {Key::Left, Key::Enter}, true},
                                            {Answer::Yes, {Key::Enter}, true},
                                            {Answer::Yes, {Key::Escape}, false},
                                            {Answer::Yes, {Key::NextPage}, false, {Key::NextPage}}}) {
    std::optional<bool> answer;
    screen.Do([&] { answer = AskQuestion("Delete$abcdefghijklmnopqrstuvw", TextId::Attention, test.offered); });
    EXPECT_THAT(screen.Texts(), testing::Contains("Delete abcdefghijklmnopqrs"));
    screen.ExpectTidy("shell-question");
    for (const Key key : test.keys) screen.Press(key);
    EXPECT_EQ(answer, test.yes);
    EXPECT_EQ(page.keys, test.handedDown);
  }

  std::optional<bool> answer;
  screen.Do([&] { answer = AskQuestion("Delete?", "", Answer::Yes); });
  screen.Close();
  EXPECT_EQ(answer, false);
}

TEST_F(Popups, QuickTapsOnAKeyActOnWhatTheUserHasSeen) {
  const auto& page = screen.Open<RecordingPage>();
  std::vector<bool> answers;
  screen.Open<TitledDialog>("Lower").onCancel = [&] {
    for (const char* const text : {"First?", "Second?"}) answers.push_back(AskQuestion(text, "", Answer::Yes));
  };
  screen.Open<TitledDialog>("Upper");
  screen.Press(Key::Escape);
  for (int i = 0; i < 9; ++i) screen.PressAgain(Key::Escape);  // The first of them closes the lower dialog.
  EXPECT_THAT(answers, testing::IsEmpty());
  screen.PressAgain(Key::Escape, 400ms);
  screen.Do([] { ShowMessage("An interruption", ""); });
  for (const auto pause : {400ms, 100ms}) screen.PressAgain(Key::Escape, pause);
  EXPECT_THAT(answers, ElementsAre(false));
  screen.PressAgain(Key::NextPage);
  screen.Press(Key::Enter);
  EXPECT_THAT(answers, ElementsAre(false, true));
  EXPECT_TRUE(page.keys.empty());
}

TEST_F(Popups, MultiLinePopupReturnsItsButton) {
  int chosen = -1;
  const auto show = [&](std::vector<KitText> buttons) {
    screen.Do([&chosen, buttons] { chosen = ShowMultiLinePopup(TextId::SecondaryCoordHint, TextId::Tips, buttons); });
  };
  show({TextId::Ok, TextId::DontShowAgain});
  screen.ExpectTidy("shell-multi-line");
  screen.TapText("Don't show again");
  EXPECT_EQ(chosen, 1);
  show({"A", "B"});
  screen.Press(Key::Escape);
  EXPECT_EQ(chosen, 0);
  show({"One", "Two", "Three", "Four", "Five"});
  EXPECT_TRUE(screen.Shows("Four") && !screen.Shows("Five"));
  screen.Press(Key::Power);
  EXPECT_EQ(chosen, 2);
}

TEST_F(Popups, TextEntryDeliversOnEnterOnly) {
  std::vector<std::string> entered;
  const auto note = [&](const std::string& text) { entered.push_back(text); };
  screen.Open<TextEntryPopup>(TextId::NewJob, 8, "JOB1", note, "Letters and digits");
  screen.ExpectTidy("shell-text-entry");
  screen.Type("main street");
  screen.Press(Key::Enter);
  KitEditString& field = screen.Open<TextEntryPopup>("Name", 8, "KEPT", note).Field();
  screen.Type("typo");
  screen.Press(Key::Escape);
  ASSERT_EQ(screen.FocusedText(), "KEPT");
  EXPECT_EQ(field.GetMarkEnd() - field.GetMarkStart(), 4);
  screen.Press(Key::Escape);
  EXPECT_FALSE(screen.Front<TextEntryPopup>());
  screen.Open<TextEntryPopup>("Name", 10, "twelve chars", note);
  screen.Press(Key::Enter);
  screen.Open<TextEntryPopup>("Name", 200, "", note);
  screen.Type(std::string(125, 'x'));
  screen.TapText("OK");
  EXPECT_THAT(entered, ElementsAre("main str", std::string(119, 'x')));
  EXPECT_FALSE(TheDesktop().InputPanel().SipShown());
}

}  // namespace
}  // namespace plotvista::test
