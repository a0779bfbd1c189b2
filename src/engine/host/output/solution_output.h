#pragma once

#include <functional>
#include <mutex>

#include "engine/filter/kfp.h"
#include "engine/host/output/rtk_extrapolator.h"
#include "engine/host/output/sentences.h"
#include "engine/source/raw_data_source.h"

namespace plotvista::engine {

/// Where the results of the RTK core and of the position filter meet. All go to the log; the modes decide which the
/// application gets:
///
///                   fast output                             otherwise
///     Best          RTK carried forward for up to 60 s,     each RTK result; the filter once
///                   else the filter                         RTK has been silent for 10 s
///     RtkOnly       the same, else an empty record          each RTK result
///     FilterOnly    the filter                              the filter
///
/// A DGPS position replaces a float solution that is far from it and less sure, or very far.
///
/// The two filters' threads may call it at once. `deliver` is called under its lock.
class SolutionOutput {
 public:
  using Deliver = std::function<void(const SolutionRecord&)>;

  /// `source` tells the leap seconds.
  SolutionOutput(const EngineSharedSettings& shared, const RawDataSource& source, Deliver deliver, EngineLog log = {})
      : shared_(shared), source_(source), deliver_(std::move(deliver)), log_(log) {}

  /// The columns of `localAxes` are north, east and up. Only results on a whole second reach the application.
  void EmitRtk(RtkEpochResult result, const BaseStation& base, const Matrix3& localAxes);
  void OutputKfpSolution(const KfpEpochResult& epoch);

 private:
  bool RtkIsWithin(int milliseconds) const;
  bool WantsRtkResult(bool valid) const;
  std::optional<SolutionRecord> ChooseAtFilterEpoch(const SolutionRecord& filter, const SolutionRecord& fastRtk) const;
  void Emit(SolutionStream stream, SolutionRecord record) const;

  const EngineSharedSettings& shared_;
  const RawDataSource& source_;
  const Deliver deliver_;
  const EngineLog log_;

  std::mutex mutex_;
  RtkExtrapolator extrapolator_;
  GpsTime epochTime_;  ///< The position filter's last, which gives the records their week.
};

}  // namespace plotvista::engine
