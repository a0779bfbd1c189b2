#include "shell/screens/message_boxes.h"

#include <cassert>

#include "base/code_page.h"
#include "base/text.h"
#include "kit/controls.h"
#include "shell/screens/popup_window.h"

namespace plotvista {
namespace {

constexpr Rect kNoticeBox{23, 50, 215, 272};
constexpr Rect kQuestionBox{23, 50, 215, 268};
constexpr Rect kMultiLinePopup{11, 20, 227, 278};
constexpr std::size_t kQuestionLineLength = 19;
constexpr std::size_t kPopupLineLength = 21;
constexpr std::size_t kMostPopupButtons = 4;
constexpr int kMargin = 6;
constexpr int kButtonHeight = 28;

std::string CutLines(std::string_view text, std::size_t length) {
  std::string cut;
  for (const std::string_view line : Split(text, '$')) cut.append(line.substr(0, length)).push_back('$');
  cut.pop_back();
  return cut;
}

}  // namespace

MessageDialog::MessageDialog(Rect bounds, KitText title, int cancelChoice)
    : KitDecoratedWindow(bounds, Frame::Thick),
      choice_(cancelChoice),
      interruptsTyping_(TheDesktop().InputPanel().SipShown()) {
  if (!title.Get().empty()) AddTitle(std::move(title), false, Align::Centre);
}

void MessageDialog::AddText(std::string_view text, Rect area, FontId font) {
  Add<KitLabel>(area, text, TextStyle{.font = font, .align = Align::Centre, .multiline = true});
}

KitWidget& MessageDialog::AddButton(Rect bounds, KitText text, int choice) {
  return Add<KitTextButton>(bounds, std::move(text), [this, choice] {
    choice_ = choice;
    Destroy();
  });
}

void MessageDialog::CancelOnce(std::function<bool()> isOver) {
  if (isOver()) return Expire();
  // A timer, since a window that another one covers gets no refreshes.
  SetTimer(kRefreshPeriod, [this, isOver = std::move(isOver)] { CancelOnce(isOver); });
}

int MessageDialog::RunAndDelete() {
  Execute();
  return choice_;
}

bool MessageDialog::OnKey(Key key) {
  if (interruptsTyping_ && IsFunctionKey(key)) return true;
  if (!IsCancelKey(key)) return KitDecoratedWindow::OnKey(key);
  const std::chrono::milliseconds now = TheDesktop().InputTime();
  if (now - std::exchange(latestCancel_, now) < kTimeToNotice) return true;
  Destroy();
  if (key != Key::Escape) TheDesktop().PostKey(key);
  return true;
}

void MessageDialog::OnRefresh() {
  if (countdown_ && --*countdown_ < 1) Expire();
}

void MessageDialog::OnFocusGained() { latestCancel_ = TheDesktop().InputTime(); }

void ShowMessage(const KitText& text, KitText title, int countdown, std::function<bool()> isOver) {
  constexpr int kOk = 0;
  constexpr int kButtonWidth = 93;
  const KitInputPanel& panel = TheDesktop().InputPanel();
  auto& box =
      TheDesktop().Add<MessageDialog>(panel.SipShown() ? panel.Beside(kNoticeBox) : kNoticeBox, std::move(title), kOk);
  Rect room = box.Client().Inset(kMargin);
  box.AddButton(room.CutBottom(kButtonHeight).Centred(kButtonWidth, kButtonHeight), TextId::Ok, kOk);
  box.AddText(text.Get(), room, FontId::BArial16);
  box.SetCountdown(countdown);
  if (isOver) box.CancelOnce(std::move(isOver));
  box.RunAndDelete();
}

void ShowError(const KitText& text, std::string_view reason, std::function<bool()> isOver) {
  ShowMessage(std::string(text.Get()) + '$' + Utf8ToWindows1252(reason), TextId::Error, kUntilDismissed,
              std::move(isOver));
}

bool AskQuestion(const KitText& text, KitText title, Answer offered) {
  constexpr int kNo = 0;
  constexpr int kYes = 1;
  auto& box = TheDesktop().Add<MessageDialog>(kQuestionBox, std::move(title), kNo);
  Rect room = box.Client().Inset(kMargin);
  const Rect buttons = room.CutBottom(kButtonHeight);
  KitWidget& yes = box.AddButton(buttons.Column(0, 2).Inset(kMargin, 0), TextId::Yes, kYes);
  KitWidget& no = box.AddButton(buttons.Column(1, 2).Inset(kMargin, 0), TextId::No, kNo);
  (offered == Answer::Yes ? yes : no).TakeFocus();
  box.AddText(CutLines(text.Get(), kQuestionLineLength), room, FontId::BArial16);
  return box.RunAndDelete() == kYes;
}

bool AskToSave(TextId screen) {
  const std::string question = std::string(Text(screen)) + '$' + std::string(Text(TextId::Save)) + '?';
  return AskQuestion(question, TextId::Attention, Answer::Yes);
}

int ShowMultiLinePopup(const KitText& text, KitText title, std::vector<KitText> buttons) {
  constexpr int kRowHeight = 24;
  assert(buttons.size() >= 2);
  const int count = static_cast<int>(std::min(buttons.size(), kMostPopupButtons));
  auto& box = TheDesktop().Add<MessageDialog>(kMultiLinePopup, std::move(title), count == 2 ? 0 : 2);
  Rect room = box.Client().Inset(kMargin);
  const Rect rows = room.CutBottom(count * kRowHeight);
  for (int i = 0; i < count; ++i) box.AddButton(rows.Row(i, count).Inset(0, 1), std::move(buttons[i]), i);
  box.AddText(CutLines(text.Get(), kPopupLineLength), room, FontId::ComicSans16);
  return box.RunAndDelete();
}

}  // namespace plotvista
