// Serial ports that do not open: on most machines the user may not, until somebody grants it.

#include <gmock/gmock.h>

#include "core/alarms/alarms.h"
#include "platform/registry.h"
#include "shell/screens/message_boxes.h"
#include "tests/scenario/unit.h"
#include "tests/support/storage/file_rights.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using testing::Contains;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

enum class Device { IsThere, Refuses, IsUnplugged };

struct RefusedPort : testing::Test, Unit {
  void Map(std::string_view port, Device device) {
    cables_.push_back(PlugIn(port));
    if (device == Device::Refuses) permissions(cables_.back().Path(), std::filesystem::perms::none);
    if (device == Device::IsUnplugged) cables_.pop_back();
  }

  void UseCorrections() {
    WithStoredData([] { WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime); });
  }

  void UnplugAll() { cables_.clear(); }

  void Grant() {
    for (const PseudoTerminal& cable : cables_) permissions(cable.Path(), std::filesystem::perms::all);
  }

  /// All that come within a minute.
  std::vector<std::string> Messages() {
    std::vector<std::string> messages;
    for (int second = 0; second < 60; ++second) {
      RunFor(1s);
      for (; Screen().Front<MessageDialog>(); Screen().Press(Key::Enter)) {
        Screen().ExpectTidy("refused-port-" + std::to_string(messages.size()));
        messages.push_back(testing::PrintToString(Screen().Texts()));
      }
    }
    return messages;
  }

 private:
  std::vector<PseudoTerminal> cables_;
};

TEST_F(RefusedPort, IsNamedOnceWithTheReasonWhenItIsTheReceiversOrBringsCorrections) {
  for (const char* port : {"COM1:", "COM3:"}) ASSERT_TRUE(Registry::Instance().AddActiveDriver(port));
  ASSERT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, "ComPort", "COM3:"));
  ASSERT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, "ModeIndex", "1"));
  const auto refusal = [](const std::string& port, const std::string& reason) {
    return ContainsRegex("Cannot open.*COM port.*" + port + ".*" + reason);
  };
  UseCorrections();
  ObeyPermissionsIn([&] {
    beforeStart = {};
    Map("COM1:", Device::Refuses);
    Map("GPS2:", Device::Refuses);
    Map("COM3:", Device::IsUnplugged);
    StartAtPage();
    EXPECT_THAT(Messages(), UnorderedElementsAre(refusal("GPS2:", "Permission denied"), refusal("COM3:", "No such")));

    Map("GPS2:", Device::IsUnplugged);
    Map("COM3:", Device::IsThere);
    StartAtPage();
    EXPECT_THAT(Messages(), ElementsAre(refusal("GPS2:", "No such")));

    Map("GPS2:", Device::IsThere);
    StartAtPage();
    RunFor(5s);
    UnplugAll();
    EXPECT_THAT(Messages(), IsEmpty());

    Exit();
  });
}

TEST_F(RefusedPort, BringsCorrectionsOnlyInAModeThatUsesThem) {
  ASSERT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, "ModeIndex", "1"));
  ASSERT_TRUE(Registry::Instance().AddActiveDriver("COM1:"));
  Map("COM1:", Device::IsUnplugged);
  StartAtPage();
  EXPECT_THAT(Messages(), IsEmpty());
  Exit();

  UseCorrections();
  StartAtPage();
  EXPECT_THAT(Messages(), ElementsAre(ContainsRegex("COM1:.*No such")));
}

TEST_F(RefusedPort, IsNamedOnceWhenNmeaOutputWasToGoThere) {
  ObeyPermissionsIn([&] {
    for (const char* reason : {"names no device for COM4:", "COM4:.*Permission denied"}) {
      WithStoredData([] {
        WriteSettings(setting::NmeaOutputOn, true);
        WriteSettings(setting::NmeaPortName, "COM4:");
      });
      StartAtPage();
      EXPECT_THAT(Messages(), ElementsAre(ContainsRegex(reason)));
      Exit();
      Map("COM4:", Device::Refuses);
    }
  });
}

TEST_F(RefusedPort, IsNoMatterAnyMoreOnceItOpens) {
  WithStoredData([] {
    WriteSettings(setting::NmeaOutputOn, true);
    WriteSettings(setting::NmeaPortName, "COM4:");
  });
  ObeyPermissionsIn([&] {
    Map("COM4:", Device::Refuses);
    StartAtPage();
    RunFor(1s);
    Grant();
    EXPECT_THAT(Messages(), IsEmpty());

    beforeStart = {};
    for (const char* port : {"COM4:", "GPS2:"}) Map(port, Device::Refuses);
    StartAtPage();
    RunFor(10s);
    Screen().ExpectTexts({"Cannot open"});
    RaiseNoSdCardAlarm();
    RunFor(1s);
    ASSERT_TRUE(Screen().Front<AlarmPopup>());
    Grant();
    EXPECT_TRUE(Eventually([&] {
      Screen().Refresh();
      return !TheDesktop().FindWindow<MessageDialog>();
    })) << "behind the alarm";
  });
}

TEST_F(RefusedPort, IsNamedOnceWhenNmeaOutputIsSentThereInTheSetup) {
  WithStoredData([] {
    WriteSettings(setting::NmeaOutputOn, true);
    WriteSettings(setting::NmeaPortName, "COM4:");
  });
  Map("COM4:", Device::IsThere);
  Map("COM1:", Device::IsUnplugged);
  StartAtPage();
  OpenFromMenu("Setup");
  Choose({"NMEA output", "Port", "COM1:"});
  EXPECT_THAT(Messages(), ElementsAre(ContainsRegex("COM1:.*No such")));
}

TEST_F(RefusedPort, IsNamedOnceWithTheSlipInTheRegistry) {
  const std::string receiver = "[Ports]\nGPS2: = unplugged\n";
  const std::string corrections = "[Software\\Korvane\\DGPSConfiguration]\nModeIndex = 1\nComPort = ";
  const std::pair<std::string, std::string> cases[] = {
      {"[Ports]\n", "registry.ini names no device for GPS2:"},  // as after the first start
      {receiver + "GPS2: = /dev/ttyUSB0", "registry.ini:3: GPS2: is given twice"},
      {receiver + corrections + "COM3", "registry.ini has no data port COM3 under"},
      {receiver + "COM3: = unplugged\n" + corrections + "COM3:", "registry.ini has no data port COM3: under"},
      {receiver + "[Drivers\\Active]\nCOM3: = x\n" + corrections + "COM3:", "registry.ini names no device for COM3:"},
  };
  beforeStart = {};
  UseCorrections();
  for (const auto& [registry, reason] : cases) {
    test::WriteText(Root() / "registry.ini", registry);
    StartAtPage();
    EXPECT_THAT(Messages(), Contains(ContainsRegex("COM port.*" + reason)).Times(1)) << registry;
  }
}

}  // namespace
}  // namespace plotvista::test
