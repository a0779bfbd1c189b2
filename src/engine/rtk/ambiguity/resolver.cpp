#include "engine/rtk/ambiguity/resolver.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/rtk/ambiguity/arrow.h"
#include "engine/rtk/ambiguity/decorrelation.h"
#include "engine/rtk/ambiguity/float_ambiguities.h"
#include "engine/rtk/ambiguity/flying_rtk.h"
#include "engine/rtk/ambiguity/partial_fix.h"
#include "engine/rtk/ambiguity/search_rules.h"

namespace plotvista::engine {
namespace {

constexpr int kHighestLevel = 4;
constexpr int kUpAxis = 2;
/// Cycles: a fixed value is an int.
constexpr double kLargestAmbiguity = 2e9;

/// One search, from the float double differences to the decision. It works on a copy of the filter's states.
class Attempt {
 public:
  Attempt(RtkFilter& filter, const RtkWorkingSettings& settings, const ExtraParams& extra, const ResolverEpoch& epoch,
          const AmbiguitySearchSpace& space, StabilityDemand demand)
      : filter_(filter),
        settings_(settings),
        extra_(extra),
        epoch_(epoch),
        space_(space),
        demand_(demand),
        debugLog_(settings.engineDebugOutput ? filter.log : EngineLog{}),
        estimate_(filter.states),
        floats_(filter, extra, space, ConstrainedEstimate()),
        candidates_(settings.supp.integersSearched),
        kept_(space.ddSets()) {}

  Resolution Run(double& health, DelayedFixState* delayedFix) {
    if (const std::optional<FixOutcome> failure = Search()) return {*failure, 0, 1, 0};
    TestRatio();
    health += (1 - result_.ratio) * healthWeight(filter_, space_.Size(), Level()) * epoch_.interval;
    SmoothRatio();

    DoubleVector integers(filter_.allocator, space_.Size());
    integers.Assign(floats_.Floors());
    integers.Add(best_->integers);
    const IntegerSolution solution = {integers, kept_};
    floats_.storeFixedIntegers(solution);
    const bool convincing = UpdateEvidence();
    if (!MayFix(convincing)) return result_;

    if (delayedFix != nullptr) {
      result_.outcome = Store(*delayedFix);
    } else {
      floats_.Fix(solution);
      health = 0;
      result_.outcome = FixOutcome::Fixed;
    }
    return result_;
  }

 private:
  int Level() const { return settings_.main.fixingReliability; }
  Vector3 Up() const { return epoch_.localAxes.Column(kUpAxis); }

  /// Adds to the copy what the filter does not model.
  StateEstimate& ConstrainedEstimate() {
    if (settings_.main.arrowOperation) arrowBlockAdjustment(filter_, settings_.arrow, extra_, Up(), estimate_);
    inflateSearchCovariance(filter_, epoch_.orbitVariance, estimate_.covariance);
    return estimate_;
  }

  /// Fills the candidates and the raw ratio, or returns why it could not.
  std::optional<FixOutcome> Search() {
    if (floats_.Singular()) return FixOutcome::Singular;
    PackedSymMatrix factors = floats_.Information();
    Matrix transform(filter_.allocator, space_.Size(), space_.Size());
    DoubleVector fractions(filter_.allocator, space_.Size());
    fractions.Assign(floats_.Fractions());
    decorrelate(filter_.allocator, factors, transform, fractions);  // Giving up only makes the search slower.
    if (!factors.Factorize()) {
      filter_.log.Print("\ncan't perform UDU decomp\n");
      return FixOutcome::Singular;
    }

    if (std::ranges::all_of(floats_.Floors(), [](double floor) { return std::abs(floor) < kLargestAmbiguity; })) {
      result_.rawRatio = searchIntegerCandidates(filter_.allocator, factors, fractions, candidates_);
    }
    if (!candidates_.Full()) {
      filter_.log.Print("\ncan't find enough points in search\n");
      return FixOutcome::TooFewCandidates;
    }
    candidates_.TransformBack(transform);
    return std::nullopt;
  }

  void TestRatio() {
    best_ = &candidates_.Best();
    result_.critical = criticalRatio(filter_, extra_, epoch_.baselineKm, space_.Size(), Level());
    result_.ratio = result_.rawRatio / result_.critical;
    if (settings_.main.flyingRtk) flyingRtkUpdate(candidates_, floats_, filter_);
    if (settings_.main.arrowOperation) ScreenForArrow();
  }

  void ScreenForArrow() {
    const ArrowScreening screening = arrowScreenCandidates(candidates_, floats_, settings_.arrow, Up(), debugLog_);
    result_.ratio = screening.Ratio(result_.critical);
    if (screening.first == nullptr) return;
    best_ = screening.first;
    applyArrowStability(candidates_, screening, settings_.supp, extra_, filter_.log, demand_);
    filter_.ratioSmoothing.SetInterval(demand_.smoothing);
  }

  /// Where the whole vector has failed, it is the ratio of its best part that is smoothed.
  void SmoothRatio() {
    const std::optional<int> passes =
        result_.ratio < 1 ? partialFixPasses(filter_, settings_.supp, epoch_, space_.Size()) : std::nullopt;
    if (!passes) return Smooth(result_.ratio);

    debugLog_.Print("Partial Fixing:\n");
    debugLog_.Print("Initial raw ratio: %.2f, ambig. ratio: %.2f\n\n", result_.rawRatio, result_.ratio);
    const PartialFix partial =
        partialFix(filter_.allocator, {*passes, Level(), settings_.supp.partialFixThresholdFactor},
                   floats_.Information(), floats_.Fractions(), candidates_, debugLog_);
    const double ratio = partial.ratio.value_or(result_.ratio);
    debugLog_.Print("\nFinal partal ratio: %.2f\n", ratio);
    debugLog_.Print("\nThe best vector# %td\n",
                    (partial.best ? partial.best : candidates_.end()) - candidates_.begin());
    Smooth(ratio);
    debugLog_.Print("\nFiltered partal ratio: %.2f\n", result_.ratio);
    if (result_.ratio >= 1 && partial.best != nullptr) Adopt(partial);
  }

  void Smooth(double ratio) {
    unsmoothedRatio_ = ratio;
    result_.ratio = filter_.ratioSmoothing.smoothValue(ratio);
  }

  void Adopt(const PartialFix& partial) {
    best_ = partial.best;
    debugLog_.Print("\nDeleted components are:");
    for (int i = 0; i < space_.Size(); ++i) {
      if (!partial.deselected[i]) continue;
      debugLog_.Print(" %d", i);
      kept_[space_.differences[i].band].Reset(space_.differences[i].sv);
    }
    debugLog_.Print("\n");
  }

  /// The satellites that would be fixed afterwards.
  PerBand<SvSet> FixedSatellites() const {
    const PerBand<SvSet> added = searchedSetsWithReferences(space_, kept_);
    return {added.l1 | filter_.fixed.l1, added.l2 | filter_.fixed.l2};
  }

  /// Counts this search. True when it and the one before have passed the ratio test, and enough have agreed.
  bool UpdateEvidence() {
    const std::uint32_t agreeing = updateStability(filter_.stability, FixedSatellites(), filter_.fixedValues);
    filter_.log.Print("ASF%d: %u (req: %d)\n", filter_.tuning.ambiguityFixingStrategy, agreeing, demand_.stability);
    if (agreeing == 1) ForgetEarlierRatios();
    const int evidence = ambigStabilFunc(agreeing, result_.rawRatio, result_.critical, filter_.log);
    const double previousRatio = std::exchange(filter_.stability.previousRatio, result_.ratio);
    return result_.ratio >= 1 && (previousRatio >= 1 ? evidence : 0) >= demand_.stability;
  }

  /// They spoke for other integers, perhaps even of ambiguities that are gone.
  void ForgetEarlierRatios() {
    filter_.ratioSmoothing.Reset();
    filter_.stability.previousRatio = 0;
    Smooth(unsmoothedRatio_);
  }

  /// Partial fixing has left a reference satellite without any of its differences.
  bool LeavesReferenceAlone() const {
    const PerBand<SvSet> searched = space_.ddSets();
    return std::ranges::any_of(kAmbiguityGroups, [&](AmbiguityGroup group) {
      const SvSet members = searched[BandOf(group)] & SatellitesOf(group);
      return space_.refSat[group] && members.Any() && (members & kept_[BandOf(group)]).Empty();
    });
  }

  bool MayFix(bool convincing) const {
    const int seconds = static_cast<int>(epoch_.elapsedMs / 1000);
    if (Level() == 0 || seconds < settings_.neverFixBefore || LeavesReferenceAlone()) return false;
    return convincing || seconds >= settings_.alwaysFixAfter;
  }

  FixOutcome Store(DelayedFixState& delayedFix) const {
    const PerBand<SvSet> satellites = FixedSatellites();
    if (std::max(satellites.l1.Count(), satellites.l2.Count()) > kMaxEpochSatellites) return FixOutcome::NotFixed;
    delayedFix = {satellites, filter_.fixedValues, filter_.states.refloatCounts,
                  filter_.tuning.ambiguityFixingStrategy};
    return FixOutcome::Stored;
  }

  RtkFilter& filter_;
  const RtkWorkingSettings& settings_;
  const ExtraParams& extra_;
  const ResolverEpoch& epoch_;
  const AmbiguitySearchSpace& space_;
  StabilityDemand demand_;
  EngineLog debugLog_;

  StateEstimate estimate_;
  FloatAmbiguities floats_;
  CandidateList candidates_;
  const CandidateRecord* best_ = nullptr;
  PerBand<SvSet> kept_;  ///< The searched satellites that partial fixing has not deselected.
  Resolution result_;
  double unsmoothedRatio_ = 0;
};

}  // namespace

Resolution resolveAmbiguities(RtkFilter& filter, const RtkWorkingSettings& settings, const ExtraParams& extra,
                              const ResolverEpoch& epoch, double& health, DelayedFixState* delayedFix) {
  if (filter.longBaseline) {
    filter.log.Print("This is extra long baseline: no search is called\n");
    return {};
  }
  const std::optional<SearchPlan> plan = planSearch(filter, settings, extra, epoch);
  if (!plan) return {};
  filter.ratioSmoothing.SetInterval(plan->demand.smoothing);

  constexpr Resolution kNothingSearched = {.critical = 1};
  const int level = settings.main.fixingReliability;
  if (!settings.main.flyingRtk && (level < 1 || level > kHighestLevel)) return kNothingSearched;
  filter.log.Print("TST: Fly: %c numOfProb = %d\n", settings.main.flyingRtk ? 'Y' : 'N', level);

  const AmbiguitySearchSpace space = buildSearchSpace(filter, epoch.highSatellites, plan->excluded);
  if (space.differences.empty()) return kNothingSearched;
  return Attempt(filter, settings, extra, epoch, space, plan->demand).Run(health, delayedFix);
}

}  // namespace plotvista::engine
