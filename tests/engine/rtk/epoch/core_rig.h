#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/rtk/epoch/process_epoch.h"
#include "tests/support/engine_log/captured_log.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::engine {

inline Vector3 ToVector(sky::Ecef v) { return {v.x, v.y, v.z}; }

/// The RTK core alone under the simulated sky. It is handed its pairs directly, so they can hold what no correction
/// stream brings: L2 and GLONASS. Set the fields first; the core is built by the first `Run` or `Context`.
class CoreRig {
 public:
  struct Outcome : RtkEpochResult {
    double error = 0;  ///< Of the position, metres.
  };

  /// The rover stands this far east, north and up of the base.
  explicit CoreRig(sky::Enu offset = {300, 400, 10});

  void UseBothBands() { base.dualFrequency = rover.dualFrequency = true; }
  RtkContext& Context();

  /// The pair of the next epoch.
  RtkEpoch Pair() const;
  /// Processes so many epochs, a second apart, and returns the last one's outcome. All are in `outcomes`.
  Outcome Run(int epochs = 1);
  /// Fails the test after two minutes. Returns the number of epochs.
  int RunUntilFixed();
  void Skip(int seconds) { elapsed_ += std::chrono::seconds(seconds); }
  sky::Millis Elapsed() const { return elapsed_; }
  Vector3 TruePosition() const { return ToVector(sky.TruePosition(rover, sky.start + elapsed_)); }

  /// The satellites of the next epoch, highest first.
  std::vector<SvIndex> Highest() const;
  /// What has been logged since the last call.
  std::string TakeLog();

  sky::SimulatedSky sky;
  sky::Station base;
  sky::Station rover;
  EngineConfiguration configuration;
  /// GPS satellites that pose as the GLONASS satellites of the same offset.
  SvSet asGlonass;
  /// Changes each pair before it is processed.
  std::function<void(RtkEpoch&)> tamper;
  std::vector<Outcome> outcomes;

 private:
  SvIndex IndexOf(int prn) const;
  double Cycles(SvIndex sv, Band band, const sky::Signal& signal, double metresAdded) const;
  void AddRover(RoverEpoch& epoch, sky::Instant time, const sky::Navigation& navigation) const;
  void AddBase(BaseEpoch& epoch, sky::Instant time, const sky::Navigation& navigation) const;

  test::CapturedLog log_;
  std::size_t logTaken_ = 0;
  GlonassChannels channels_;
  std::unique_ptr<RtkContext> context_;
  sky::Millis elapsed_{};
};

}  // namespace plotvista::engine
