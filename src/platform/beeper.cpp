#include "platform/beeper.h"

#include <unistd.h>

#include <cstdio>

namespace plotvista {

void RingTerminalBell() {
  if (isatty(STDERR_FILENO) != 0) std::fputc('\a', stderr);
}

}  // namespace plotvista
