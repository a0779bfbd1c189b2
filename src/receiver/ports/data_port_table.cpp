#include "receiver/ports/data_port_table.h"

#include <algorithm>

#include "platform/failure_log.h"
#include "platform/registry.h"
#include "platform/serial/refused_ports.h"
#include "receiver/ports/corrections_configuration.h"

namespace plotvista {
namespace {

int LinkBaudRate() { return kDataPortBaudRates[ReadLinkBaudCode()]; }

void Configure(DataPort& port, const CorrectionsConfiguration& corrections) {
  port.Configure(corrections.baudRate, corrections.parityCode, corrections.stopBitsCode, corrections.dataBits);
}

}  // namespace

std::vector<DiscoveredPort> DiscoverComPorts(std::string_view commandLinePort) {
  const CorrectionsConfiguration corrections = ReadCorrectionsConfiguration();
  const auto isWanted = [&](std::string_view name) {
    if (commandLinePort.empty()) return name.starts_with("COM");
    return name == commandLinePort || name == kLinkPortName || corrections.Selects(name);
  };
  std::vector<DiscoveredPort> ports;
  for (const ActiveDriver& driver : Registry::Instance().ActiveDrivers()) {
    if (!isWanted(driver.name) || driver.name == kReceiverPortName || driver.key == kVirtualSerialDriver) continue;
    ports.push_back({driver.name, driver.key == kUsbFunctionDriver ? PortKind::UsbFunction : PortKind::Serial});
  }
  return ports;
}

void DataPortTable::StartDataPortTasks() {
  StopDataPortTasks();
  const CorrectionsConfiguration corrections = ReadCorrectionsConfiguration();
  DataPorts ports;
  for (const auto& [name, kind] : DiscoverComPorts(commandLinePort_)) {
    DataPort& port = *ports.emplace_back(std::make_shared<DataPort>(name, kind, engine_));
    // An earlier run or another program may have left the device at a speed that today's host does not expect.
    if (!started_) port.Configure(LinkBaudRate(), -1, -1, -1);
    if (corrections.Selects(name)) {
      Configure(port, corrections);
      port.SetCarriesCorrections(true);
    }
  }
  for (const std::string& name : {std::string(kLinkPortName), corrections.portName}) {
    if (std::ranges::count(ports, name, &DataPort::Name) > 0) continue;
    const std::string refusal = "registry.ini has no data port " + name + R"( under [Drivers\Active])";
    ReportRefusedPort(name, refusal);
    if (corrections.Selects(name)) ReportFailureOnce({refusal});
  }
  started_ = true;
  ReplacePorts(std::move(ports));
}

void DataPortTable::StopDataPortTasks() { ReplacePorts({}); }

void DataPortTable::ReplacePorts(DataPorts ports) {
  {
    const std::lock_guard lock(mutex_);
    ports_.swap(ports);
  }
  for (const auto& replaced : ports) replaced->Close();
}

DataPorts DataPortTable::Ports() const {
  const std::lock_guard lock(mutex_);
  return ports_;
}

std::shared_ptr<DataPort> DataPortTable::Find(std::string_view name) const {
  const std::lock_guard lock(mutex_);
  const auto port = std::ranges::find(ports_, name, &DataPort::Name);
  return port != ports_.end() ? *port : nullptr;
}

std::shared_ptr<DataPort> DataPortTable::LinkPort() const {
  const std::lock_guard lock(mutex_);
  if (ports_.empty()) return nullptr;
  const auto port = std::ranges::find(ports_, kLinkPortName, &DataPort::Name);
  return port != ports_.end() ? *port : ports_.front();
}

bool DataPortTable::ConfigureLinkComPort(int baudRate, int parityCode, int stopBitsCode, int dataBits) const {
  const std::shared_ptr<DataPort> port = Find(kLinkPortName);
  if (port && !port->CarriesCorrections()) port->Configure(baudRate, parityCode, stopBitsCode, dataBits);
  return port != nullptr;
}

bool DataPortTable::ConfigureCorrectionsPort() const {
  const CorrectionsConfiguration corrections = ReadCorrectionsConfiguration();
  const std::shared_ptr<DataPort> port = Find(corrections.portName);
  if (port) Configure(*port, corrections);
  return port != nullptr;
}

void DataPortTable::RestoreLineSettings(DataPort& port) {
  if (const CorrectionsConfiguration corrections = ReadCorrectionsConfiguration(); corrections.Selects(port.Name())) {
    return Configure(port, corrections);
  }
  constexpr LineSettings kDefault;
  port.Configure(LinkBaudRate(), static_cast<int>(kDefault.parity), static_cast<int>(kDefault.stopBits),
                 kDefault.dataBits);
}

bool DataPortTable::SelectCorrectionsPortTask() const {
  const std::shared_ptr<DataPort> selected = Find(ReadCorrectionsConfiguration().portName);
  for (const auto& port : Ports()) port->SetCarriesCorrections(port == selected);
  return selected && selected->IsOpen();
}

}  // namespace plotvista
