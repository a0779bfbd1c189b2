#include "engine/filter/kfp.h"

#include <algorithm>
#include <utility>

#include "engine/filter/measurements/weights.h"
#include "engine/filter/models/dgps.h"
#include "engine/filter/models/sbas.h"
#include "engine/orbits/geodesy/dop.h"

namespace plotvista::engine {
namespace {

constexpr int kMinSatellites = 4;
constexpr double kLongestGuess = 10;  // Seconds

}  // namespace

Kfp::Kfp(RawDataSource& source, const EngineConfiguration& configuration, EngineLog log)
    : source_(source),
      log_(log),
      settings_(configuration.kfp),
      atmosphere_{.cutoffs = TropoMappingAtCutoff(configuration.extra[Extra::DryCutoffDegrees],
                                                  configuration.extra[Extra::WetCutoffDegrees])},
      core_(log),
      tracks_(source.Ephemerides(), settings_.slipIsLossOfLock, log) {}

std::optional<KfpEpochResult> Kfp::Step(const EngineSharedSettings& shared) {
  auto lock = source_.Lock();
  if (!source_.TakeEpoch(taken_)) return std::nullopt;
  const DynamicsModel estimatedDynamics = source_.GetDynamicsIndex(taken_.time);
  lock.unlock();

  if (const auto ionoUtc = source_.GetIonoUtc()) SetKlobuchar(ionoUtc->klobuchar);
  const FilterControls controls = shared.Controls();
  SetDyn(controls.kinematicsModel);
  SetElevationMask(controls.elevationMask);
  SetSnrMask(controls.snrMask);
  SetCorrectionMode(shared.unifixMode);
  return RunKfpEpoch(taken_, estimatedDynamics);
}

void Kfp::SetDyn(int model) {
  if (model < 0 || model >= KfpDynamicsTable::kModelCount) return;
  model_ = model;
  log_.Print("DDD: Kfp setDyn to %d\n", model);
}

void Kfp::SetCorrectionMode(UnifixMode mode) {
  settings_.useSbas = UsesSbas(mode);
  settings_.useDgps = UsesDgps(mode);
}

KfpEpochResult Kfp::RunKfpEpoch(const RoverRawEpoch& epoch, DynamicsModel estimatedDynamics) {
  SetAdaptive(static_cast<int>(estimatedDynamics));
  KfpEpoch(epoch);
  HandOverToIonoModel(epoch.time);
  const WeekMs time = ToWeekMs(epoch.time.seconds);
  return {epoch.time, FillSolution(time), FillDisplacement(time), core_.LocalAxes()};
}

void Kfp::SetAdaptive(int model) {
  log_.Print("DDD: Kfp set adaptive to %d\n", model);
  dynamics_.SetAdaptive(model);
}

void Kfp::KfpEpoch(const RoverRawEpoch& epoch) {
  const KfpSvTable previous = std::exchange(table_, {});
  EndLongGuess(epoch);
  if (!core_.HasPosition()) InitFromEpoch(epoch);
  core_.BeginEpoch();
  // A rover that has just been declared at rest may have moved within this interval.
  const int model = std::max(model_, std::exchange(lastModel_, model_));
  if (core_.Project(ToWeekMs(epoch.time.seconds), dynamics_[model]) == KfpStatus::Done) {
    LogInitState();
    ModelSatellites(epoch, previous);
    KfpSelectCorrections();
    LogCorrections(table_, log_);
    AddMeasurements();
    core_.Update();
  }

  LogInitState();
  if (core_.HasPosition()) {
    log_.Print("KFP:Pos %.3f %.3f %.3f\n", Position().x, Position().y, Position().z);
  } else {
    log_.Print("KFP: Pos not valid...\n");
  }
}

/// Two satellites keep the filter going, but within two minutes it drifts off by more than a hundred metres.
void Kfp::EndLongGuess(const RoverRawEpoch& epoch) {
  if (CountUsableSatellites(epoch, masks_) >= kMinSatellites) lastMeasured_ = epoch.time;
  if (epoch.time - lastMeasured_ > kLongestGuess) core_.ResetFilter();
}

void Kfp::InitFromEpoch(const RoverRawEpoch& epoch) {
  const Vector3& start = epoch.position;
  if (CountUsableSatellites(epoch, masks_) < kMinSatellites || !IsNearEarth(start)) return;
  constexpr double kSigma = KfpCore::kInitialSigma;
  log_.Print("INIT: %g %g %g\n", start.x, start.y, start.z);
  log_.Print("KFP: Init with: %.4f %.4f %.4f %.4f RMS:  %.8f %.8f %.8f %.8f\n", start.x, start.y, start.z, 0.0, kSigma,
             kSigma, kSigma, kSigma);
  core_.Init(start, dynamics_[model_]);
  tracks_.ClearTracks();
}

void Kfp::ModelSatellites(const RoverRawEpoch& epoch, const KfpSvTable& previous) {
  table_ = KfpSatelliteModels(epoch, Position(), masks_, atmosphere_);
  const int changes = atmosphere_.klobuchar.changeCount;
  const bool sameKlobuchar = std::exchange(klobucharChangesSeen_, changes) == changes;
  if (!sameKlobuchar) log_.Print("Klobuchar parameters update in unifix: %d - ignore klobuchar in dopCorr!\n", changes);
  DeriveDelayRates(table_, previous, sameKlobuchar);
}

void Kfp::KfpSelectCorrections() {
  if (settings_.useDgps) {
    const std::optional<DgpsSelection> selection = source_.Dgps().GetDgpsCorrections(table_.time);
    if (selection && KfpDgps(table_, *selection, source_.Ephemerides(), atmosphere_, log_)) {
      return FollowReference(*selection);
    }
  }
  if (settings_.useSbas) KfpSbas(table_, source_, settings_.useSbasFastAndLong, log_);
}

/// A position that was averaged for minutes would follow the base's coordinates as slowly.
void Kfp::FollowReference(const DgpsSelection& selection) {
  constexpr double kBetweenStations = 10;  // m
  const auto position = std::exchange(referencePosition_, selection.basePosition);
  if (std::exchange(referenceStation_, selection.stationId) != selection.stationId) {
    core_.Loosen(kBetweenStations);
  } else if (position && selection.basePosition) {
    core_.Loosen(Distance(*position, *selection.basePosition));
  }
}

void Kfp::AddMeasurements() {
  for (const KfpMeasurement& carrier : tracks_.KfpPrepareCarrier(table_)) {
    if (!core_.AddCarrier(carrier)) log_.Print("KFP: reject carr: %d\n", carrier.number.Value());
  }
  for (const KfpSvRecord& record : table_.records) {
    const double code = record.signal.travelTime * kSpeedOfLight - record.signal.smoothingCorrection;
    const KfpMeasurement measurement{.number = record.number,
                                     .design = WithClock(record.geometry.lineOfSight, 1),
                                     .innovation = code - record.geometry.Expected() - record.correction,
                                     .variance = Square(KfpCodeSigma(record, settings_.satRms, table_.dgpsVariance))};
    if (!core_.AddCode(measurement)) log_.Print("KFP: reject code: %d\n", record.number.Value());
  }
}

/// A position that no satellite supports is none.
KfpSolution Kfp::FillSolution(WeekMs time) const {
  if (!core_.HasPosition() || core_.Codes().empty()) return {.time = time};
  KfpSolution solution{.valid = true,
                       .time = time,
                       .interval = ToSeconds(core_.IntervalMs()),
                       .position = Position(),
                       .covariance = SpatialPart(core_.Position().covariance),
                       .velocity = SpatialPart(core_.Velocity().value),
                       .correctionType = CorrectionTypeOf(core_.Codes()),
                       .station = table_.station,
                       .age = table_.age};
  BoundedVector<Vector3, kMaxKfpMeasurements> linesOfSight;
  for (const KfpMeasurement& code : core_.Codes()) {
    solution.satellites.push_back({code.number, code.innovation});
    linesOfSight.push_back(SpatialPart(code.design));
  }
  solution.dop = ComputeDop(linesOfSight, core_.LocalAxes());
  log_.Print("Final : sol->numCodes = %zu  posFlt.CodeCount() = %zu\n", solution.satellites.size(),
             core_.Codes().size());
  return solution;
}

CorrectionType Kfp::CorrectionTypeOf(const KfpMeasurementSet& codes) const {
  const auto enoughHave = [&](KfpCorrections flags) {
    const auto has = [&](const KfpMeasurement& code) { return table_.Find(code.number)->flags.Has(flags); };
    return std::ranges::count_if(codes, has) >= kMinCorrectedSatellites;
  };
  if (enoughHave(KfpCorrection::Dgps)) return CorrectionType::Dgps;
  return enoughHave(kAllSbasCorrections) ? CorrectionType::Sbas : CorrectionType::None;
}

KfpDisplacementBlock Kfp::FillDisplacement(WeekMs time) const {
  const KfpEstimate* displacement = core_.Displacement();
  if (!displacement) return {.since = time};
  return {.valid = true,
          .since = (time + kMillisecondsPerWeek - core_.IntervalMs()) % kMillisecondsPerWeek,
          .displacement = SpatialPart(displacement->value),
          .covariance = SpatialPart(displacement->covariance)};
}

void Kfp::HandOverToIonoModel(GpsTime time) {
  if (!core_.HasPosition()) return;
  const auto lock = source_.Lock();
  source_.SetIonoModelEpoch(time);
  for (const KfpSvRecord& record : table_.records) {
    source_.SetIonoModelSvValue(ToSvIndex(record.number), record.direction.elevation);
  }
  source_.SetRoverPosition(Position());
}

void Kfp::LogInitState() const { log_.Print("%s", core_.HasPosition() ? "KFP: Init Ok\n" : "KFP: Not init...\n"); }

}  // namespace plotvista::engine
