#pragma once

#include <functional>
#include <utility>

#include "base/singleton.h"

namespace plotvista {

/// Plays the alarm tone on the loudspeaker that the machine has at that moment, if any. Returns at once, on any thread.
/// What comes while the tone sounds makes it sound once more.
void PlayAlarmTone();

class Beeper : public Singleton<Beeper> {
 public:
  /// Lets the tone end.
  ~Beeper();

  /// Replaces the alarm tone, before other threads run. Any thread may then call `sound`.
  void SetSound(std::function<void()> sound) { sound_ = std::move(sound); }
  void Sound() const { sound_(); }

 private:
  std::function<void()> sound_ = PlayAlarmTone;
};

/// The caller checks the beeper setting.
inline void Beep() { Beeper::Instance().Sound(); }

}  // namespace plotvista
