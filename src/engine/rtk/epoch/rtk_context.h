#pragma once

#include <optional>

#include "engine/common/records/reset_type.h"
#include "engine/common/settings/configuration.h"
#include "engine/rtk/ambiguity/stored_fix.h"
#include "engine/rtk/epoch/baseline_state.h"
#include "engine/rtk/epoch/dead_reck_timer.h"
#include "engine/rtk/filter/rtk_filter.h"
#include "engine/rtk/models/code_calibrators.h"
#include "engine/rtk/models/klobuchar_adjustment.h"
#include "engine/rtk/models/orbit_variances.h"
#include "engine/rtk/models/sbas_geo_slots.h"
#include "engine/rtk/observe/continuity.h"
#include "engine/rtk/observe/preparation.h"
#include "engine/rtk/observe/signal_stats.h"
#include "engine/rtk/solution/health.h"
#include "engine/rtk/solution/solution_fill.h"

namespace plotvista::engine {

enum class ResetReason {
  Requested,  ///< By the host: the application, the automatic reset, another base station.
  BaseMoved,
  LargeRms,
  DataHole,
  PositionDegraded,
  LargeResiduals,
  HealthFailed,
  FilterFailed,  ///< A singular matrix, or too long without a solution.
};

struct RtkReset {
  ResetType type;
  ResetReason reason;

  bool operator==(const RtkReset&) const = default;
};

/// The GPS satellites that had a usable network correction when they were last seen, and those that had none.
struct NetworkUsage {
  SvSet networkUsedSet;
  SvSet networkUnusedSet;
};

/// All that the RTK core keeps from one epoch to the next. It holds its own arena, so it is large: keep it on the heap.
/// It belongs to one thread.
struct RtkContext {
  /// Room for the filter's greatest dimension and the temporaries of an update or a search.
  static constexpr std::size_t kArenaDoubles = 65536;

  /// Takes the working settings, the extra parameters, the model tables and the antennas. The base position and the
  /// known baseline are for the host to give.
  RtkContext(const EngineConfiguration& configuration, EngineLog engineLog);

  /// The ionosphere-free combination overrides the settings that contradict it.
  void ApplySettings(const RtkWorkingSettings& settings);
  /// `ecef` is the base station's position. After a correction the rover is looked for around its old place; after a
  /// move beyond `kLongestBaseCorrection` everything starts afresh.
  void BaseCoordinatesChanged(const Vector3& ecef);

  /// The baseline's length in metres, for errors that grow with it: an extra length may be added in quadrature.
  double ModelLength() const;

  EngineLog log;
  Arena<kArenaDoubles> allocator;

  // What the host keeps up to date, besides the filter's dynamics model and GLONASS channels.
  RtkWorkingSettings workingSettings;
  KlobucharParams klobuchar;
  BasePosition basePosition;

  ExtraParams extra;  ///< The core writes two of them for the resolver, so this is a copy.
  std::optional<AntennaInfoRecord> baseAntennaInfo;
  std::optional<AntennaInfoRecord> roverAntennaInfo;

  RtkFilter rtkFilter;
  BaselineState baseline;

  // Time and resets.
  std::optional<WeekMs> epochTimeMs;       ///< Of the epoch in hand, or the last one.
  std::optional<WeekMs> firstEpochTimeMs;  ///< Of the first epoch, or the last reset.
  int epochCounter = 1;
  EpochInterval epochIntervalEstimate;
  DeadReckTimer deadReckTimer;
  std::optional<RtkReset> pendingReset;  ///< The next epoch carries it out.
  std::optional<RtkReset> lastReset;

  // Error models.
  KlobAdjustmentState ionosphere;
  TroposphereModel troposphere;
  BaseRoverTable slantTropoTable;
  OrbitVariances orbitVariances;
  SbasGeoSlots sbasGeoSlots;
  SbasCodeCalibrator sbasCalibrator;
  PerBand<GloCodeCalibrator> gloCalibrators;
  NetworkUsage networkUsage;

  // The signals' history.
  ContinuityMemory slipMonitor;
  SbfFilter sbfFilter;
  SignalStats snrStatistics;
  PerBand<SvSet> youngLocks;

  // Fixing and integrity.
  DelayedFixState delayedFix;
  int delayedFixCountdown = 0;  ///< Searches to pass over before `delayedFix` is applied.
  double healthValue = 0;       ///< Grows while the searches fail.
  HealthMonitor healthStatistic;
  UpdateStatistics updateStatistics;
  PerBand<ExpSmoother> residualSmoothers;
};

void ResetRtk(RtkContext& context, ResetType type, ResetReason reason = ResetReason::Requested);
/// The next epoch begins with this reset. A later request replaces an earlier one.
inline void requestDeferredReset(RtkContext& context, ResetType type, ResetReason reason) {
  context.pendingReset = {type, reason};
}

/// Metres; 0 for a state that the filter does not have.
struct HardwareBiases {
  double phaseCenterOffset = 0;  ///< L2 minus L1, vertical.
  double codeBias = 0;           ///< Between the bands.
};
HardwareBiases ReportPhaseCenterAndCodeBias(const FilterStateSpace& space);

}  // namespace plotvista::engine
