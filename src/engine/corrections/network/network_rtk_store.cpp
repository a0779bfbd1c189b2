#include "engine/corrections/network/network_rtk_store.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>

namespace plotvista::engine {
namespace {

constexpr int kSatellitesPerStation = 12;
constexpr int kAmbiguityResolved = 1;

}  // namespace

void NetworkRtkStore::SetMasterStation(int id, const Vector3& position) {
  if (master_ && master_->id == id && master_->ecef == position) return;
  master_ = {id, position, EcefToLlh(position)};
  ClearCorrectionSets();
}

bool NetworkRtkStore::AddAuxStation(const Rtcm3AuxStation& message) {
  if (!master_ || master_->id != message.masterStationId) return false;
  if (const NetworkId network{message.networkId, message.subnetworkId}; network != network_) {
    network_ = network;
    auxStations_.clear();
    ClearCorrectionSets();
  }

  std::optional<int> slot = FindSlot(message.auxStationId);
  if (!slot) slot = ClaimSlot();
  if (!slot) return false;
  const Llh& master = master_->position;
  auxStations_[*slot] = {
      message.auxStationId,
      {master.latitude + ToRadians(message.latitudeDifference),
       WrapToPi(master.longitude + ToRadians(message.longitudeDifference)), master.height + message.heightDifference}};
  return true;
}

std::optional<int> NetworkRtkStore::FindSlot(int auxStationId) const {
  const auto station = std::ranges::find(auxStations_, auxStationId, &AuxStation::id);
  if (station == auxStations_.end()) return std::nullopt;
  return static_cast<int>(station - auxStations_.begin());
}

/// A free slot; else one whose station has fallen silent; else one whose station has not been heard in this epoch.
std::optional<int> NetworkRtkStore::ClaimSlot() {
  if (auxStations_.push_back({})) return static_cast<int>(auxStations_.size()) - 1;
  std::optional<int> claimed;
  for (int slot = 0; slot < kMaxAuxStations; ++slot) {
    if (iono_.arriving.stations[slot].satellites.Any()) continue;
    const bool silent = iono_.readable.stations[slot].satellites.Empty();
    if (silent || !claimed) claimed = slot;
    if (silent) break;
  }
  if (claimed) {
    iono_.ForgetStation(*claimed);
    geometric_.ForgetStation(*claimed);
  }
  return claimed;
}

bool NetworkRtkStore::AddCorrections(const Rtcm3NetworkCorrections& message) {
  const bool withIono = message.number == rtcm3::kNetworkIono || message.number == rtcm3::kNetworkCombined;
  const bool withGeometry = message.number == rtcm3::kNetworkGeometric || message.number == rtcm3::kNetworkCombined;
  const bool ours = master_ && master_->id == message.masterStationId &&
                    network_ == NetworkId{message.networkId, message.subnetworkId};
  const std::optional<int> slot = FindSlot(message.auxStationId);
  if (!ours || !slot) return false;
  if (withIono) iono_.Add(message, *slot, &Rtcm3NetworkSatellite::ionospheric);
  if (withGeometry) geometric_.Add(message, *slot, &Rtcm3NetworkSatellite::geometric);
  return withIono || withGeometry;
}

void NetworkRtkStore::CorrectionBuffers::Add(const Rtcm3NetworkCorrections& message, int slot,
                                             float Rtcm3NetworkSatellite::*difference) {
  const WeekMs time = ToWeekMs(message.time);
  if (arriving.time != time && arriving.satellites.Any()) Publish();
  arriving.time = time;

  StationCorrections station;
  for (const Rtcm3NetworkSatellite& satellite : message.satellites | std::views::take(kSatellitesPerStation)) {
    const std::optional<SvIndex> sv = SvIndex::FromGpsPrn(satellite.id);
    if (!sv) continue;
    station.satellites.Set(*sv);
    station.resolved.Set(*sv, satellite.ambiguityStatus == kAmbiguityResolved);
    station.metres[sv->Offset()] = satellite.*difference;
  }
  arriving.stations[slot] = station;
  arriving.satellites |= station.satellites;

  if (!message.multipleMessage) Publish();
}

void NetworkRtkStore::CorrectionBuffers::Publish() {
  readable = arriving;
  arriving = {};
}

int NetworkRtkStore::CorrectionBuffers::Age(WeekMs now) const {
  return readable.time ? std::abs(DifferenceMs(now, *readable.time)) : kMillisecondsPerHalfWeek;
}

NetworkCorrection NetworkRtkStore::ApplyToSatellite(SvIndex sv) const {
  NetworkCorrection correction;
  if (!rover_) return correction;
  if (HasIonoCorrection(sv)) correction.ionospheric = InterpolateIono(sv);
  if (HasGeometricCorrection(sv)) correction.geometric = 0.0;
  return correction;
}

double NetworkRtkStore::InterpolateIono(SvIndex sv) const {
  BoundedVector<CollocationPoint, kMaxCollocationPoints> points;
  points.push_back({master_->position, 0});
  for (std::size_t slot = 0; slot < auxStations_.size(); ++slot) {
    const StationCorrections& station = iono_.readable.stations[slot];
    if (station.resolved.Test(sv)) points.push_back({auxStations_[slot].position, station.metres[sv.Offset()]});
  }
  return Interpolate(points, *rover_, covariance_).value_or(0);
}

}  // namespace plotvista::engine
