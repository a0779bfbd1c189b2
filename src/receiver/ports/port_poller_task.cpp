#include "receiver/ports/port_poller_task.h"

namespace plotvista {
namespace {

constexpr Milliseconds kPauseBetweenRounds{100};

}  // namespace

int PortPollerTask::Run(std::stop_token stop) {
  while (!stop.stop_requested()) {
    const DataPorts ports = table_.Ports();
    service_.AttachPorts(ports);
    ServeWhileCurrent(ports, stop);
  }
  return 0;
}

void PortPollerTask::ServeWhileCurrent(const DataPorts& ports, const std::stop_token& stop) {
  const auto goOn = [&] { return !stop.stop_requested() && table_.Ports() == ports; };
  while (goOn()) {
    for (const auto& port : ports) {
      service_.ServeDataPort(*port, stop);
      if (!goOn()) return;
    }
    TheClock().Sleep(kPauseBetweenRounds, stop);
  }
}

}  // namespace plotvista
