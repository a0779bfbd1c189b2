#include "receiver/internal/internal_receiver_task.h"

#include "platform/failure_log.h"
#include "platform/time/gps_time_base.h"
#include "receiver/internal/receiver_control.h"

namespace plotvista {
namespace {

constexpr Milliseconds kOpenRetryInterval{1000};
constexpr Milliseconds kSettlingTime{500};

/// What arrives just after a change of speed is noise.
void LetLineSettle(SerialPort& port, ReceiverPortReader& input) {
  port.SetBaudRate(kReceiverBaudRate);
  input.Sleep(kSettlingTime);
  input.Purge();
  input.Sleep(kSettlingTime);
}

}  // namespace

int InternalReceiverTask::Run(std::stop_token stop) {
  SerialPort port(clock_);
  if (!OpenWhenPresent(port, stop)) return kNeverOpened;

  ReceiverPortReader input(port, engine_, clock_, stop);
  ReceiverMessageReader reader(input);
  ReceiverDataDecoder decoder(reader, engine_, recorder_);
  ReceiverControl control(port, input, reader, decoder, stop);
  const std::stop_callback onStop(stop, [&reader] { reader.Stop(); });

  LetLineSettle(port, input);
  SetGpsTimeBase(UtcToGps(GetSystemTimeAsGps()));  // The best there is until the receiver tells the time.
  control.Initialise();

  reader.SetBeforeRead([&control] { control.Attend(); });  // It also goes on looking for a receiver that is still off.
  reader.Run();
  return control.SendOutputsOff() ? kStopped : kNotInitialised;
}

bool InternalReceiverTask::OpenWhenPresent(SerialPort& port, const std::stop_token& stop) const {
  while (!stop.stop_requested()) {
    const Result<void> opened = port.Open(kReceiverPortName);
    if (opened) return true;
    ReportFailureOnce(opened.Error());
    clock_.Sleep(kOpenRetryInterval, stop);
  }
  return false;
}

}  // namespace plotvista
