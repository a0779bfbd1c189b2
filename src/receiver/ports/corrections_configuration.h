#pragma once

#include <string>
#include <string_view>

namespace plotvista {

/// Where corrections come in, as the DGPS configuration tool leaves it in the registry.
struct CorrectionsConfiguration {
  bool enabled = false;  ///< the mode index is not 0
  std::string portName;  ///< in capitals, as the active drivers have it
  int baudRate = 0;
  int parityCode = 0;
  int stopBitsCode = 0;
  int dataBits = 0;

  bool Selects(std::string_view port) const { return enabled && port == portName; }
};

CorrectionsConfiguration ReadCorrectionsConfiguration();

}  // namespace plotvista
