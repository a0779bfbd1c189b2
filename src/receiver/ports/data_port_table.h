#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/singleton.h"
#include "receiver/ports/data_port.h"

namespace plotvista {

struct DiscoveredPort {
  std::string name;
  PortKind kind = PortKind::Serial;

  bool operator==(const DiscoveredPort&) const = default;
};

/// The active drivers that are to be data ports: every COM port; or, with a port named on the command line, only that
/// one, the corrections port and the link port. Never a virtual serial port, nor the receiver's.
std::vector<DiscoveredPort> DiscoverComPorts(std::string_view commandLinePort);

/// Shared, so that a thread can go on using a port while another rebuilds the table: the port is then merely closed.
using DataPorts = std::vector<std::shared_ptr<DataPort>>;

/// The external ports: for a host computer, NMEA output, corrections and a base station's radio. Any thread may use it.
class DataPortTable : public Singleton<DataPortTable> {
 public:
  DataPortTable(std::string commandLinePort, EngineConnection& engine)
      : commandLinePort_(std::move(commandLinePort)), engine_(engine) {}
  ~DataPortTable() { StopDataPortTasks(); }

  /// Closes the ports there are, discovers the ports anew and opens them: at first at the speed of the host link, and
  /// later at the one that each device has by then. A driver listed later is not followed.
  void StartDataPortTasks();
  /// Leaves the table empty and the devices free.
  void StopDataPortTasks();

  DataPorts Ports() const;
  /// Null when there is none of exactly that name.
  std::shared_ptr<DataPort> Find(std::string_view name) const;
  /// "COM1:", else the first port; null without any.
  std::shared_ptr<DataPort> LinkPort() const;

  // These two are false when the table has no such port, whether or not a port takes the settings.
  /// "COM1:", but it keeps its line settings while it carries the corrections.
  bool ConfigureLinkComPort(int baudRate, int parityCode, int stopBitsCode, int dataBits) const;
  /// The port that the registry names, with the registry's line settings.
  bool ConfigureCorrectionsPort() const;
  /// Gives a port that was used for something else the line settings with which the program starts it.
  static void RestoreLineSettings(DataPort& port);

  /// Takes corrections from the port that the registry names, whatever the mode index, and from no other. False when
  /// that port is not open.
  bool SelectCorrectionsPortTask() const;

 private:
  void ReplacePorts(DataPorts ports);

  const std::string commandLinePort_;
  EngineConnection& engine_;
  mutable std::mutex mutex_;
  DataPorts ports_;
  std::atomic<bool> started_ = false;
};

inline DataPortTable& TheDataPorts() { return DataPortTable::Instance(); }

}  // namespace plotvista
