#include "engine/common/settings/configuration.h"

#include "engine/common/settings/param_file.h"
#include "engine/common/settings/settings_keys.h"

namespace plotvista::engine {
namespace {

constexpr std::optional<ResetType> kAutoResetModes[] = {std::nullopt, ResetType::WholeRtk, ResetType::WholeFilter,
                                                        ResetType::PositionAndAmbiguities, ResetType::Soft};

/// False when the file cannot be read.
template <typename... Records>
bool ReadParameterFile(const ReadTextFile& readFile, std::string_view path, Records&... records) {
  const std::optional<std::string> text = readFile(path);
  if (text) (ReadParameters(*text, records), ...);
  return text.has_value();
}

void ReadParameterFiles(const ReadTextFile& readFile, EngineConfiguration& configuration) {
  if (!ReadParameterFile(readFile, kDataInPath, configuration.dataIn)) return;
  const DataInSettings& names = configuration.dataIn;
  ReadParameterFile(readFile, names.mainFile, configuration.main);
  ReadParameterFile(readFile, names.suppFile, configuration.supp, configuration.extra);
  ReadParameterFile(readFile, names.ppTstFile, configuration.ppTst);
  ReadParameterFile(readFile, names.fstFile, configuration.fst);
  if (!ReadParameterFile(readFile, names.arrowFile, configuration.arrow) && configuration.main.arrowOperation) {
    configuration.notices += "Arrow option is ON, but arrow file is missing: " + names.arrowFile + '\n';
  }
  if (!ReadParameterFile(readFile, names.kfpFile, configuration.kfp)) {
    configuration.errors += "Error reading kfp ini file\n";
  }
}

bool ReadVector(NumberScanner& numbers, Vector3& vector) {
  return numbers.Read(vector.x) && numbers.Read(vector.y) && numbers.Read(vector.z);
}

std::optional<Vector3> ParseBasePosition(std::string_view text) {
  NumberScanner numbers(text);
  Vector3 position;
  return ReadVector(numbers, position) ? std::optional(position) : std::nullopt;
}

std::optional<KnownBaseline> ParseKnownBaseline(std::string_view text) {
  NumberScanner numbers(text);
  KnownBaseline baseline;
  if (!ReadVector(numbers, baseline.knownVector)) return std::nullopt;
  ReadVector(numbers, baseline.knownSigma);
  return baseline;
}

}  // namespace

RtkWorkingSettings EngineConfiguration::WorkingSettings() const {
  return {.main = main,
          .supp = supp,
          .arrow = arrow,
          .engineDebugOutput = dataIn.allowDebugOutput,
          .useSupplementaryData = dataIn.useSupplementaryData,
          .roverOnly = ppTst.roverOnly,
          .neverFixBefore = ppTst.neverFixBefore,
          .alwaysFixAfter = ppTst.alwaysFixAfter};
}

std::optional<ResetType> EngineConfiguration::AutoReset() const {
  if (ppTst.autoResetMode < 0) return std::nullopt;
  return kAutoResetModes[ppTst.autoResetMode % std::ssize(kAutoResetModes)];
}

GpsTime EngineConfiguration::StartTime(GpsTime firstEpoch) const {
  if (dataIn.startTime < 0) return firstEpoch;
  GpsTime start{firstEpoch.week, dataIn.startTime};
  if (firstEpoch - start > kSecondsPerHalfWeek) ++start.week;
  return start;
}

EngineConfiguration LoadConfiguration(const ReadTextFile& readFile) {
  EngineConfiguration configuration;
  ReadParameterFiles(readFile, configuration);

  const auto textOf = [&](std::string_view path) { return readFile(path).value_or(""); };
  const DataInSettings& names = configuration.dataIn;
  configuration.basePosition = ParseBasePosition(textOf(names.baseCoordinateFile));
  if (configuration.main.kpiInitialisation) {
    configuration.knownBaseline = ParseKnownBaseline(textOf(names.baselineFile));
  }

  const std::string antennas = textOf(names.antennaFile);
  configuration.baseAntennaInfo = ReadAntennaInfo(antennas, names.baseAntenna);
  configuration.roverAntennaInfo = ReadAntennaInfo(antennas, names.roverAntenna);

  configuration.kinematicModels.ReadKinematicTable(textOf(kKinematicTablePath));
  configuration.clockModels.ReadClockTable(textOf(kClockTablePath));
  return configuration;
}

}  // namespace plotvista::engine
