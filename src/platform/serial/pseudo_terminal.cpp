#include "platform/serial/pseudo_terminal.h"

#include <fcntl.h>
#include <unistd.h>

#include <climits>
#include <cstdlib>

#include "platform/serial/terminal.h"

namespace plotvista {

Result<PseudoTerminal> PseudoTerminal::Create(const std::filesystem::path& link) {
  constexpr int kFlags = O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC;
  PseudoTerminal terminal;
  terminal.master_ = Descriptor(posix_openpt(kFlags));
  const int master = terminal.master_.Get();
  char device[PATH_MAX];
  if (master < 0 || grantpt(master) != 0 || unlockpt(master) != 0 || ptsname_r(master, device, sizeof device) != 0) {
    return SystemFailure("create", "a pseudo-terminal");
  }
  terminal.device_ = device;
  terminal.slave_ = Descriptor(open(device, kFlags));
  if (!terminal.slave_ || !ApplyLineSettings(terminal.slave_, {})) return SystemFailure("set up", device);
  if (!link.empty()) {
    if (const Result<void> linked = terminal.Link(link); !linked) return linked.Error();
  }
  return terminal;
}

Result<void> PseudoTerminal::Link(const std::filesystem::path& link) {
  std::error_code error;
  if (std::filesystem::is_symlink(link, error)) unlink(link.c_str());
  if (symlink(device_.c_str(), link.c_str()) != 0) return SystemFailure("create", link.native());
  link_ = link;
  return {};
}

PseudoTerminal::~PseudoTerminal() {
  // The device's number will go to another terminal, to which the link must not lead.
  std::error_code error;
  if (master_ && !link_.empty() && std::filesystem::read_symlink(link_, error) == device_) unlink(link_.c_str());
}

std::size_t PseudoTerminal::Read(MutableByteSpan buffer, Duration timeout, const std::stop_token& stop) {
  return ReadTerminal(master_, buffer, SystemClock(), timeout, stop).value_or(0);
}

bool PseudoTerminal::Write(ByteSpan bytes, Duration timeout, const std::stop_token& stop) {
  return WriteTerminal(master_, bytes, SystemClock(), timeout, stop) == bytes.size();
}

int PseudoTerminal::BaudRate() const { return ReadBaudRate(slave_).value_or(0); }

}  // namespace plotvista
