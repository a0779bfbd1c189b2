#include "engine/rtk/update/update_statistics.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

/// Of values in cycles, each weighted by the inverse of a variance.
class WeightedSquares {
 public:
  void Add(double cycles, double variance) {
    squares_ += Square(cycles) / variance;
    weights_ += 1 / variance;
  }
  double RmsMetres() const { return weights_ > 0 ? kL1Wavelength * std::sqrt(squares_ / weights_) : 0; }

 private:
  double squares_ = 0;
  double weights_ = 0;
};

void blockResidualStatistic(const MeasurementBlock& block, std::optional<WeekMs> time, ResidualRecord& record) {
  record.satellites = block.satellites;
  record.statistic = 0;
  if (!block.IsOf(time)) return;

  WeightedSquares sum;
  for (std::size_t i = 0; i < block.rows.size(); ++i) {
    record.values[i] = block.rows[i].residual * kL1Wavelength;
    sum.Add(block.rows[i].residual, block.rows[i].variance);
  }
  const double rowsPerFreedom = static_cast<double>(block.rows.size()) / std::max(block.degreesOfFreedom, 1);
  record.statistic = sum.RmsMetres() * std::sqrt(rowsPerFreedom);
}

/// The states are weighted like their satellites' L1 carriers.
void readIonoStates(const RtkFilter& filter, ResidualRecord& record) {
  const StateLayout& layout = filter.states.layout;
  const DoubleVector& values = filter.states.stateValues;
  record.satellites = layout.ionoStates;
  std::copy_n(values.begin() + layout.IonoStart(), std::min(layout.ionoStates.Count(), kMaxEpochSatellites),
              record.values.begin());

  const MeasurementBlock& carriers = filter.carrierBlocks.l1;
  WeightedSquares sum;
  const SvSet observed = layout.ionoStates & carriers.SatellitesAt(filter.lastEpochTime);
  for (const SvIndex sv : observed) {
    sum.Add(values[layout.IonoIndex(sv)], carriers.RowOf(sv).variance);
  }
  record.statistic = sum.RmsMetres();
}

}  // namespace

void fillResidualStatistics(const RtkFilter& filter, UpdateStatistics& statistics) {
  for (const Band band : kBands) {
    blockResidualStatistic(filter.codeBlocks[band], filter.lastEpochTime, statistics.code[band]);
    blockResidualStatistic(filter.carrierBlocks[band], filter.lastEpochTime, statistics.carrier[band]);
  }
  readIonoStates(filter, statistics.ionosphere);
  statistics.codeBias = filter.states.CodeBiasValue();
  statistics.epochsSinceReset = filter.epochsSinceReset;
}

}  // namespace plotvista::engine
