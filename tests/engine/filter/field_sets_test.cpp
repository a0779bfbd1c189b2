#include "tests/support/field_sets/field_sets.h"

#include <gtest/gtest.h>

#include "tests/engine/filter/filter_run.h"
#include "tests/support/engine_rig/engine_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/sky/rtcm3.h"

namespace plotvista::test {
namespace {

using engine::CorrectionType;

PositionErrors Score(const std::string& set, const std::vector<FilterEpoch>& epochs) {
  const auto truth = ReadTruth(set);
  PositionErrors errors;
  for (const FilterEpoch& epoch : epochs) {
    EXPECT_TRUE(epoch.solution.valid) << epoch.time.seconds;
    if (truth.contains(epoch.instant)) errors.Add(ToEcef(epoch.solution.position), truth.at(epoch.instant));
  }
  std::printf("%s: %d epochs, %.2f m horizontal, %.2f m vertical, %.2f m at worst\n", set.c_str(), errors.Count(),
              errors.HorizontalRms(), errors.VerticalRms(), errors.Worst());
  return errors;
}

std::ptrdiff_t CountOf(const std::vector<FilterEpoch>& epochs, CorrectionType type) {
  return std::ranges::count(epochs, type, [](const FilterEpoch& epoch) { return epoch.solution.correctionType; });
}

sky::Recording ReadSbasSet() {
  return *sky::ReadRecording(FieldSetFile("sbas", "rover.obs"), FieldSetFile("sbas", "nav.rnx"),
                             FieldSetFile("sbas", "messages.sbs"));
}

class FieldSet : public testing::TestWithParam<std::string> {
 protected:
  void SetUp() override {
    REQUIRE_FIELD_DATA("gnss/" + GetParam());
    recording_ = *sky::ReadRecording(FieldSetFile(GetParam(), "rover.obs"), FieldSetFile(GetParam(), "nav.rnx"));
  }

  sky::Recording recording_;
};

TEST_P(FieldSet, AutonomousIsGoodToMetres) {
  const PositionErrors errors = Score(GetParam(), RunFilter(recording_));
  const bool noiseFree = GetParam() == "simulator-moving";
  EXPECT_LT(errors.HorizontalRms(), noiseFree ? 1.5 : 5);
  EXPECT_LT(errors.VerticalRms(), noiseFree ? 1.5 : 8);
}

TEST_P(FieldSet, DgpsIsGoodToDecimetres) {
  sky::Rtcm3Replay base(ReadBytes(FieldSetFile(GetParam(), "base.rtcm3")));
  const auto epochs = RunFilter(recording_, {.corrections = [&](sky::Instant time) {
                                  const ByteSpan bytes = base.TakeUntil(time);
                                  return Bytes(bytes.begin(), bytes.end());
                                }});
  const PositionErrors errors = Score(GetParam(), epochs);
  EXPECT_EQ(CountOf(epochs, CorrectionType::Dgps), std::ssize(epochs));
  EXPECT_LT(errors.HorizontalRms(), 0.7);
  EXPECT_LT(errors.VerticalRms(), 1.3);
}

/// The SBAS recording lacks the broadcast ionosphere that a receiver would have. Even that of another year will do.
TEST_P(FieldSet, ItsIonosphereKeepsTheSbasSetWithinMetresFromTheStart) {
  REQUIRE_FIELD_DATA("gnss/sbas");
  sky::Recording sbasSet = ReadSbasSet();
  sbasSet.navigation.ionosphere = recording_.navigation.ionosphere;
  const PositionErrors errors = Score("sbas", RunFilter(sbasSet));
  EXPECT_GT(errors.Count(), 190);
  EXPECT_LT(errors.Worst(), 8);
}

INSTANTIATE_TEST_SUITE_P(All, FieldSet, testing::ValuesIn(kBaseAndRoverSets));

/// The set has no broadcast ionosphere, so the height is some 8 m off until the SBAS grid has come in.
TEST(SbasSet, IsWithinMetresOnceCorrected) {
  REQUIRE_FIELD_DATA("gnss/sbas");
  const sky::Recording recording = ReadSbasSet();
  auto epochs = RunFilter(recording);
  const PositionErrors autonomous = Score("sbas", RunFilter(recording, {engine::UnifixMode::Autonomous}));
  EXPECT_LT(Score("sbas", epochs).VerticalRms(), autonomous.VerticalRms());

  std::erase_if(epochs, [](const FilterEpoch& epoch) { return epoch.solution.correctionType != CorrectionType::Sbas; });
  EXPECT_GT(epochs.size(), 150U);
  EXPECT_LT(Score("sbas", epochs).Worst(), 8);
}

}  // namespace
}  // namespace plotvista::test
