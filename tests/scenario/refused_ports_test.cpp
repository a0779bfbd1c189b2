// Serial ports that the user may not open, as on most machines until somebody grants it.

#include <gmock/gmock.h>

#include "platform/registry.h"
#include "shell/screens/message_boxes.h"
#include "tests/scenario/unit.h"
#include "tests/support/storage/file_rights.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

enum class Device { Refuses, IsUnplugged, IsALinkToNothing };

struct RefusedPort : testing::Test, Unit {
  void Map(std::string_view port, Device device) {
    cables_.push_back(PlugIn(port));
    const std::filesystem::path path = cables_.back().Path();
    if (device == Device::Refuses) return permissions(path, std::filesystem::perms::none);
    cables_.pop_back();
    const std::filesystem::path link = Root() / ("port-" + std::string(port.substr(0, 4)));
    if (device == Device::IsALinkToNothing) create_symlink(path, link);
    ASSERT_TRUE(Registry::Instance().MapPort(port, link));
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
    return testing::ContainsRegex("Cannot open.*COM port.*" + port + ".*" + reason);
  };
  ObeyPermissionsIn([&] {
    Map("GPS2:", Device::Refuses);
    Map("COM1:", Device::Refuses);
    Map("COM3:", Device::IsUnplugged);
    StartAtPage();
    EXPECT_THAT(Messages(), ElementsAre(refusal("GPS2:", "Permission denied")));

    Map("GPS2:", Device::IsUnplugged);
    Map("COM3:", Device::Refuses);
    StartAtPage();
    EXPECT_THAT(Messages(), ElementsAre(refusal("COM3:", "Permission denied")));

    Map("GPS2:", Device::IsALinkToNothing);
    StartAtPage();
    EXPECT_THAT(Messages(), testing::UnorderedElementsAre(refusal("GPS2:", "No such file"), refusal("COM3:", "Perm")));

    beforeStart = {};
    test::WriteText(Root() / "registry.ini", "[Ports]\n");  // as after the first start
    ASSERT_TRUE(Registry::Instance().Load());
    StartAtPage();
    EXPECT_THAT(Messages(), ElementsAre(refusal("registry.ini", "no device for GPS2:")));
    Exit();
  });
}

}  // namespace
}  // namespace plotvista::test
