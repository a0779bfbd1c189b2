#include "engine/filter/satellite_table.h"

#include <algorithm>

namespace plotvista::engine {

SatelliteGeometry ComputeLineOfSight(const SatelliteState& satellite, const Vector3& receiver) {
  const Vector3 line = receiver - satellite.position;
  const double distance = Norm(line);
  return {.lineOfSight = line / distance,
          .range = distance + SagnacTerm(satellite.position, receiver),
          .clock = (satellite.clockOffset - satellite.groupDelay) * kSpeedOfLight};
}

void KfpSvRecord::UseModels() {
  correction = delays.Total();
  flags = {};
  flags.Set(KfpCorrection::Klobuchar, delays.ionosphere != 0);
  flags.Set(KfpCorrection::Troposphere, delays.troposphere != 0);
}

const KfpSvRecord* KfpSvTable::Find(SvNumber number) const {
  const KfpSvRecord* found = std::ranges::find(records, number, &KfpSvRecord::number);
  return found != records.end() ? found : nullptr;
}

void KfpSvTable::SetOrbit(KfpSvRecord& record, const SatelliteState& state) const {
  record.state = state;
  record.geometry = ComputeLineOfSight(state, receiver);
}

}  // namespace plotvista::engine
