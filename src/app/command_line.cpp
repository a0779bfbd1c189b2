#include "app/command_line.h"

namespace plotvista {

CommandLine ParseCommandLine(std::string_view line) {
  constexpr std::size_t kLongestLine = 255;
  constexpr std::size_t kLongestPortName = 14;
  line = line.substr(0, kLongestLine);
  const std::size_t blank = line.find(' ');
  const std::string_view rest = blank == std::string_view::npos ? "" : line.substr(blank + 1);

  std::string port(line.substr(0, std::min(blank, kLongestPortName)));
  if (!port.empty() && !port.ends_with(':')) port += ':';
  return {.gpsPortName = port, .noScreenFlag = rest == "NOSCREEN" || rest == "noscreen"};
}

}  // namespace plotvista
