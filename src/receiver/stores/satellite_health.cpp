#include "receiver/stores/satellite_health.h"

#include <algorithm>

#include "platform/threads/locks.h"
#include "receiver/stores/almanac_store.h"
#include "receiver/stores/ephemeris_store.h"

namespace plotvista {
namespace {

// The low five bits of a health word tell of the signals, those above of the navigation data.
constexpr int kSignalBits = 0x1F;
constexpr int kBadAlmanacData = 0x20;
constexpr int kBadEphemerisData = 0xE0;
/// The signal codes that rule out the C/A code on L1 (IS-GPS-200, table 20-VIII).
constexpr std::array kUnusableSignals{2, 3, 11, 12, 20, 21, 23, 24, 28, 29, 31};

bool IsHealthy(int health, int badDataBits) {
  return (health & badDataBits) == 0 && std::ranges::count(kUnusableSignals, health & kSignalBits) == 0;
}

}  // namespace

bool IsSatelliteHealthy(int prn) {
  if (!IsGpsPrn(prn)) return false;
  const Lock lock = LockGlobalData();
  if (GetEphemerisState(prn) != EphemerisState::None) return IsHealthy(GetEphemeris(prn)->health, kBadEphemerisData);
  return IsHealthy(AlmanacStore::Instance().records[prn - 1].health, kBadAlmanacData);
}

}  // namespace plotvista
