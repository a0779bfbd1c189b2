#include "engine/streams/intake/base_sbas.h"

#include <algorithm>

namespace plotvista::engine {

void ReportBaseSbas(const BaseEpoch& epoch, BaseSbasMonitor& monitor, EngineLog log) {
  const std::array<BaseSbasMonitor::Usage, 2> held = monitor.GetSbasUsage();
  std::array<std::optional<SvIndex>, 2> slots;
  BoundedVector<SvIndex, 2> newcomers;
  for (const BaseSatellite& satellite : epoch.satellites) {
    if (!satellite.sv.IsSbas()) continue;
    log.Print("Sbas on base -> %d\n", satellite.sv.Value());
    const auto own =
        std::ranges::find_if(held, [&](const auto& usage) { return usage.sv == satellite.sv && usage.IsFresh(); });
    if (own != held.end()) {
      slots[own - held.begin()] = satellite.sv;
    } else {
      newcomers.push_back(satellite.sv);
    }
  }

  const SvIndex* newcomer = newcomers.begin();
  for (std::optional<SvIndex>& slot : slots) {
    if (!slot && newcomer != newcomers.end()) slot = *newcomer++;
  }
  monitor.SetBaseDataSbas(slots[0], slots[1]);
}

}  // namespace plotvista::engine
