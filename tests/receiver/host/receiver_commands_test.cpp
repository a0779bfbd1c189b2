#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

#include "base/angles.h"
#include "core/geodesy/ellipsoid.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "platform/registry.h"
#include "platform/threads/locks.h"
#include "receiver/stores/receiver_status.h"
#include "surveydata/antenna.h"
#include "tests/receiver/host/host_fixture.h"
#include "tests/support/receiver/receiver_rig.h"
#include "tests/support/shell_command.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

const std::string kAck = "$DUROV,ACK";
const std::string kNak = "$DUROV,NAK";

using ReceiverCommandThreads = HostFixture;

TEST_F(ReceiverCommandThreads, AcceptsRefusesOrIgnoresEachCommand) {
  const Lines accepted = {"ANH,1.500",
                          "ANT,1.2,0.1,0.05",
                          "RCI,",
                          "UID,ab1",
                          "MEM,",
                          "PEM,",
                          "PEM,90",
                          "CPD,FST,OFF",
                          "CPD,RST",
                          "CPD,AFP,99.9",
                          "CPD,DYN,5",
                          "CPD,BAR,OFF,0.2",
                          "KPI,4916.45,N,00207.5,W,12.5",
                          "RT3,STI,4095",
                          "RT3,BAN,",
                          "RT3,POS,4916.45,S,00207.5,E,-30",
                          "RT3,OFF",
                          "REC,N"};
  const Lines refused = {"ANH,",
                         "ANH,nan",
                         "ANT,6.5,0,0",
                         "RCI,0",
                         "RCI,256",
                         "UID,A-1",
                         "UID,ABCDE",
                         "MEM,1",
                         "PEM,91",
                         "CPD,FST,MAYBE",
                         "CPD,AFP,98",
                         "CPD,DYN,6",
                         "CPD,BAR,OFF",
                         "KPI,4916.45,N,00207.5,W,12.5,100",
                         "RT3,STI,4096",
                         "RT3,STI,",
                         "RT3,BAN,NOBODY",
                         "RT3,POS,9000.0,N,00207.5,E,1",
                         "RT3,POS,4916.45,E,00207.5,N,1",
                         "RT3,XYZ",
                         "REC,X",
                         "DGPS,OFF"};
  for (const auto& command : accepted) EXPECT_THAT(Ask("$DIRAD," + command), ElementsAre(kAck)) << command;
  for (const auto& command : refused) EXPECT_THAT(Ask("$DIRAD," + command), ElementsAre(kNak)) << command;
  for (const char* command : {"$DIRAD,SIT,B7", "$DIRAD,ELM,10", "$DIRAD,CPD,MOD,ROV", "$PQZXQ,RRE", "$PQZXQ,CPD,DLK"}) {
    EXPECT_THAT(Ask(command), IsEmpty()) << command;
  }

  const AntennaSetup antenna = ReadAntennaSetup();
  EXPECT_EQ(antenna.heightType, AntennaHeightType::Slant);
  EXPECT_EQ(antenna.height, 1.2);
  EXPECT_EQ(antenna.constants.radius, 0.1);
  EXPECT_EQ(antenna.constants.phaseCenterOffset, 0.05);
  EXPECT_NEAR(antenna.VerticalHeight(), std::sqrt(1.2 * 1.2 - 0.1 * 0.1) + 0.05, 1e-9);
  EXPECT_EQ(ReadSettings(setting::RawDataInterval), 20);
  EXPECT_EQ(ReadSettings(setting::ReceiverId), "AB1");
  EXPECT_EQ(ReadSettings(setting::PointName), "00B7");
  EXPECT_EQ(ReadSettings(setting::DataVolume), DataVolume::Internal);

  Write("$DIRAD,EXIT\r\n");
  EXPECT_THAT(HearAll(), ElementsAre(kAck));
  EXPECT_EQ(exits_, 1);
}

TEST_F(ReceiverCommandThreads, NotesGoIntoTheRecording) {
  EXPECT_THAT(Ask("$PQZXB,DSE,%NOTE"), ElementsAre(kNak));
  ASSERT_THAT(Ask("$DIRAD,REC,Y"), ElementsAre(kAck));
  const std::string file = *TheRawDataRecorder().FileName();
  Write("$PQZXB,DSE,%GATE=open, rusty\r\n$PQZXB,DSE,plain\r\n$PQZXB,DSE,%" + std::string(244, 'x') + "\r\n");
  EXPECT_THAT(HearAll(), ElementsAre(kAck, kNak, kNak));
  EXPECT_THAT(Ask("$PQZXB,DSE,%POST=new"), ElementsAre(kAck));
  Ask("$DIRAD,REC,N");
  for (const char* note : {"%GATE=open, rusty\r\n", "%POST=new\r\n"}) {
    EXPECT_THAT(ReadText(PathOf(file)), HasSubstr(note));
  }
}

TEST_F(ReceiverCommandThreads, QueriesTellTheCurrentPositionAndNeverAnOldOne) {
  const std::string noPosition = "$DUROV,POS,0,,,,,,,,,,,,,,,,,2.14";
  EXPECT_THAT(Ask("$PQZXQ,POS"), ElementsAre(noPosition));
  EXPECT_THAT(Ask("$PQZXQ,GGA"), ElementsAre("$GPGGA,115942.00,,,,,0,00,00.0"));
  EXPECT_THAT(Ask("$PQZXQ,CPD,POS"), ElementsAre("$DUROV,CPD,POS,0000.0000000,N,00000.0000000,E,+0000.0000"));

  const Ecef base = GeodeticToEcef({Degrees(49.25, -2.5), 80});
  SolutionIntake::Instance().Accept({.valid = true,
                                     .posSolIndicator = engine::SolutionIndicator::RtkFixed,
                                     .wn = kStartTime.week,
                                     .tow = kStartTime.seconds,
                                     .latitude = ToRadians(49.9999999999),
                                     .longitude = ToRadians(-2.125),
                                     .altitude = 123.456,
                                     .speedOverGround = 1852.0 / 36,
                                     .courseOverGround = kHalfPi,
                                     .velE = 1852.0 / 36,
                                     .velU = 0.5,
                                     .pDop = 1.9,
                                     .hDop = 1,
                                     .vDop = 1.6,
                                     .tDop = 1.1,
                                     .numSvUsed = 5,
                                     .satellites = {3, 7, 9, 12, 40},
                                     .posRmsE = 0.012,
                                     .posRmsN = 0.011,
                                     .posRmsV = 0.025,
                                     .baseId = "12",
                                     .baseCorrAge = 2.5,
                                     .basePosition = {base.x, base.y, base.z}});
  {
    const Lock lock = LockGlobalData();
    ReceiverStatusRecord& status = ReceiverStatus::Instance().record;
    status.gps.push_back({3, 45, 60});
    status.gps.push_back({30, 300, 5});
    status.sbas.push_back({40, 180, 30});
    status.channels[2] = {ChannelState::Used, 3, 47};
  }

  EXPECT_THAT(Ask("$PQZXQ,POS"), ElementsAre("$DUROV,POS,3,05,115942.00,5000.000000,N,00207.500000,W,+00123.456,02.500,"
                                             "090.0,100.0,+005.0,01.9,01.0,01.6,01.1,2.14"));
  EXPECT_THAT(Ask("$PQZXQ,GGA"),
              ElementsAre("$GPGGA,115942.00,5000.00000,N,00207.50000,W,2,05,01.0,+0123.46,M,,M,002,0012"));
  EXPECT_THAT(Ask("$PQZXQ,GST"), ElementsAre("$DUROV,GST,115942.00,,,,,00.011,00.012,00.025"));
  EXPECT_THAT(Ask("$PQZXQ,SAT"), ElementsAre("$DUROV,SAT,03,03,045,60,47,U,30,300,05,00,-,127,180,30,00,U"));
  EXPECT_THAT(Ask("$PQZXQ,CPD,POS"), ElementsAre("$DUROV,CPD,POS,4915.0000000,N,00230.0000000,W,+0080.0000"));

  SetStatus(Status::SimulatorRunning);
  EXPECT_THAT(Ask("$PQZXQ,POS"), ElementsAre(noPosition));
  ClearStatus({Status::SimulatorRunning, Status::PositionAvailable});
  EXPECT_THAT(Ask("$PQZXQ,POS"), ElementsAre(noPosition));
  EXPECT_THAT(Ask("$PQZXQ,GGA"), ElementsAre("$GPGGA,115942.00,,,,,0,05,01.0,,,,,002,0012"));
}

TEST_F(ReceiverCommandThreads, DgpsUpdateConfiguresTheCorrectionsPortOrFindsIt) {
  Registry& registry = Registry::Instance();
  ASSERT_TRUE(registry.Write(kDgpsConfigurationKey, "ComPort", "COM4:"));
  ASSERT_TRUE(registry.Write(kDgpsConfigurationKey, "Baud", "19200"));
  EXPECT_THAT(Ask("$DIRAD,DGPS,UPDATE"), ElementsAre(kAck));
  EXPECT_EQ(otherCable_.BaudRate(), 19200);

  const PseudoTerminal radio = PlugInDataPort("COM5:");
  ASSERT_TRUE(registry.Write(kDgpsConfigurationKey, "ComPort", "COM5:"));
  Say("$DIRAD,DGPS,UPDATE");
  EXPECT_EQ(Hear(), kAck);
  ASSERT_TRUE(Eventually([] { return TheDataPorts().Find("COM5:") != nullptr; }));
  EXPECT_THAT(Ask("$DIRAD,PEM,10"), ElementsAre(kAck));
}

TEST(HostBaseStationThreads, SendsTheStationThatTheHostDescribed) {
  TestCore core;
  ReceiverRig rig(core);
  PseudoTerminal radio = core.PlugInDataPort("COM1:");
  PseudoTerminal host = core.PlugInDataPort("COM3:");
  HostLink link({});
  Positioning positioning({.host = link, .pace = {&rig, engine::Scheduling::LockStep}});
  rig.PlugIn({.track = sky::StandAt(sky::PlaceAt(48.5, -11.25, 500))});
  positioning.Start();
  ASSERT_TRUE(rig.RunUntil([] { return HasStatus(Status::PositionAvailable); }));

  host.Write(AsBytes("$DIRAD,RT3,STI,17\r\n$DIRAD,RT3,POS,4830.0,N,01115.0,W,500.25\r\n$DIRAD,RT3,BAS\r\n"));
  const std::string stationMessageStart("\xD3\x00\x15\x3E", 4);
  std::string stream;
  ASSERT_TRUE(rig.RunUntil([&] {
    std::uint8_t buffer[4096];
    stream += AsText({buffer, radio.Read(buffer, {})});
    return stream.find(stationMessageStart) != stream.rfind(stationMessageStart);
  }));

  const std::string decoded = RunCommand({"gpsdecode"}, stream.substr(stream.find(stationMessageStart))).output;
  const auto station = nlohmann::json::parse(decoded.substr(0, decoded.find('\n')));
  const Ecef antenna = GeodeticToEcef({Degrees(48.5, -11.25), 500.25});
  EXPECT_EQ(station["station_id"], 17);
  EXPECT_NEAR(station["x"], antenna.x, 0.001);
  EXPECT_NEAR(station["y"], antenna.y, 0.001);
  EXPECT_NEAR(station["z"], antenna.z, 0.001);
}

}  // namespace
}  // namespace plotvista::test
