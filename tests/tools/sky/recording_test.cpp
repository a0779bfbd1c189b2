#include "tools/sky/recording.h"

#include <gmock/gmock.h>

#include "base/checksums.h"
#include "base/text.h"
#include "tests/support/rinex/rinex_writer.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/sky/rinex.h"
#include "tools/sky/rtcm3.h"
#include "tools/sky/simulated_sky.h"
#include "tools/sky/sky_view.h"

namespace plotvista::sky {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

const std::string kObservations =
    "     3.04           OBSERVATION DATA    M: MIXED            RINEX VERSION / TYPE\n"
    "R    1 C1C                                                  SYS / # / OBS TYPES\n"
    "G   15 C2W L2W D2W S2W C5Q L5Q D5Q S5Q C1W L1W D1W S1W S1C  SYS / # / OBS TYPES\n"
    "       C1C L1C                                              SYS / # / OBS TYPES\n"
    "                                                            END OF HEADER\n"
    "> 2026 12 26 11 59 59.9980000  0  2\r\n"
    "R01  20000000.000\n"
    "G07" +
    std::string(12 * 16, ' ') +
    "        45.250    21000000.000   110000000.0005\n"
    ">                              4  1\n"
    "AN EVENT                                                    COMMENT\n";

std::string Replaced(std::string text, std::string_view from, std::string_view to) {
  return text.replace(text.find(from), from.size(), to);
}

TEST(Rinex, ReadsGpsL1OfAMixedFileAndMovesItOntoTheSecond) {
  const test::TempFolder folder;
  test::WriteText(folder / "a.obs", kObservations);
  const auto epochs = ReadRinexObservations(folder / "a.obs");
  ASSERT_TRUE(epochs) << epochs.Error().message;
  ASSERT_EQ(epochs->size(), 1u);
  EXPECT_EQ(epochs->front().time, kSaturdayNoon);
  ASSERT_EQ(epochs->front().observations.size(), 1u);
  const Signal signal = epochs->front().observations[0].l1;
  EXPECT_NEAR(signal.code, 21000000 + 599584.916, 1e-4);
  EXPECT_NEAR(signal.phase, 110000000 + 3150840, 1e-4);
  EXPECT_EQ(signal.strength, 45.25);
  EXPECT_TRUE(signal.lossOfLock);
}

/// Reads a file of these header lines and records.
std::vector<Epoch> ReadEpochs(std::initializer_list<std::pair<const char*, const char*>> header,
                              const std::string& records) {
  std::string text = kObservations.substr(0, kObservations.find('\n') + 1);
  for (const auto& [content, label] : header) text += Format("%-60s%s\n", content, label);
  const test::TempFolder folder;
  test::WriteText(folder / "a.obs", text + Format("%60sEND OF HEADER\n", "") + records);
  const auto epochs = ReadRinexObservations(folder / "a.obs");
  EXPECT_TRUE(epochs) << epochs.Error().message;
  return epochs ? *epochs : std::vector<Epoch>();
}

std::string Record(double seconds, double code, char indicator = ' ', int prn = 7) {
  return Format("> 2026 12 26 12 00%11.7f  0  1\nG%02d%14.3f  %14.3f%c\n", seconds, prn, code, 1e8, indicator);
}

TEST(Rinex, FollowsTheHeaderToOtherL1SignalsAndTheirScales) {
  const auto epochs = ReadEpochs({{"G    2 C1W L1X", "SYS / # / OBS TYPES"},
                                  {"G   10   1 L1X", "SYS / SCALE FACTOR"},
                                  {"E  100", "SYS / SCALE FACTOR"},
                                  {"  2026    12    26    12     0    0.0000000     GAL", "TIME OF FIRST OBS"}},
                                 Record(0, 21e6, '6') + Record(1, 21e6, ' ', 33));
  ASSERT_EQ(epochs.size(), 2u);
  EXPECT_THAT(epochs[0].observations,
              testing::ElementsAre(Observation{7, {.code = 21e6, .phase = 1e7, .halfCycleOpen = true}}));
  EXPECT_TRUE(epochs[1].observations.empty());
}

TEST(Rinex, GivesOneEpochForEachTime) {
  constexpr double kCode = 22e6;
  const std::string twoSeconds = Record(1, kCode) + Record(2, kCode, '1');
  const struct {
    const char* what;
    std::string records;
    const char* epochs;  // ms, with the clock offset in the code in ms, and "!" for a loss of lock
  } cases[] = {
      {"joined files", twoSeconds + twoSeconds + Record(3, kCode), "1000+0 2000+0! 3000+0 "},
      {"cut off in a line", twoSeconds + Record(3, kCode).substr(0, 45), "1000+0 2000+0! "},
      {"cut off after a line", twoSeconds + Record(3, kCode).substr(0, 36), "1000+0 2000+0! "},
      {"an end-of-file mark", twoSeconds + "\x1A", "1000+0 2000+0! "},
      {"50 Hz", Record(0.98, kCode) + Record(1, kCode) + Record(1.02, kCode, '1') + Record(1.04, kCode),
       "1000+0 1050+10! "},
      {"a clock far ahead", Record(1.06, kCode + 0.06 * kSpeedOfLight), "1000+0 "},
      {"a true clock between the seconds", Record(1.05, kCode), "1050+0 "},
  };
  for (const auto& [what, records, expected] : cases) {
    std::string found;
    for (const Epoch& epoch : ReadEpochs({{"G    2 C1C L1C", "SYS / # / OBS TYPES"}}, records)) {
      const Signal& signal = epoch.observations.at(0).l1;
      found += Format("%ld%+ld%s ", (epoch.time - kSaturdayNoon).count(),
                      std::lround((signal.code - kCode) / kSpeedOfLight * 1000), signal.lossOfLock ? "!" : "");
    }
    EXPECT_EQ(found, expected) << what;
  }
}

TEST(Rinex, PassesOverEphemeridesThatAreEmptyForeignOrCutOff) {
  Navigation navigation = SimulatedSky().Broadcast(kSaturdayNoon);
  navigation.ephemerides[0] = {.prn = 1};
  navigation.ephemerides[1].prn = 33;
  const std::string text = FormatRinexNavigation(navigation);
  const test::TempFolder folder;
  test::WriteText(folder / "a.rnx", text.substr(0, text.size() - 200));
  const Result<Navigation> read = ReadRinexNavigation(folder / "a.rnx");
  ASSERT_TRUE(read) << read.Error().message;
  EXPECT_EQ(read->ephemerides.size(), navigation.ephemerides.size() - 3);
}

TEST(Rinex, FaultsAreReportedWithTheirLine) {
  const test::TempFolder folder;
  const std::pair<std::string, const char*> observations[] = {
      {"", "bad:1: not a RINEX 3 observation file"},
      {Replaced(kObservations, "3.04", "2.11"), "bad:1: not a RINEX 3"},
      {Replaced(kObservations, "C1C L1C", "C2C L2C").replace(kObservations.find("C1W"), 3, "C5X"),
       "bad:5: the header lists no"},
      {Replaced(kObservations, "12 26", "13 26"), "bad:6: \"13\" is not a valid month"},
      {Replaced(kObservations, "G07", "GX7"), "bad:8: \"X7\""},
      {Replaced(kObservations, "45.250", "45,250"), "bad:8: \"45,250\" is not a number"},
      {Replaced(kObservations, "00.0005", ""), "bad:8: the line is cut short"},
      {Replaced(kObservations, "0  2", "0  3"), "bad:9: a satellite's line"},
      {kObservations + "> 2026 12 26 11 00  0.0000000  0  0\n\n", "bad:11: the epoch is earlier"},
      {kObservations.substr(0, kObservations.find("G07")), "bad:7: the file ends too early"},
  };
  for (const auto& [text, message] : observations) {
    test::WriteText(folder / "bad", text);
    EXPECT_THAT(ReadRinexObservations(folder / "bad").Error().message, HasSubstr(message));
  }
  test::WriteText(folder / "bad",
                  Replaced(FormatRinexNavigation(SimulatedSky().Broadcast(kWeekEnd)), "\n     5.", "\nG    5."));
  EXPECT_THAT(ReadRinexNavigation(folder / "bad").Error().message, HasSubstr("the ephemeris is incomplete"));
  test::WriteText(folder / "bad", "\n1481 108093 129 26 : 5369C4\n");
  EXPECT_THAT(ReadSbasMessages(folder / "bad").Error().message, HasSubstr("bad:2: 58 hexadecimal"));
  EXPECT_THAT(ReadRinexNavigation(folder / "none").Error().message, HasSubstr("none: No such file"));
}

TEST(Recording, RealMeasurementsFitOurOrbitsAlsoOnAnotherDate) {
  REQUIRE_FIELD_DATA("gnss/simulator-moving", "gnss/static-1m", "gnss/static-3km-30s", "gnss/drive-5km", "gnss/sbas");
  for (const char* name : {"simulator-moving", "static-1m", "static-3km-30s", "drive-5km", "sbas"}) {
    const auto set = test::FieldDataPath("gnss") / name;
    Result<Recording> recording = ReadRecording(set / "rover.obs", set / "nav.rnx");
    ASSERT_TRUE(recording) << recording.Error().message;
    Ecef truth;
    ASSERT_EQ(
        std::sscanf(test::ReadText(set / "truth.csv").c_str(), "%*s %*d,%*f,%lf,%lf,%lf", &truth.x, &truth.y, &truth.z),
        3);
    const Ecef found = LocateRoughly(recording->epochs[0], recording->navigation).value();
    const Enu error = Horizon(truth).ToLocal(found - truth);
    EXPECT_LT(std::hypot(error.east, error.north), 20) << name;

    MoveInTime(*recording, std::chrono::days(1004));
    EXPECT_LT(Length(LocateRoughly(recording->epochs[0], recording->navigation).value() - found), 1e-3) << name;
  }
}

TEST(Recording, TheHeadersPositionHoldsOnlyWhileTheReceiverIsNearIt) {
  const Horizon start(PlaceAt(48, 11, 500));
  const Recording drive =
      SimulatedSky().Record({WalkAlong({{start.Offset({})}, {start.Offset({9000, 0, 0})}}, 30)}, 100);
  const test::TempFolder folder;
  test::WriteText(folder / "a.obs", FormatRinexObservations(drive.epochs));
  test::WriteText(folder / "a.rnx", FormatRinexNavigation(drive.navigation));
  const Result<Recording> read = ReadRecording(folder / "a.obs", folder / "a.rnx");
  ASSERT_TRUE(read) << read.Error().message;
  EXPECT_TRUE(read->epochs[20].position);
  EXPECT_FALSE(read->epochs[60].position);
}

TEST(Recording, SbasMessagesGetTheirCrc) {
  const test::TempFolder folder;
  test::WriteText(folder / "a.sbs", "2450 561601 137 63 : 53FC" + std::string(54, '0') + "\n2450 561600 129 26 : 5368" +
                                        std::string(52, '7') + "C0\n");
  const auto messages = ReadSbasMessages(folder / "a.sbs");
  ASSERT_TRUE(messages) << messages.Error().message;
  ASSERT_EQ(messages->size(), 2u);
  EXPECT_EQ(messages->front().time, kSaturdayNoon);
  EXPECT_EQ(messages->front().Type(), 26);
  for (const SbasMessage& message : *messages) EXPECT_EQ(Crc24q(message.bits), 0u);
}

TEST(Rtcm3Replay, HandsOutEveryByteAtItsEpochAcrossTheWeekEnd) {
  const Ecef place = PlaceAt(48, 11, 500);
  const Recording recording = SimulatedSky{.start = kWeekEnd - 1s}.Record({StandAt(place)}, 3);
  BaseStationEncoder encoder(place);
  std::string stream = "\xD3 noise";
  std::vector<std::size_t> ends;
  for (const Epoch& epoch : recording.epochs) {
    stream += AsText(encoder.Encode(epoch, recording.navigation));
    ends.push_back(stream.size());
  }
  constexpr std::size_t kPositionFrame = 25;
  Rtcm3Replay replay(Bytes(stream.begin(), stream.end()));
  std::string played;
  for (std::size_t i = 0; i < ends.size(); ++i) {
    played += AsText(replay.TakeUntil(recording.epochs[i].time));
    EXPECT_EQ(played, stream.substr(0, ends[i] + kPositionFrame));
  }
}

}  // namespace
}  // namespace plotvista::sky
