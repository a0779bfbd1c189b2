#include <gtest/gtest.h>

#include <sstream>

#include "tests/engine/filter/filter_run.h"
#include "tests/support/engine_rig/engine_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/sky/rtcm3.h"

namespace plotvista::test {
namespace {

using engine::CorrectionType;

struct Errors {
  double horizontalRms = 0;
  double verticalRms = 0;
  double worst = 0;
};

std::filesystem::path FileOf(const std::string& set, const std::string& name) {
  return FieldDataPath("gnss") / set / name;
}

std::map<sky::Instant, sky::Ecef> ReadTruth(const std::string& set) {
  std::map<sky::Instant, sky::Ecef> truth;
  std::istringstream lines(ReadText(FileOf(set, "truth.csv")));
  for (std::string line; std::getline(lines, line);) {
    int week = 0, seconds = 0;
    sky::Ecef at;
    if (std::sscanf(line.c_str(), "%d,%d,%lf,%lf,%lf", &week, &seconds, &at.x, &at.y, &at.z) == 5) {
      truth[sky::AtWeek(week, std::chrono::seconds(seconds))] = at;
    }
  }
  return truth;
}

Errors Score(const std::string& set, const std::vector<FilterEpoch>& epochs) {
  const auto truth = ReadTruth(set);
  double horizontal = 0, vertical = 0, worst = 0, count = 0;
  for (const FilterEpoch& epoch : epochs) {
    EXPECT_TRUE(epoch.solution.valid) << epoch.time.seconds;
    const auto at = truth.find(epoch.instant);
    if (at == truth.end()) continue;
    const sky::Ecef difference = ToEcef(epoch.solution.position) - at->second;
    const sky::Enu error = sky::Horizon(at->second).ToLocal(difference);
    horizontal += error.east * error.east + error.north * error.north;
    vertical += error.up * error.up;
    worst = std::max(worst, sky::Length(difference));
    ++count;
  }
  const Errors errors{std::sqrt(horizontal / count), std::sqrt(vertical / count), worst};
  std::printf("%s: %.0f epochs, %.2f m horizontal, %.2f m vertical, %.2f m at worst\n", set.c_str(), count,
              errors.horizontalRms, errors.verticalRms, errors.worst);
  return errors;
}

std::ptrdiff_t CountOf(const std::vector<FilterEpoch>& epochs, CorrectionType type) {
  return std::ranges::count(epochs, type, [](const FilterEpoch& epoch) { return epoch.solution.correctionType; });
}

class FieldSet : public testing::TestWithParam<std::string> {
 protected:
  void SetUp() override {
    REQUIRE_FIELD_DATA();
    recording_ = *sky::ReadRecording(FileOf(GetParam(), "rover.obs"), FileOf(GetParam(), "nav.rnx"));
  }

  sky::Recording recording_;
};

TEST_P(FieldSet, AutonomousIsGoodToMetres) {
  const Errors errors = Score(GetParam(), RunFilter(recording_));
  const bool noiseFree = GetParam() == "simulator-moving";
  EXPECT_LT(errors.horizontalRms, noiseFree ? 1.5 : 5);
  EXPECT_LT(errors.verticalRms, noiseFree ? 1.5 : 8);
}

TEST_P(FieldSet, DgpsIsGoodToDecimetres) {
  sky::Rtcm3Replay base(ReadBytes(FileOf(GetParam(), "base.rtcm3")));
  const auto epochs = RunFilter(recording_, {.corrections = [&](sky::Instant time) {
                                  const ByteSpan bytes = base.TakeUntil(time);
                                  return Bytes(bytes.begin(), bytes.end());
                                }});
  const Errors errors = Score(GetParam(), epochs);
  EXPECT_EQ(CountOf(epochs, CorrectionType::Dgps), std::ssize(epochs));
  EXPECT_LT(errors.horizontalRms, 0.7);
  EXPECT_LT(errors.verticalRms, 1.3);
}

INSTANTIATE_TEST_SUITE_P(All, FieldSet,
                         testing::Values("simulator-moving", "static-1m", "static-3km-30s", "drive-5km"));

/// The set has no broadcast ionosphere, so the height is some 8 m off until the SBAS grid has come in.
TEST(SbasSet, IsWithinMetresOnceCorrected) {
  REQUIRE_FIELD_DATA();
  const auto recording =
      sky::ReadRecording(FileOf("sbas", "rover.obs"), FileOf("sbas", "nav.rnx"), FileOf("sbas", "messages.sbs"));
  auto epochs = RunFilter(*recording);
  const Errors autonomous = Score("sbas", RunFilter(*recording, {engine::UnifixMode::Autonomous}));
  EXPECT_LT(Score("sbas", epochs).verticalRms, autonomous.verticalRms);

  std::erase_if(epochs, [](const FilterEpoch& epoch) { return epoch.solution.correctionType != CorrectionType::Sbas; });
  EXPECT_GT(epochs.size(), 150U);
  EXPECT_LT(Score("sbas", epochs).worst, 8);
}

}  // namespace
}  // namespace plotvista::test
