#include "kit/desktop.h"

#include <algorithm>
#include <utility>

#include "platform/time/sleep_watch.h"

namespace plotvista {
namespace {

constexpr std::chrono::milliseconds kLongestKeystroke{1000};

template <typename... Handlers>
struct Overloaded : Handlers... {
  using Handlers::operator()...;
};
template <typename... Handlers>
Overloaded(Handlers...) -> Overloaded<Handlers...>;

/// Offers a message to a widget and then to those above it, until one takes it or is destroyed by it.
void Bubble(KitWidget* widget, const std::function<bool(KitWidget&)>& offer) {
  while (widget && !widget->IsDestroyed() && !offer(*widget)) widget = widget->Parent();
}

constexpr Rect Around(Point point, int distance) { return Rect::At(point, 1, 1).Inset(-distance); }

}  // namespace

KitDesktop::KitDesktop(Display& display) : display_(display), screen_(display), queue_(display) {}

KitDesktop::~KitDesktop() {
  quitting_ = true;
  while (!root_.children_.empty()) root_.children_.back()->Destroy();
  FreeRetired();
}

std::vector<KitWindow*> KitDesktop::Windows() const {
  std::vector<KitWindow*> windows;
  for (const auto& child : root_.children_) {
    if (child->IsVisible()) windows.push_back(static_cast<KitWindow*>(child.get()));
  }
  return windows;
}

KitWindow* KitDesktop::FrontWindow() const {
  const std::vector<KitWindow*> windows = Windows();
  return windows.empty() ? nullptr : windows.back();
}

std::vector<KitWindow*> KitDesktop::WindowsInSight() const {
  std::vector<KitWindow*> windows = Windows();
  const auto hidesAll = [](const KitWindow* window) { return window->fill_ && window->Bounds().Contains(kScreenRect); };
  const auto rearmost = std::find_if(windows.rbegin(), windows.rend(), hidesAll);
  if (rearmost != windows.rend()) windows.erase(windows.begin(), rearmost.base() - 1);
  return windows;
}

KitWidget* KitDesktop::Focus() const {
  KitWindow* const front = FrontWindow();
  return front ? &front->FocusWithin() : nullptr;
}

void KitDesktop::Retire(std::unique_ptr<KitWidget> widget) {
  retired_.push_back(std::move(widget));
  Invalidate();
}

void KitDesktop::FreeRetired() {
  while (!retired_.empty()) std::exchange(retired_, {}).clear();  // A destructor may destroy further widgets.
}

void KitDesktop::Execute() {
  while (!quitting_) {
    FreeRetired();  // Only here is no handler running.
    Step();
  }
}

void KitDesktop::RunUntil(const std::function<bool()>& done) {
  Invalidate();
  while (!quitting_ && !done()) Step();
  Invalidate();
}

void KitDesktop::Quit() {
  quitting_ = true;
  display_.Wake();
}

void KitDesktop::Step() {
  if (AnnounceFocusChange()) {
    Invalidate();
  } else if (const std::optional<KitMessage> message = queue_.Pop()) {
    Dispatch(*message);
    Invalidate();
  } else if (std::exchange(isTapped_, false)) {
    Tap();
    Invalidate();
  } else if (invalid_) {
    DrawNow();
  } else {
    Translate(display_.WaitEvent());
  }
}

bool KitDesktop::AnnounceFocusChange() {
  std::erase_if(toldOfFocus_, [](const KitRef<KitWidget>& widget) { return !widget; });
  if (!toldOfFocus_.empty() && !toldOfFocus_.back()->HasFocus()) {
    KitWidget* const loser = toldOfFocus_.back().Get();
    toldOfFocus_.pop_back();
    loser->OnFocusLost();
    return true;
  }
  KitWidget* const innermostTold = toldOfFocus_.empty() ? &root_ : toldOfFocus_.back().Get();
  KitWidget* winner = Focus();
  while (winner && winner->parent_ != innermostTold) winner = winner->parent_;
  if (!winner) {
    if (!inputPanel_.SipShown()) inputPanel_.Hide();  // Or it would come back with the focus.
    return false;
  }
  toldOfFocus_.push_back(*winner);
  winner->OnFocusGained();
  return true;
}

void KitDesktop::Translate(const DisplayEvent& event) {
  using Kind = DisplayEvent::Kind;
  // Before the first key after a sleep, which is meant for the place where the machine is now.
  if (SleepWatch::Exists()) SleepWatch::Instance().Attend(wakeWork_);
  switch (event.kind) {
    case Kind::Wake: break;
    case Kind::Tick: Tick(); break;
    case Kind::Close: HasUser() ? Post(closeWork_) : Quit(); break;
    case Kind::PenDown:
      sinceInput_ = {};
      inputTime_ += event.pause;
      latestPress_.age += event.pause;
      queue_.Push({KitMessage::PenDown{event.point}});
      break;
    case Kind::PenMove:
      if (pressed_) queue_.Push({KitMessage::PenMove{event.point}});
      break;
    case Kind::PenUp:
      latestPress_.age += event.pause;
      if (pressed_) queue_.Push({KitMessage::PenUp{event.point}});
      break;
    case Kind::PenTakenAway:
      // Of two thumbs that type, one comes down before the other is up. Any other finger only rests there.
      if (pressed_.Get() != &inputPanel_ || event.pause > kLongestKeystroke) tapArea_ = {};
      if (pressed_) queue_.Push({KitMessage::PenUp{event.point}});
      break;
    case Kind::KeyDown:
      if (keys_.KeyRepeatCount() == 0) inputTime_ += event.pause;
      latestEnter_.age += event.pause;
      [[fallthrough]];
    case Kind::Character:
    case Kind::KeyUp:
      sinceInput_ = {};
      if (const Key key = keys_.Translate(event, inputPanel_.SipShown());
          key != Key::None && !(key == Key::Enter && IsStrayEnter())) {
        latestExpired_ = {};  // The next key comes from who has seen what this one does.
        PostKey(key);
      }
      break;
  }
}

void KitDesktop::Tick() {
  latestExpired_.age += kTickPeriod;
  queue_.TimerTick();
  sinceInput_ += kTickPeriod;
  sinceRefresh_ += kTickPeriod;
  if (sinceRefresh_ < kRefreshPeriod) return;
  sinceRefresh_ = {};
  periodicWork_();
}

void KitDesktop::Dispatch(const KitMessage& message) {
  KitWidget* const target = message.target ? message.target->Get() : FrontWindow();
  if (message.target && !target) return;
  std::visit(Overloaded{
                 [&](Key key) { message.target ? void(target->SendKey(key)) : SendKey(key); },
                 [&](KitMessage::PenDown pen) { PenDown(pen.point); },
                 [&](KitMessage::PenMove pen) { PenMove(pen.point); },
                 [&](KitMessage::PenUp pen) { PenUp(pen.point); },
                 [&](KitMessage::Refresh) {
                   for (KitWindow* window : WindowsInSight()) window->TellTree(&KitWidget::OnRenew);
                   if (target) target->TellTree(&KitWidget::OnRefresh);
                 },
                 [&](const KitNotice& notice) { Bubble(target, [&](KitWidget& to) { return to.OnNotice(notice); }); },
                 [&](const KitMessage::Call& call) { call(); },
             },
             message.content);
}

void KitDesktop::SendKey(Key key) {
  KitWindow* const front = FrontWindow();
  if (front && !front->InterceptKey(key) && !front->IsDestroyed()) front->FocusWithin().SendKey(key);
}

KitWidget* KitDesktop::WidgetAt(Point point) {
  if (inputPanel_.SipShown() && inputPanel_.Bounds().Contains(point)) return &inputPanel_;
  KitWindow* const front = FrontWindow();
  return front ? &front->WidgetAt(point) : nullptr;
}

bool KitDesktop::MayTapAgain(Point point) {
  constexpr int kSlip = 8;
  const KitWidget* const present = WidgetAt(latestPress_.point);
  if (!present || present != latestPress_.widget.Get()) return false;
  const TapTarget target = present->TargetAt(latestPress_.point);
  return target.meaning == latestPress_.meaning ||
         !target.area.Union(Around(latestPress_.point, kSlip)).Contains(point);
}

bool KitDesktop::IsStrayEnter() {
  if (latestExpired_.age < kTimeToNotice) return true;
  KitWidget* const focus = Focus();
  const std::string meaning = focus ? focus->MeaningOfEnter() : std::string();
  const bool isSame = focus == latestEnter_.focus.Get() && meaning == latestEnter_.meaning;
  if (latestEnter_.age < kTimeToNotice && !isSame) return true;
  latestEnter_ = {focus ? KitRef<KitWidget>(*focus) : KitRef<KitWidget>(), meaning};
  return false;
}

void KitDesktop::PenDown(Point point) {
  constexpr int kFingerWidth = 24;
  pressed_ = {};
  const bool wasTap = !tapArea_.Empty();
  if (latestExpired_.age < kTimeToNotice && latestExpired_.area.Contains(point)) return;
  const bool isSecondTap =
      wasTap && latestPress_.age < kTimeToNotice && Around(latestPress_.point, kFingerWidth).Contains(point);
  if (isSecondTap && !MayTapAgain(point)) return;
  KitWidget* const hit = WidgetAt(point);
  if (!hit) return;
  const TapTarget target = hit->TargetAt(point);
  latestPress_ = {point, *hit, target.meaning};
  tapArea_ = target.area.Union(Around(point, kTremble));
  if (!hit->Bounds().Contains(point)) return FrontWindow()->OnPenOutside();

  if (!hit->IsUsable()) return;
  pressed_ = *hit;
  Bubble(hit, [point](KitWidget& widget) { return widget.OnPenDown(point); });
}

KitWidget* KitDesktop::PressedInSight() const {
  KitWidget* const pressed = pressed_.Get();
  if (pressed == &inputPanel_) return inputPanel_.SipShown() ? pressed : nullptr;
  const KitWidget* window = pressed;
  while (window && window != FrontWindow()) window = window->parent_;
  return window ? pressed : nullptr;
}

void KitDesktop::PenMove(Point point) {
  Bubble(PressedInSight(), [&](KitWidget& widget) {
    const bool follows = widget.OnSwipe(latestPress_.point, point);
    if (follows) tapArea_ = {};
    return follows;
  });
}

void KitDesktop::PenUp(Point point) {
  latestPress_.age = {};
  isTapped_ = tapArea_.Contains(point);
  if (!isTapped_) pressed_ = {};
  Bubble(PressedInSight(), [](KitWidget& widget) {
    if (widget.CanTakeFocus()) widget.TakeFocus();
    return widget.CanTakeFocus();
  });
}

void KitDesktop::Tap() {
  KitWidget* const pressed = PressedInSight();
  pressed_ = {};
  Bubble(pressed, [&](KitWidget& widget) { return widget.OnTap(latestPress_.point); });
}

void KitDesktop::DrawNow() {
  Painter painter = screen_.BeginDraw();
  painter.FillRect(kScreenRect, colour::DarkGrey);
  for (KitWindow* window : WindowsInSight()) window->DrawTree(painter);
  if (inputPanel_.SipShown()) inputPanel_.DrawTree(painter);
  screen_.EndDraw();
  invalid_ = false;
}

}  // namespace plotvista
