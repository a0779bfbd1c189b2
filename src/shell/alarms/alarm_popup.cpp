#include "shell/alarms/alarm_popup.h"

#include "core/store/settings.h"
#include "kit/controls.h"
#include "platform/beeper.h"
#include "shell/shell.h"
#include "shell/startup/start_up_screens.h"

namespace plotvista {
namespace {

constexpr Rect kNoticeArea{13, 50, 226, 219};
constexpr Rect kQuestionArea = kNoticeArea.Inset(0, -16);
constexpr int kMargin = 4;
constexpr std::chrono::milliseconds kTimeToBeSeen{1500};
constexpr std::chrono::seconds kPauseInTyping{3};
constexpr auto kTimeToShutDown = 10 * kRefreshPeriod;

void AddAlarmText(KitWidget& popup, Rect area, std::string text) {
  std::ranges::replace(text, '\n', '$');
  popup.Add<KitLabel>(area, text, TextStyle{FontId::BArial19, Align::Centre, colour::Red, true});
}

/// Whatever the user is doing, and with the beeper off.
void CallUser() {
  TheDesktop().RequestAttention();
  if (BeepsForAlarms(ReadSettings(setting::BeeperMode))) Beep();
}

}  // namespace

AlarmPopup::AlarmPopup(const AlarmRecord& alarm)
    : PopupWindow(kNoticeArea, Frame::Thick), alarm_(alarm), interruptsTyping_(TheDesktop().InputPanel().SipShown()) {
  SetEnabled(false);
  SetTimer(kTimeToBeSeen, [this] { SetEnabled(true); });
  AddTitle(TextId::AlarmCaps, false, Align::Centre);
  const auto featureType =
      alarm.type == AlarmType::AlarmArrival ? TheShell().Queries().goToFeatureType() : std::nullopt;
  if (featureType) {
    AddQuestion(*featureType);
  } else {
    if (interruptsTyping_) {
      // The user goes on typing: without the panel "-" and some letters would be function keys.
      Resize(TheDesktop().InputPanel().Beside(kNoticeArea));
      TheDesktop().InputPanel().ShowFor(*this);
    }
    AddAlarmText(*this, Client().Inset(kMargin), std::string(alarm.text.View()));
  }
}

void AlarmPopup::AddQuestion(std::string_view featureType) {
  constexpr int kButtonHeight = 30;
  asks_ = true;
  Resize(interruptsTyping_ ? TheDesktop().InputPanel().Beside(kQuestionArea) : kQuestionArea);
  Rect room = Client().Inset(kMargin);
  const Rect buttons = room.CutBottom(kButtonHeight);
  Add<KitTextButton>(buttons.Column(0, 2).Inset(2, 0), TextId::Yes, [this] {
    Destroy();
    TheShell().Run(CommandId::UpdateGoToFeature);
  });
  auto& no = Add<KitTextButton>(buttons.Column(1, 2).Inset(2, 0), TextId::No, [this] { Destroy(); });
  if (interruptsTyping_) no.TakeFocus();
  AddAlarmText(*this, room, FormatPattern("%s %s?", {Text(TextId::ArrivedUpdate), featureType}));
}

bool AlarmPopup::OnKey(Key key) {
  const bool edits = interruptsTyping_ && key != Key::Enter && !IsCancelKey(key);
  const bool isTyped = TypedCharacter(key) || edits;
  if (!IsEnabled() && (asks_ || !isTyped)) return true;
  if (asks_) return (interruptsTyping_ && IsFunctionKey(key)) || PopupWindow::OnKey(key);
  IsEnabled() ? DropAlarmNotice(alarm_) : PostAlarmNotice(alarm_);
  Destroy();
  if (isTyped) TheDesktop().PostKey(key);  // It belongs to what the user is typing below.
  return true;
}

bool AlarmPopup::OnTap(Point) { return asks_ || OnKey(Key::Enter); }

void AlarmPopup::OnFocusLost() {
  PostAlarmNotice(alarm_);  // The user may not have seen it yet.
  Destroy();
}

void AlarmPopup::OnRefresh() {
  if (alarm_.type == AlarmType::AlarmLowBattery && refreshesLeft_-- == 0) Expire();
}

ShutdownPopup::ShutdownPopup() : KitDecoratedWindow(kNoticeArea, Frame::Thick) {
  AddTitle(TextId::AlarmTitleShutdown, false, Align::Centre);
  AddAlarmText(*this, Client().Inset(kMargin), std::string(Text(TextId::ExtremeLowPower)));
  CallUser();
  // A timer, since a window that another one covers gets no refreshes.
  SetTimer(kTimeToShutDown, [] { RequestExit(); });
}

bool ShutdownPopup::OnKey(Key key) {
  if (key == Key::Power) RequestExit();
  return true;
}

void AlarmPump() {
  // These last for seconds, and the program ends unless the user answers the last of them in time.
  if (TheDesktop().FindWindow<StartUpScreen>()) return;
  if (HearAlarmNotice()) CallUser();
  AlarmPopup* const open = TheDesktop().FindWindow<AlarmPopup>();
  if (open && !IsAlarmActive(open->Alarm().type, open->Alarm().reference)) return open->Expire();
  if (open && IsUrgent(open->Alarm())) return;
  // It would take the next "OK", and what is typed then would go into the wrong line.
  if (!open && TheDesktop().InputPanel().SipShown() && TheDesktop().SinceInput() < kPauseInTyping) return;
  if (const std::optional<AlarmRecord> notice = TakeAlarmNotice(open != nullptr)) TheDesktop().Add<AlarmPopup>(*notice);
}

}  // namespace plotvista
