#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "base/text.h"
#include "engine/common/settings/settings_keys.h"
#include "tests/engine/host/simulated_survey.h"
#include "tools/sky/receiver_encoder.h"

namespace plotvista::engine {
namespace {

struct Key {
  std::string file;
  std::string description;
};

std::vector<Key> AllKeys() {
  std::vector<Key> keys;
  const auto add = [&](std::string_view file, const auto& settings) {
    for (const auto& entry : KeysOf(settings)) keys.push_back({std::string(file), std::string(entry.description)});
  };
  const DataInSettings names;
  add(kDataInPath, names);
  add(names.mainFile, MainSettings{});
  add(names.suppFile, SuppSettings{});
  add(names.ppTstFile, PpTstSettings{});
  add(names.arrowFile, ArrowSettings{});
  add(names.kfpFile, KfpSettings{});
  for (int number = 0; number < ExtraParams::kCount; ++number) {
    keys.push_back({names.suppFile, Format("Extra parameter No %d", number)});
  }
  return keys;
}

/// The second of the last record, solved or empty, that an engine with these files delivers.
int LastSecondAnswered(const test::SimulatedSurvey& survey, const solve::EngineInput& input,
                       std::map<std::string, std::string> files) {
  const ManualClock clock;
  int second = 0;
  PositioningEngine engine(
      clock, [&](std::string_view path) { return files[std::string(path)]; }, Scheduling::LockStep);
  engine.SetSolutionCallback([&](const SolutionRecord& solution) { second = survey.SecondOf(solution); });
  engine.Start();
  for (const solve::EpochBytes& epoch : input) solve::Feed(engine, epoch.rover, epoch.base);
  return second;
}

TEST(HostileInput, NoValueOfAnyKeyStopsTheEngine) {
  // Few keys at a time, as many a value switches off what the others would reach.
  constexpr std::size_t kGroups = 16;
  constexpr int kEpochs = 30;
  const test::SimulatedSurvey survey;
  const solve::EngineInput input = survey.Input(kEpochs);
  const std::vector<Key> keys = AllKeys();
  // A number for the numeric keys, and a letter for the switches.
  for (const char* value : {"0 n", "-1 y", "2147483647", "1e300"}) {
    for (std::size_t group = 0; group < kGroups; ++group) {
      std::map<std::string, std::string> files;
      for (std::size_t i = group; i < keys.size(); i += kGroups) {
        files[keys[i].file] += keys[i].description + ": " + value + "\n";
      }
      EXPECT_EQ(LastSecondAnswered(survey, input, files), kEpochs - 1) << value << " in group " << group;
    }
  }
}

/// The checksum of a measurement is one byte, so now and then a damaged one passes it.
TEST(HostileInput, AnAbsurdNumberInASoundMessageSpoilsNoSolution) {
  constexpr int kEpochs = 80;
  constexpr int kDamagedEpoch = 40;
  using Edit = void (*)(sky::EpochMessages&, double);
  const std::pair<const char*, Edit> edits[] = {
      {"range", [](sky::EpochMessages& m, double value) { m.mca.front().signal.rawRange = value; }},
      {"phase", [](sky::EpochMessages& m, double value) { m.mca.front().signal.fullPhase = value; }},
      {"position", [](sky::EpochMessages& m, double value) { m.pbn->position.front() = value; }}};
  const test::SimulatedSurvey survey;
  const sky::Recording recording = survey.sky.Record(survey.rover, kDamagedEpoch + 1);
  sky::ReceiverEncoder receiver;
  sky::EpochMessages sound;
  for (const sky::Epoch& epoch : recording.epochs) sound = receiver.Compose(epoch, recording.navigation, {});

  solve::EngineInput input = survey.Input(kEpochs);
  for (const auto& [field, edit] : edits) {
    for (const double value : {std::nan(""), HUGE_VAL, -1e30, 5.0}) {
      SCOPED_TRACE(Format("%s %g", field, value));
      sky::EpochMessages damaged = sound;
      edit(damaged, value);
      input[kDamagedEpoch].rover = damaged.Encode();
      for (const solve::Mode mode : {solve::Mode::Dgps, solve::Mode::Rtk}) {
        const std::vector<SolutionRecord> solutions = solve::Solve(input, {mode});
        ASSERT_GT(solutions.size(), 60U);
        for (const SolutionRecord& solution : solutions) {
          ASSERT_LT(survey.ErrorOf(solution), test::IsFixed(solution) ? 0.05 : 5) << survey.SecondOf(solution);
        }
        EXPECT_EQ(test::IsFixed(solutions.back()), mode == solve::Mode::Rtk);
      }
    }
  }
}

}  // namespace
}  // namespace plotvista::engine
