#include "engine/rtk/models/glo_inter_channel_bias.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/bounded_vector.h"

namespace plotvista::engine {
namespace {

using Table = GloChannelBiasTable;
using Channels = BoundedVector<int, Table::kChannelCount>;

constexpr double kJump = 0.1;  ///< Cycles; also the largest scatter of a settled bias.

constexpr int slotOf(int channel) { return channel - Table::kFirstChannel; }

double scatterVariance(const GloChannelBias& bias) { return bias.meanSquare - Square(bias.mean); }

bool IsUsable(const GloChannelBias& bias) {
  constexpr int kMinSamples = 100;
  constexpr int kMinSamplesSinceJump = 60;
  return bias.valid && bias.count >= kMinSamples && bias.samplesSinceJump >= kMinSamplesSinceJump &&
         scatterVariance(bias) <= Square(kJump);
}

void AddSample(GloChannelBias& bias, double sample) {
  constexpr int kAveragedSamples = 300;
  const double change = bias.count == 0 ? 0 : std::abs(sample - bias.mean);
  if (change > kJump) bias.samplesSinceJump = 0;
  bias.samplesSinceJump = std::min(bias.samplesSinceJump + 1, GloChannelBias::kMaxSamplesSinceJump);
  bias.previousMean = bias.mean;
  bias.count = std::min(bias.count + 1, kAveragedSamples);

  const auto average = [weight = 1.0 / bias.count](double& mean, double value) {
    mean = (1 - weight) * mean + weight * value;
  };
  average(bias.mean, sample);
  average(bias.meanSquare, Square(sample));
  average(bias.meanChange, change);
  bias.valid = true;
}

/// `cycles` less the whole number that brings it nearest to `expected`.
double fractionNear(double cycles, double expected) { return cycles - std::floor(cycles - expected + 0.5); }

/// The datum that one of the `known` channels gives, chosen so that the others agree best with their biases.
double bestDatum(const Table& table, const ChannelValues& ambiguities, const Channels& known) {
  double best = 0;
  double leastCost = std::numeric_limits<double>::infinity();
  for (const int reference : known) {
    const double datum = *ambiguities[slotOf(reference)] - table[reference].mean;
    double cost = 0;
    for (const int channel : known) {
      cost += Square(table[channel].mean - fractionNear(*ambiguities[slotOf(channel)] - datum, table[channel].mean));
    }
    if (cost < leastCost) {
      leastCost = cost;
      best = datum;
    }
  }
  return best;
}

void logTable(const Table& table, EngineLog log) {
  for (int channel = Table::kFirstChannel; channel <= Table::kLastChannel; ++channel) {
    const GloChannelBias& bias = table[channel];
    if (!bias.valid) continue;
    log.Print("GloBiasStatus[%2d] counter: %3d value: %8.4f rms: %8.4f diff: %8.4f jump: %4d\n", channel, bias.count,
              bias.mean, std::sqrt(std::abs(scatterVariance(bias))), bias.meanChange, bias.samplesSinceJump);
  }
}

/// Cycles of the channel in one L1 cycle.
double ownCycles(Band band, int channel) { return GlonassFrequency(band, channel) / kL1Frequency; }

void updateBand(RtkFilter& filter, AmbiguityGroup group, SvSet fixed) {
  const Band band = BandOf(group);
  const StateLayout& layout = filter.states.layout;
  DoubleVector& values = filter.states.stateValues;
  const auto forEachState = [&](SvSet among, auto visit) {
    const SvSet satellites = among & layout.ambiguities[band] & kGlonassSatellites;
    for (const SvIndex sv : satellites) {
      const int channel = filter.glonassChannels.Channel(sv);
      if (Table::Covers(channel)) visit(channel, values[layout.AmbiguityIndex(band, sv)]);
    }
  };

  ChannelValues ambiguities;
  forEachState(fixed,
               [&](int channel, double state) { ambiguities[slotOf(channel)] = state * ownCycles(band, channel); });
  std::optional<double> reference;
  if (layout.hasCommon[group]) reference = values[layout.CommonIndex(group)] * ownCycles(band, 0);

  const ChannelValues changes = UpdateChannelBiasTable(filter.gloChannelBiases[band], ambiguities, reference);
  forEachState(SvSet::All(), [&](int channel, double& state) {
    state -= changes[slotOf(channel)].value_or(0) / ownCycles(band, channel);
  });
}

}  // namespace

void UpdateGloBiasStatus(const RtkFilter& filter, PerBand<SvSet>& warnings) {
  for (const Band band : kBands) {
    const Table& table = filter.gloChannelBiases[band];
    for (const SvIndex sv : kGlonassSatellites) {
      const int channel = filter.glonassChannels.Channel(sv);
      if (!Table::Covers(channel) || !IsUsable(table[channel])) warnings[band].Set(sv);
    }
    if (filter.log.Enabled()) logTable(table, filter.log);
  }
}

void UpdateGloInterChannelBias(RtkFilter& filter, WeekMs time) {
  constexpr int kMinFixedSatellites = 5;
  for (const Band band : kBands) {
    if (ambiguitySvs(filter, band).Any() && fixedSvs(filter, band, time).Count() < kMinFixedSatellites) return;
  }
  for (const AmbiguityGroup group : {AmbiguityGroup::L1Glonass, AmbiguityGroup::L2Glonass}) {
    updateBand(filter, group, fixedSvs(filter, BandOf(group), time));
  }
}

ChannelValues UpdateChannelBiasTable(GloChannelBiasTable& table, ChannelValues ambiguities,
                                     std::optional<double> reference) {
  Channels present;
  Channels known;
  for (int channel = Table::kFirstChannel; channel <= Table::kLastChannel; ++channel) {
    std::optional<double>& ambiguity = ambiguities[slotOf(channel)];
    if (!ambiguity) continue;
    *ambiguity += table.Bias(channel);
    present.push_back(channel);
    if (table[channel].valid) known.push_back(channel);
  }

  if (!reference && known.empty()) table = {};  // Nothing would tie new samples to the old datum.
  if (present.empty()) return {};
  if (!reference) {
    reference = known.empty() ? *ambiguities[slotOf(present.front())] : bestDatum(table, ambiguities, known);
  }

  ChannelValues changes;
  for (const int channel : present) {
    GloChannelBias& bias = table[channel];
    AddSample(bias, fractionNear(*ambiguities[slotOf(channel)] - *reference, bias.mean));
    changes[slotOf(channel)] = bias.mean - bias.previousMean;
  }
  return changes;
}

}  // namespace plotvista::engine
