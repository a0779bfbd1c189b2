#pragma once

#include <atomic>
#include <cstddef>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "base/result.h"
#include "platform/descriptor.h"
#include "platform/serial/line_settings.h"
#include "platform/time/device_clock.h"

namespace plotvista {

inline constexpr std::string_view kReceiverPortName = "GPS2:";
/// The link to a host computer or a base station's radio.
inline constexpr std::string_view kLinkPortName = "COM1:";

enum class PortQueues { Input, Both };

/// A serial port, or a pseudo-terminal in its place. One thread may read while others write or change the settings.
///
/// When the device goes away (a USB adapter is unplugged, the other end of a pseudo-terminal closes) the port stays
/// open and is silent. It takes the device up again, with the same settings, once that is back under the same path.
class SerialPort {
 public:
  explicit SerialPort(const Clock& clock = TheClock()) : clock_(clock) {}

  /// Opens "GPS2:" or "COMn:", as the registry maps it, for this object alone: at the device's present speed, with no
  /// parity and 8 data bits. What came in before is dropped. An open port stays as it is.
  Result<void> Open(std::string_view name);
  /// The same without the registry.
  Result<void> Open(std::string_view name, const std::filesystem::path& device);
  /// As `Open`, but a device that is not there, is refused or is in use counts as unplugged: the port is open, at the
  /// default speed, and takes the device up when it can. Fails only when the registry names no device.
  Result<void> OpenOrAwait(std::string_view name);
  void Close();
  bool IsOpen() const;
  /// Stays after closing.
  std::string Name() const;

  /// Waits up to `timeout` for input and returns as soon as there is some: the number of bytes, 0 after the time-out or
  /// on a stop. Nothing when the port is closed.
  std::optional<std::size_t> Read(MutableByteSpan buffer, Duration timeout, const std::stop_token& stop = {});
  /// Waits for as long as the line still sends: false when it has come to a standstill, and on a stop. Writes of
  /// several threads never mix. A message of which a part has left is completed by the next write.
  bool Write(ByteSpan bytes, const std::stop_token& stop = {});
  /// For what is of use only while it is new. Never waits: false while earlier output still needs the line.
  bool WriteIfIdle(ByteSpan bytes);
  /// How long the line still needs, at its speed, for what has been written.
  Duration TimeToSend() const;
  /// Waits until the device has no output left, for no longer than a slow line needs.
  void AwaitSent(const std::stop_token& stop);

  std::size_t QueuedInput();
  void Purge(PortQueues queues);
  /// A device without modem lines, such as a pseudo-terminal, has a carrier as long as it is there.
  bool IsCarrierDetected();
  /// Whether the port is open and its device has not gone away.
  bool IsConnected() { return Connect() != nullptr; }
  /// How often the device has been taken up again after going away. What is at its other end may have lost power.
  int ReconnectionCount() const;

  // A setter that changes something first lets queued output leave, but drops what takes longer than a second. One that
  // fails changes nothing. While the device is away, the setting is kept for its return.
  bool SetBaudRate(int baudRate) { return Change(&LineSettings::baudRate, baudRate); }
  bool SetParity(Parity parity) { return Change(&LineSettings::parity, parity); }
  bool SetStopBits(StopBits stopBits) { return Change(&LineSettings::stopBits, stopBits); }
  bool SetDataBits(int dataBits) { return Change(&LineSettings::dataBits, dataBits); }
  /// Each in turn, from the codes of the settings or the registry; a negative one is left out. False if any failed.
  bool Configure(int baudRate, int parityCode, int stopBitsCode, int dataBits);
  LineSettings Settings() const;

 private:
  struct OpenLine {
    explicit OpenLine(Descriptor opened) : terminal(std::move(opened)) {}
    ~OpenLine();

    const Descriptor terminal;
    std::atomic<Duration> idleFrom = Duration::zero();  ///< when all that was written has had the time to leave
    std::atomic<bool> stalled = false;  ///< a write came to a standstill, and nothing has been heard since
    Bytes unsent;  ///< the rest of a message that was taken only in part; for the holder of `writeMutex_`
  };
  /// Shared, so that a read or write under way keeps its descriptor while another thread lets go of it.
  using Line = std::shared_ptr<OpenLine>;

  template <typename Field>
  bool Change(Field LineSettings::*field, Field value) {
    if (IsOpen() && Settings().*field == value) return true;
    const std::unique_lock writing = AwaitWriter();
    const std::lock_guard lock(mutex_);
    LineSettings changed = settings_;
    changed.*field = value;
    return Apply(changed);
  }
  bool Apply(const LineSettings& settings);
  /// Lets a write under way end, but does not wait long for it: the result may be without the lock.
  std::unique_lock<std::mutex> AwaitWriter();
  /// The caller holds `writeMutex_`.
  bool Send(ByteSpan bytes, Duration patience, const std::stop_token& stop);
  /// How long a line that sends can go without taking a byte.
  Duration LongestPause() const;

  /// Null while the port is closed or its device is away.
  Line Connect();
  void Disconnect(const Line& line);

  const Clock& clock_;

  std::mutex writeMutex_;

  mutable std::recursive_mutex mutex_;
  std::string name_;
  std::filesystem::path device_;  ///< empty while closed
  Line line_;
  LineSettings settings_;
  int reconnectionCount_ = 0;
};

}  // namespace plotvista
