#include "tools/sky/recording.h"

#include <gmock/gmock.h>

#include "base/checksums.h"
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

TEST(Rinex, FaultsAreReportedWithTheirLine) {
  const test::TempFolder folder;
  const std::pair<std::string, const char*> observations[] = {
      {"", "bad:1: not a RINEX 3 observation file"},
      {Replaced(kObservations, "3.04", "2.11"), "bad:1: not a RINEX 3"},
      {Replaced(kObservations, "C1C L1C", "C1X L1X"), "bad:5: the header lists no"},
      {Replaced(kObservations, "12 26", "13 26"), "bad:6: \"13\" is not a valid month"},
      {Replaced(kObservations, "G07", "G77"), "bad:8: \"77\""},
      {Replaced(kObservations, "45.250", "45,250"), "bad:8: \"45,250\" is not a number"},
      {Replaced(kObservations, "00.0005", ""), "bad:8: the line is cut short"},
      {Replaced(kObservations, "0  2", "0  3"), "bad:9: a satellite's line"},
      {kObservations + "> 2026 12 26 12 00  0.0000000  0  0\n", "bad:11: the epoch is not later"},
      {kObservations + "> 2026 12 26 12 00  1.0000000  0  1\n", "bad:11: the file ends too early"},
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
  REQUIRE_FIELD_DATA();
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

TEST(Recording, SbasMessagesGetTheirCrc) {
  REQUIRE_FIELD_DATA();
  const auto messages = ReadSbasMessages(test::FieldDataPath("gnss/sbas/messages.sbs"));
  ASSERT_TRUE(messages) << messages.Error().message;
  EXPECT_EQ(messages->front().time, AtWeek(1481, 108093s));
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
