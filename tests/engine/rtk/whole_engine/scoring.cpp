#include "tests/engine/rtk/whole_engine/scoring.h"

#include <gtest/gtest.h>

#include <fstream>
#include <ranges>

#include "platform/files/file.h"
#include "tests/support/test_paths.h"
#include "tools/sky/sky_view.h"

namespace plotvista::test {
namespace {

ScoredEpoch Compare(const engine::SolutionRecord& solution, sky::Ecef truth) {
  const auto [x, y, z] = solution.position;
  const auto [east, north, up] = sky::Horizon(truth).ToLocal(sky::Ecef{x, y, z} - truth);
  return {solution.posSolIndicator == engine::SolutionIndicator::RtkFixed,
          std::hypot(east, north),
          std::abs(up),
          solution.numSvUsed,
          solution.numOfFixedAmbs,
          solution.posRmsH,
          solution.posRmsV};
}

/// The lines are "week,seconds,x,y,z".
std::map<sky::Instant, sky::Ecef> ReadTruth(const std::filesystem::path& path) {
  std::map<sky::Instant, sky::Ecef> truth;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) {
    int week = 0;
    int seconds = 0;
    sky::Ecef place;
    if (std::sscanf(line.c_str(), "%d,%d,%lf,%lf,%lf", &week, &seconds, &place.x, &place.y, &place.z) != 5) continue;
    truth[sky::AtWeek(week, std::chrono::seconds(seconds))] = place;
  }
  return truth;
}

}  // namespace

Figures Score::Of(bool fixed) const {
  Figures figures;
  for (const auto& [number, epoch] : epochs) {
    if (epoch.fixed != fixed) continue;
    ++figures.epochs;
    figures.horizontalRms = std::hypot(figures.horizontalRms, epoch.horizontal);
    figures.verticalRms = std::hypot(figures.verticalRms, epoch.vertical);
    figures.largestError = std::max(figures.largestError, std::hypot(epoch.horizontal, epoch.vertical));
  }
  figures.horizontalRms /= std::sqrt(figures.epochs);
  figures.verticalRms /= std::sqrt(figures.epochs);
  return figures;
}

int Score::WrongFixes() const {
  return static_cast<int>(std::ranges::count_if(epochs, [](const auto& entry) { return entry.second.IsWrongFix(); }));
}

std::optional<int> Score::FirstFix(int from) const {
  const auto first =
      std::find_if(epochs.lower_bound(from), epochs.end(), [](auto& entry) { return entry.second.fixed; });
  return first == epochs.end() ? std::nullopt : std::optional(first->first);
}

bool Score::FixedThroughout(int from, int until) const {
  return std::ranges::all_of(std::views::iota(from, until), [&](int number) { return FirstFix(number) == number; });
}

Score Trial::Run() const {
  const auto readFile = [&](std::string_view path) -> std::optional<std::string> {
    // Without the first no other file is read, and without the second the engine complains.
    if (path == engine::kDataInPath || path == engine::DataInSettings().kfpFile) return "";
    const auto file = files.find(std::string(path.substr(path.rfind('\\') + 1)));
    return file == files.end() ? std::nullopt : std::optional(file->second);
  };
  const ManualClock clock;
  engine::PositioningEngine engine(clock, files.empty() ? engine::ReadTextFile() : readFile,
                                   engine::Scheduling::LockStep);

  Score score;
  int number = 0;
  engine.SetSolutionCallback([&](const engine::SolutionRecord& solution) {
    if (solve::IsSolved(solution) && truth[number]) score.epochs[number] = Compare(solution, *truth[number]);
  });
  engine.Start();
  solve::Configure(engine, options);
  if (setUp) setUp(engine);
  for (; number < std::ssize(input); ++number) solve::Feed(engine, input[number].rover, input[number].base);
  return score;
}

Trial SimulatedTrial(const sky::SimulatedSky& sky, const sky::Station& rover, const sky::Station& base,
                     int epochCount) {
  Trial trial{.input = SimulateInput(sky, rover, base, epochCount)};
  for (int second = 0; second < epochCount; ++second) trial.truth.emplace_back(rover.track(second));
  return trial;
}

Trial RecordedTrial(const std::string& set, const std::function<void(sky::Recording&)>& edit) {
  const std::filesystem::path folder = FieldDataPath("gnss") / set;
  Result<sky::Recording> rover = sky::ReadRecording(folder / "rover.obs", folder / "nav.rnx");
  Result<Bytes> base = ReadWholeFile(folder / "base.rtcm3");
  if (!rover || !base) {
    ADD_FAILURE() << "cannot read " << folder;
    return {};
  }
  if (edit) edit(*rover);

  Trial trial{.input = solve::EncodeInput(*rover, std::move(*base))};
  const auto truth = ReadTruth(folder / "truth.csv");
  for (const sky::Epoch& epoch : rover->epochs) {
    trial.truth.push_back(truth.contains(epoch.time) ? std::optional(truth.at(epoch.time)) : std::nullopt);
  }
  return trial;
}

int SimulatedSite::Prn(int rank) const {
  const sky::Epoch epoch = sky_.Observe(base_, sky_.start);
  return sky::SortByElevation(epoch, sky_.Broadcast(sky_.start), base_.track(0)).at(rank).observation.prn;
}

}  // namespace plotvista::test
