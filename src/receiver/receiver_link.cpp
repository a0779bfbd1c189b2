#include "receiver/receiver_link.h"

namespace plotvista {

ReceiverLink::ReceiverLink(Clients clients, std::string commandLinePort, const Clock& receiverClock)
    : ports_(std::move(commandLinePort), clients.engine),
      receiver_(clients.engine, clients.recorder, receiverClock),
      poller_(ports_, clients.host),
      nmea_(ports_, clients.engine) {}

void ReceiverLink::Start() {
  StartReceiver();
  OpenDataPorts();
  nmeaOutputThread_.emplace("NMEA output", nmea_, ThreadPriority::High);
}

void ReceiverLink::Stop() {
  nmeaOutputThread_.reset();
  ReleaseDataPorts();
  StopReceiver();
}

void ReceiverLink::StartReceiver() { internalReceiverThread_.emplace("receiver", receiver_, ThreadPriority::High); }

void ReceiverLink::StopReceiver() { internalReceiverThread_.reset(); }

void ReceiverLink::ReleaseDataPorts() {
  pollerThread_.reset();  // First, as a host's command can rebuild the table or move the NMEA output.
  nmea_.SwitchOff();
  ports_.StopDataPortTasks();
}

void ReceiverLink::OpenDataPorts() {
  ReleaseDataPorts();
  ports_.StartDataPortTasks();
  nmea_.ApplySettings();
  pollerThread_.emplace("port poller", poller_);
}

}  // namespace plotvista
