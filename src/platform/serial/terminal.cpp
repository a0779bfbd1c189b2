#include "platform/serial/terminal.h"

#include <linux/major.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>

namespace plotvista {
namespace {

struct Speed {
  int baudRate;
  speed_t code;
};
constexpr Speed kSpeeds[] = {{300, B300},       {600, B600},       {1200, B1200},    {2400, B2400},   {4800, B4800},
                             {9600, B9600},     {19200, B19200},   {38400, B38400},  {57600, B57600}, {115200, B115200},
                             {230400, B230400}, {460800, B460800}, {921600, B921600}};

constexpr int kFewestDataBits = 5;
constexpr tcflag_t kSizeFlags[] = {CS5, CS6, CS7, CS8};
constexpr Milliseconds kLongestDrain{1000};
constexpr Milliseconds kDrainPoll{10};
/// By `Parity`.
constexpr tcflag_t kParityFlags[] = {0, PARENB | PARODD, PARENB, PARENB | CMSPAR | PARODD, PARENB | CMSPAR};

std::optional<tcflag_t> CharacterFlags(const LineSettings& settings) {
  const auto size = static_cast<std::size_t>(settings.dataBits) - kFewestDataBits;
  const auto parity = static_cast<std::size_t>(settings.parity);
  if (size >= std::size(kSizeFlags) || parity >= std::size(kParityFlags) || settings.stopBits > StopBits::Two) {
    return std::nullopt;
  }
  return kSizeFlags[size] | kParityFlags[parity] | (settings.stopBits == StopBits::Two ? CSTOPB : 0);
}

bool IsPseudoTerminal(const Descriptor& terminal) {
  struct stat status {};
  if (fstat(terminal.Get(), &status) != 0) return false;
  const unsigned number = major(status.st_rdev);
  return number >= UNIX98_PTY_SLAVE_MAJOR && number < UNIX98_PTY_SLAVE_MAJOR + UNIX98_PTY_MAJOR_COUNT;
}

/// True once the terminal is ready or has hung up; false at the deadline or on a stop.
bool WaitFor(const Descriptor& terminal, short events, const Clock& clock, Duration deadline,
             const std::stop_token& stop) {
  if (clock.Now() >= deadline) return false;
  const Descriptor stopped(eventfd(0, EFD_CLOEXEC));
  const std::stop_callback onStop(stop, [&] { eventfd_write(stopped.Get(), 1); });
  bool expired = false;
  while (!stop.stop_requested() && !expired) {
    // A thread that has slept through the deadline still looks once.
    expired = clock.Now() >= deadline;
    pollfd watched[] = {{terminal.Get(), events, 0}, {stopped.Get(), POLLIN, 0}};
    const std::int64_t milliseconds = std::chrono::ceil<Milliseconds>(clock.RealTimeBefore(deadline)).count();
    poll(watched, std::size(watched), static_cast<int>(std::min<std::int64_t>(milliseconds, INT_MAX)));
    if (watched[0].revents != 0) return true;
  }
  return false;
}

}  // namespace

bool AreLineSettingsPossible(const LineSettings& settings) {
  return std::ranges::count(kSpeeds, settings.baudRate, &Speed::baudRate) > 0 && CharacterFlags(settings);
}

std::size_t QueuedOutput(const Descriptor& terminal) {
  int count = 0;
  return ioctl(terminal.Get(), TIOCOUTQ, &count) == 0 ? static_cast<std::size_t>(count) : 0;
}

bool DrainTerminal(const Descriptor& terminal, Duration timeout, const std::stop_token& stop) {
  const SystemClock sinceStart;
  while (QueuedOutput(terminal) > 0) {
    if (sinceStart.Now() >= timeout || !sinceStart.Sleep(kDrainPoll, stop)) return false;
  }
  return true;
}

bool EndOutput(const Descriptor& terminal) {
  const bool sent = DrainTerminal(terminal, kLongestDrain);
  if (!sent) tcflush(terminal.Get(), TCOFLUSH);
  return sent;
}

bool ApplyLineSettings(const Descriptor& terminal, const LineSettings& settings) {
  if (!AreLineSettingsPossible(settings)) return false;

  termios mode{};
  if (tcgetattr(terminal.Get(), &mode) != 0) return false;
  const termios present = mode;
  cfmakeraw(&mode);
  mode.c_iflag &= ~(IXOFF | IXANY);
  mode.c_cflag = CLOCAL | CREAD | (IsPseudoTerminal(terminal) ? CS8 : *CharacterFlags(settings));
  cfsetspeed(&mode, std::ranges::find(kSpeeds, settings.baudRate, &Speed::baudRate)->code);
  if (std::memcmp(&mode, &present, sizeof mode) == 0) return true;
  // Once the queue is empty, draining means the few characters in the device itself.
  const int when = EndOutput(terminal) ? TCSADRAIN : TCSANOW;
  return TEMP_FAILURE_RETRY(tcsetattr(terminal.Get(), when, &mode)) == 0;
}

std::optional<int> ReadBaudRate(const Descriptor& terminal) {
  termios mode{};
  if (tcgetattr(terminal.Get(), &mode) != 0) return std::nullopt;
  const auto* const speed = std::ranges::find(kSpeeds, cfgetospeed(&mode), &Speed::code);
  if (speed == std::end(kSpeeds)) return std::nullopt;
  return speed->baudRate;
}

std::optional<std::size_t> ReadTerminal(const Descriptor& terminal, MutableByteSpan buffer, const Clock& clock,
                                        Duration deadline, const std::stop_token& stop) {
  if (buffer.empty()) return 0;
  do {
    const ssize_t count = TEMP_FAILURE_RETRY(read(terminal.Get(), buffer.data(), buffer.size()));
    if (count > 0) return count;
    if (count == 0 || errno != EAGAIN) return std::nullopt;
  } while (WaitFor(terminal, POLLIN, clock, deadline, stop));
  return 0;
}

std::optional<std::size_t> WriteTerminal(const Descriptor& terminal, ByteSpan bytes, const Clock& clock,
                                         Duration patience, const std::stop_token& stop) {
  std::size_t done = 0;
  std::size_t queued = 0;
  do {
    const ssize_t count = TEMP_FAILURE_RETRY(write(terminal.Get(), bytes.data() + done, bytes.size() - done));
    if (count < 0 && errno != EAGAIN) return std::nullopt;
    if (count > 0) done += static_cast<std::size_t>(count);
    queued = QueuedOutput(terminal);
    // Some devices report room only once their queue is nearly empty.
  } while (done < bytes.size() && (WaitFor(terminal, POLLOUT, clock, clock.Now() + patience, stop) ||
                                   (!stop.stop_requested() && QueuedOutput(terminal) < queued)));
  return done;
}

}  // namespace plotvista
