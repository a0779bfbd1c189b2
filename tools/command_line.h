#pragma once

#include <CLI/CLI.hpp>

#include <string>

namespace plotvista {

/// A tool's arguments. A mistake in them is reported in one line that begins with the tool's name.
class CommandLine : public CLI::App {
 public:
  CommandLine(const std::string& program, const std::string& description) : CLI::App(description, program) {
    failure_message(
        [program](const CLI::App*, const CLI::Error& error) { return program + ": " + error.what() + '\n'; });
  }
};

}  // namespace plotvista
