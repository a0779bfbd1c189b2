#include <gtest/gtest.h>

#include "platform/registry.h"
#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

TEST(PreparedDevice, HasTheStandInsPortsWhereverItsFolderIsAndThoseOfTheUser) {
  const struct {
    const char *before, *receiver, *corrections;
  } cases[] = {
      {"", "moved/stand-in-receiver", "moved/stand-in-base"},
      {"GPS2: = /old/home/stand-in-receiver\nCOM2: = /old/home/stand-in-base", "moved/stand-in-receiver",
       "moved/stand-in-base"},
      {"GPS2: = /dev/ttyUSB0\nCOM2: = /old/home/stand-in-base", "/dev/ttyUSB0", "moved/stand-in-base"},
      {"GPS2: = /old/home/stand-in-receiver\nCOM2: = radio", "moved/stand-in-receiver", "moved/radio"},
  };
  for (const auto& c : cases) {
    TempFolder place;
    std::filesystem::create_directory(place / "device");
    WriteText(place / "device/registry.ini", std::string("[Ports]\n") + c.before + "\n");
    const CommandResult prepared = RunCommand({"env", "PLOTVISTA_HOME=" + (place / "device").string(),
                                               BuildPath("bin/plotvista-demo"), "prepare", BuildPath("maps")});
    EXPECT_EQ(prepared.exitCode, 0) << prepared.errors;

    std::filesystem::rename(place / "device", place / "moved");
    const Registry registry(place / "moved");
    EXPECT_EQ(*registry.PortDevice("GPS2:"), place / c.receiver) << c.before;
    EXPECT_EQ(*registry.PortDevice("COM2:"), place / c.corrections) << c.before;
  }
}

}  // namespace
}  // namespace plotvista::test
