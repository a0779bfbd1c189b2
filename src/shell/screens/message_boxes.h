#pragma once

#include <functional>
#include <vector>

#include "kit/kit_text.h"
#include "kit/window.h"

// The modal boxes. Each function returns when its box has closed; refreshes and alarms go on meanwhile, so the
// caller's screen may have been destroyed by then (its memory is still there). "$" in a text starts a new line.
// Esc and the power key cancel a box. A function key does too, and then acts on the screen below, unless the box came
// up while the user was typing: then it is a letter that was meant for the field. To tap on in haste, or to hold the
// key that has brought up a box, does not cancel it.

namespace plotvista {

/// In refreshes: about two hours.
inline constexpr int kUntilDismissed = 10000;

/// A notice with an OK button, which closes by itself after `countdown` refreshes of 700 ms, or once `isOver`.
void ShowMessage(const KitText& text, KitText title, int countdown = kUntilDismissed,
                 std::function<bool()> isOver = {});
inline void ShowError(const KitText& text, int countdown = kUntilDismissed) {
  ShowMessage(text, TextId::Error, countdown);
}
/// `reason` is a failure's message, or a part of it.
void ShowError(const KitText& text, std::string_view reason, std::function<bool()> isOver = {});

/// Good news, or none that needs an answer: it stays for two seconds.
inline void ShowBriefInfo(const KitText& text) {
  constexpr int kRefreshes = 3;
  ShowMessage(text, TextId::Info, kRefreshes);
}

enum class Answer { No, Yes };

/// True for "Yes"; cancelling is "No". `offered` has the focus at first. Lines are cut at 19 characters.
bool AskQuestion(const KitText& text, KitText title, Answer offered = Answer::No);

/// Whether to save what was changed on the screen of that name, which the user is leaving.
bool AskToSave(TextId screen);

/// A text above two to four buttons; returns the position of the chosen one, from 0. Cancelling chooses the first of
/// two buttons, or the third of more. Lines are cut at 21 characters.
int ShowMultiLinePopup(const KitText& text, KitText title, std::vector<KitText> buttons);

/// The window of all three.
class MessageDialog : public KitDecoratedWindow {
 public:
  MessageDialog(Rect bounds, KitText title, int cancelChoice);

  void AddText(std::string_view text, Rect area, FontId font);
  KitWidget& AddButton(Rect bounds, KitText text, int choice);
  /// Cancels the box after so many refreshes.
  void SetCountdown(int refreshes) { countdown_ = refreshes; }
  /// Cancels it as soon as `isOver`, also behind an alarm.
  void CancelOnce(std::function<bool()> isOver);
  /// The choice; the cancelling one also when the program is ending.
  int RunAndDelete();

  bool OnKey(Key key) override;
  void OnRefresh() override;
  void OnFocusGained() override;

 private:
  int choice_;
  const bool interruptsTyping_;
  std::chrono::milliseconds latestCancel_{};  ///< or when it came in sight, by `KitDesktop::InputTime`
  std::optional<int> countdown_;
};

}  // namespace plotvista
