#include "receiver/ports/corrections_configuration.h"

#include "base/text.h"
#include "platform/registry.h"
#include "platform/serial/serial_port.h"

namespace plotvista {

CorrectionsConfiguration ReadCorrectionsConfiguration() {
  const auto read = [](std::string_view name, std::uint32_t fallback) {
    return static_cast<int>(ReadRegistryDword(kDgpsConfigurationKey, name, fallback));
  };
  return {
      .enabled = read("ModeIndex", 0) != 0,
      .portName = ToUpper(ReadRegistryString(kDgpsConfigurationKey, "ComPort", kLinkPortName)),
      .baudRate = read("Baud", 9600),
      .parityCode = read("Parity", 0),
      .stopBitsCode = read("StopBits", 0),
      .dataBits = read("DataBits", 8),
  };
}

}  // namespace plotvista
