#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/singleton.h"
#include "platform/serial/serial_port.h"

namespace plotvista {

/// The port for NMEA output when that does not go to the link port.
class NmeaComPort : public SerialPort, public Singleton<NmeaComPort> {
 public:
  using SerialPort::SerialPort;
};

inline SerialPort& TheNmeaComPort() { return NmeaComPort::Instance(); }

/// Whether the port is now open, if only for a device that is yet to come. It must not be a data port.
bool OpenNmeaComPort(std::string_view name);

/// "COM3:"
std::string ComPortName(int number);

/// The numbers from 2 to 9 whose ports can be opened and are not virtual: those to offer for NMEA output.
std::vector<int> ListFreeComPorts();
std::vector<int> ListVirtualComPorts();

}  // namespace plotvista
