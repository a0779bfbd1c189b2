#pragma once

#include "platform/display/events.h"
#include "platform/display/surface.h"

namespace plotvista {

/// The handheld's screen, keys and pen. All but Wake is for the GUI thread only.
class Display {
 public:
  virtual ~Display() = default;

  /// The one frame buffer. What is drawn on it shows at the next Present.
  Surface& Frame() { return frame_; }
  const Surface& Frame() const { return frame_; }
  virtual void Present() = 0;

  virtual DisplayEvent WaitEvent() = 0;
  /// From any thread: ends the current WaitEvent, or the next one.
  virtual void Wake() = 0;

  /// While it is on, the host neither locks the screen nor sleeps for want of a key.
  virtual void KeepAwake(bool) {}
  /// Has the desktop point out the window to a user who has another one in front, until they come to it.
  virtual void RequestAttention() = 0;

  /// False when nobody could answer a question.
  virtual bool HasUser() const { return true; }

 private:
  Surface frame_{kScreenWidth, kScreenHeight};
};

}  // namespace plotvista
