#pragma once

#include <array>
#include <optional>
#include <span>

#include "engine/corrections/sbas/geo_slots.h"
#include "engine/corrections/sbas/iono_grid.h"
#include "engine/corrections/sbas/sbas_channel.h"
#include "engine/corrections/sbas/sbas_request.h"
#include "engine/corrections/sbas/slot_corrections.h"

namespace plotvista::engine {

/// Gathers the messages of up to two geostationary satellites and turns them into range corrections for GPS satellites.
/// It serves a surveyor, not an aircraft: data is used far longer than RTCA DO-229 allows, and the integrity and
/// degradation messages are ignored. It has no lock of its own.
class SbasStore {
 public:
  static constexpr int kMaxSatellites = 14;

  /// The satellites that the receiver's channels track, in their order. A channel that is not named keeps its own.
  void SelectPrns(std::span<const int> prns);
  /// The newest rover epoch, by which messages are dated.
  void SetCurrentTime(GpsTime time);
  /// False when no channel has that satellite, or no time has been set.
  bool DecodeMessage(int prn, const SbasBits& bits);

  /// Once for each epoch, before its corrections: keeps the ionospheric grid around the receiver.
  void UpdateIonoGridWindow(const SbasRequest& request, const KlobucharCoefficients& klobuchar);
  SbasCorrections ComputeEpochCorrections(const SbasRequest& request);

 private:
  int AssignGeoSlot(SbasChannel& channel);
  void SilenceChannel(SbasChannel& channel);
  void StoreFastCorrections(SbasChannel& channel, const SbasFastBlock& block);
  void StoreLongTerm(SbasChannel& channel, const SbasLongTermHalf& half);
  void StoreIonoDelays(SbasChannel& channel, const SbasIonoBlock& block);
  SlotCorrections CollectOffers(const SbasSatelliteRequest& satellite, SbasTime now);
  void SatelliteIono(SbasCorrection& correction, const Llh& receiver, AzimuthElevation direction, SbasTime now);

  std::optional<SbasTime> messageTime_;
  bool heardAny_ = false;
  std::array<SbasChannel, 2> channels_;
  PerGeoSlot<GeoSlot> slots_;
  GeoRanking ranking_ = {0, 1, 2};
  SlotDifferences clockDifferences_;  ///< Of fast plus long-term corrections.
  SbasIonoGrid grid_;
};

}  // namespace plotvista::engine
