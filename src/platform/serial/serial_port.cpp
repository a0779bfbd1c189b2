#include "platform/serial/serial_port.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>

#include "platform/registry.h"
#include "platform/serial/terminal.h"

namespace plotvista {
namespace {

constexpr Milliseconds kWriteTimeout{1000};
constexpr Milliseconds kWriteTimeoutPerByte{10};
constexpr Milliseconds kReconnectInterval{100};

std::string Describe(std::string_view name, const std::filesystem::path& device) {
  return std::string(name) + " (" + device.native() + ")";
}

Result<Descriptor> OpenExclusively(std::string_view name, const std::filesystem::path& device) {
  Descriptor terminal(open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
  if (!terminal) return SystemFailure("open", Describe(name, device));
  if (isatty(terminal.Get()) == 0) return Failure{Describe(name, device) + " is not a serial port"};
  if (flock(terminal.Get(), LOCK_EX | LOCK_NB) != 0) return Failure{Describe(name, device) + " is in use"};
  return terminal;
}

}  // namespace

Result<void> SerialPort::Open(std::string_view name) {
  if (IsOpen()) return {};
  const std::optional<std::filesystem::path> device = Registry::Instance().PortDevice(name);
  if (!device) return Failure{"registry.ini names no device for " + std::string(name)};
  return Open(name, *device);
}

Result<void> SerialPort::Open(std::string_view name, const std::filesystem::path& device) {
  const std::lock_guard lock(mutex_);
  if (IsOpen()) return {};
  Result<Descriptor> terminal = OpenExclusively(name, device);
  if (!terminal) return terminal.Error();
  LineSettings settings;
  settings.baudRate = ReadBaudRate(*terminal).value_or(settings.baudRate);
  if (!ApplyLineSettings(*terminal, settings)) return SystemFailure("set up", Describe(name, device));
  tcflush(terminal->Get(), TCIFLUSH);

  name_ = name;
  device_ = device;
  line_ = std::make_shared<Descriptor>(std::move(*terminal));
  settings_ = settings;
  return {};
}

Result<void> SerialPort::OpenOrAwait(std::string_view name) {
  const std::optional<std::filesystem::path> device = Registry::Instance().PortDevice(name);
  const std::lock_guard lock(mutex_);
  std::error_code ignored;
  if (IsOpen() || !device || std::filesystem::exists(*device, ignored)) return Open(name);
  name_ = name;
  device_ = *device;
  settings_ = {};
  return {};
}

void SerialPort::Close() {
  const std::lock_guard lock(mutex_);
  device_.clear();
  line_.reset();
}

bool SerialPort::IsOpen() const {
  const std::lock_guard lock(mutex_);
  return !device_.empty();
}

std::string SerialPort::Name() const {
  const std::lock_guard lock(mutex_);
  return name_;
}

std::optional<std::size_t> SerialPort::Read(MutableByteSpan buffer, Duration timeout, const std::stop_token& stop) {
  const Duration deadline = clock_.Now() + timeout;
  while (IsOpen()) {
    if (const Line line = Connect()) {
      if (const std::optional<std::size_t> count = ReadTerminal(*line, buffer, clock_, deadline, stop)) return count;
      Disconnect(line);
    }
    // Devices come back in real time, whatever clock the deadline is on.
    const Duration pause = std::min<Duration>(clock_.RealTimeBefore(deadline), kReconnectInterval);
    if (pause == Duration::zero() || !SystemClock().Sleep(pause, stop)) return 0;
  }
  return std::nullopt;
}

bool SerialPort::Write(ByteSpan bytes, const std::stop_token& stop) {
  const std::lock_guard lock(writeMutex_);
  // A wire takes bytes whether or not anyone listens, but a pseudo-terminal fills up. Then wait once, not every time.
  const Duration timeout = stalled_ ? Duration::zero() : kWriteTimeout + std::ssize(bytes) * kWriteTimeoutPerByte;
  constexpr int kAttempts = 2;  // The first may only find out that the device has been replaced.
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    const Line line = Connect();
    if (!line) break;
    if (const std::optional<std::size_t> count = WriteTerminal(*line, bytes, timeout, stop)) {
      stalled_ = *count < bytes.size();
      return !stalled_;
    }
    Disconnect(line);
  }
  return false;
}

std::size_t SerialPort::QueuedInput() {
  const Line line = Connect();
  int count = 0;
  if (line && ioctl(line->Get(), FIONREAD, &count) != 0) Disconnect(line);
  return static_cast<std::size_t>(count);
}

void SerialPort::Purge(PortQueues queues) {
  if (const Line line = Connect()) tcflush(line->Get(), queues == PortQueues::Both ? TCIOFLUSH : TCIFLUSH);
}

bool SerialPort::IsCarrierDetected() {
  const Line line = Connect();
  if (!line) return false;
  int signals = 0;
  if (ioctl(line->Get(), TIOCMGET, &signals) == 0) return (signals & TIOCM_CAR) != 0;
  if (errno == ENOTTY || errno == EINVAL) return true;
  Disconnect(line);
  return false;
}

int SerialPort::ReconnectionCount() const {
  const std::lock_guard lock(mutex_);
  return reconnectionCount_;
}

bool SerialPort::Configure(int baudRate, int parityCode, int stopBitsCode, int dataBits) {
  const auto toByte = [](int code) { return static_cast<std::uint8_t>(std::min(code, UINT8_MAX)); };
  const bool results[] = {
      baudRate < 0 || SetBaudRate(baudRate),
      parityCode < 0 || SetParity(Parity{toByte(parityCode)}),
      stopBitsCode < 0 || SetStopBits(StopBits{toByte(stopBitsCode)}),
      dataBits < 0 || SetDataBits(dataBits),
  };
  return IsOpen() && std::ranges::count(results, false) == 0;
}

LineSettings SerialPort::Settings() const {
  const std::lock_guard lock(mutex_);
  return settings_;
}

bool SerialPort::Apply(const LineSettings& settings) {
  const Line line = Connect();
  const bool accepted = line ? ApplyLineSettings(*line, settings) : IsOpen() && AreLineSettingsPossible(settings);
  if (!accepted) return false;
  settings_ = settings;
  return true;
}

SerialPort::Line SerialPort::Connect() {
  const std::lock_guard lock(mutex_);
  if (!line_ && IsOpen()) {
    Result<Descriptor> terminal = OpenExclusively(name_, device_);
    if (terminal && ApplyLineSettings(*terminal, settings_)) {
      line_ = std::make_shared<Descriptor>(std::move(*terminal));
      ++reconnectionCount_;
    }
  }
  return line_;
}

void SerialPort::Disconnect(const Line& line) {
  const std::lock_guard lock(mutex_);
  if (line_ == line) line_.reset();
}

}  // namespace plotvista
