#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "base/result.h"
#include "kit/desktop.h"
#include "platform/display/memory_display.h"

namespace plotvista {

/// Plays the user, for tests and for the tour. It runs the GUI on a thread of its own, in turns with its caller: each
/// action returns when the GUI has dealt with it and waits again, be that in the main loop or in a modal one. Between
/// actions the caller may read and change widgets, but whatever can block in a modal loop must go through Do.
///
/// Texts are UTF-8 here, with the unit glyphs spelt out ("12.5km").
class GuiDriver {
 public:
  /// What the GUI thread runs: it makes a KitDesktop on the display, and ends with that desktop's main loop.
  using Program = std::function<void(Display&)>;
  /// Lets time pass outside the GUI: it advances a manual clock, or sleeps.
  using PassTime = std::function<void(std::chrono::milliseconds)>;

  /// A Program with nothing but a desktop, to open single screens on.
  static void EmptyDesktop(Display& display) { KitDesktop(display).Execute(); }

  explicit GuiDriver(Program program = EmptyDesktop, PassTime passTime = {});
  ~GuiDriver() { Close(); }

  /// Runs `call` on the GUI thread. If it enters a modal loop, the rest of it runs during a later action.
  void Do(std::function<void()> call);
  /// Makes a window and puts it on the desktop. The reference is good while the window is open.
  template <typename Window, typename... Arguments>
  Window& Open(Arguments&&... arguments) {
    Window* window = nullptr;
    Do([&] { window = &TheDesktop().Add<Window>(std::forward<Arguments>(arguments)...); });
    assert(window);
    return *window;
  }

  void Press(Key key, int times = 1);
  void Press(std::initializer_list<Key> keys);
  /// The key goes down and repeats, `times` in all, and stays down until Release.
  void Hold(Key key, int times = 1);
  void Release(Key key);
  /// On the keyboard, where some letters are function keys unless the input panel is shown.
  void Type(std::string_view text);
  void Tap(Point point);
  /// So soon after the last tap, as in a double tap. Other taps count as well considered, however fast the script.
  void TapAgain(Point point, std::chrono::milliseconds pause = std::chrono::milliseconds(100));
  /// The same for a key.
  void PressAgain(Key key, std::chrono::milliseconds pause = std::chrono::milliseconds(100));
  /// The pen goes down on the first point, along the others, and up on the last.
  void Swipe(std::initializer_list<Point> way);
  /// Taps the foremost text that equals `text`, else one that contains it. False when there is none.
  [[nodiscard]] bool TapText(std::string_view text);
  /// In the list that has the focus: presses Down until the row with that text is selected, then Enter.
  [[nodiscard]] bool Choose(std::string_view text);

  /// Lets time pass, tick by tick.
  void Advance(std::chrono::milliseconds duration);
  void Refresh(int times = 1) { Advance(times * kRefreshPeriod); }
  /// False when `condition` still does not hold after `limit`.
  [[nodiscard]] bool AdvanceUntil(const std::function<bool()>& condition, std::chrono::milliseconds limit);
  /// Handles what other threads have posted, and draws the screen afresh.
  void Settle() { Play({}); }

  /// The user closes the window.
  void CloseWindow() { Play({{DisplayEvent::Kind::Close}}); }
  /// Ends the program whatever it may want to ask, as a signal does, and waits for its end.
  void Close();
  bool HasEnded() const { return display_.HasEnded(); }
  /// Whether the program has the host stay awake.
  bool IsKeptAwake() const { return display_.IsKeptAwake(); }
  /// How often the program has called the user to its window.
  int AttentionRequests() const { return display_.AttentionRequests(); }

  /// The visible texts in the order of drawing, without outer blanks. A shortened one is given in full.
  std::vector<std::string> Texts();
  /// Whether a visible text contains `text`.
  bool Shows(std::string_view text);
  /// The front window, if it is of that class.
  template <typename Window>
  Window* Front() const {
    return HasEnded() ? nullptr : dynamic_cast<Window*>(TheDesktop().FrontWindow());
  }
  /// The selected row, the label or the entry that has the focus.
  std::string FocusedText() const;
  /// All rows of the list that has the focus, also those scrolled out of view, without the separators.
  std::vector<std::string> ListRows() const;
  /// One line for each text that is clipped, shortened or overlaps another.
  std::vector<std::string> LayoutFaults();

  const Surface& Picture();
  Result<void> SavePng(const std::filesystem::path& file, int scale = 1);

 private:
  void Play(const std::vector<DisplayEvent>& events);
  std::vector<DrawnText> DrawnTexts();
  KitWidget* Focus() const { return HasEnded() ? nullptr : TheDesktop().Focus(); }

  MemoryDisplay display_;
  PassTime passTime_;
  std::thread gui_;
};

}  // namespace plotvista
