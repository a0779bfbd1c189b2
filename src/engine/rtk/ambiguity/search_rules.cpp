#include "engine/rtk/ambiguity/search_rules.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "engine/rtk/ambiguity/partial_fix.h"

namespace plotvista::engine {
namespace {

/// An ambiguity that has not been observed for longer is not searched.
constexpr std::uint32_t kMaxAmbiguityAgeMs = 10000;

// Instant RTK fixes again at once after a short interruption, while the ionosphere is still known from the last fix.
constexpr std::uint32_t kInstantMaxFixAgeMs = 30000;
constexpr int kInstantMinSatellites = 6;
constexpr double kInstantMaxDop = 5;
constexpr double kInstantMaxRms = 30;

/// Truncated, and held within what an int can count. A NaN is the largest count.
int toCount(double value) {
  constexpr int kLargest = std::numeric_limits<int>::max();
  return value < kLargest ? static_cast<int>(std::max(value, 0.0)) : kLargest;
}

bool isSingleFrequency(const RtkFilter& filter) {
  return ambiguitySvs(filter, Band::L1).Empty() || ambiguitySvs(filter, Band::L2).Empty();
}

bool nothingFixed(const RtkFilter& filter) { return (filter.fixed.l1 | filter.fixed.l2).Empty(); }

SvSet floatSatellites(const RtkFilter& filter, Band band) {
  return filter.states.layout.ambiguities[band] - filter.fixed[band];
}

SvSet skippedSatellites(const SkipCountTable& skips, SvSet among) {
  for (const SvIndex sv : among) among.Set(sv, skips.counts[sv] != 0);
  return among;
}

PerBand<SvSet> excludedSatellites(const RtkFilter& filter, const ResolverEpoch& epoch) {
  PerBand<SvSet> excluded;
  const PerBand<SvSet> all = {ambiguitySvs(filter, Band::L1), ambiguitySvs(filter, Band::L2)};
  for (const Band band : kBands) {
    excluded[band] =
        skippedSatellites(filter.skipCounts[band], all[band]) | epoch.warnings[band] | epoch.youngLocks[band];
    for (const SvIndex sv : floatSatellites(filter, band)) {
      if (filter.ambiguityAges[band].ages[sv] > kMaxAmbiguityAgeMs) excluded[band].Set(sv);
    }
  }
  // A common state is no reference when none of the satellites that hold it is sound.
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    const Band band = BandOf(group);
    const SvSet fixed = filter.fixed[band] & SatellitesOf(group);
    if (fixed.Any() && (fixed - excluded[band]).Empty()) {
      excluded[band] |= filter.states.layout.ambiguities[band] & SatellitesOf(group);
    }
  }
  if (isSingleFrequency(filter)) return excluded;
  const SvSet onEitherBand = excluded.l1 | excluded.l2 | (all.l1 - all.l2) | (all.l2 - all.l1);
  return {onEitherBand, onEitherBand};
}

/// A satellite that is alone in its group does not count.
int countDifferenceable(const PerBand<SvSet>& searchable) {
  SvSet satellites;
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    const SvSet members = searchable[BandOf(group)] & SatellitesOf(group);
    if (members.Count() >= 2) satellites |= members;
  }
  return satellites.Count();
}

bool allowsInstantFix(const RtkFilter& filter, const MainSettings& main, const ResolverEpoch& epoch,
                      const PerBand<SvSet>& searchable) {
  const auto recentlyFixed = [&](SvIndex sv) { return filter.fixAges.ages[sv] <= kInstantMaxFixAgeMs; };
  return epoch.baselineKm <= main.maxInstantFixRangeKm && epoch.dop < kInstantMaxDop && nothingFixed(filter) &&
         std::ranges::count_if(searchable.l1 & searchable.l2, recentlyFixed) >= kInstantMinSatellites;
}

/// With one frequency only a change of geometry tells a wrong fix from the right one, and few satellites need long.
double singleFrequencySearches(const ExtraParams& extra, const ResolverEpoch& epoch, int satellites) {
  // Seconds for each unit of DOP, by the number of satellites from 1.
  using Row = std::array<double, 8>;
  static constexpr Row kDefaultRow = {300, 150, 100, 60, 15, 5, 2, 2};
  static constexpr Row kCautiousRow = {450, 300, 200, 60, 15, 5, 2, 2};
  static constexpr Row kEagerRow = {300, 200, 150, 45, 12.5, 3, 1, 1};
  constexpr double kNominalRms = 0.1;      // Metres.
  constexpr double kNominalCodeSigma = 3;  // Metres.

  const int choice = toCount(extra[Extra::StabilityTableRow] - 1);
  const Row& row = choice == 1 ? kCautiousRow : choice == 2 ? kEagerRow : kDefaultRow;
  const double seconds = row[std::clamp<int>(satellites, 1, row.size()) - 1] * epoch.dop;

  double weakness = epoch.rms * (1 / kNominalRms);
  if (extra[Extra::RmsNormaliser] > 0) weakness /= extra[Extra::RmsNormaliser] / kNominalCodeSigma;
  const double searches = std::max<double>(std::max(weakness, 1.0) * seconds / epoch.interval, kMinStability);
  return extra[Extra::StabilityFactor] > 0 ? searches * extra[Extra::StabilityFactor] : searches;
}

StabilityDemand settingsOr(const SuppSettings& supp, int stability, int smoothing) {
  return {supp.stabilityEpochs < 1 ? stability : supp.stabilityEpochs,
          supp.ratioSmoothingEpochs < 1 ? smoothing : supp.ratioSmoothingEpochs};
}

/// Float and fixed.
int countDoubleDifferences(const RtkFilter& filter) {
  int count = 0;
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    count += std::max((ambiguitySvs(filter, BandOf(group)) & SatellitesOf(group)).Count() - 1, 0);
  }
  return count;
}

bool integersAgree(SvSet satellites, const SvArray<int>& before, const SvArray<int>& now) {
  const auto change = [&](SvIndex sv) { return std::int64_t{before[sv]} - now[sv]; };
  const std::int64_t datumChange = satellites.Count() >= 2 ? change(*satellites.Last()) : 0;
  return std::ranges::all_of(satellites, [&](SvIndex sv) { return change(sv) == datumChange; });
}

}  // namespace

void StabilityDemand::SetAutomatic(const SuppSettings& supp, double searches) {
  if (supp.stabilityEpochs == 0) stability = toCount(searches);
  if (supp.ratioSmoothingEpochs == 0) smoothing = toCount(searches);
}

std::optional<SearchPlan> planSearch(const RtkFilter& filter, const RtkWorkingSettings& settings,
                                     const ExtraParams& extra, const ResolverEpoch& epoch) {
  const SuppSettings& supp = settings.supp;
  const PerBand<SvSet> excluded = excludedSatellites(filter, epoch);
  const PerBand<SvSet> searchable = {floatSatellites(filter, Band::L1) - excluded.l1,
                                     floatSatellites(filter, Band::L2) - excluded.l2};
  if (nothingFixed(filter) && countDifferenceable(searchable) < supp.minSearchSatellites) return std::nullopt;

  if (allowsInstantFix(filter, settings.main, epoch, searchable)) {
    filter.log.Print("iRtk enabled\n");
    if (epoch.rms > kInstantMaxRms) return std::nullopt;
    return SearchPlan{excluded, settingsOr(supp, kMinStability, 1)};
  }

  const int byLength = toCount(std::trunc(epoch.baselineKm / epoch.interval) + kMinStability);
  StabilityDemand demand = settingsOr(supp, byLength, byLength);
  filter.log.Print("iRtk disabled: ASF=%d ARI=%d RMS=%.3f\n", demand.stability, demand.smoothing, epoch.rms);
  if (epoch.rms > supp.maxSearchSigma) return std::nullopt;

  if (isSingleFrequency(filter)) {
    const int satellites = (filter.fixed.l1 | filter.fixed.l2 | searchable.l1 | searchable.l2).Count();
    demand.SetAutomatic(supp, singleFrequencySearches(extra, epoch, satellites));
    filter.log.Print("Set ASF = %d (for L1-only)\n", demand.stability);
  }
  return SearchPlan{excluded, demand};
}

double criticalRatio(const RtkFilter& filter, const ExtraParams& extra, double baselineKm, int ambiguities, int level) {
  constexpr double kSingleFrequencyRangeKm = 10;
  constexpr double kStaticGrowthPerKm = 0.2;
  constexpr double kMovingGrowthPerKm = 1;

  double critical = ratioCriticalValue(ambiguities, level);
  if (isSingleFrequency(filter) && baselineKm > kSingleFrequencyRangeKm) {
    const bool isStatic = filter.tuning.kinematicModel == DynamicsModel::Static;
    const double growth = extra.ValueOr(Extra::CriticalRatioPerKm, isStatic ? kStaticGrowthPerKm : kMovingGrowthPerKm);
    critical *= growth * (baselineKm - kSingleFrequencyRangeKm) + 1;
  }
  return critical * extra.ValueOr(Extra::CriticalRatioFactor, 1);
}

double healthWeight(const RtkFilter& filter, int ambiguities, int level) {
  constexpr int kTrustedFixedCount = 8;
  constexpr double kScale = 20;
  constexpr double kSingleFrequencyShare = 0.1;

  const PerBand<int> all = {ambiguitySvs(filter, Band::L1).Count(), ambiguitySvs(filter, Band::L2).Count()};
  const auto trusted = [&](Band band) { return all[band] == 0 || filter.fixed[band].Count() >= kTrustedFixedCount; };
  if (level <= 0 || std::ranges::all_of(kBands, trusted)) return 0;

  const int fixed = filter.fixed.l1.Count() + filter.fixed.l2.Count();
  double weight = static_cast<double>(ambiguities) / (ambiguities + fixed);
  if (fixed > 0) weight *= 0.5 * ambiguities;
  weight = weight / level / std::max(all.l1, all.l2) * kScale;
  if (!isSingleFrequency(filter)) return weight;
  return fixed > 0 ? weight * kSingleFrequencyShare : 0;
}

std::optional<int> partialFixPasses(const RtkFilter& filter, const SuppSettings& supp, const ResolverEpoch& epoch,
                                    int ambiguities) {
  if (ambiguities < 2 || countDoubleDifferences(filter) < supp.partialFixMinDifferences ||
      epoch.elapsedMs < supp.partialFixMinTime * 1000LL || epoch.rms > supp.partialFixMaxSigma) {
    return std::nullopt;
  }
  // A negative limit sets none. The second is negative when most differences are fixed already.
  std::int64_t passes = std::min(ambiguities - 1, kMaxDeselected);
  for (const std::int64_t limit :
       {std::int64_t{supp.partialFixMaxDeselected}, std::int64_t{ambiguities} - supp.partialFixMinDifferences + 1}) {
    if (limit >= 0) passes = std::min(passes, limit);
  }
  return static_cast<int>(passes);
}

std::uint32_t updateStability(AmbiguityStability& stability, const PerBand<SvSet>& satellites,
                              const PerBand<SvArray<int>>& values) {
  for (const Band band : kBands) {
    const SvSet shared = stability.satellites[band] & satellites[band];
    if (!integersAgree(shared, stability.values[band], values[band])) stability.count = 0;
  }
  stability.satellites = satellites;
  stability.values = values;
  return ++stability.count;
}

int ambigStabilFunc(std::uint32_t agreeing, double rawRatio, double critical, EngineLog log) {
  const int value = std::max(toCount(agreeing * rawRatio * (1 / critical)), kMinStability);
  log.Print("ambigStabilFunc: %u * %.3lf / %.3lf = ", agreeing, rawRatio, critical);
  log.Print(" %d\n", value);
  return value;
}

}  // namespace plotvista::engine
