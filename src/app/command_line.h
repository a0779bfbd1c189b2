#pragma once

#include <string>
#include <string_view>

namespace plotvista {

struct CommandLine {
  /// With its ":", or empty. It narrows the data ports; the receiver stays on "GPS2:".
  std::string gpsPortName;
  /// No window, no maps and no NMEA output; corrections are used whatever the receiver mode.
  bool noScreenFlag = false;
};

/// `line` is the arguments joined by blanks: a port's name, which may be empty, then "NOSCREEN" or "noscreen".
CommandLine ParseCommandLine(std::string_view line);

}  // namespace plotvista
