#include "engine/streams/base/gpp_guard.h"

#include <algorithm>

namespace plotvista::engine {

void GppGuard::Check(GppEpoch& epoch) const {
  const auto fails = [this](const GppSatellite& satellite) { return !Passes(satellite); };
  epoch.satellites.erase(std::remove_if(epoch.satellites.begin(), epoch.satellites.end(), fails),
                         epoch.satellites.end());
}

bool GppGuard::Passes(const GppSatellite& satellite) const {
  const SvNumber number = satellite.number;
  const GppObservable& l1 = satellite.observables.l1;
  const int lockSeconds = static_cast<int>(l1.lockMs / 1000);
  const struct {
    const char* name;
    int value;
    int mask;
    bool fails;
  } tests[] = {
      {"SNR Gps", l1.snr, masks_.gpsSnr, number.IsGps() && l1.snr < masks_.gpsSnr},
      {"SNR Gln", l1.snr, masks_.glonassSnr, number.IsGlonass() && l1.snr < masks_.glonassSnr},
      {"SNR Waas", l1.snr, masks_.sbasSnr, number.IsSbas() && l1.snr < masks_.sbasSnr},
      {"PEM", satellite.elevationDegrees, masks_.elevationDegrees,
       satellite.elevationDegrees < masks_.elevationDegrees},
      {"SMC", lockSeconds, masks_.lockSeconds, lockSeconds < masks_.lockSeconds},
      {"URA", satellite.state.quality, masks_.ura, masks_.ura != 0 && satellite.state.quality > masks_.ura},
  };
  for (const auto& test : tests) {
    if (!test.fails) continue;
    log_.EngineLogRtcm("\tGppGuard: %s mask -> Sat: %02d Val: %03d  Msk: %03d\n", test.name, number.Value(), test.value,
                       test.mask);
    return false;
  }
  if (l1.travelTime > 0) return true;
  log_.EngineLogRtcm("\tGppGuard: Not Valid RawRange: Sat %d Val %f\n", number.Value(), l1.travelTime);
  return false;
}

}  // namespace plotvista::engine
