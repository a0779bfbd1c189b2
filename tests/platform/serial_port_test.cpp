#include <gmock/gmock.h>

#include <algorithm>
#include <numeric>

#include "platform/threads/thread.h"
#include "tests/platform/uart_queue.h"
#include "tests/support/device/test_device.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using test::ReadUntil;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

class SerialPortThreads : public ::testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(port_.Open("GPS2:")); }

  std::string Receive(std::size_t count, const std::stop_token& stop = {}) {
    Bytes bytes(count);
    std::size_t done = 0;
    while (done < count) {
      const std::size_t more = port_.Read(MutableByteSpan(bytes).subspan(done), 5s, stop).value();
      if (more == 0) break;
      done += more;
    }
    return std::string(AsText(bytes).substr(0, done));
  }

  test::TestDevice device_;
  std::optional<PseudoTerminal> peer_ = device_.PlugIn("GPS2:");
  SerialPort port_;
};

TEST_F(SerialPortThreads, CarriesEveryByteValueBothWays) {
  Bytes all(256);
  std::iota(all.begin(), all.end(), 0);
  ASSERT_TRUE(peer_->Write(all));
  EXPECT_EQ(Receive(all.size()), AsText(all));
  ASSERT_TRUE(port_.Write(all));
  EXPECT_EQ(ReadUntil(*peer_, "\xFF"), AsText(all));
}

TEST_F(SerialPortThreads, CountsAndPurgesInput) {
  ASSERT_TRUE(peer_->Write(AsBytes("stale")));
  ASSERT_TRUE(test::Eventually([&] { return port_.QueuedInput() == 5; }));
  port_.Purge(PortQueues::Input);
  ASSERT_TRUE(peer_->Write(AsBytes("fresh")));
  EXPECT_EQ(Receive(5), "fresh");
}

TEST_F(SerialPortThreads, BlockedReadEndsOnStopOrTimeOut) {
  const auto read = [&](const std::stop_token& stop) { EXPECT_EQ(Receive(1, stop), ""); };
  {
    const Thread stopped("stopped", read);
    EXPECT_FALSE(stopped.Wait(10ms));
  }
  const Thread timed("timed", read);
  EXPECT_TRUE(device_.AdvanceUntil([&] { return timed.Wait(0s); }, 1s));
  EXPECT_GE(TheClock().Now(), 5s);

  const Thread inRealTime("real", [&](const std::stop_token& stop) {
    std::uint8_t byte[1];
    EXPECT_EQ(peer_->Read(byte, 1h, stop), 0U);
  });
  EXPECT_FALSE(inRealTime.Wait(10ms));
}

TEST_F(SerialPortThreads, SurvivesTheOtherEndGoingAndComingBack) {
  ASSERT_TRUE(port_.SetBaudRate(57600));
  const Thread reader("reader", [&](const std::stop_token& stop) { EXPECT_EQ(Receive(4, stop), "back"); });
  peer_.reset();
  EXPECT_FALSE(reader.Wait(10ms));
  EXPECT_FALSE(port_.Write(AsBytes("lost\n")));
  EXPECT_TRUE(port_.IsOpen());
  EXPECT_FALSE(port_.IsConnected());
  EXPECT_TRUE(port_.SetBaudRate(38400));
  EXPECT_FALSE(port_.SetBaudRate(12345));

  peer_.emplace(device_.PlugIn("GPS2:"));
  ASSERT_TRUE(peer_->Write(AsBytes("back")));
  EXPECT_TRUE(reader.Wait(30s));
  EXPECT_EQ(peer_->BaudRate(), 38400);
  ASSERT_TRUE(port_.Write(AsBytes("hello\n")));
  EXPECT_EQ(ReadUntil(*peer_), "hello\n");
}

TEST_F(SerialPortThreads, WritesThatNobodyReadsDoNotHoldUpTheWriter) {
  const Bytes flood(1 << 20);
  {
    const Thread writer("writer", [&](const std::stop_token& stop) { EXPECT_FALSE(port_.Write(flood, stop)); });
    EXPECT_FALSE(writer.Wait(10ms));
  }
  EXPECT_FALSE(port_.Write(flood));
}

TEST_F(SerialPortThreads, AWriteWaitsForAsLongAsTheLineSends) {
  test::uartQueue = 30;
  const Thread writer("writer",
                      [&](const std::stop_token& stop) { EXPECT_TRUE(port_.Write(AsBytes("late\n"), stop)); });
  while (--test::uartQueue > 0) {
    device_.Advance(1s);
    EXPECT_FALSE(writer.Wait(40ms));
  }
  EXPECT_EQ(ReadUntil(*peer_), "late\n");
}

TEST_F(SerialPortThreads, ALineThatStandsStillHoldsUpNeitherAChangeNorTheClosing) {
  const SystemClock sinceStart;
  test::uartQueue = 100;
  EXPECT_TRUE(port_.SetBaudRate(4800));
  test::uartQueue = 100;
  port_.Close();
  EXPECT_LT(sinceStart.Now(), 5s);
  EXPECT_EQ(test::uartQueue, 0);
}

TEST_F(SerialPortThreads, ConfirmedSettingsLeaveQueuedOutputAlone) {
  test::uartQueue = 100;
  EXPECT_TRUE(port_.Configure(9600, 0, 0, 8));  // One stop bit and one and a half are the same to the line.
  EXPECT_EQ(test::uartQueue.exchange(0), 100);
}

TEST_F(SerialPortThreads, AChangeDoesNotWaitForAWriteThatIsStuck) {
  const Thread writer("writer", [&](const std::stop_token& stop) { port_.Write(Bytes(1 << 20), stop); });
  EXPECT_FALSE(writer.Wait(10ms));
  EXPECT_TRUE(port_.SetBaudRate(4800));
  EXPECT_EQ(peer_->BaudRate(), 4800);
}

TEST_F(SerialPortThreads, WaitsForAPortThatIsRefused) {
  SerialPort later;
  ASSERT_TRUE(later.OpenOrAwait("GPS2:"));
  EXPECT_FALSE(later.IsConnected());
  EXPECT_TRUE(later.SetBaudRate(57600));
  port_.Close();
  EXPECT_TRUE(later.IsConnected());
  EXPECT_EQ(peer_->BaudRate(), 57600);
}

TEST_F(SerialPortThreads, SaysOnceWhenAReturningDeviceRefusesItsSettings) {
  ASSERT_TRUE(port_.SetBaudRate(4800));
  peer_.reset();
  ASSERT_FALSE(port_.Write(AsBytes("lost")));
  peer_.emplace(device_.PlugIn("GPS2:"));
  test::uartRefusesSettings = true;
  testing::internal::CaptureStderr();
  EXPECT_FALSE(port_.IsConnected());
  EXPECT_FALSE(port_.IsConnected());
  const std::string errors = testing::internal::GetCapturedStderr();
  test::uartRefusesSettings = false;
  EXPECT_THAT(errors, HasSubstr("cannot set up GPS2:"));
  EXPECT_EQ(std::ranges::count(errors, '\n'), 1);
  EXPECT_TRUE(port_.IsConnected());
}

TEST_F(SerialPortThreads, KeepsItsSettingsWhenAChangeFails) {
  EXPECT_TRUE(port_.Configure(4800, 2, -1, 7));
  EXPECT_FALSE(port_.Configure(12345, 256, 3, 4));
  EXPECT_TRUE(port_.Open("GPS2:"));
  EXPECT_EQ(port_.Settings(), (LineSettings{4800, Parity::Even, StopBits::OneAndAHalf, 7}));
  EXPECT_EQ(peer_->BaudRate(), 4800);
}

TEST_F(SerialPortThreads, SaysWhyItCannotOpen) {
  SerialPort other;
  EXPECT_THAT(other.Open("GPS2:").Error().message, HasSubstr("in use"));
  EXPECT_THAT(other.Open("COM7:").Error().message, HasSubstr("no device for COM7:"));
  EXPECT_THAT(other.Open("COM7:", "/dev/null").Error().message, HasSubstr("not a serial port"));
  port_.Close();
  EXPECT_EQ(port_.Read({}, 0s), std::nullopt);
  EXPECT_TRUE(other.Open("GPS2:"));
}

TEST(NmeaComPort, IsOfferedOnFreeRealPortsOnly) {
  test::TestDevice device;
  const PseudoTerminal cables[] = {device.PlugIn("COM1:"), device.PlugIn("COM3:"), device.PlugIn("COM4:"),
                                   device.PlugIn("COM9:")};
  ASSERT_TRUE(Registry::Instance().AddActiveDriver("COM4:", kVirtualSerialDriver));
  EXPECT_THAT(ListFreeComPorts(), ElementsAre(3, 9));
  EXPECT_TRUE(OpenNmeaComPort("COM3:"));
  EXPECT_THAT(ListFreeComPorts(), ElementsAre(9));
}

}  // namespace
}  // namespace plotvista
