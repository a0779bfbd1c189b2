#pragma once

#include <functional>
#include <utility>

#include "base/singleton.h"

namespace plotvista {

/// Rings the bell of the terminal that the program was started from, if there is one.
void RingTerminalBell();

class Beeper : public Singleton<Beeper> {
 public:
  /// Replaces the terminal's bell, before other threads run. Any thread may then call `sound`.
  void SetSound(std::function<void()> sound) { sound_ = std::move(sound); }
  void Sound() const { sound_(); }

 private:
  std::function<void()> sound_ = RingTerminalBell;
};

/// The caller checks the beeper setting.
inline void Beep() { Beeper::Instance().Sound(); }

}  // namespace plotvista
