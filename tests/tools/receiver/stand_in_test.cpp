#include <gmock/gmock.h>

#include "platform/process.h"
#include "platform/serial/serial_port.h"
#include "tests/support/rinex/rinex_writer.h"
#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/receiver/feed_options.h"
#include "tools/receiver/terminal_server.h"

namespace plotvista::standin {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

const std::string kAck = "$DUROV,ACK*3F\r\n";
const std::string kNak = EncodeTextMessage(ReceiverMessageType::Nak);

std::unique_ptr<Feed> Standing() {
  return std::move(
      *MakeFeed({.points = {"43.7,7.4,90"}, .basePoint = "43.71,7.4,90", .duration = 3}, sky::kSaturdayNoon));
}

std::string Ask(StandInReceiver& receiver, const std::string& command) {
  return std::string(AsText(receiver.Receive(AsBytes(command + "\r\n"))));
}

/// The stream must be nothing but whole messages with good checksums.
std::vector<ByteSpan> SplitMessages(ByteSpan stream) {
  std::vector<ByteSpan> messages;
  while (!stream.empty()) {
    const ReceiverMessageType type = IdentifyMessage(stream);
    const ReceiverMessageKind& kind = MessageKindOf(type);
    messages.push_back(stream.first(kind.IsBinary() ? kind.MessageSize() : AsText(stream).find('\n') + 1));
    EXPECT_TRUE(PassesChecksum(type, messages.back()));
    stream = stream.subspan(messages.back().size());
  }
  return messages;
}

/// Each run of messages of one type counts once.
std::string Codes(ByteSpan stream) {
  std::string codes;
  for (const ByteSpan message : SplitMessages(stream)) {
    const std::string code = std::string(MessageKindOf(IdentifyMessage(message)).Code()) + ' ';
    if (!codes.ends_with(code)) codes += code;
  }
  return codes;
}

TEST(StandInReceiver, AnswersCommandsAndRefusesWhatItDoesNotKnow) {
  StandInReceiver receiver(Standing(), {.baudRate = 9600});
  const std::pair<std::string, std::string> dialogue[] = {
      {"noise$PQ$PQZXQ,PRT", "$DUROV,PRT,A,5*54\r\n"},
      {"$DIRAD,NME,ALL,A,OFF", kAck},
      {"$DIRAD,SPD,A,8", ""},
      {"$PQZXQ,PRT", "$DUROV,PRT,A,8*59\r\n"},
      {"$DIRAD,SBA,MAN,35,48", kAck},
      {"$PQZXQ,SBA", EncodeTextMessage(ReceiverMessageType::Sba, "MAN,35,48")},
      {"$DIRAD,SBA,AUT,COR", kAck},
      {"$PQZXQ,SBA", "$DUROV,SBA,AUT,COR*38\r\n"},
      {"$DIRAD,SPD,A,10", kNak},
      {"$DIRAD,NME,XYZ,A,ON", kNak},
      {"$DIRAD,NME,MCA,B,ON", kNak},
      {"$PQZXQ,PRT*00", kNak},
      {"$PQZXQ,PRT" + std::string(600, ','), ""},
  };
  for (const auto& [command, reply] : dialogue) EXPECT_EQ(Ask(receiver, command), reply) << command;
  EXPECT_EQ(Codes(AsBytes(Ask(receiver, "$PQZXQ,ION"))), "ION ");
}

TEST(StandInReceiver, SendsOnlyWhatIsSwitchedOn) {
  StandInReceiver receiver(std::move(*MakeFeed({.points = {"43.7,7.4,90"}}, sky::kSaturdayNoon)));
  EXPECT_EQ(Codes(receiver.NextEpoch().messages), "");
  for (const std::string code : {"SNV", "SNW", "POS", "PBN", "MCA", "DAT", "INF", "ZDA", "OBI", "A2D", "ION"}) {
    EXPECT_EQ(Ask(receiver, "$DIRAD,NME," + code + ",A,ON"), kAck);
  }
  EXPECT_EQ(Codes(receiver.NextEpoch().messages), "ZDA POS MCA PBN SNV ION OBI A2D ");
  Ask(receiver, "$DIRAD,NME,OBI,A,OFF");
  EXPECT_EQ(Codes(receiver.NextEpoch().messages), "ZDA POS MCA PBN A2D ");
  Ask(receiver, "$DIRAD,INI,8,8,,,1,");
  EXPECT_EQ(Codes(receiver.NextEpoch().messages), "");
}

TEST(StandInReceiver, TheAlmanacPutsSatellitesWhereTheyAre) {
  StandInReceiver receiver(Standing());
  const std::string reply = Ask(receiver, "$PQZXQ,ALM,A");
  const std::vector<ByteSpan> sentences = SplitMessages(AsBytes(reply));
  EXPECT_EQ(sentences.size(), 31u);
  const sky::Navigation navigation = sky::SimulatedSky().Broadcast(sky::kSaturdayNoon);
  for (const ByteSpan sentence : sentences) {
    const AlmMessage alm = ParseAlm(AsText(sentence));
    const sky::Ephemeris coarse{.toe = sky::AtWeek(alm.week, std::chrono::seconds(std::lround(alm.referenceTime))),
                                .sqrtA = alm.sqrtA,
                                .eccentricity = alm.eccentricity,
                                .m0 = alm.m0 * kPi,
                                .omega = alm.omega * kPi,
                                .omega0 = alm.omega0 * kPi,
                                .omegaDot = alm.omegaDot * kPi,
                                .i0 = alm.inclination * kPi};
    const sky::Ecef exact =
        ComputeSatellite(*navigation.Find(alm.prn, sky::kSaturdayNoon), sky::kSaturdayNoon).position;
    EXPECT_LT(Length(ComputeSatellite(coarse, sky::kSaturdayNoon).position - exact), 1000);
  }
}

/// What arrives until it holds `end`, or until a generous time-out.
std::string ReadUntil(SerialPort& port, std::string_view end) {
  std::string text;
  std::uint8_t byte = 0;
  while (!text.ends_with(end) && port.Read({&byte, 1}, 20s) == 1u) text += static_cast<char>(byte);
  return text;
}

TEST(TerminalServer, HearsOnlyItsOwnLineSpeedAndKeepsThePace) {
  const test::TempFolder folder;
  const SystemClock realTime;
  ManualClock clock;
  std::vector<std::string> heard;
  StandInReceiver receiver(Standing(), {.baudRate = 9600, .onCommand = [&](auto line) { heard.emplace_back(line); }});
  TerminalServer server(receiver, clock, {.speed = 2, .delay = 1s, .waitForHost = true},
                        std::move(*PseudoTerminal::Create(folder / "gps")),
                        std::move(*PseudoTerminal::Create(folder / "base")));
  SerialPort host(realTime);
  SerialPort radio(realTime);
  ASSERT_TRUE(host.Open("GPS2:", folder / "gps") && radio.Open("COM3:", folder / "base"));
  const auto send = [&](int baudRate, std::string_view command) {
    host.SetBaudRate(baudRate);
    host.Write(AsBytes(std::string(command) + "\r\n"));
    server.Poll();
  };

  send(57600, "$PQZXQ,SBA");
  send(9600, "$DIRAD,SPD,A,8");
  clock.Advance(1h);
  send(57600, "$DIRAD,NME,MCA,A,ON");
  EXPECT_THAT(heard, testing::ElementsAre("$DIRAD,SPD,A,8", "$DIRAD,NME,MCA,A,ON"));
  EXPECT_EQ(ReadUntil(host, "\n"), kAck);

  const auto epochsAfter = [&](Duration time) {
    clock.Advance(time);
    server.Poll();
    return (receiver.NextEpochTime().value() - sky::kSaturdayNoon) / 1s;
  };
  EXPECT_EQ(epochsAfter(999ms), 0);
  EXPECT_EQ(epochsAfter(1ms), 1);
  EXPECT_EQ(ReadUntil(host, ",MCA"), "$DUROV,MCA");
  EXPECT_EQ(ReadUntil(radio, "\x13"), std::string("\xD3\0\x13", 3));
  EXPECT_EQ(epochsAfter(499ms), 1);
  EXPECT_EQ(epochsAfter(1ms), 2);
  clock.Advance(1s);
  EXPECT_TRUE(server.Poll());
  EXPECT_FALSE(server.Poll());
}

TEST(ReceiverProgram, PlaysARecordingToItsEndAndRemovesItsLink) {
  const test::TempFolder folder;
  const sky::Recording recording = sky::SimulatedSky().Record({sky::StandAt(sky::PlaceAt(48, 11, 500))}, 5);
  test::WriteText(folder / "a.obs", sky::FormatRinexObservations(recording.epochs));
  test::WriteText(folder / "a.rnx", sky::FormatRinexNavigation(recording.navigation));
  Result<ChildProcess> program = ChildProcess::Start(
      test::BuildPath("bin/plotvista-receiver"), {"--rover", folder / "a.obs", "--nav", folder / "a.rnx",
                                                  "--shift-weeks", "1", "--speed", "100", "--port", folder / "gps"});
  ASSERT_TRUE(program);

  const SystemClock clock;
  SerialPort host(clock);
  while (!host.Open("GPS2:", folder / "gps")) ASSERT_FALSE(program->Wait(10ms));
  host.SetBaudRate(57600);
  host.Write(AsBytes("$DIRAD,NME,ZDA,A,ON\r\n$DIRAD,NME,MCA,A,ON\r\n"));
  EXPECT_THAT(ReadUntil(host, "$GPZDA,115942.00,02,01,2027"),
              testing::StartsWith(kAck + kAck + "$GPZDA,115942.00,02,01"));
  EXPECT_EQ(program->Wait(20s), 0);
  EXPECT_FALSE(std::filesystem::is_symlink(folder / "gps"));
}

TEST(ReceiverProgram, SaysWhatIsWrongInOneLine) {
  const test::TempFolder folder;
  test::WriteText(folder / "walk", "# The quay\n43.7,7.4,50,10\n43.7;7.4\n");
  const std::pair<std::vector<std::string>, const char*> cases[] = {
      {{}, "one of --at, --walk and --rover"},
      {{"--at", "-91,7,0"}, "\"-91,7,0\" is not a point"},
      {{"--walk", folder / "walk"}, "walk:3: \"43.7;7.4\""},
      {{"--at", "43,7,0", "--start", "2026-02-29T00:00:00"}, "is not a time"},
      {{"--at", "43,7,0", "--baud", "1234"}, "--baud"},
      {{"--at", "43,7,0", "--port", folder / "walk"}, "walk"},
      {{"--rover", folder / "none.obs", "--nav", folder / "none.rnx"}, "none.obs: No such file"},
      {{"--rover", "a", "--nav", "b", "--at", "43,7,0"}, "excludes"},
  };
  for (auto [command, message] : cases) {
    command.insert(command.begin(), test::BuildPath("bin/plotvista-receiver"));
    const test::CommandResult result = test::RunCommand(command);
    EXPECT_NE(result.exitCode, 0);
    EXPECT_THAT(result.errors, HasSubstr(message));
    EXPECT_EQ(std::ranges::count(result.errors, '\n'), 1) << result.errors;
  }
}

}  // namespace
}  // namespace plotvista::standin
