#pragma once

#include <array>
#include <stop_token>

#include "platform/serial/serial_port.h"
#include "receiver/engine_connection.h"
#include "wire/message_reader.h"

namespace plotvista {

/// The receiver's port as the message reader sees it. Every byte goes to the engine before the reader gets it. Once the
/// machine has slept there is none, until the link starts the receiver's thread anew.
class ReceiverPortReader final : public ReceiverByteSource {
 public:
  static constexpr Milliseconds kReadTimeout{5000};

  /// `stop` ends each wait.
  ReceiverPortReader(SerialPort& port, EngineConnection& engine, const Clock& clock, std::stop_token stop)
      : port_(port), engine_(engine), clock_(clock), stop_(std::move(stop)) {}

  std::optional<std::size_t> Read(MutableByteSpan buffer) override;
  bool IsClosed() const override { return !port_.IsOpen(); }
  Milliseconds Now() const override { return Milliseconds(clock_.TickCount()); }
  void Sleep(Milliseconds duration) override { clock_.Sleep(duration, stop_); }

  /// How long a read waits for the bytes that it was asked for.
  void SetReadTimeout(Milliseconds timeout) { readTimeout_ = timeout; }
  /// Drops all that is queued in either direction.
  void Purge();

 private:
  SerialPort& port_;
  EngineConnection& engine_;
  const Clock& clock_;
  const std::stop_token stop_;
  Milliseconds readTimeout_ = kReadTimeout;

  // The reader asks byte by byte; the port is read in chunks.
  std::array<std::uint8_t, 1024> chunk_{};
  ByteSpan unread_;
};

}  // namespace plotvista
