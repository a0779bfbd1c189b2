#pragma once

#include "platform/serial/serial_port.h"
#include "platform/threads/thread.h"
#include "receiver/engine_connection.h"
#include "receiver/internal/raw_data_sink.h"

namespace plotvista {

/// The only user of "GPS2:". It opens the port as soon as that is there, brings the receiver up whenever that is
/// switched on, and reads its messages until it is stopped.
class InternalReceiverTask final : public Runnable {
 public:
  // The results of `Run`.
  static constexpr int kStopped = 0;
  static constexpr int kNeverOpened = 666;
  static constexpr int kNotInitialised = 777;  ///< there was no receiver, or it had gone

  InternalReceiverTask(EngineConnection& engine, RawDataSink& recorder, const Clock& clock)
      : engine_(engine), recorder_(recorder), clock_(clock) {}

  int Run(std::stop_token stop) override;

 private:
  bool OpenWhenPresent(SerialPort& port, const std::stop_token& stop) const;

  EngineConnection& engine_;
  RawDataSink& recorder_;
  const Clock& clock_;
};

}  // namespace plotvista
