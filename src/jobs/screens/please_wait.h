#pragma once

#include "shell/screens.h"
#include "shell/screens/wait_box.h"

namespace plotvista {

/// Shows "Please wait..." for as long as it lives.
class PleaseWait : public WaitBox {
 public:
  PleaseWait() : WaitBox(Rect{23, 80, 218, 140}, FormatPattern("%s...", {Text(TextId::PleaseWait)})) {}
};

/// Does `work` behind that notice, and gives its result.
auto ShowPleaseWait(std::invocable auto work) {
  const PleaseWait notice;
  return work();
}

}  // namespace plotvista
