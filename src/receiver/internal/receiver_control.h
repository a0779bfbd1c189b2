#pragma once

#include <optional>
#include <stop_token>
#include <string>

#include "receiver/internal/receiver_data_decoder.h"
#include "receiver/internal/receiver_port_reader.h"
#include "wire/text_messages.h"

namespace plotvista {

/// The speed at which the receiver is run.
inline constexpr int kReceiverBaudRate = 57600;

/// Gives the receiver its commands: those that bring it up, and afterwards those that other threads request. It belongs
/// to the reader's thread.
class ReceiverControl {
 public:
  /// `input` is what `reader` reads from `port`. `stop` ends each exchange.
  ReceiverControl(SerialPort& port, ReceiverPortReader& input, ReceiverMessageReader& reader,
                  ReceiverDataDecoder& decoder, std::stop_token stop)
      : port_(port), input_(input), reader_(reader), decoder_(decoder), stop_(std::move(stop)) {}

  /// Finds the receiver at whatever speed it has, moves it to ours, and switches on SBAS and the messages that the
  /// program and the engine need. Without an answer it gives up after half a minute.
  bool Initialise();

  /// For between two messages. Withdraws the position while the receiver is unplugged or silent. Brings it up when it
  /// has not been yet, is plugged in again, or has been silent so long that it must have lost its settings with its
  /// power; else executes the request that is waiting.
  void Attend();

  /// Leaves the receiver silent; also after a stop. False when it was not up.
  bool SendOutputsOff();

 private:
  bool BringUp();
  bool IsUp() const;
  bool HuntBaudRate();
  bool MoveToWorkingSpeed();
  bool SelectAutomaticSbas();
  void SwitchOutputsOn();
  /// Asks which of the receiver's ports this is, at `baudRate`.
  bool QueryPortAt(int baudRate);

  void ExecuteRequest();
  void ReinitialiseReceiver();

  /// The reply, which is valid until the next read. Its checksum is not tested.
  std::optional<ReceiverMessage> ReceiverSendCommand(std::string_view command, ReceiverMessageType reply);
  /// Writes, and gives the receiver time to act.
  void Send(std::string_view command);
  std::string OutputCommand(std::string_view message, std::string_view state) const;

  SerialPort& port_;
  ReceiverPortReader& input_;
  ReceiverMessageReader& reader_;
  ReceiverDataDecoder& decoder_;
  const std::stop_token stop_;

  PrtMessage receiverPort_;
  /// The port's count of reconnections when the receiver was brought up; nothing while it is not up.
  std::optional<int> initialisedConnection_;
};

}  // namespace plotvista
