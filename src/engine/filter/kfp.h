#pragma once

#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/records/results.h"
#include "engine/common/settings/configuration.h"
#include "engine/common/settings/shared_settings.h"
#include "engine/filter/core/kfp_core.h"
#include "engine/filter/measurements/carrier_tracks.h"
#include "engine/filter/models/satellite_models.h"
#include "engine/source/raw_data_source.h"

namespace plotvista::engine {

/// What one epoch gives to the solution output.
struct KfpEpochResult {
  GpsTime time;
  KfpSolution solution;
  KfpDisplacementBlock displacement;
  Matrix3 localAxes;  ///< Its columns are north, east and up at the position.
};

/// The position filter: autonomous, SBAS and DGPS positions from the GPS L1 codes and carriers of one receiver.
///
/// It starts from the receiver's own position, and does so again after any failure: no error reaches the caller, only
/// a solution that is not valid. It belongs to one thread, and never allocates:
///
///     while (source.WaitForWork(EpochReader::Filter, stop)) {
///       if (const auto result = kfp.Step(shared)) Output(*result);
///     }
class Kfp {
 public:
  /// `source` has the ephemerides and the corrections, and is told where the rover is.
  Kfp(RawDataSource& source, const EngineConfiguration& configuration, EngineLog log = {});

  /// Takes the source's next epoch and runs it with the current ionosphere and settings. Nothing when none waits.
  std::optional<KfpEpochResult> Step(const EngineSharedSettings& shared);

  void SetKlobuchar(const KlobucharCoefficients& coefficients) { atmosphere_.klobuchar.Update(coefficients); }
  /// A row of `KfpDynamicsTable`; any other number is ignored.
  void SetDyn(int model);
  void SetElevationMask(int degrees) { masks_.kfpElevationMask = degrees; }
  void SetSnrMask(int dbHz) { masks_.kfpSnrMask = dbHz; }
  /// DGPS comes before SBAS when both are allowed.
  void SetCorrectionMode(UnifixMode mode);

  /// The adaptive model follows `estimatedDynamics`.
  KfpEpochResult RunKfpEpoch(const RoverRawEpoch& epoch, DynamicsModel estimatedDynamics);

 private:
  void SetAdaptive(int model);
  void KfpEpoch(const RoverRawEpoch& epoch);
  void EndLongGuess(const RoverRawEpoch& epoch);
  void InitFromEpoch(const RoverRawEpoch& epoch);
  void ModelSatellites(const RoverRawEpoch& epoch, const KfpSvTable& previous);
  void KfpSelectCorrections();
  void FollowReference(const DgpsSelection& selection);
  void AddMeasurements();
  KfpSolution FillSolution(WeekMs time) const;
  CorrectionType CorrectionTypeOf(const KfpMeasurementSet& codes) const;
  KfpDisplacementBlock FillDisplacement(WeekMs time) const;
  void HandOverToIonoModel(GpsTime time);
  Vector3 Position() const { return SpatialPart(core_.Position().value); }
  void LogInitState() const;

  RawDataSource& source_;
  EngineLog log_;
  KfpSettings settings_;
  KfpMasks masks_;
  KfpDynamicsTable dynamics_;
  int model_ = static_cast<int>(DynamicsModel::Unlimited);
  int lastModel_ = 0;  ///< At the previous epoch.
  AtmosphereModels atmosphere_;
  int klobucharChangesSeen_ = 0;

  KfpCore core_;
  KfpCarrierTracks tracks_;
  KfpSvTable table_;
  std::optional<int> referenceStation_;       ///< Of the last DGPS corrections used,
  std::optional<Vector3> referencePosition_;  ///< and where it took itself to be.
  GpsTime lastMeasured_;                      ///< The last epoch with satellites enough for a position.
  RoverRawEpoch taken_;
};

}  // namespace plotvista::engine
