#pragma once

#include <atomic>

#include "platform/serial/serial_port.h"
#include "platform/threads/byte_ring.h"
#include "platform/threads/thread.h"
#include "receiver/engine_connection.h"

namespace plotvista {

enum class PortKind {
  Serial,
  UsbFunction,  ///< the unit as a USB device: of use only while a host has the port open
};

/// Pours all that arrives on an open data port into its ring and, if the port carries the corrections and the unit is
/// in a survey mode, into the engine.
class CorrectionsInputTask final : public Runnable {
 public:
  CorrectionsInputTask(SerialPort& port, PortKind kind, ByteRing& ring, EngineConnection& engine)
      : port_(port), kind_(kind), ring_(ring), engine_(engine) {}

  int Run(std::stop_token stop) override;

  // Any thread may call these two.
  void SetCarriesCorrections(bool carries) { carriesCorrections_ = carries; }
  bool CarriesCorrections() const { return carriesCorrections_; }

 private:
  void AwaitCarrier(const std::stop_token& stop);

  SerialPort& port_;
  const PortKind kind_;
  ByteRing& ring_;
  EngineConnection& engine_;
  std::atomic<bool> carriesCorrections_ = false;
};

}  // namespace plotvista
