#include "platform/serial/nmea_com_port.h"

#include <algorithm>

#include "base/text.h"
#include "platform/failure_log.h"
#include "platform/registry.h"

namespace plotvista {
namespace {

constexpr std::string_view kComPrefix = "COM";
constexpr int kFirstNmeaPort = 2;
constexpr int kLastNmeaPort = 9;

}  // namespace

bool OpenNmeaComPort(std::string_view name) {
  const Result<void> opened = TheNmeaComPort().OpenOrAwait(name);
  if (!opened) ReportFailureOnce(opened.Error());
  return static_cast<bool>(opened);
}

std::string ComPortName(int number) { return std::string(kComPrefix) + std::to_string(number) + ':'; }

std::vector<int> ListFreeComPorts() {
  const std::vector<int> virtualPorts = ListVirtualComPorts();
  std::vector<int> numbers;
  for (int number = kFirstNmeaPort; number <= kLastNmeaPort; ++number) {
    const bool isVirtual = std::ranges::count(virtualPorts, number) > 0;
    if (!isVirtual && SerialPort().Open(ComPortName(number))) numbers.push_back(number);
  }
  return numbers;
}

std::vector<int> ListVirtualComPorts() {
  std::vector<int> numbers;
  for (const ActiveDriver& driver : Registry::Instance().ActiveDrivers()) {
    if (driver.key != kVirtualSerialDriver || !driver.name.starts_with(kComPrefix)) continue;
    const std::string_view digits = std::string_view(driver.name).substr(kComPrefix.size());
    if (const auto number = ParseNumber<int>(digits.substr(0, digits.find(':')))) numbers.push_back(*number);
  }
  return numbers;
}

}  // namespace plotvista
