#include <gmock/gmock.h>

#include "platform/files/unreadable_files.h"
#include "platform/process.h"
#include "tests/support/device/test_device.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using test::ReadText;
using test::WriteText;
using ::testing::HasSubstr;

std::string PrepareFailure(const std::filesystem::path& folder) {
  const ManualClock clock;
  return Device(folder, clock).Prepare().Error().message;
}

TEST(Device, SaysWhichFolderCannotBeCreated) {
  const test::TempFolder folder;
  WriteText(folder / "file", "");
  EXPECT_THAT(PrepareFailure(folder / "file/device"), HasSubstr("cannot create " + (folder / "file/device").native()));
}

TEST(Device, NeedsOnlyTheInternalMemoryToBeWritable) {
  const test::TempFolder folder;
  // Permission bits would not stop root, but nobody may write to this folder.
  std::filesystem::create_directory_symlink("/proc/sys", folder / "SD Card");
  const ManualClock clock;
  EXPECT_TRUE(Device(folder.Path(), clock).Prepare());
  std::filesystem::remove(folder / "MyDevice");
  std::filesystem::create_directory_symlink("/proc/sys", folder / "MyDevice");
  EXPECT_THAT(PrepareFailure(folder.Path()), HasSubstr("cannot write to " + (folder / "MyDevice").native()));
}

TEST(Registry, NamesTheFaultyLine) {
  const std::pair<const char*, const char*> cases[] = {
      {"[Ports]\n# note\nGPS2: /dev/tty\n", "registry.ini:3: expected"},
      {"Baud = 1\n", "registry.ini:1: Baud comes before"},
      {"[Ports]\r\nGPS2 = /dev/tty\r\n", "registry.ini:2: the name of a port"},
      {"[a]\nBaud = fast", "registry.ini:2: Baud must be"},
      {"[a]\nx = 1\n[b]\nx = 1\n[A]\nX = 2", "registry.ini:6: X is given twice"},
  };
  const test::TestDevice device;
  for (const auto& [text, message] : cases) {
    WriteText(device.Root() / "registry.ini", text);
    EXPECT_THAT(Registry::Instance().Load().Error().message, HasSubstr(message));
  }
}

TEST(Registry, IsNotBegunAnewWhileItsMediumIsAway) {
  const test::TempFolder folder;
  std::filesystem::create_symlink("away/registry.ini", folder / "registry.ini");
  const ManualClock clock;
  const Device device(folder.Path(), clock);
  EXPECT_FALSE(Registry::Instance().Load());
  EXPECT_TRUE(std::filesystem::is_symlink(folder / "registry.ini"));
}

TEST(Registry, KeepsWhatAPowerCutHasLeft) {
  const std::string zeros(4096, '\0');
  const std::string ports = "[Ports]\nGPS2: = /dev/ttyS0\n";
  const struct {
    std::string damaged, left;
  } cases[] = {
      {zeros, ""},
      {"#" + zeros + "\n" + ports, ports},
      {ports + zeros, ports},
      {ports + "COM1: = /dev/tty" + zeros, ports},  // Of "/dev/ttyS12", perhaps.
      {ports + "COM1: = /dev/tty" + zeros + "S1\nCOM2: = /dev/ttyS2\n", ports + "COM2: = /dev/ttyS2\n"},
  };
  const test::TestDevice device;
  UnreadableFiles unreadable;
  Registry& registry = Registry::Instance();
  const std::filesystem::path file = device.Root() / "registry.ini";
  for (const auto& [damaged, left] : cases) {
    WriteText(file, damaged);
    EXPECT_TRUE(registry.Load());
    EXPECT_EQ(static_cast<bool>(registry.PortDevice("GPS2:")), !left.empty());
    EXPECT_EQ(unreadable.TakeUntold(), "registry.ini");
    EXPECT_FALSE(registry.PortDevice("COM1:"));
    EXPECT_TRUE(registry.Write("New", "Baud", "4800"));
    EXPECT_EQ(ReadRegistryString("New", "Baud", ""), "4800");
    EXPECT_EQ(ReadText(file), left + "\n[New]\nBaud = 4800\n");
  }
  EXPECT_FALSE(registry.Write("New", "Baud", "4800" + zeros));
}

TEST(Registry, FollowsEditsAndKeepsComments) {
  const test::TestDevice device;
  Registry& registry = Registry::Instance();
  const std::filesystem::path file = device.Root() / "registry.ini";
  EXPECT_EQ(ReadRegistryString(kDgpsConfigurationKey, "comport", ""), "COM1:");

  WriteText(file, "# mine\n[ports]\nCOM3: = old\n\n[software\\korvane\\dgpsconfiguration]\nBaud=4800\n");
  EXPECT_EQ(ReadRegistryDword(kDgpsConfigurationKey, "Baud", 9600), 4800U);
  EXPECT_EQ(ReadRegistryDword(kDgpsConfigurationKey, "DataBits", 8), 8U);
  ASSERT_TRUE(registry.MapPort("com3:", "new"));
  ASSERT_TRUE(registry.MapPort("GPS2:", "/dev/ttyS0"));
  ASSERT_TRUE(registry.AddActiveDriver("com3:", "x"));
  EXPECT_FALSE(registry.Write(kDgpsConfigurationKey, "Baud", "fast"));
  EXPECT_EQ(ReadText(file),
            "# mine\n[ports]\ncom3: = new\nGPS2: = /dev/ttyS0\n\n[software\\korvane\\dgpsconfiguration]\nBaud=4800\n"
            "\n[Drivers\\Active]\ncom3: = x\n");
  EXPECT_EQ(*registry.PortDevice("COM3:"), device.Root() / "new");
  EXPECT_EQ(registry.ActiveDrivers().at(0).name, "COM3:");
  ASSERT_TRUE(registry.Clear("\\Ports"));
  EXPECT_THAT(ReadText(file), HasSubstr("# mine\n[ports]\n\n[software"));

  WriteText(file, "half written");
  EXPECT_EQ(*registry.PortDevice("GPS2:"), "/dev/ttyS0");
  EXPECT_FALSE(registry.MapPort("COM4:", "x"));
  EXPECT_EQ(ReadText(file), "half written");
}

TEST(Power, ComesFromTheMachinesOwnBattery) {
  const test::TempFolder supplies;
  const auto add = [&](const char* name, const char* scope, const char* percent, const char* status) {
    WriteText(supplies / name / "type", "Battery\n");
    WriteText(supplies / name / "scope", scope);
    WriteText(supplies / name / "capacity", percent);
    WriteText(supplies / name / "status", status);
    return ReadPowerStatus(supplies.Path());
  };
  EXPECT_EQ(ReadPowerStatus(supplies / "absent"), (PowerStatus{true, 0}));
  EXPECT_EQ(add("mouse", "Device\n", "0\n", "Discharging\n"), (PowerStatus{true, 0}));
  EXPECT_EQ(add("BAT0", "System\n", "37\n", "Discharging\n"), (PowerStatus{false, 370}));
  EXPECT_EQ(add("BAT0", "System\n", "37\n", "Charging\n"), (PowerStatus{true, 0}));
  EXPECT_EQ(add("BAT0", "System\n", "100\n", "Full\n"), (PowerStatus{true, 1000}));
}

TEST(ChildProcess, GivesItsExitCodeAndNeverOutlivesUs) {
  EXPECT_EQ(ChildProcess::Start("/bin/sh", {"-c", "exit 7"})->Wait(30s), 7);
  const SystemClock clock;
  EXPECT_EQ(ChildProcess::Start("/bin/sleep", {"200"})->Wait(1ms), std::nullopt);
  EXPECT_LT(clock.Now(), 100s);
}

TEST(ChildProcess, FindsSiblingsBesideTheProgramAndOnThePath) {
  EXPECT_EQ(StartSiblingProgram("Platform-Tests.exe", {"--gtest_filter=-*", "--gtest_brief=1"})->Wait(30s), 0);
  EXPECT_THAT(StartSiblingProgram("absent.exe").Error().message, HasSubstr("cannot run"));
  EXPECT_EQ(StartSiblingProgram("sh.exe", {"-c", "exit 3"})->Wait(30s), 3);
  EXPECT_FALSE(StartSiblingProgram("/bin/sh"));
}

}  // namespace
}  // namespace plotvista
