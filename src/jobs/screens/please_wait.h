#pragma once

#include "shell/screens.h"

namespace plotvista {

/// Shows "Please wait..." for as long as it lives: around work that keeps the main thread.
class PleaseWait {
 public:
  PleaseWait() : window_(TheDesktop().Add<KitWindow>(Rect{23, 80, 218, 140}, Frame::Thick)) {
    window_.Add<KitLabel>(window_.Client(), FormatPattern("%s...", {Text(TextId::PleaseWait)}),
                          TextStyle{.font = FontId::BArial16, .align = Align::Centre});
    TheDesktop().DrawNow();
  }
  ~PleaseWait() { window_.Destroy(); }
  PleaseWait(const PleaseWait&) = delete;
  PleaseWait& operator=(const PleaseWait&) = delete;

 private:
  KitWindow& window_;
};

/// Does `work` behind that notice, and gives its result.
auto ShowPleaseWait(std::invocable auto work) {
  const PleaseWait notice;
  return work();
}

}  // namespace plotvista
