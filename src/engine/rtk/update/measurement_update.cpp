#include "engine/rtk/update/measurement_update.h"

#include <algorithm>
#include <cmath>

#include "engine/rtk/update/clock_guards.h"
#include "engine/rtk/update/design_rows.h"
#include "engine/rtk/update/fault_guards.h"
#include "engine/rtk/update/update_gain.h"

namespace plotvista::engine {
namespace {

constexpr double kNewAmbiguityVariance = 1e6;  ///< Cycles^2.
/// What a millisecond jump adds to a predicted clock's variance, m^2 for each second since the last epoch.
constexpr double kJumpVariancePerSecond = 9.0;

/// Of a position that multipath on the codes has misled, metres.
constexpr double kMisledSigma = 10;
/// With fewer satellites a few slipped carriers may agree on some other position.
constexpr int kFewestAgainstCodes = 7;

struct UpdateKind {
  ObservationType type;
  Band band;
  bool isCarrier;
  // Its words in the log.
  const char* name;
  const char* jumpLabel;
  const char* faults;

  /// The L2 carrier comes combined with the L1 carrier.
  constexpr bool IsCombination() const { return isCarrier && band == Band::L2; }
};

constexpr UpdateKind kCodeCA{ObservationType::Code1, Band::L1, false, "CODE1", "CODE1", "outliers CA"};
constexpr UpdateKind kCarrierL1{ObservationType::Carrier1, Band::L1, true, "CARR1", "CARR1:", "cycle slips - L1"};
constexpr UpdateKind kCodeP{ObservationType::Code2, Band::L2, false, "CODE2", "CODE2", "outliers P"};
constexpr UpdateKind kCarrierL2{
    ObservationType::GeneralCombination, Band::L2, true, "CARR2", "CARR2", "cycle slips Gen-comb"};

/// One update, from the batch to the corrected filter.
class MeasurementUpdate {
 public:
  MeasurementUpdate(RtkFilter& filter, const UpdateKind& kind, const ObservationBatch& batch)
      : filter_(filter),
        space_(filter.states),
        tuning_(filter.tuning),
        kind_(kind),
        batch_(batch),
        block_((kind.isCarrier ? filter.carrierBlocks : filter.codeBlocks)[kind.band]) {
    for (const Observation& observation : batch.observations) {
      assert(offered_.Empty() || *offered_.Last() < observation.sv);
      // One value that is no number would spoil the clock, and through it every state.
      offered_.Set(observation.sv, std::isfinite(observation.value + observation.code + observation.l2Carrier));
    }
  }

  UpdateResult Run() {
    if (offered_.Empty()) return {};
    StartSharedStates();
    if (kind_.isCarrier) StartSatelliteStates();
    BuildRows();
    const double clockTerm = TakeOutClock();
    if (AcceptAgreeingCarriers()) return {.accepted = block_.satellites.Count(), .clockTerm = clockTerm};
    prefitGuard(block_, space_.covariance, Suspects(), kind_.type, filter_.log);

    UpdateGain gain(filter_.allocator, space_.covariance, block_);
    if (!gain.Ok()) {
      filter_.log.LogUpdateFailure(kind_.type);
      return {.singular = true, .clockTerm = clockTerm};
    }
    if (postfitTest(block_, gain, Rule(), kind_.type, filter_.log) && block_.satellites.Any()) {
      Accept(gain);
    } else {
      Refuse();
    }
    if (kind_.isCarrier) CountSkips();
    return {.accepted = block_.satellites.Count(), .clockTerm = clockTerm};
  }

 private:
  double VarianceScale() const { return kind_.IsCombination() ? 0 : batch_.varianceScale; }

  /// A static rover has only its clock to find in each epoch.
  PostfitRule Rule() const {
    return {kind_.isCarrier ? tuning_.slipIsolation : tuning_.outlierIsolation,
            tuning_.kinematicModel == DynamicsModel::Static ? 1 : kPosClockStates, VarianceScale()};
  }

  /// Where too few carriers are left to isolate a slip, the one that has just been found would come back unnoticed.
  SvSet Suspects() const {
    constexpr int kFreedomToIsolate = 2;
    const bool canIsolate = block_.satellites.Count() >= Rule().unknowns + kFreedomToIsolate;
    if (!kind_.isCarrier || canIsolate) return batch_.suspects;
    return batch_.suspects | (filter_.skipCounts[kind_.band].RejectedLonger(block_.satellites) - started_);
  }

  /// A carrier cannot be used without an ambiguity.
  SvSet Usable() const { return kind_.isCarrier ? offered_ & ambiguitySvs(filter_, kind_.band) : offered_; }

  void StartSharedStates() {
    if (kind_.IsCombination() && tuning_.phaseCenterEstimation) {
      addPhaseCenterState(space_, tuning_.phaseCenterSigma * kL1CyclesPerMetre,
                          tuning_.phaseCenterOffset * kL1CyclesPerMetre);
    }
    if (tuning_.troposphereEstimation && (kind_.isCarrier || tuning_.troposphereForCode)) {
      addTroposphereState(space_, tuning_.troposphereSigma);
    }
    if (kind_.type == ObservationType::Code2 && tuning_.codeBiasEstimation) {
      addCodeDriftState(space_, tuning_.codeBiasSigma * kL1CyclesPerMetre);
    }
  }

  void StartSatelliteStates() {
    const SvSet newcomers = batch_.startAmbiguities ? offered_ - ambiguitySvs(filter_, kind_.band) : SvSet{};
    for (const Observation& observation : batch_.observations) {
      if (newcomers.Test(observation.sv)) StartAmbiguity(observation);
    }
    filter_.ambiguityAges[kind_.band].satellites = ambiguitySvs(filter_, kind_.band);

    if (kind_.band == Band::L2 || !tuning_.ionosphereEstimation) return;
    for (const SvIndex sv : Usable() - space_.layout.ionoStates) {
      addIonoState(space_, sv, ionoStateVariance(filter_, sv, baselineLengthSquared(filter_)));
    }
  }

  /// From carrier minus code.
  void StartAmbiguity(const Observation& observation) {
    const SvIndex sv = observation.sv;
    const double carrier = kind_.IsCombination() ? observation.l2Carrier * BandRatio(sv) : observation.value;
    const double start = carrier - observation.code * kL1CyclesPerMetre;
    if (!insertAmbiguityState(space_, kind_.band, sv, start, kNewAmbiguityVariance)) return;
    ++space_.refloatCounts[kind_.band][sv];
    logStateChange(space_, StateChange::Inserted, AmbiguityKind(kind_.band), sv);
    started_.Set(sv);
  }

  /// Fills the block with the equations and their prior residuals.
  void BuildRows() {
    block_.epochTime = batch_.time;
    block_.satellites = Usable();
    block_.layout = space_.layout;
    block_.degreesOfFreedom = 0;
    block_.rows.clear();

    const auto buildRow = kind_.isCarrier ? buildCarrierRow : buildCodeRow;
    const double lengthSquared = baselineLengthSquared(filter_);
    for (const Observation& observation : batch_.observations) {
      if (!block_.satellites.Test(observation.sv)) continue;
      DesignRow row = buildRow(filter_, kind_.band, observation, lengthSquared);
      row.residual -= row.TermsDot(space_.stateValues);
      if (block_.IsOf(filter_.lastEpochTime)) row.residual -= Dot(row.geometry, space_.stateCorrections);
      if (VarianceScale() > 0) row.variance *= VarianceScale();
      block_.rows.push_back(row);
    }
  }

  /// How much of a step of the clock shows in a row's residual: only a part in the ionosphere-free combination. The L2
  /// combination shows all of a jump, because the L1 ambiguities in it have taken up theirs already.
  double ClockShare(const DesignRow& row) const { return kind_.IsCombination() ? 1 : row.geometry[kAxes]; }

  /// The share is the same throughout a group.
  double ClockShare(AmbiguityGroup group) const {
    const SvSet members = block_.satellites & SatellitesOf(group);
    return ClockShare(members.Any() ? block_.RowOf(*members.First()) : block_.rows.front());
  }

  /// Takes whole milliseconds and the common offset out of the residuals and puts them into the states. Returns the
  /// metres by which the clock state has moved.
  double TakeOutClock() {
    if (block_.rows.empty()) return 0;
    BoundedVector<double, kMaxEpochSatellites> metres;
    for (const DesignRow& row : block_.rows) metres.push_back(row.residual * kL1Wavelength / ClockShare(row));

    ClockOffset clock = TakeOutJump(metres);
    if (kind_.band == Band::L1) correctSbasMillisecondJumps(metres);
    if (!filter_.clockSteeringDone && tuning_.clockModel == kUnpredictedClock) {
      const ClockOffset steering = clockStearing(metres, filter_.log);
      clock = {clock.offset + steering.offset, clock.variance + steering.variance};
      filter_.clockSteeringDone = true;
    }

    // A new ambiguity was started before the clock moved, so it gives up what the clock takes.
    for (const SvIndex sv : started_) metres[block_.satellites.CountBelow(sv)] += clock.offset;
    ShiftFloatAmbiguities(started_, -clock.offset);
    shiftClockState(space_, clock.offset, clock.variance);

    for (std::size_t i = 0; i < metres.size(); ++i) {
      block_.rows[i].residual = metres[i] * kL1CyclesPerMetre * ClockShare(block_.rows[i]);
    }
    return clock.offset;
  }

  /// The code defines the clock: a jump of the carriers against it goes into the ambiguities.
  ClockOffset TakeOutJump(std::span<double> metres) {
    const int milliseconds = correctMillisecondJumps(metres);
    if (milliseconds == 0) return {};
    filter_.log.Print("[%s %d milisecond correction detected]\n", kind_.jumpLabel, milliseconds);
    const double jump = milliseconds * kMetresPerMillisecond;
    const double variance =
        tuning_.clockModel != kUnpredictedClock ? space_.projectionInterval * kJumpVariancePerSecond : 0;
    if (!kind_.isCarrier) return {jump, variance};

    ShiftFloatAmbiguities(space_.layout.ambiguities[kind_.band] - started_, jump);
    ShiftCommonAmbiguities(jump);
    // The start value of a new ambiguity contains the jump already.
    for (const SvIndex sv : started_) metres[block_.satellites.CountBelow(sv)] += jump;
    return {0, variance};
  }

  /// A receiver may count an SBAS satellite's milliseconds wrongly.
  void correctSbasMillisecondJumps(std::span<double> metres) const {
    const SvSet geostationary = block_.satellites & kSbasSatellites;
    for (const SvIndex sv : geostationary) {
      double& residual = metres[block_.satellites.CountBelow(sv)];
      const int milliseconds = wholeMilliseconds(residual);
      if (milliseconds == 0) continue;
      filter_.log.Print("Ms correction is %s sbas[%02d]: %d\n", kind_.name, sv.DisplayNumber(), milliseconds);
      residual -= milliseconds * kMetresPerMillisecond;
    }
  }

  void ShiftFloatAmbiguities(SvSet satellites, double metres) {
    for (const SvIndex sv : satellites) {
      const double cycles = metres * kL1CyclesPerMetre * ClockShare(GroupOf(kind_.band, sv));
      space_.stateValues[space_.layout.AmbiguityIndex(kind_.band, sv)] += cycles;
    }
  }

  void ShiftCommonAmbiguities(double metres) {
    for (const AmbiguityGroup group : kAmbiguityGroups) {
      if (BandOf(group) != kind_.band || !space_.layout.hasCommon[group]) continue;
      space_.stateValues[space_.layout.CommonIndex(group)] += metres * kL1CyclesPerMetre * ClockShare(group);
    }
  }

  /// The codes have just moved the position of a moving rover, and with multipath that may have been by metres, which
  /// looks like slips on all satellites. Where the carriers agree once the position is free, they are right.
  bool AcceptAgreeingCarriers() {
    const bool canJudge = kind_.type == ObservationType::Carrier1 && filter_.kinematicModelRow().hasVelocity &&
                          block_.satellites.Count() >= kFewestAgainstCodes &&
                          (block_.satellites & batch_.suspects).Empty();
    if (!canJudge) return false;
    if (AcceptAll()) return true;

    const PackedSymMatrix believed = space_.covariance;
    unlearnBaseline(space_, kMisledSigma);
    if (AcceptAll()) {
      filter_.log.Print("[Codes have misled the position]\n");
      return true;
    }
    space_.covariance = believed;
    return false;
  }

  /// Or changes nothing, when a test of all together fails.
  bool AcceptAll() {
    PostfitRule rule = Rule();
    rule.isolation.maxIsolated = 0;
    UpdateGain gain(filter_.allocator, space_.covariance, block_);
    if (!gain.Ok() || !postfitTest(block_, gain, rule, kind_.type, filter_.log)) return false;
    Accept(gain);
    CountSkips();
    return true;
  }

  void Accept(const UpdateGain& gain) {
    applyUpdate(filter_, block_, gain);
    RefreshAges();
  }

  void RefreshAges() {
    if (kind_.isCarrier) filter_.ambiguityAges[kind_.band].refreshAges(block_.satellites);
    if (kind_.type == ObservationType::Carrier1) filter_.ionoAges.refreshAges(block_.satellites);
    if (kind_.type == ObservationType::Code2) filter_.codeBiasAge.Open();
    if (kind_.IsCombination()) filter_.phaseCenterAge.Open();
  }

  void Refuse() {
    filter_.log.Print("[can't isolate %s]\n", kind_.faults);
    block_.satellites.Clear();
    filter_.lastEpochTime = batch_.time;
  }

  /// A rejected carrier counts against its ambiguity only in an epoch whose code was good.
  void CountSkips() {
    const auto hasCode = [&](Band band) { return filter_.codeBlocks[band].SatellitesAt(batch_.time).Any(); };
    if (std::ranges::any_of(kBands, hasCode))
      filter_.skipCounts[kind_.band].updateSkipCounts(offered_, block_.satellites);
  }

  RtkFilter& filter_;
  FilterStateSpace& space_;
  const FilterTuning& tuning_;
  const UpdateKind& kind_;
  const ObservationBatch& batch_;
  MeasurementBlock& block_;
  SvSet offered_;
  SvSet started_;  ///< The satellites whose ambiguity this update has started.
};

}  // namespace

UpdateResult updateCodeCA(RtkFilter& filter, const ObservationBatch& batch) {
  return MeasurementUpdate(filter, kCodeCA, batch).Run();
}

UpdateResult updateCarrierL1(RtkFilter& filter, const ObservationBatch& batch) {
  return MeasurementUpdate(filter, kCarrierL1, batch).Run();
}

UpdateResult updateCodeP(RtkFilter& filter, const ObservationBatch& batch) {
  return MeasurementUpdate(filter, kCodeP, batch).Run();
}

UpdateResult updateCarrierL2(RtkFilter& filter, const ObservationBatch& batch) {
  return MeasurementUpdate(filter, kCarrierL2, batch).Run();
}

}  // namespace plotvista::engine
