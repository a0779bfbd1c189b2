#include <gmock/gmock.h>

#include "engine/common/log/engine_log_writer.h"
#include "tests/support/engine_log/captured_log.h"
#include "tests/support/temp_folder.h"

namespace plotvista::engine {
namespace {

using testing::ElementsAre;
using testing::Pair;

TEST(EngineLog, DropsALineOfMoreThan128Characters) {
  test::CapturedLog captured;
  captured.Log().EngineLogRtcm("%128d", 1);
  captured.Log().EngineLogRtcm("%129d", 2);
  EXPECT_EQ(captured.Text(LogChannel::Rtcm), std::string(127, ' ') + "1");
}

class LogWriterThreads : public testing::Test {
 protected:
  std::string CloseAndRead() {
    writer.Close();
    return test::ReadText(path);
  }

  /// Channel and data of each block.
  std::vector<std::pair<int, std::string>> CloseAndReadBlocks() {
    const std::string text = CloseAndRead();
    std::vector<std::pair<int, std::string>> blocks;
    int channel = 0, length = 0;
    for (std::size_t at = 0; at < text.size(); at += length) {
      if (std::sscanf(text.substr(at, 30).c_str(), "\r\nWRITE: %d %d", &channel, &length) != 2) {
        ADD_FAILURE() << "no stamp at " << at;
        break;
      }
      at = text.find(") ", at) + 2;
      blocks.emplace_back(channel, text.substr(at, length));
    }
    return blocks;
  }

  test::TempFolder folder;
  const std::filesystem::path path = folder / "engine.log";
  std::uint32_t tick = 5000;
  EngineLogWriter writer{[this] { return tick; }};
  EngineLog log{writer};
};

TEST_F(LogWriterThreads, OnlyWhatIsLoggedWhileTheFileIsOpenReachesIt) {
  EXPECT_FALSE(writer.Open(folder / "missing/engine.log"));
  log.Print("early");
  ASSERT_TRUE(writer.Open(path));
  writer.SetChannels({.roverBytes = false});
  log.EngineLogBytes(LogChannel::RoverBytes, AsBytes("switched off"));
  log.LogFilterEvent(ObservationType::Code2, SvIndex(4));
  EXPECT_EQ(CloseAndRead(), "\r\nWRITE: 1 25 {0 0 32767} [5000] (2) [TT code2  outlier :  5]\n");
}

TEST_F(LogWriterThreads, GathersForASecondAndSendsLongDataAlone) {
  ASSERT_TRUE(writer.Open(path));
  const std::string large(3000, 'x');
  log.Print("a");
  tick += 1000;
  log.Print("b");
  log.EngineLogBytes(LogChannel::RawOutput, AsBytes("short"));
  log.EngineLogBytes(LogChannel::RawOutput, AsBytes(large));
  log.EngineLogBytes(LogChannel::BaseOutput, AsBytes("base"));
  log.EngineLogBytes(LogChannel::RawOutput, AsBytes(std::string(40000, 'y')));  // More than the ring holds.
  tick += 1;
  log.Print("c");
  EXPECT_THAT(CloseAndReadBlocks(),
              ElementsAre(Pair(2, "short"), Pair(2, large), Pair(9, "base"), Pair(1, "ab"), Pair(1, "c")));
}

TEST_F(LogWriterThreads, BlocksStayWholeWhileThreadsWrapTheRing) {
  ASSERT_TRUE(writer.Open(path));
  {
    std::vector<std::jthread> threads;
    for (const LogChannel channel : {LogChannel::RoverBytes, LogChannel::General, LogChannel::Rtcm}) {
      threads.emplace_back([this, channel] {
        const std::string data(100, static_cast<char>('0' + static_cast<int>(channel)));
        for (int i = 0; i < 2000; ++i) log.EngineLogBytes(channel, AsBytes(data));
      });
    }
  }
  const auto blocks = CloseAndReadBlocks();
  EXPECT_GE(blocks.size(), 15u);
  for (const auto& [channel, data] : blocks) ASSERT_EQ(data, std::string(2000, static_cast<char>('0' + channel)));
}

}  // namespace
}  // namespace plotvista::engine
