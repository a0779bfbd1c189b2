#include "engine/corrections/rtcm2/dgps_set.h"

namespace plotvista::engine {
namespace {

constexpr int kMaxType = 64;
constexpr int kMaxStationId = 1023;
constexpr int kMaxSequence = 7;
constexpr int kMaxHealth = 7;
constexpr int kTenthsOfSecondPerHour = 36000;

constexpr bool IsWithin(int value, int least, int most) { return value >= least && value <= most; }

}  // namespace

bool IsSoundHeader(const Rtcm23Header& header) {
  const bool withinHour = header.zCount >= 0 && header.zCount * 10 < kTenthsOfSecondPerHour + 1;
  return withinHour && IsWithin(header.type, 1, kMaxType) && IsWithin(header.stationId, 0, kMaxStationId) &&
         IsWithin(header.sequence, 0, kMaxSequence) && IsWithin(header.health, 0, kMaxHealth) &&
         IsWithin(header.length, 1, rtcm2::kMaxLength);
}

DgpsCorrectionSet ToDgpsSet(const Rtcm23Corrections& message, GpsTime time) {
  DgpsCorrectionSet set{.time = time, .stationId = message.header.stationId};
  for (const Rtcm23Correction& satellite : message.satellites) {
    if (const auto number = SvNumber::FromValue(satellite.prn)) {
      set.corrections.push_back({*number, satellite.pseudorange, satellite.issue});
    }
  }
  return set;
}

}  // namespace plotvista::engine
