#include <gmock/gmock.h>

#include <sstream>

#include "base/text.h"
#include "tests/support/field_sets/field_sets.h"
#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

using testing::HasSubstr;
using Arguments = std::vector<std::string>;

/// The receiver's warm-up costs one epoch for each satellite.
constexpr int kLongestWarmUp = 14;

CommandResult RunSolve(Arguments arguments) {
  arguments.insert(arguments.begin(), BuildPath("bin/plotvista-solve"));
  return RunCommand(arguments);
}

CommandResult SolveSet(const std::string& set, Arguments more) {
  more.insert(more.end(),
              {"--rover", FieldSetFile(set, "rover.obs"), "--nav", FieldSetFile(set, "nav.rnx"), "--mask", "10"});
  return RunSolve(more);
}

/// By status.
std::map<std::string, PositionErrors> Score(const std::string& set, const CommandResult& run) {
  EXPECT_EQ(run.exitCode, 0) << run.errors;
  auto truth = ReadTruth(set);
  std::map<std::string, PositionErrors> errors;
  std::istringstream lines(run.output);
  std::string line;
  std::getline(lines, line);
  EXPECT_EQ(line, "week,seconds,x,y,z,status,satellites");

  std::optional<sky::Instant> first;
  while (std::getline(lines, line)) {
    const std::vector<std::string_view> fields = Split(line, ',');
    const auto number = [&](int column) { return ParseNumber<double>(fields.at(column)).value(); };
    const sky::Instant time = sky::AtWeek(static_cast<int>(number(0)), sky::Millis(std::llround(number(1) * 1000)));
    if (!first) first = time;
    EXPECT_GE(number(6), 4) << line;
    if (const auto at = truth.extract(time))
      errors[std::string(fields[5])].Add({number(2), number(3), number(4)}, at.mapped());
  }
  EXPECT_LE(std::ssize(truth), kLongestWarmUp);
  EXPECT_TRUE(truth.empty() || truth.rbegin()->first < first) << "an epoch after the warm-up is not solved";
  return errors;
}

class SolveProgram : public testing::TestWithParam<const char*> {
 protected:
  void SetUp() override { REQUIRE_FIELD_DATA(); }

  const std::string set_ = GetParam();
  const std::string base_ = FieldSetFile(set_, "base.rtcm3");
};

TEST_P(SolveProgram, IsAutonomousWithoutABaseOrWhenToldTo) {
  const CommandResult run = SolveSet(set_, {});
  auto errors = Score(set_, run);
  ASSERT_EQ(errors.size(), 1U);
  const bool noiseFree = set_ == "simulator-moving";
  EXPECT_LT(errors["autonomous"].HorizontalRms(), noiseFree ? 1.5 : 5);
  EXPECT_LT(errors["autonomous"].VerticalRms(), noiseFree ? 1.5 : 8);
  EXPECT_EQ(SolveSet(set_, {"--base", base_, "--mode", "autonomous"}).output, run.output);
}

TEST_P(SolveProgram, GivesDgpsToDecimetres) {
  auto errors = Score(set_, SolveSet(set_, {"--base", base_, "--mode", "dgps"}));
  ASSERT_EQ(errors.size(), 1U);
  EXPECT_LT(errors["dgps"].HorizontalRms(), 0.7);
  EXPECT_LT(errors["dgps"].VerticalRms(), 1.3);
}

TEST_P(SolveProgram, GivesTheSameRtkSolutionsInEveryRun) {
  const CommandResult run = SolveSet(set_, {"--base", base_});
  for (const auto& [status, errors] : Score(set_, run)) EXPECT_THAT(status, testing::AnyOf("float", "fixed"));
  EXPECT_THAT(run.errors, testing::MatchesRegex("[0-9]+ of [0-9]+ epochs solved: [^\n]*\n"));
  EXPECT_EQ(SolveSet(set_, {"--base", base_, "--mode", "rtk"}).output, run.output);
}

INSTANTIATE_TEST_SUITE_P(FieldSets, SolveProgram, testing::ValuesIn(kBaseAndRoverSets));

TEST(SolveFast, CarriesRtkForwardWhenTheBaseFallsSilentAndThenTakesWhatIsLeft) {
  REQUIRE_FIELD_DATA();
  constexpr int kFixedByTheBase = 125;
  const TempFolder folder;
  const std::string stream = ReadText(FieldSetFile("static-1m", "base.rtcm3"));
  WriteText(folder / "half.rtcm3", stream.substr(0, stream.size() / 2));
  auto errors = Score("static-1m", SolveSet("static-1m", {"--base", folder / "half.rtcm3", "--fast"}));
  EXPECT_GE(errors["fixed"].Count(), kFixedByTheBase + 15);
  EXPECT_LT(errors["fixed"].Worst(), 0.1);
  EXPECT_GE(errors["float"].Count(), 40);
  EXPECT_GE(errors["dgps"].Count(), 50);
}

/// The set has no broadcast ionosphere, so until the grid has come in the height is some 8 m off.
TEST(SolveSbas, CorrectsOnceTheMessagesHaveComeIn) {
  REQUIRE_FIELD_DATA();
  const CommandResult run = SolveSet("sbas", {"--sbas", FieldSetFile("sbas", "messages.sbs")});
  auto errors = Score("sbas", run);
  EXPECT_GT(errors["sbas"].Count(), 40);
  EXPECT_LT(errors["sbas"].Worst(), 8);
  EXPECT_LT(errors["autonomous"].HorizontalRms(), 5);
  EXPECT_LT(errors["autonomous"].VerticalRms(), 8);
}

TEST(SolveOptions, ReachTheEngine) {
  REQUIRE_FIELD_DATA();
  const auto solve = [](Arguments more) {
    more.insert(more.end(), {"--rover", FieldSetFile("simulator-moving", "rover.obs"), "--nav",
                             FieldSetFile("simulator-moving", "nav.rnx")});
    return RunSolve(more).output;
  };
  const std::string plain = solve({});
  EXPECT_EQ(solve({"--mask", "5"}), plain);
  EXPECT_NE(solve({"--mask", "25"}), plain);
  EXPECT_NE(solve({"--static"}), plain);
}

TEST(SolveOptions, FailuresAreOneLineThatNamesTheCause) {
  REQUIRE_FIELD_DATA();
  const TempFolder folder;
  WriteText(folder / "text.rtcm3", "not a correction stream");
  const std::pair<CommandResult, std::string> cases[] = {
      {RunSolve({"--nav", "x"}), "--rover"},
      {RunSolve({"--rover", folder / "missing.obs", "--nav", "x"}), "missing.obs"},
      {SolveSet("static-1m", {"--mode", "dgps"}), "--base"},
      {SolveSet("static-1m", {"--mode", "best"}), "--mode"},
      {SolveSet("static-1m", {"--base", FieldSetFile("static-1m", "base.rtcm3"), "--mode", "dgps", "--fast"}),
       "--fast"},
      {SolveSet("static-1m", {"--base", folder / "missing.rtcm3"}), "missing.rtcm3"},
      {SolveSet("static-1m", {"--base", folder / "text.rtcm3"}), "text.rtcm3"},
      {SolveSet("static-1m", {"--base", FieldSetFile("streams", "msm-only-2012-10-14.rtcm3")}), "msm-only"},
  };
  for (const auto& [run, cause] : cases) {
    EXPECT_NE(run.exitCode, 0) << cause;
    EXPECT_EQ(run.output, "");
    EXPECT_THAT(run.errors, HasSubstr(cause));
    EXPECT_EQ(std::ranges::count(run.errors, '\n'), 1) << run.errors;
  }
  EXPECT_THAT(RunSolve({"--help"}).output, HasSubstr("--static"));
}

}  // namespace
}  // namespace plotvista::test
