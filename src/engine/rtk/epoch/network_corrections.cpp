#include "engine/rtk/epoch/network_corrections.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace plotvista::engine {
namespace {

constexpr int kMinNetworkSatellites = 5;
constexpr double kGeometricLimitPpm = 0.1;
/// Any covariance scale above 1 marks a satellite; this one leaves its ionosphere's variance all but the same.
constexpr float kWithoutCorrection = 1.001F;

/// The satellites whose corrections were implausible.
struct Jumps {
  SvSet iono;
  SvSet geo;
};

/// The GPS satellite whose correction is nearest to the mean of all.
std::optional<SvIndex> chooseReference(const SvArray<double>& corrections, SvSet satellites) {
  double mean = 0;
  for (const SvIndex sv : satellites) mean += corrections[sv] / satellites.Count();

  std::optional<SvIndex> best;
  const SvSet candidates = satellites & kGpsSatellites;
  for (const SvIndex sv : candidates) {
    if (!best || std::abs(corrections[sv] - mean) < std::abs(corrections[*best] - mean)) best = sv;
  }
  return best;
}

/// The corrections have an arbitrary common part. Takes it from the reference satellite: its ionosphere becomes the
/// model's, its geometric correction 0. Only GPS satellites that the model knows at both stations remain.
NetworkCorrectionBlock level(NetworkCorrectionBlock block, const BaseRoverTable& model) {
  block.ionoSet &= block.allSet & model.bothValid();
  block.geoSet &= block.allSet & model.bothValid();
  const auto ionoReference = chooseReference(block.iono, block.ionoSet);
  const auto geoReference = chooseReference(block.geo, block.geoSet);
  const double ionoLevel = ionoReference ? block.iono[*ionoReference] - model.roverMinusBase(*ionoReference) : 0;
  const double geoLevel = geoReference ? block.geo[*geoReference] : 0;

  block.ionoSet &= kGpsSatellites;
  block.geoSet &= kGpsSatellites;
  for (const SvIndex sv : block.ionoSet) block.iono[sv] -= ionoLevel;
  for (const SvIndex sv : block.geoSet) block.geo[sv] -= geoLevel;
  return block;
}

Jumps limitJumps(const RtkContext& context, NetworkCorrectionBlock& block) {
  const double metresPerPpm = context.ModelLength() * kPpm;
  const double zenithLimit = context.workingSettings.supp.ionospherePpm * metresPerPpm *
                             context.extra.ValueOr(Extra::NetworkIonoJumpFactor, 1);
  const double geoLimit =
      kGeometricLimitPpm * metresPerPpm * context.extra.ValueOr(Extra::NetworkGeometricJumpFactor, 1);

  Jumps jumps;
  for (const SvIndex sv : block.ionoSet) {
    const double limit = zenithLimit / std::sqrt(double{context.rtkFilter.scales.ionoWeight[sv]});
    const double modelled = context.ionosphere.KlobucharCorrectionSets().roverMinusBase(sv);
    const double excess = block.iono[sv] - modelled;
    if (std::abs(excess) <= limit) continue;
    block.iono[sv] = excess > 0 ? modelled + limit : modelled - limit;
    jumps.iono.Set(sv);
  }
  for (const SvIndex sv : block.geoSet) {
    if (std::abs(block.geo[sv]) <= geoLimit) continue;
    block.geo[sv] = 0;
    jumps.geo.Set(sv);
  }
  return jumps;
}

/// Both are metres, the ionosphere on L1.
void subtractDelays(EpochWork& work, SvIndex sv, double ionosphere, double geometric) {
  if (!work.rover.satellites.Has(sv)) return;
  for (const Band band : kBands) {
    RoverSignal& signal = work.rover.satellites[sv].signal[band];
    const double dispersive = band == Band::L1 ? ionosphere : ionosphere * kGpsBandRatioSquared;
    if (band == Band::L1 || work.sets.code.l2.Test(sv)) signal.code -= geometric + dispersive;
    if (work.sets.carrier[band].Test(sv)) {
      signal.carrier -= (geometric - dispersive) * GpsFrequency(band) / kSpeedOfLight;
    }
  }
}

void correctObservations(RtkContext& context, const NetworkCorrectionBlock& block, EpochWork& work) {
  BaseRoverTable& applied = context.ionosphere.KlobucharCorrectionSets();
  for (const SvIndex sv : block.ionoSet) {
    subtractDelays(work, sv, block.iono[sv] - applied.roverMinusBase(sv), 0);
    applied.setRoverValue(sv, block.iono[sv]);
  }
  for (const SvIndex sv : block.geoSet) {
    subtractDelays(work, sv, 0, block.geo[sv]);
    context.slantTropoTable.addRoverValue(sv, block.geo[sv]);
  }
}

/// One letter for each GPS satellite.
void logUsage(EngineLog log, const NetworkCorrectionBlock& block, const Jumps& jumps, SvSet observed) {
  if (!log.Enabled()) return;
  // A later entry overrides an earlier one.
  const std::pair<SvSet, char> letters[] = {
      {kGpsSatellites, '.'},
      {observed, 'n'},
      {block.geoSet, 'o'},
      {block.ionoSet, 'i'},
      {block.ionoSet & block.geoSet, 'F'},
      {jumps.geo, 'v'},
      {jumps.geo & block.ionoSet, 'I'},
      {jumps.iono, 'w'},
      {jumps.iono & block.geoSet, 'O'},
      {jumps.iono & jumps.geo, 'W'},
  };
  std::array<char, kSatellitesPerSystem + 1> map{};
  for (const auto& [satellites, letter] : letters) {
    for (const SvIndex sv : satellites) map[sv.Offset()] = letter;
  }
  const char* const kind = block.kind == NetworkKind::Fkp ? "Fkp" : block.kind == NetworkKind::Mac ? "Mac" : "Net";
  log.Print("[%s Usage: %s\n", kind, map.data());
}

/// An ionosphere state stands for what the corrections leave, so it is void when they come or go.
void updateUsage(RtkContext& context, const NetworkUsage& now) {
  NetworkUsage& usage = context.networkUsage;
  const SvSet changed = (usage.networkUsedSet & now.networkUnusedSet) | (usage.networkUnusedSet & now.networkUsedSet);
  removeIonoStates(context.rtkFilter, changed);
  usage = {.networkUsedSet = (usage.networkUsedSet - changed) | now.networkUsedSet,
           .networkUnusedSet = (usage.networkUnusedSet - changed) | now.networkUnusedSet};
}

}  // namespace

void applyNetworkCorrections(RtkContext& context, const NetworkCorrectionBlock& network, EpochWork& work) {
  if (network.allSet.Count() < kMinNetworkSatellites || context.rtkFilter.longBaseline) return;

  const SvSet observed = work.rover.sets.Any() & kGpsSatellites;
  NetworkCorrectionBlock block = level(network, context.ionosphere.KlobucharCorrectionSets());
  const Jumps jumps = limitJumps(context, block);
  correctObservations(context, block, work);
  logUsage(context.log, block, jumps, observed);

  SvArray<float>& scales = context.rtkFilter.scales.covarScale;
  for (const SvIndex sv : block.ionoSet) {
    scales[sv] = static_cast<float>(context.workingSettings.supp.ionosphereScaleWithFkp);
  }
  for (const SvIndex sv : jumps.iono | (observed - block.allSet)) scales[sv] = kWithoutCorrection;
  updateUsage(context, {.networkUsedSet = block.ionoSet - jumps.iono,
                        .networkUnusedSet = jumps.iono | (observed - block.ionoSet)});
}

}  // namespace plotvista::engine
