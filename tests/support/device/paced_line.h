#pragma once

#include <string>

#include "tests/support/device/test_device.h"

namespace plotvista::test {

/// The far end of a line that really has a speed: it takes what the port sends no faster than the port's baud rate, in
/// the test's time. It stops reading while nothing here is called.
class PacedLine {
 public:
  PacedLine(TestDevice& device, PseudoTerminal& cable) : device_(device), cable_(cable) {}

  /// What the line has carried in a `duration` that has just passed.
  std::string Take(Duration duration);
  /// Lets `duration` pass, and takes what the line carries meanwhile.
  std::string Carry(Duration duration);
  /// Lets time pass until `end` has come. All that has arrived if the line falls silent.
  std::string CarryUntil(std::string_view end);

 private:
  TestDevice& device_;
  PseudoTerminal& cable_;
  Duration unused_{};  ///< less than a character's time
};

}  // namespace plotvista::test
