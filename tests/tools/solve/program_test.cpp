#include <gmock/gmock.h>

#include <sstream>

#include "base/text.h"
#include "tests/support/field_sets/field_sets.h"
#include "tests/support/rinex/rinex_writer.h"
#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/sky/rtcm3.h"
#include "tools/sky/simulated_sky.h"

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

/// The files of a rover and its base, and where the rover truly was.
struct Session {
  std::filesystem::path folder;
  std::map<sky::Instant, sky::Ecef> truth;

  std::string File(std::string_view name) const { return folder / name; }

  CommandResult Solve(Arguments more) const {
    more.insert(more.end(), {"--rover", File("rover.obs"), "--nav", File("nav.rnx"), "--mask", "10"});
    return RunSolve(more);
  }
};

Session OfFieldSet(const std::string& set) { return {FieldSetFile(set, ""), ReadTruth(set)}; }

/// Five minutes of walking around the base under the simulated sky, without noise.
Session Simulate(const TempFolder& folder) {
  Session session{folder.Path(), {}};
  const sky::Ecef place = sky::PlaceAt(48, 11, 500);
  const sky::Station rover{.track = sky::CircleAround(place, 50, 1), .noise = sky::kNoNoise};
  const sky::Station base{.track = sky::StandAt(place), .seed = 2, .noise = sky::kNoNoise};
  const sky::SimulatedSky sky;
  const sky::Recording recording = sky.Record(rover, 300);
  sky::BaseStationEncoder encoder(place);
  std::string stream;
  for (const sky::Epoch& epoch : recording.epochs) {
    session.truth[epoch.time] = sky.TruePosition(rover, epoch.time);
    stream += AsText(encoder.Encode(sky.Observe(base, epoch.time), recording.navigation));
  }
  WriteText(session.File("rover.obs"), sky::FormatRinexObservations(recording.epochs));
  WriteText(session.File("nav.rnx"), sky::FormatRinexNavigation(recording.navigation));
  WriteText(session.File("base.rtcm3"), stream);
  return session;
}

/// By status.
std::map<std::string, PositionErrors> Score(std::map<sky::Instant, sky::Ecef> truth, const CommandResult& run) {
  EXPECT_EQ(run.exitCode, 0) << run.errors;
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

constexpr const char* kSimulated = "simulated";

/// On a simulated session, and on the sets of the field data.
class SolveProgram : public testing::TestWithParam<std::string> {
 protected:
  void SetUp() override {
    if (GetParam() == kSimulated) {
      session_ = Simulate(folder_);
    } else {
      REQUIRE_FIELD_DATA("gnss/" + GetParam());
      session_ = OfFieldSet(GetParam());
    }
    base_ = session_.File("base.rtcm3");
  }

  const TempFolder folder_;
  Session session_;
  std::string base_;
};

TEST_P(SolveProgram, IsAutonomousWithoutABaseOrWhenToldTo) {
  const CommandResult run = session_.Solve({});
  auto errors = Score(session_.truth, run);
  ASSERT_EQ(errors.size(), 1U);
  const bool noiseFree = GetParam() == kSimulated || GetParam() == "simulator-moving";
  EXPECT_LT(errors["autonomous"].HorizontalRms(), noiseFree ? 1.5 : 5);
  EXPECT_LT(errors["autonomous"].VerticalRms(), noiseFree ? 1.5 : 8);
  EXPECT_EQ(session_.Solve({"--base", base_, "--mode", "autonomous"}).output, run.output);
}

TEST_P(SolveProgram, GivesDgpsToDecimetres) {
  auto errors = Score(session_.truth, session_.Solve({"--base", base_, "--mode", "dgps"}));
  ASSERT_EQ(errors.size(), 1U);
  EXPECT_LT(errors["dgps"].HorizontalRms(), 0.7);
  EXPECT_LT(errors["dgps"].VerticalRms(), 1.3);
}

INSTANTIATE_TEST_SUITE_P(SimulatedSky, SolveProgram, testing::Values(kSimulated));
INSTANTIATE_TEST_SUITE_P(FieldSets, SolveProgram, testing::ValuesIn(kBaseAndRoverSets));

/// The set has no broadcast ionosphere, so until the grid has come in the height is some 8 m off.
TEST(SolveSbas, CorrectsOnceTheMessagesHaveComeIn) {
  REQUIRE_FIELD_DATA("gnss/sbas");
  const Session session = OfFieldSet("sbas");
  auto errors = Score(session.truth, session.Solve({"--sbas", session.File("messages.sbs")}));
  EXPECT_GT(errors["sbas"].Count(), 40);
  EXPECT_LT(errors["sbas"].Worst(), 8);
  EXPECT_LT(errors["autonomous"].HorizontalRms(), 5);
  EXPECT_LT(errors["autonomous"].VerticalRms(), 8);
}

class SolveOptions : public testing::Test {
 protected:
  const TempFolder folder_;
  const Session session_ = Simulate(folder_);
  const std::string base_ = session_.File("base.rtcm3");
};

TEST_F(SolveOptions, GiveRtkWithABaseAndTheSameSolutionsInEveryRun) {
  const CommandResult run = session_.Solve({"--base", base_});
  for (const auto& [status, errors] : Score(session_.truth, run)) EXPECT_THAT(status, testing::AnyOf("float", "fixed"));
  EXPECT_THAT(run.errors, testing::MatchesRegex("[0-9]+ of [0-9]+ epochs solved: [^\n]*\n"));
  EXPECT_EQ(session_.Solve({"--base", base_, "--mode", "rtk"}).output, run.output);
  const std::string solve = BuildPath("bin/plotvista-solve");
  const CommandResult piped =
      RunCommand({"sh", "-c", R"(cat "$3" | "$0" --rover "$1" --nav "$2" --base /dev/stdin --mask 10)", solve,
                  session_.File("rover.obs"), session_.File("nav.rnx"), base_});
  EXPECT_EQ(piped.output, run.output) << piped.errors;
}

TEST_F(SolveOptions, FastCarriesRtkForwardWhenTheBaseFallsSilentAndThenTakesWhatIsLeft) {
  constexpr int kFixedByTheBase = 120;
  const std::string stream = ReadText(base_);
  WriteText(session_.File("half.rtcm3"), stream.substr(0, stream.size() / 2));
  auto errors = Score(session_.truth, session_.Solve({"--base", session_.File("half.rtcm3"), "--fast"}));
  EXPECT_GE(errors["fixed"].Count(), kFixedByTheBase + 15);
  EXPECT_LT(errors["fixed"].Worst(), 0.1);
  EXPECT_GE(errors["float"].Count(), 40);
  EXPECT_GE(errors["dgps"].Count(), 50);
}

TEST_F(SolveOptions, ReachTheEngine) {
  const auto solve = [this](Arguments more) {
    more.insert(more.end(), {"--rover", session_.File("rover.obs"), "--nav", session_.File("nav.rnx")});
    return RunSolve(more).output;
  };
  const std::string plain = solve({});
  EXPECT_EQ(solve({"--mask", "5"}), plain);
  EXPECT_NE(solve({"--mask", "25"}), plain);
  EXPECT_NE(solve({"--static"}), plain);
}

TEST_F(SolveOptions, FailuresAreOneLineThatNamesTheCause) {
  WriteText(session_.File("text.rtcm3"), "not a correction stream");
  Bytes unusedMessage;
  sky::AppendRtcm3Frame(unusedMessage, Bytes{1077 >> 4, (1077 & 15) << 4, 0, 0});
  WriteBytes(session_.File("unused.rtcm3"), unusedMessage);
  const std::pair<CommandResult, std::string> cases[] = {
      {RunSolve({"--nav", "x"}), "--rover"},
      {RunSolve({"--rover", session_.File("missing.obs"), "--nav", "x"}), "missing.obs"},
      {session_.Solve({"--mode", "dgps"}), "--base"},
      {session_.Solve({"--mode", "best"}), "--mode"},
      {session_.Solve({"--base", base_, "--mode", "dgps", "--fast"}), "--fast"},
      {session_.Solve({"--base", session_.File("missing.rtcm3")}), "missing.rtcm3"},
      {session_.Solve({"--base", session_.File("text.rtcm3")}), "text.rtcm3"},
      {session_.Solve({"--base", session_.File("unused.rtcm3")}), "unused.rtcm3"},
      {session_.Solve({"--sbas", session_.File("text.rtcm3")}), "text.rtcm3:1: "},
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
