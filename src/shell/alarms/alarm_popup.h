#pragma once

#include "core/alarms/alarm_list.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// The notice of one alarm, which any key or a tap closes, but not before the user can have seen it: until then they
/// are meant for what it covers. It gives way to another window that comes in front, and to what the user goes on
/// typing, but then waits to be shown again. On arriving at a feature of the job it asks instead whether to update that
/// feature. What the user was typing when that question came up does not answer it.
class AlarmPopup : public PopupWindow {
 public:
  explicit AlarmPopup(const AlarmRecord& alarm);

  const AlarmRecord& Alarm() const { return alarm_; }

  bool OnKey(Key key) override;
  bool OnTap(Point point) override;
  void OnPenOutside() override { OnTap({}); }
  void OnRefresh() override;
  void OnFocusLost() override;

 private:
  void AddQuestion(std::string_view featureType);

  AlarmRecord alarm_;
  const bool interruptsTyping_;
  bool asks_ = false;
  int refreshesLeft_ = 30;  ///< of a low-battery notice, the only one that closes by itself
};

/// Announces that the battery is empty, and ends the program after 7 s or at the power key. Nothing closes it.
class ShutdownPopup : public KitDecoratedWindow {
 public:
  ShutdownPopup();

  bool OnKey(Key key) override;
};

/// At each refresh once the start-up screens are over: calls the user to the next notice that has come, also while it
/// has to wait behind the open one. Closes that one once its alarm has been cleared, or else shows the next that waits:
/// an urgent one without waiting for the open one to be acknowledged, and none before a pause in what the user types.
void AlarmPump();

}  // namespace plotvista
