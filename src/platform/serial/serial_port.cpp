#include "platform/serial/serial_port.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>

#include "base/text.h"
#include "platform/failure_log.h"
#include "platform/registry.h"
#include "platform/serial/refused_ports.h"
#include "platform/serial/terminal.h"

namespace plotvista {
namespace {

constexpr Milliseconds kLongestWaitForWriter{1000};
constexpr Milliseconds kWriterPoll{10};
constexpr Milliseconds kReconnectInterval{100};

/// The system's queue for a line. A full one takes nothing more until nearly all of it has left.
constexpr int kQueueSize = 4096;
/// The far end may be somewhat slower than the line.
constexpr int kSpareTime = 2;

std::string Describe(std::string_view name, const std::filesystem::path& device) {
  return std::string(name) + " (" + device.native() + ")";
}

Result<Descriptor> OpenExclusively(std::string_view name, const std::filesystem::path& device) {
  Descriptor terminal(open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
  std::string reason;
  if (!terminal) {
    reason = std::generic_category().message(errno);
  } else if (isatty(terminal.Get()) == 0) {
    reason = "it is not a serial port";
  } else if (flock(terminal.Get(), LOCK_EX | LOCK_NB) != 0) {
    reason = "it is in use";
  } else {
    ReportOpenedPort(name);
    return terminal;
  }
  const std::string refusal = Describe(name, device) + ": " + reason;
  ReportRefusedPort(name, refusal);
  return Failure{"cannot open " + refusal};
}

}  // namespace

Result<void> SerialPort::Open(std::string_view name) {
  if (IsOpen()) return {};
  const Result<std::filesystem::path> device = Registry::Instance().PortDevice(name);
  if (device) return Open(name, *device);
  ReportRefusedPort(name, device.Error().message);
  return device.Error();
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
  line_ = std::make_shared<OpenLine>(std::move(*terminal));
  settings_ = settings;
  return {};
}

Result<void> SerialPort::OpenOrAwait(std::string_view name) {
  const Result<std::filesystem::path> device = Registry::Instance().PortDevice(name);
  const std::lock_guard lock(mutex_);
  const Result<void> opened = Open(name);
  if (opened || !device) return opened;
  name_ = name;
  device_ = *device;
  settings_ = {};
  return {};
}

void SerialPort::Close() {
  Line closed;  // After the lock is free, as the last output gets its time to leave.
  const std::lock_guard lock(mutex_);
  device_.clear();
  closed.swap(line_);
}

SerialPort::OpenLine::~OpenLine() { EndOutput(terminal); }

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
      if (const auto count = ReadTerminal(line->terminal, buffer, clock_, deadline, stop)) {
        if (*count > 0) line->stalled = false;
        return count;
      }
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
  return Send(bytes, LongestPause(), stop);
}

bool SerialPort::WriteIfIdle(ByteSpan bytes) {
  const std::unique_lock lock(writeMutex_, std::try_to_lock);
  if (!lock || TimeToSend() > Duration::zero()) return false;
  const Line line = Connect();
  if (!line || QueuedOutput(line->terminal) > 0) return false;
  const bool owesBytes = !line->unsent.empty();
  return Send(owesBytes ? ByteSpan() : bytes, {}, {}) && !owesBytes;
}

bool SerialPort::Send(ByteSpan bytes, Duration patience, const std::stop_token& stop) {
  constexpr int kAttempts = 2;  // The first may only find out that the device has been replaced.
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    const Line line = Connect();
    if (!line) break;
    Bytes& unsent = line->unsent;
    const std::size_t owed = unsent.size();
    unsent.insert(unsent.end(), bytes.begin(), bytes.end());
    // A wire takes bytes whether or not anyone listens, but a pseudo-terminal fills up. Then wait once, not every time.
    if (line->stalled) patience = Duration::zero();
    const Duration start = std::max(clock_.Now(), line->idleFrom.load());
    const std::optional<std::size_t> count = WriteTerminal(line->terminal, unsent, clock_, patience, stop);
    if (!count) {
      Disconnect(line);
      continue;
    }
    const auto sent = static_cast<std::ptrdiff_t>(*count);
    line->idleFrom = start + sent * CharacterTime(Settings());
    const bool complete = *count == unsent.size();
    if (complete || patience > Duration::zero()) line->stalled = !complete;
    if (*count <= owed) unsent.resize(owed);  // Nothing of this message has left, so nothing of it ever will.
    unsent.erase(unsent.begin(), unsent.begin() + sent);
    return complete;
  }
  return false;
}

Duration SerialPort::LongestPause() const {
  return Milliseconds(1000) + kSpareTime * kQueueSize * CharacterTime(Settings());
}

Duration SerialPort::TimeToSend() const {
  const std::lock_guard lock(mutex_);
  return line_ ? std::max(line_->idleFrom.load() - clock_.Now(), Duration::zero()) : Duration::zero();
}

void SerialPort::AwaitSent(const std::stop_token& stop) {
  if (const Line line = Connect()) DrainTerminal(line->terminal, LongestPause(), stop);
}

std::size_t SerialPort::QueuedInput() {
  const Line line = Connect();
  int count = 0;
  if (line && ioctl(line->terminal.Get(), FIONREAD, &count) != 0) Disconnect(line);
  return static_cast<std::size_t>(count);
}

void SerialPort::Purge(PortQueues queues) {
  const Line line = Connect();
  if (!line) return;
  tcflush(line->terminal.Get(), queues == PortQueues::Both ? TCIOFLUSH : TCIFLUSH);
  const std::unique_lock lock(writeMutex_, std::try_to_lock);
  if (queues == PortQueues::Input || !lock) return;
  line->unsent.clear();
  line->idleFrom = Duration::zero();
}

bool SerialPort::IsCarrierDetected() {
  const Line line = Connect();
  if (!line) return false;
  int signals = 0;
  if (ioctl(line->terminal.Get(), TIOCMGET, &signals) == 0) return (signals & TIOCM_CAR) != 0;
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
  if (std::ranges::count(results, false) == 0) return IsOpen();
  const std::lock_guard lock(mutex_);
  if (IsOpen()) {
    const char* const kSettings = "cannot set %s to %d baud, parity %d, stop bits %d, data bits %d";
    ReportFailureOnce(
        {Format(kSettings, Describe(name_, device_).c_str(), baudRate, parityCode, stopBitsCode, dataBits)});
  }
  return false;
}

LineSettings SerialPort::Settings() const {
  const std::lock_guard lock(mutex_);
  return settings_;
}

bool SerialPort::Apply(const LineSettings& settings) {
  const Line line = Connect();
  const bool accepted =
      line ? ApplyLineSettings(line->terminal, settings) : IsOpen() && AreLineSettingsPossible(settings);
  if (!accepted) return false;
  settings_ = settings;
  return true;
}

std::unique_lock<std::mutex> SerialPort::AwaitWriter() {
  const SystemClock sinceStart;
  std::unique_lock lock(writeMutex_, std::try_to_lock);
  while (!lock && sinceStart.Now() < kLongestWaitForWriter) {
    sinceStart.Sleep(kWriterPoll);
    lock.try_lock();
  }
  return lock;
}

SerialPort::Line SerialPort::Connect() {
  const std::lock_guard lock(mutex_);
  if (!line_ && IsOpen()) {
    Result<Descriptor> terminal = OpenExclusively(name_, device_);
    if (!terminal) {
      ReportFailureOnce(terminal.Error());
    } else if (!ApplyLineSettings(*terminal, settings_)) {
      ReportFailureOnce(SystemFailure("set up", Describe(name_, device_)));
    } else {
      line_ = std::make_shared<OpenLine>(std::move(*terminal));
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
