#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/vector3.h"
#include "engine/common/records/reset_type.h"
#include "engine/common/settings/antenna_info.h"
#include "engine/common/settings/auxiliary_settings.h"
#include "engine/common/settings/extra_params.h"
#include "engine/common/settings/model_tables.h"
#include "engine/common/settings/rtk_settings.h"

namespace plotvista::engine {

inline constexpr std::string_view kDataInPath = R"(\\Temp\data.in)";
inline constexpr std::string_view kKinematicTablePath = R"(\\Temp\kintable.par)";
inline constexpr std::string_view kClockTablePath = R"(\\Temp\clctable.par)";

/// Gives the whole text of the file with this device path, or nothing when it cannot be read.
using ReadTextFile = std::function<std::optional<std::string>(std::string_view path)>;

/// Metres, ECEF.
struct KnownBaseline {
  Vector3 knownVector;
  Vector3 knownSigma = {0.01, 0.01, 0.01};
};

/// All that the engine reads from files when it starts. Default-constructed, it is the engine without any file.
struct EngineConfiguration {
  DataInSettings dataIn;
  MainSettings main;
  SuppSettings supp;
  ExtraParams extra;
  PpTstSettings ppTst;
  FstSettings fst;
  ArrowSettings arrow;
  KfpSettings kfp;
  KinematicTable kinematicModels;
  ClockTable clockModels;
  std::optional<Vector3> basePosition;  ///< ECEF
  std::optional<KnownBaseline> knownBaseline;
  std::optional<AntennaInfoRecord> baseAntennaInfo;
  std::optional<AntennaInfoRecord> roverAntennaInfo;
  // Lines about files that are missing, for standard output and for standard error.
  std::string notices;
  std::string errors;

  RtkWorkingSettings WorkingSettings() const;
  /// Nothing when there is to be no automatic reset.
  std::optional<ResetType> AutoReset() const;
  /// When processing starts, given the first epoch's time: the configured second of week, at most half a week earlier.
  GpsTime StartTime(GpsTime firstEpoch) const;
};

/// Reads "data.in" and, only when it exists, the parameter files that it names; then the coordinate, antenna and model
/// files. Whatever is missing or malformed keeps its default.
EngineConfiguration LoadConfiguration(const ReadTextFile& readFile);

}  // namespace plotvista::engine
