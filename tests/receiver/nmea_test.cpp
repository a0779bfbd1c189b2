#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

#include "base/angles.h"
#include "base/sentence.h"
#include "base/text.h"
#include "core/coords/coordinate_system.h"
#include "receiver/internal/no_position.h"
#include "receiver/nmea/nmea_fields.h"
#include "receiver/nmea/nmea_sentences.h"
#include "tests/support/receiver/test_link.h"
#include "tests/support/shell_command.h"

namespace plotvista {
namespace {

using test::Degrees;
using test::ReadUntil;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

/// The sentences without their checksums, which must hold.
std::string Bare(std::string_view sentences) {
  std::string bare;
  for (const std::string_view line : Split(sentences, '\n')) {
    if (line.empty()) continue;
    EXPECT_TRUE(HasValidNmeaChecksum(line) && line.ends_with('\r')) << line;
    bare += std::string(bare.empty() ? "" : " ") + std::string(line.substr(0, line.find('*')));
  }
  return bare;
}

std::string AllButGsv(const NmeaEpoch& epoch) {
  std::string sentences;
  for (const auto build : kFixSentences) sentences += build(epoch);
  return Bare(sentences);
}

struct NmeaSentences : testing::Test, test::TestCore {
  // On a node of the geoid and declination tables.
  NmeaEpoch epoch{.fix = FixRecord{.position = Degrees(50, 10),
                                   .height = 148,
                                   .time = kStartTime + 0.25,
                                   .pdop = 1.9F,
                                   .hdop = 1,
                                   .vdop = 120,
                                   .satellitesUsed = 4,
                                   .satellites = {3, 12, 25, 33},
                                   .mode = FixMode::ThreeD},
                  .velocity = test::MakeVelocity(2, ToRadians(-90))};
};

TEST_F(NmeaSentences, TellTheFix) {
  EXPECT_EQ(AllButGsv(epoch),
            "$GPGLL,5000.000000,N,01000.000000,E,115942.25,A,A "
            "$GPGGA,115942.25,5000.000000,N,01000.000000,E,1,04,1.0,100.0,M,48.00,M,, "
            "$GPGSA,A,3,03,12,25,33,,,,,,,,,01.9,01.0,99.9 "
            "$GPRMC,115942.25,A,5000.000000,N,01000.000000,E,03.9,270.0,261226,03,E,A");
}

TEST_F(NmeaSentences, SayWhenThereIsNoPosition) {
  EXPECT_EQ(AllButGsv({.gpsTime = kStartTime}),
            "$GPGLL,,N,,E,115942.00,V,N $GPGGA,115942.00,,N,,E,0,,,,M,,M,, $GPGSA,A,1,,,,,,,,,,,,,,, "
            "$GPRMC,115942.00,V,,N,,E,,,261226,,E,N");
  EXPECT_EQ(AllButGsv({}),
            "$GPGLL,,N,,E,,V,N $GPGGA,,,N,,E,0,,,,M,,M,, $GPGSA,A,1,,,,,,,,,,,,,,, $GPRMC,,V,,N,,E,,,,,E,N");
}

TEST_F(NmeaSentences, TellTheKindOfSolution) {
  const struct {
    bool differential, sbas;
    SolutionQuality quality;
    std::string digit, ggaEnd;
  } cases[] = {{false, true, {}, "2", "M,,"},
               {true, false, {RtkStatus::None, 7.9, "12"}, "2", "M,7,0012"},
               {true, false, {RtkStatus::Float, 1, "2047"}, "5", "M,1,1023"},
               {true, false, {RtkStatus::Fixed, 0, ""}, "4", "M,0,0000"}};
  for (const auto& [differential, sbas, quality, digit, ggaEnd] : cases) {
    epoch.fix->differential = differential;
    epoch.fix->sbas = sbas;
    epoch.quality = quality;
    EXPECT_THAT(Bare(BuildGgaSentence(epoch)), testing::AllOf(HasSubstr(",E," + digit + ",04,"), EndsWith(ggaEnd)));
    EXPECT_THAT(Bare(BuildRmcSentence(epoch)), EndsWith(",D"));
  }
  epoch.simulated = true;
  EXPECT_THAT(Bare(BuildGllSentence(epoch)), EndsWith(",A,S"));
}

TEST_F(NmeaSentences, CarryRoundingAndLimitWhatDoesNotFit) {
  FixRecord& fix = *epoch.fix;
  fix.position = Degrees(-(33 + 59.9999996 / 60), -(70 + 16.45 / 60));
  fix.time = UtcToGps(CalendarToGpsTime({2026, 12, 31, 23, 59, 59}, 0.996));
  epoch.velocity = test::MakeVelocity(620, ToRadians(359.96));
  EXPECT_THAT(BuildRmcSentence(epoch),
              StartsWith("$GPRMC,000000.00,A,3400.000000,S,07016.450000,W,999.9,000.0,010127,"));

  fix.mode = FixMode::TwoD;
  fix.satellitesUsed = 14;
  fix.satellites = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14};
  fix.hdop = NAN;
  EXPECT_EQ(Bare(BuildGsaSentence(epoch)), "$GPGSA,A,2,01,02,03,04,05,06,07,08,09,10,11,12,01.9,99.9,");
}

TEST_F(NmeaSentences, AreOnTheDatumOfThePrimaryDisplay) {
  WriteSettings(setting::PrimaryDatum, 70);  // Tokyo
  epoch.fix->position = Degrees(35.3606, 138.7278);
  epoch.fix->height = 3776;
  // As PROJ's cct has it; at sea level it would be 0.27 m off.
  for (const auto build : {BuildGllSentence, BuildGgaSentence, BuildRmcSentence}) {
    EXPECT_THAT(build(epoch), HasSubstr(",3521.439559,N,13843.855015,E,"));
  }
}

TEST_F(NmeaSentences, ListSatellitesInFours) {
  ReceiverStatusRecord status;
  EXPECT_EQ(Bare(BuildGsvSentences(status, true)), "$GPGSV,1,1,00");

  for (const int prn : {9, 2, 30, 4}) status.gps.push_back({prn, 10 * prn, prn});
  status.sbas.push_back({36, 0, 0});
  status.sbas.push_back({52, 160, 30});
  status.channels = {{{ChannelState::Used, 2, 120}, {ChannelState::Idle, 9, 30}, {ChannelState::Tracking, 36, 41}}};
  const std::string gps = "$GPGSV,2,1,06,09,09,090,,02,02,020,99,30,30,300,,04,04,040, ";
  EXPECT_EQ(Bare(BuildGsvSentences(status, true)), gps + "$GPGSV,2,2,06,36,,,41,,,,");
  EXPECT_EQ(Bare(BuildGsvSentences(status, false)), gps + "$GPGSV,2,2,06");
}

struct NmeaOutputThreads : testing::Test, test::TestLink {
  NmeaOutputThreads() { WriteSettings(setting::NmeaOutputOn, true); }

  /// A second after the last one.
  void Deliver(WeekTime time) {
    Advance(std::chrono::seconds(1));
    FixRecord fix = test::MakeFix(Degrees(-33.9, 151.2), 60);
    fix.time = time;
    test::DeliverFix(fix, test::MakeVelocity(10, ToRadians(45)));
    SignalNmeaOutput();
  }

  /// The sentences of one fix, with `gsvCount` GSVs at their end.
  static std::string ReadFix(PseudoTerminal& terminal, std::size_t gsvCount = 1) {
    const std::string upToLast = ReadUntil(terminal, Format("$GPGSV,%zu,%zu,", gsvCount, gsvCount));
    return upToLast + ReadUntil(terminal);
  }

  PseudoTerminal com1 = PlugInDataPort("COM1:");
};

TEST_F(NmeaOutputThreads, GpsdReadsTheFixesAndTheSkyAcrossTheEndOfTheWeek) {
  rig.PlugIn({.track = sky::StandAt(sky::PlaceAt(-33.9, 151.2, 60))});
  link.Start();
  ASSERT_TRUE(rig.RunUntil([&] { return recorder.cycleCount > 0; }));
  const ReceiverStatusRecord status = GetReceiverStatusRecord();
  std::string stream;
  for (int second = 0; second < 4; ++second) {
    Deliver(WeekTime{2450, 604798} + second);
    stream += ReadFix(com1, (status.gps.size() + 3) / 4);
  }
  EXPECT_THAT(Bare(stream),
              testing::MatchesRegex(R"((\$GPGLL\S+ \$GPGGA\S+ \$GPGSA\S+ \$GPRMC\S+( \$GPGSV\S+)+ ?){4})"));

  const test::CommandResult decoded = test::RunCommand({"gpsdecode"}, stream);
  ASSERT_EQ(decoded.exitCode, 0) << decoded.errors;
  std::map<std::string, nlohmann::json> last;
  for (const std::string_view line : Split(Trim(decoded.output), '\n')) {
    const nlohmann::json report = nlohmann::json::parse(line);
    last[report["class"]].update(report);
  }
  const nlohmann::json& fix = last["TPV"];
  ASSERT_TRUE(fix.contains("time")) << decoded.output;
  EXPECT_EQ(fix["time"], "2026-12-26T23:59:43.000Z");
  EXPECT_EQ(fix["mode"], 3);
  EXPECT_NEAR(fix["lat"], -33.9, 1e-8);
  EXPECT_NEAR(fix["lon"], 151.2, 1e-8);
  EXPECT_NEAR(fix["altHAE"], 60, 0.06);
  EXPECT_NEAR(fix["speed"], 10, 0.03);
  EXPECT_NEAR(fix["track"], 45, 0.05);
  const nlohmann::json& satellites = last["SKY"]["satellites"];
  ASSERT_EQ(satellites.size(), status.gps.size());
  for (const nlohmann::json& satellite : satellites) {
    const auto ours = std::ranges::find(status.gps, satellite["PRN"].get<int>(), &SatelliteInView::number);
    ASSERT_NE(ours, status.gps.end());
    EXPECT_NEAR(satellite["az"], ours->azimuth, 2);
    EXPECT_NEAR(satellite["el"], ours->elevation, 1);
  }
}

TEST_F(NmeaOutputThreads, SendsEachFixOnceAndLeavesTheLinkPortToABaseStation) {
  link.Start();
  ReportNoPosition(kStartTime);
  EXPECT_THAT(ReadFix(com1), StartsWith("$GPGLL,,N,,E,,V,N"));
  Deliver(kStartTime + 1);
  EXPECT_THAT(ReadFix(com1), HasSubstr("$GPGGA,115943.00"));
  SignalNmeaOutput();
  Deliver(kStartTime + 2);
  EXPECT_THAT(ReadFix(com1), HasSubstr("$GPGGA,115944.00"));

  TheNmeaOutput().LeaveLinkPort();
  EXPECT_EQ(TheNmeaOutput().Mode(), NmeaOutputMode::Off);
  link.OpenDataPorts();
  EXPECT_EQ(TheNmeaOutput().Mode(), NmeaOutputMode::Off);
  Deliver(kStartTime + 3);
  TheDataPorts().ConfigureLinkComPort(115200, -1, -1, -1);

  TheNmeaOutput().ReturnToLinkPort();
  EXPECT_EQ(com1.BaudRate(), ReadSettings(setting::NmeaPortBaud));
  ReportNoPosition(kStartTime + 4);
  EXPECT_THAT(ReadFix(com1), StartsWith("$GPGLL,,N,,E,115946.00,V,N"));
}

TEST_F(NmeaOutputThreads, UsesASeparatePortOrSwitchesItselfOff) {
  std::optional<PseudoTerminal> com4 = PlugIn("COM4:");
  WriteSettings(setting::NmeaPortName, "COM4:");
  WriteSettings(setting::NmeaPortBaud, 19200);
  link.Start();
  TheNmeaOutput().LeaveLinkPort();
  Deliver(kStartTime);
  EXPECT_THAT(ReadFix(*com4), HasSubstr("$GPGGA,115942.00"));
  EXPECT_EQ(com4->BaudRate(), 19200);

  com4.reset();
  TheNmeaOutput().ApplySettings();
  EXPECT_TRUE(ReadSettings(setting::NmeaOutputOn)) << "an adapter that is away at the start";
  EXPECT_TRUE(TheNmeaOutput().IsWaitingForPort());
  com4.emplace(PlugIn("COM4:"));
  Deliver(kStartTime + 1);
  EXPECT_THAT(ReadFix(*com4), HasSubstr("$GPGGA,115943.00"));

  WriteSettings(setting::NmeaPortName, "COM5:");
  TheNmeaOutput().ApplySettings();
  EXPECT_EQ(TheNmeaOutput().Mode(), NmeaOutputMode::Off);
  EXPECT_FALSE(ReadSettings(setting::NmeaOutputOn));
  EXPECT_TRUE(SerialPort().Open("COM4:"));
}

}  // namespace
}  // namespace plotvista
