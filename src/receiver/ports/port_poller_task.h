#pragma once

#include "platform/threads/thread.h"
#include "receiver/ports/data_port_table.h"

namespace plotvista {

/// Whoever answers what comes in on the data ports. Only the poller's thread calls it.
class PortService {
 public:
  virtual ~PortService() = default;

  /// From now on these are the ports. Comes before the poller's first round, and after each rebuild of the table.
  virtual void AttachPorts(const DataPorts& ports) = 0;
  /// Deals with what has arrived on `port`. It may take as long as a file transfer does, but must end soon after a
  /// stop. It may rebuild the table.
  virtual void ServeDataPort(DataPort& port, const std::stop_token& stop) = 0;
};

/// Serves each data port in turn, ten times a second.
class PortPollerTask final : public Runnable {
 public:
  PortPollerTask(const DataPortTable& table, PortService& service) : table_(table), service_(service) {}

  int Run(std::stop_token stop) override;

 private:
  void ServeWhileCurrent(const DataPorts& ports, const std::stop_token& stop);

  const DataPortTable& table_;
  PortService& service_;
};

}  // namespace plotvista
