#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/vector3.h"
#include "engine/common/records/reset_type.h"
#include "engine/common/settings/rtk_settings.h"

namespace plotvista::engine {

/// Which solutions the application gets. The numbers are those of the facade's setter and the log.
enum class PvtMode { Best, RtkOnly, FilterOnly };

/// Which corrections the position filter uses.
enum class UnifixMode { Any, Autonomous, SbasOnly, DgpsOnly };

constexpr bool UsesSbas(UnifixMode mode) { return mode == UnifixMode::Any || mode == UnifixMode::SbasOnly; }
constexpr bool UsesDgps(UnifixMode mode) { return mode == UnifixMode::Any || mode == UnifixMode::DgpsOnly; }

/// Whether the time of week `now` is at or past `mark`. A mark lies at most an hour ahead, also across the week's end.
bool IsTimeMarkReached(WeekMs mark, WeekMs now);

/// The surveyed point that the rover stands on.
struct KnownPoint {
  double latitude = 0;   ///< Radians.
  double longitude = 0;  ///< Radians.
  double height = 0;     ///< Metres above the ellipsoid.
  Vector3 sigma;         ///< Metres.
};

/// A reset that the application asked for, and what becomes of the known point after it.
struct RequestedReset {
  ResetType type = ResetType::PositionAndAmbiguities;
  std::optional<KnownPoint> knownPoint;  ///< To be set.
  bool clearKnownPoint = false;
};

/// The settings that both filters follow.
struct FilterControls {
  int kinematicsModel = 0;
  int snrMask = 0;        ///< dB-Hz
  int elevationMask = 0;  ///< Degrees.
};

/// The settings that the application changes while the engine runs. Any thread may call any operation; the engine's
/// loops pick the values up once per epoch. For RTK, the dynamics model, resets and arrow settings wait for the rover
/// epoch that was newest when they were asked for, so that epochs still queued are processed as before.
class EngineSharedSettings {
 public:
  explicit EngineSharedSettings(EngineLog log = {}) : log_(log) {}

  // The application's side.

  /// A number outside 0 to 7 is ignored. A moving model ends the known point.
  void SetDynamic(int model);
  /// Asks for a reset that starts from the point. Refused unless the model is stationary.
  void SetKpi(KnownPoint point);
  /// Switches arrow operation on. A length of 0.05 m or less is refused.
  void SetBar(double length, double sigma, int maxElevationDegrees);
  void SetBarOff();
  /// Below 95 % ambiguities are never fixed.
  void SetAfp(double confidencePercent);
  /// Limited to 0 to 90.
  void SetPem(int elevationMaskDegrees);
  void RequestReset();

  std::atomic<PvtMode> pvtMode = PvtMode::Best;
  /// RTK solutions are carried forward to each epoch of the position filter.
  std::atomic<bool> fastRtkOutput = true;
  std::atomic<UnifixMode> unifixMode = UnifixMode::Any;

  // The engine's side.

  /// Publishes the configured values.
  void PushToShared(const RtkWorkingSettings& working);
  /// Brings `working` up to date for the rover epoch `now`. True when anything changed.
  bool PullFromShared(RtkWorkingSettings& working, WeekMs now);
  /// The reset that is due at the rover epoch `now`, handed out once.
  std::optional<RequestedReset> TakeReset(WeekMs now);
  FilterControls Controls() const;

  /// Seconds of week of the newest epoch that the data source has taken.
  void SetRoverTime(double seconds);
  std::atomic<double> baseTime = -1;

 private:
  /// Nothing: at once.
  using TimeMark = std::optional<WeekMs>;

  struct ArrowChange {
    bool on = false;
    TimeMark mark;
  };

  static bool IsDue(TimeMark mark, WeekMs now) { return !mark || IsTimeMarkReached(*mark, now); }
  bool ModelIsStationary() const;
  bool PullArrow(RtkWorkingSettings& working, WeekMs now);

  EngineLog log_;
  mutable std::mutex mutex_;
  TimeMark roverTime_;

  FilterControls controls_;
  TimeMark modelMark_;  ///< Of the kinematics model.
  int fixingReliability_ = 0;
  bool flyingRtk_ = false;
  bool useSbas_ = false;

  bool resetRequested_ = false;
  TimeMark resetMark_;
  /// Once set it stays, so that every later reset without a new point clears the known point.
  bool knownPointTouched_ = false;
  std::optional<KnownPoint> knownPoint_;

  std::optional<ArrowChange> arrowChange_;
  std::optional<ArrowSettings> arrow_;  ///< The length, sigma and elevation last given.
};

}  // namespace plotvista::engine
