#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <optional>
#include <string>

#include "receiver/ports/corrections_input_task.h"

namespace plotvista {

/// Indexed by the baud codes of the host protocol and of the link port's setting.
inline constexpr std::array kDataPortBaudRates{1200, 4800, 9600, 19200, 57600, 115200};

/// The code of the speed that the ports have for a host at the program's next start: what the user or a host has last
/// chosen, and 9600 baud before that.
int ReadLinkBaudCode();
void WriteLinkBaudCode(int code);

/// An external port with the thread that reads it. Any thread may use it.
///
/// Its input can be read twice over: as lines, for sentences, and as packets, for file transfers. Neither reader takes
/// anything from the other, and one that falls more than `kDataPortRingSize` bytes behind loses the oldest.
class DataPort {
 public:
  /// No baud rate paces a USB link: without the handshake, a host can send all its waypoints and its track at once.
  static constexpr std::size_t kDataPortRingSize = 256 * 1024;

  /// Opens the port; its device may be plugged in later. One that does not open, because the registry names no device
  /// for it or another program has that, stays silent and takes no output.
  DataPort(std::string name, PortKind kind, EngineConnection& engine);
  ~DataPort() { Close(); }

  /// Ends the thread and any write under way, and frees the device. For the port's owner only.
  void Close();

  const std::string& Name() const { return name_; }
  bool IsOpen() const { return port_.IsOpen(); }
  /// Whether it is open and its device is there.
  bool IsConnected() { return port_.IsConnected(); }

  ByteRing::Reader& Lines() { return lines_; }
  ByteRing::Reader& Packets() { return packets_; }
  /// The next byte for the packet reader; nothing when none comes in time, or on a stop.
  std::optional<std::uint8_t> WaitDataPortByte(Duration timeout, const std::stop_token& stop);
  /// Gives both readers these bytes, as if they had come over the line.
  void SimulateInput(ByteSpan bytes) { ring_.Put(bytes); }
  /// Drops what both readers have not read, and what is still on its way to them.
  void DiscardDataPortAll();

  /// Whether the line took all bytes. Writes of several threads never mix.
  bool WriteDataPort(ByteSpan bytes, const std::stop_token& stop = {});
  /// As `SerialPort::WriteIfIdle`, and false also while a file transfer has the port.
  bool WriteDataPortIfIdle(ByteSpan bytes);
  /// Once this returns, nothing gets between the blocks of a file until it is called with false.
  void SetCarriesFile(bool carries);
  bool CarriesFile() const { return carriesFile_; }
  Duration TimeToSend() const { return port_.TimeToSend(); }

  /// As `SerialPort::Configure`.
  bool Configure(int baudRate, int parityCode, int stopBitsCode, int dataBits) {
    return port_.Configure(baudRate, parityCode, stopBitsCode, dataBits);
  }
  /// Lets what has been written leave at the old rate. False, with nothing changed, for a code that
  /// `kDataPortBaudRates` lacks.
  bool SetDataPortBaudCode(int code, const std::stop_token& stop = {});

  void SetCarriesCorrections(bool carries) { input_.SetCarriesCorrections(carries); }
  bool CarriesCorrections() const { return input_.CarriesCorrections(); }

 private:
  const std::string name_;
  SerialPort port_;
  ByteRing ring_{kDataPortRingSize};
  ByteRing::Reader lines_{ring_};
  ByteRing::Reader packets_{ring_};

  std::mutex writing_;
  std::atomic<bool> carriesFile_ = false;
  std::stop_source closing_;

  CorrectionsInputTask input_;
  std::optional<Thread> thread_;
};

}  // namespace plotvista
