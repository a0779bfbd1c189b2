// All that writes to a port, over a line that really has a speed.

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

#include "base/text.h"
#include "core/store/route_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/store/track_log.h"
#include "platform/registry.h"
#include "tests/receiver/host/host_fixture.h"
#include "tests/support/device/paced_line.h"
#include "tests/support/receiver/receiver_rig.h"
#include "tests/support/shell_command.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr int kSlowestBaudRate = 1200;
constexpr int kFactoryBaudRate = 9600;

/// Whole sentences, without their ends. A last one that is still on its way is left out.
Lines SentencesIn(std::string_view stream) {
  Lines sentences;
  stream = stream.substr(0, stream.rfind('\n') + 1);
  for (const std::string_view line : Split(stream, '\n')) {
    if (line.empty()) continue;
    EXPECT_TRUE(HasValidNmeaChecksum(line) && line.starts_with('$') && line.ends_with('\r')) << line;
    sentences.emplace_back(line.substr(0, line.find('*')));
  }
  return sentences;
}

class SlowLineThreads : public HostFixture, public testing::WithParamInterface<int> {
 protected:
  SlowLineThreads() {
    WriteSettings(setting::NmeaPortBaud, GetParam());
    TheDataPorts().LinkPort()->Configure(GetParam(), -1, -1, -1);
  }

  void StartNmeaOutput() {
    WriteSettings(setting::NmeaOutputOn, true);
    TheNmeaOutput().ApplySettings();
    nmea_.emplace("NMEA output", TheNmeaOutput());
  }

  /// What the line still carries up to "END", after what it has `carried`.
  Lines UpToEnd(const std::string& carried = {}) { return SentencesIn(carried + line_.CarryUntil(WithChecksum(kEnd))); }

  /// Lets that many seconds pass with a fix in each. Gives what the line carries.
  std::string Navigate(int seconds) {
    std::string carried;
    for (int second = 0; second < seconds; ++second) {
      DeliverFix(Degrees(49, 2));
      SignalNmeaOutput();
      carried += line_.Carry(1s);
    }
    return carried;
  }

  PacedLine line_{*this, *cable_};
  std::optional<Thread> nmea_;
};

INSTANTIATE_TEST_SUITE_P(BaudRates, SlowLineThreads, testing::Values(kSlowestBaudRate, kFactoryBaudRate));

/// Several times what the queues of the system hold.
constexpr int kCount = 1000;

TEST_P(SlowLineThreads, EachDownloadArrivesWhole) {
  std::vector<int> slots;
  for (int i = 0; i < kCount; ++i) {
    slots.push_back(AddTestWaypoint(Format("W%03d", i), Degrees(0.01 * i, 2)));
    AppendTrackPoint({.position = Degrees(0.01 * i, 2), .time = kStartTime + i});
  }
  for (int route = 0; route < kRouteCount; ++route)
    AddTestRoute(route, {slots.begin(), slots.begin() + kMaxRoutePoints});

  const std::pair<std::string, std::size_t> downloads[] = {
      {"WAY", kCount}, {"TRA,2", kCount}, {"ROU", kRouteCount * (kMaxRoutePoints + 1) / 2}};
  for (const auto& [command, count] : downloads) {
    Say("$PQVWCMD," + command);
    const Lines sentences = UpToEnd();
    ASSERT_EQ(sentences.size(), count + 1) << command;
    EXPECT_EQ(sentences.back(), kEnd);
  }
}

TEST_P(SlowLineThreads, AHostThatPausesGetsTheRest) {
  for (int i = 0; i < kCount; ++i) AddTestWaypoint(Format("W%03d", i), Degrees(0.01 * i, 2));
  Say("$PQVWCMD,WAY");
  const std::string carried = line_.Carry(2s);
  const Duration end = Time().Now() + 2s;  // A pseudo-terminal has room again only once 4 kB have been read.
  ASSERT_TRUE(AdvanceUntil([&] { return Time().Now() >= end; }));
  EXPECT_EQ(UpToEnd(carried).size(), kCount + 1);
}

TEST_P(SlowLineThreads, AHostThatStopsReadingLearnsThatItHasNotAll) {
  for (int i = 0; i < kCount; ++i) {
    AddTestWaypoint(Format("W%03d", i), Degrees(0.01 * i, 2));
    AppendTrackPoint({.position = Degrees(0.01 * i, 2), .time = kStartTime + i});
  }
  for (const std::string command : {"WAY", "TRA"}) {
    Say("$PQVWCMD," + command);
    const std::string carried = line_.Carry(2s);
    const Duration end = Time().Now() + 200s;
    ASSERT_TRUE(AdvanceUntil([&] { return Time().Now() >= end; }, 1s));
    const Lines sentences = SentencesIn(carried + line_.CarryUntil(WithChecksum(kUnable)));
    EXPECT_LT(sentences.size(), kCount) << command;
    EXPECT_EQ(sentences.back(), kUnable) << command;
  }
}

TEST_P(SlowLineThreads, NmeaIsWholeAndNew) {
  StartNmeaOutput();
  std::string cutOff;
  int heard = 0;
  for (int second = 0; second < 40; ++second) {
    const std::string now = cutOff + Navigate(1);
    cutOff = now.substr(now.rfind('\n') + 1);
    for (const std::string& sentence : SentencesIn(now)) {
      if (!sentence.starts_with("$GPGGA,1200")) continue;
      ++heard;
      constexpr int kStartedBeforeNoon = 18;
      EXPECT_LE(second - kStartedBeforeNoon - std::stoi(sentence.substr(11, 2)), 5) << sentence;
    }
  }
  EXPECT_GE(heard, GetParam() == kSlowestBaudRate ? 5 : 20);
}

TEST_P(SlowLineThreads, NothingComesBetweenTheBlocksOfAFile) {
  StartNmeaOutput();
  EXPECT_THAT(Navigate(4), HasSubstr("$GPRMC"));

  WriteText(PathOf("A.BIN"), std::string(2000, 'x'));
  Say("$PQVWCMD,FIL,DOWNLOAD,A.BIN");
  ASSERT_TRUE(Eventually([] { return IsAlarmActive(AlarmType::AlarmFileTransfer); }));
  line_.Carry(10s);  // A round of sentences may still be on its way.
  EXPECT_THAT(Navigate(3), IsEmpty());
  Write("C");
  for (const int block : {1, 2}) {
    const std::string carried = Navigate(12);
    EXPECT_EQ(carried.size(), 1029U);
    EXPECT_EQ(carried.substr(0, 4), (std::string{'\x02', char(block), char(~block), 'x'}));
    Write("\x06");
  }
  EXPECT_EQ(Navigate(2), "\x04");
  Write("\x06");
  EXPECT_THAT(Navigate(4), HasSubstr("$GPRMC"));
}

TEST_P(SlowLineThreads, AcknowledgementsHaveTimeToComeBack) {
  for (int i = 0; i < 10; ++i) AddTestWaypoint(Format("W%03d", i), Degrees(0.01 * i, 2));
  Say("$PQVWCMD,HANDON");
  StartNmeaOutput();
  Say("$PQVWCMD,WAY");
  int waypointSentences = 0;
  std::string unread;
  for (int second = 0; second < 90 && unread.find(kEnd) == std::string::npos; ++second) {
    unread += Navigate(1);
    for (std::size_t end = unread.find('\n'); end != std::string::npos; end = unread.find('\n')) {
      const std::string sentence = unread.substr(0, end + 1);
      if (sentence.starts_with(kEnd)) break;
      unread.erase(0, end + 1);
      if (!sentence.starts_with("$PQVWWPL")) continue;
      ++waypointSentences;
      Say(Format("$PQVWCSM,%02X", ComputeNmeaChecksum(sentence)));
    }
  }
  EXPECT_THAT(unread, HasSubstr(kEnd));
  EXPECT_EQ(waypointSentences, 10) << "a sentence was sent again";
}

/// Too slow for the eight satellites of the test's sky each second, as 1200 baud is for twelve.
constexpr int kSlowRadioBaudRate = 600;

class SlowRadioThreads : public testing::TestWithParam<int> {};

INSTANTIATE_TEST_SUITE_P(BaudRates, SlowRadioThreads, testing::Values(kSlowRadioBaudRate, kFactoryBaudRate));

TEST_P(SlowRadioThreads, RoversGetWholeNewFrames) {
  TestCore core;
  ReceiverRig rig(core);
  PseudoTerminal radio = core.PlugInDataPort("COM1:");
  ASSERT_TRUE(Registry::Instance().Write(kRadioConfigurationKey, "RadioBaud", std::to_string(GetParam())));
  HostLink link({});
  Positioning positioning({.host = link, .pace = {&rig, engine::Scheduling::LockStep}});
  rig.PlugIn({.track = sky::StandAt(sky::PlaceAt(48.5, -11.25, 500))});
  positioning.Start();
  ASSERT_TRUE(rig.RunUntil([] { return HasStatus(Status::PositionAvailable); }));
  TheBaseOutput().StartBaseCorrectionOutput();

  PacedLine line(core, radio);
  std::string stream;
  std::vector<std::pair<std::size_t, double>> arrivals;  // The size of the stream, and the second of the week.
  for (int second = 0; second < 60; ++second) {
    const Duration start = core.Time().Now();
    ASSERT_TRUE(rig.RunFor(1s));
    stream += line.Take(core.Time().Now() - start);
    arrivals.emplace_back(stream.size(), GetGpsTime().seconds);
  }

  std::map<int, int> counts;
  std::size_t end = 0;
  const std::string decoded = RunCommand({"gpsdecode"}, stream).output;
  for (const std::string_view text : Split(Trim(decoded), '\n')) {
    const nlohmann::json frame = nlohmann::json::parse(text);
    constexpr std::size_t kHeaderAndCrc = 6;
    end += frame["length"].get<std::size_t>() + kHeaderAndCrc;
    ++counts[frame["type"]];
    const auto arrival = std::ranges::lower_bound(arrivals, end, {}, &std::pair<std::size_t, double>::first);
    if (frame["type"] != 1002 || arrival == arrivals.end()) continue;
    EXPECT_LE(arrival->second - frame["tow"].get<double>() / 1000, 4) << text;
  }
  EXPECT_GE(stream.size(), end);
  EXPECT_LT(stream.size(), end + 300) << "bytes that are no frame";
  EXPECT_GE(counts[1002], GetParam() == kSlowRadioBaudRate ? 15 : 55);
  EXPECT_GE(counts[1006], 3);
  EXPECT_GE(counts[1008], 1);
}

}  // namespace
}  // namespace plotvista::test
