#include "tests/platform/uart_queue.h"

#include <poll.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <span>
#include <thread>

using plotvista::test::uartQueue;
using plotvista::test::uartRefusesSettings;

namespace {

/// The system waits longer, but no test should.
void AwaitEmptyQueue() {
  using namespace std::chrono_literals;
  const auto start = std::chrono::steady_clock::now();
  while (uartQueue > 0 && std::chrono::steady_clock::now() < start + 10s) std::this_thread::sleep_for(1ms);
}

}  // namespace

// The linker puts these in the place of the system's own functions (`--wrap`).
extern "C" {

int __real_ioctl(int descriptor, unsigned long request, void* argument);
int __real_tcsetattr(int descriptor, int when, const termios* mode);
int __real_tcflush(int descriptor, int queues);
int __real_close(int descriptor);
int __real_poll(pollfd* watched, nfds_t count, int timeout);
ssize_t __real_write(int descriptor, const void* bytes, std::size_t count);

int __wrap_ioctl(int descriptor, unsigned long request, void* argument) {
  const int result = __real_ioctl(descriptor, request, argument);
  if (result == 0 && request == TIOCOUTQ) *static_cast<int*>(argument) += uartQueue;
  return result;
}

int __wrap_tcsetattr(int descriptor, int when, const termios* mode) {
  if (uartRefusesSettings) {
    errno = EIO;
    return -1;
  }
  if (when != TCSANOW) AwaitEmptyQueue();
  return __real_tcsetattr(descriptor, when, mode);
}

int __wrap_tcflush(int descriptor, int queues) {
  if (queues != TCIFLUSH) uartQueue = 0;
  return __real_tcflush(descriptor, queues);
}

int __wrap_poll(pollfd* watched, nfds_t count, int timeout) {
  for (pollfd& entry : std::span(watched, count)) {
    if (uartQueue > 0 && isatty(entry.fd) != 0) entry.events &= ~POLLOUT;
  }
  return __real_poll(watched, count, timeout);
}

ssize_t __wrap_write(int descriptor, const void* bytes, std::size_t count) {
  if (uartQueue == 0 || isatty(descriptor) == 0) return __real_write(descriptor, bytes, count);
  errno = EAGAIN;
  return -1;
}

int __wrap_close(int descriptor) {
  if (uartQueue > 0 && isatty(descriptor) != 0) AwaitEmptyQueue();
  return __real_close(descriptor);
}
}
