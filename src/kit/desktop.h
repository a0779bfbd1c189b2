#pragma once

#include <atomic>
#include <concepts>

#include "base/singleton.h"
#include "kit/input/input_panel.h"
#include "kit/input/key_translator.h"
#include "kit/message_queue.h"
#include "kit/screen_driver.h"
#include "kit/window.h"

namespace plotvista {

inline constexpr std::chrono::milliseconds kRefreshPeriod{700};

/// Nobody sees sooner what a tap or a window that closes by itself has changed, and many people tap twice out of habit.
/// What was opened, uncovered or changed is not for a tap on its way. After a tap it is the time since the last one
/// that was heeded, so that who taps on in haste is heard again.
inline constexpr std::chrono::milliseconds kTimeToNotice{400};

/// The stack of windows and the message loop. Keys and the pen go to the front window.
/// Only what says so may be called from other threads than the GUI's.
class KitDesktop : public Singleton<KitDesktop> {
 public:
  explicit KitDesktop(Display& display);
  ~KitDesktop();

  /// Opens a window in front of the others.
  template <std::derived_from<KitWindow> T, typename... Arguments>
  T& Add(Arguments&&... arguments) {
    return Add(std::make_unique<T>(std::forward<Arguments>(arguments)...));
  }
  template <std::derived_from<KitWindow> T>
  T& Add(std::unique_ptr<T> window) {
    window->SetFloating();
    return root_.Add(std::move(window));
  }

  /// The visible windows, from back to front.
  std::vector<KitWindow*> Windows() const;
  KitWindow* FrontWindow() const;
  /// The foremost window of that class, or null.
  template <typename T>
  T* FindWindow() const {
    T* foremost = nullptr;
    for (KitWindow* window : Windows()) {
      if (T* const match = dynamic_cast<T*>(window)) foremost = match;
    }
    return foremost;
  }
  void DestroyWindows() { root_.DestroyChildren(); }

  /// The widget that gets the keys; null on an empty desktop.
  KitWidget* Focus() const;

  /// The main loop: handles messages until Quit.
  void Execute();
  /// A loop within a handler: until `done`, which is asked after each message and each tick, or until Quit.
  void RunUntil(const std::function<bool()>& done);
  /// From any thread: ends the main loop and every loop within it, for good.
  void Quit();
  bool IsQuitting() const { return quitting_; }

  /// From any thread. A key or notice goes to the window that is in front when its turn comes.
  void Post(std::function<void()> call) { queue_.Push({std::move(call)}); }
  void PostKey(Key key) { queue_.Push({key}); }
  void PostNotice(std::any notice) { queue_.Push({KitNotice(std::move(notice))}); }
  void PostRefresh() { queue_.Push({KitMessage::Refresh{}}); }
  /// Hands a key to the front window and its focus at once.
  void SendKey(Key key);

  /// What happens once in every kRefreshPeriod, in place of just PostRefresh.
  void SetPeriodicWork(std::function<void()> work) { periodicWork_ = std::move(work); }
  /// What happens when the machine has slept. It opens no window, which would get a key that is not meant for it.
  void SetWakeWork(std::function<void()> work) { wakeWork_ = std::move(work); }
  /// What happens when the user closes the host's window, in place of Quit. The loss of the host's desktop always
  /// quits.
  void SetCloseWork(std::function<void()> work) { closeWork_ = std::move(work); }
  /// A window there has closed by itself: see `KitWindow::Expire`.
  void NoteExpired(Rect area) { latestExpired_ = {area, {}}; }

  /// Has the screen drawn before the loop next waits. Every message does this by itself.
  void Invalidate() { invalid_ = true; }
  /// Draws and shows the screen now: for a "please wait" before long work.
  void DrawNow();

  KitMessageQueue& TheMessageQueue() { return queue_; }
  KitScreenDriver& TheScreenDriver() { return screen_; }
  KitInputPanel& InputPanel() { return inputPanel_; }
  KeyTranslator& Keys() { return keys_; }
  bool HasUser() const { return display_.HasUser(); }
  void KeepAwake(bool awake) { display_.KeepAwake(awake); }
  /// Since the user last pressed a key or put the pen down.
  std::chrono::milliseconds SinceInput() const { return sinceInput_; }
  /// By a clock that only goes on with the user's next key or tap, and stands still while a key repeats.
  std::chrono::milliseconds InputTime() const { return inputTime_; }
  /// For what the user must learn also when another program's window is in front.
  void RequestAttention() { display_.RequestAttention(); }

 private:
  friend class KitWidget;

  /// The visible windows but those that lie wholly behind another.
  std::vector<KitWindow*> WindowsInSight() const;
  void Retire(std::unique_ptr<KitWidget> widget);
  void FreeRetired();
  /// Does the next thing there is to do, or waits for one.
  void Step();
  /// Tells one widget that it lost or gained the focus; false when all know.
  bool AnnounceFocusChange();
  void Translate(const DisplayEvent& event);
  void Tick();
  void Dispatch(const KitMessage& message);
  /// The widget that the pen meets at the point. Beside the front window it is that window.
  KitWidget* WidgetAt(Point point);
  /// Whether what the latest tap hit is still the same, or is in sight and the point is clearly beside it.
  bool MayTapAgain(Point point);
  /// Whether Enter is meant for a window that has just closed by itself; or, on a keypad, is the second tap of a double
  /// tap, and would do something else than the first.
  bool IsStrayEnter();
  void PenDown(Point point);
  void PenMove(Point point);
  void PenUp(Point point);
  void Tap();
  /// Unless a popup has come up over it while the pen was down.
  KitWidget* PressedInSight() const;

  Display& display_;
  KitScreenDriver screen_;
  KitMessageQueue queue_;
  KeyTranslator keys_;
  KitInputPanel inputPanel_;
  KitWidget root_{kScreenRect};
  std::vector<std::unique_ptr<KitWidget>> retired_;
  std::vector<KitRef<KitWidget>> toldOfFocus_;  ///< outermost first
  KitRef<KitWidget> pressed_;
  Rect tapArea_;  ///< where the pen has to go up to make it a tap
  /// The pen has tapped, and so moved the focus. All that follows from this comes before `Tap`: it may end an edit, and
  /// open a window.
  bool isTapped_ = false;
  struct {
    Point point;
    KitRef<KitWidget> widget;
    std::string meaning;
    std::chrono::milliseconds age{};  ///< since the pen was lifted
  } latestPress_;
  struct {
    KitRef<KitWidget> focus;
    std::string meaning;
    std::chrono::milliseconds age{};
  } latestEnter_;
  struct {
    Rect area;
    std::chrono::milliseconds age = std::chrono::hours(1);
  } latestExpired_;
  std::function<void()> periodicWork_ = [this] { PostRefresh(); };
  std::function<void()> wakeWork_ = [] {};
  std::function<void()> closeWork_ = [this] { Quit(); };
  std::chrono::milliseconds sinceRefresh_{};
  std::chrono::milliseconds sinceInput_{};
  std::chrono::milliseconds inputTime_{};
  std::atomic<bool> quitting_ = false;
  bool invalid_ = true;
};

inline KitDesktop& TheDesktop() { return KitDesktop::Instance(); }

}  // namespace plotvista
