#pragma once

#include <string>
#include <vector>

namespace plotvista::test {

struct CommandResult {
  int exitCode = 0;  ///< 128 plus the signal's number when a signal ended it
  std::string output;
  std::string errors;
};

/// Runs one of our programs or an outside judge to its end. `command` is the program and its arguments.
CommandResult RunCommand(const std::vector<std::string>& command, const std::string& input = "");

}  // namespace plotvista::test
