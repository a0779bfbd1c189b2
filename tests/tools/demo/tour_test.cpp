#include "tools/demo/tour.h"

#include <gmock/gmock.h>

#include <future>
#include <sstream>

#include "platform/registry.h"
#include "platform/serial/serial_port.h"
#include "tests/support/device/test_device.h"

namespace plotvista::test {
namespace {

TEST(Tour, ThatCannotGetAFixSaysAtOnceWhichPortIsMissing) {
  for (const std::string missing : {"GPS2:", "COM2:"}) {
    TestDevice device;
    Registry& registry = Registry::Instance();
    ASSERT_TRUE(registry.Write(kDgpsConfigurationKey, "ComPort", "COM2:"));
    const PseudoTerminal receiver = device.PlugIn(kReceiverPortName), corrections = device.PlugInDataPort("COM2:");
    ASSERT_TRUE(registry.MapPort(missing, "/dev/not-plugged-in"));

    std::ostringstream log;
    const auto play = [&] { return demo::PlayTour(device.Root() / "pictures", log); };
    std::future<Result<void>> tour = std::async(std::launch::async, play);
    ASSERT_TRUE(device.AdvanceUntil([&] { return tour.wait_for(Milliseconds(0)) == std::future_status::ready; }));
    const Result<void> played = tour.get();
    ASSERT_FALSE(played);
    EXPECT_THAT(played.Error().message, testing::HasSubstr("cannot open " + missing));
  }
}

}  // namespace
}  // namespace plotvista::test
