#include "engine/corrections/sbas/sbas_store.h"

#include <algorithm>
#include <ranges>

#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

/// A message began one second and the signal's travel time before the epoch at which the receiver reports it.
constexpr std::int64_t kMessageLatencyMs = 1130;

SbasTime ToSbasTime(GpsTime time, std::int64_t earlierMs = 0) {
  return (std::int64_t{time.week} * kMillisecondsPerWeek + std::llround(time.seconds * 1000) - earlierMs) / 1000;
}

/// The record of the satellite at a position of the mask; null when that is no GPS satellite.
SbasSatelliteRecord* RecordAt(GeoSlot& slot, const SbasPrnMask& mask, int position) {
  if (position < 0 || position >= std::ssize(mask.numbers)) return nullptr;
  const std::optional<SvIndex> sv = SvIndex::FromGpsPrn(mask.numbers[position]);
  return sv ? &slot.satellites[sv->Offset()] : nullptr;
}

}  // namespace

void SbasStore::SelectPrns(std::span<const int> prns) {
  for (std::size_t i = 0; i < std::min(prns.size(), channels_.size()); ++i) channels_[i].selectedPrn = prns[i];
}

void SbasStore::SetCurrentTime(GpsTime time) { messageTime_ = ToSbasTime(time, kMessageLatencyMs); }

bool SbasStore::DecodeMessage(int prn, const SbasBits& bits) {
  const auto channel = std::ranges::find(channels_, prn, &SbasChannel::selectedPrn);
  if (channel == channels_.end() || !messageTime_) return false;

  const SbasContent content = ReadSbasMessage(bits, *messageTime_);
  if (content.doNotUse) {
    SilenceChannel(*channel);
  } else if (channel->Admit()) {
    heardAny_ = true;
    if (content.prnMask) channel->StorePrnMask(*content.prnMask, *messageTime_);
    if (content.fast) StoreFastCorrections(*channel, *content.fast);
    for (const SbasLongTermHalf& half : content.longTerm) StoreLongTerm(*channel, half);
    if (content.igpMask) channel->StoreIgpMask(*content.igpMask);
    if (content.iono) StoreIonoDelays(*channel, *content.iono);
  }
  return true;
}

void SbasStore::SilenceChannel(SbasChannel& channel) {
  if (!channel.Silence() || !channel.slot) return;
  slots_[*channel.slot].satellites = {};
  grid_.ClearDelays(*channel.slot);
}

/// The slot that already has the channel's satellite; else the worst one that the other channel is not using.
int SbasStore::AssignGeoSlot(SbasChannel& channel) {
  const auto known = std::ranges::find(slots_, channel.selectedPrn, &GeoSlot::prn);
  if (known != slots_.end()) return channel.slot.emplace(static_cast<int>(known - slots_.begin()));

  channel.slot.reset();
  const auto [best, second, worst] = ranking_;
  const int slot = std::ranges::count(channels_, worst, &SbasChannel::slot) > 0 ? second : worst;
  slots_[slot] = {.prn = channel.selectedPrn};
  clockDifferences_.Forget(slot);
  grid_.ForgetDifferences(slot);
  return channel.slot.emplace(slot);
}

void SbasStore::StoreFastCorrections(SbasChannel& channel, const SbasFastBlock& block) {
  const SbasPrnMask* mask = channel.FindMask(block.iodp, *messageTime_);
  if (!mask) return;
  GeoSlot& slot = slots_[AssignGeoSlot(channel)];
  int position = block.firstPosition;
  for (const SbasFastRecord& entry : block.entries) {
    if (SbasSatelliteRecord* record = RecordAt(slot, *mask, position++)) record->fast = entry;
  }
}

void SbasStore::StoreLongTerm(SbasChannel& channel, const SbasLongTermHalf& half) {
  const SbasPrnMask* mask = channel.FindMask(half.iodp, *messageTime_);
  if (!mask) return;
  GeoSlot& slot = slots_[AssignGeoSlot(channel)];
  for (const SbasLongTermHalf::Entry& entry : half.entries) {
    if (SbasSatelliteRecord* record = RecordAt(slot, *mask, entry.position)) record->longTerm = entry.record;
  }
}

void SbasStore::StoreIonoDelays(SbasChannel& channel, const SbasIonoBlock& block) {
  const std::optional<SbasChannel::IgpList> points = channel.FindIgps(block.band, block.iodi);
  if (!points) return;
  const int slot = AssignGeoSlot(channel);
  int position = block.firstPosition;
  for (const std::optional<SbasGridDelay>& delay : block.delays) {
    if (delay && position < std::ssize(*points)) grid_.Store(slot, (*points)[position], *delay);
    ++position;
  }
}

void SbasStore::UpdateIonoGridWindow(const SbasRequest& request, const KlobucharCoefficients& klobuchar) {
  if (!heardAny_) return;
  grid_.FollowReceiver(request.receiver);
  grid_.MaintainGrid(ToSbasTime(request.time), klobuchar);
}

SbasCorrections SbasStore::ComputeEpochCorrections(const SbasRequest& request) {
  SbasCorrections corrections;
  corrections.resize(request.satellites.size());
  if (!heardAny_) return corrections;

  const SbasTime now = ToSbasTime(request.time);
  BoundedVector<SlotCorrections, kMaxSatellites> offers;
  for (const SbasSatelliteRequest& satellite : request.satellites | std::views::take(kMaxSatellites)) {
    offers.push_back(CollectOffers(satellite, now));
  }
  ranking_ = RankSlots(offers);

  for (std::size_t i = 0; i < offers.size(); ++i) {
    const SbasSatelliteRequest& satellite = request.satellites[i];
    SbasCorrection& correction = corrections[i];
    correction = SatelliteResult(offers[i], ranking_, clockDifferences_);
    correction.recomputeOrbit = correction.longTerm && correction.issue != satellite.issue;
    SatelliteIono(correction, request.receiver, satellite.direction, now);
  }
  return corrections;
}

/// It also learns how far the slots' time scales lie apart.
SlotCorrections SbasStore::CollectOffers(const SbasSatelliteRequest& satellite, SbasTime now) {
  SlotCorrections offers;
  if (!satellite.sv.IsGps()) return offers;
  PerGeoSlot<std::optional<double>> sums;
  for (int slot = 0; slot < kGeoSlotCount; ++slot) {
    offers[slot] = SatelliteCorrections(slots_[slot].satellites[satellite.sv.Offset()], satellite.lineOfSight, now);
    sums[slot] = offers[slot].Sum();
  }
  clockDifferences_.UpdateSlotDifferences(sums);
  return offers;
}

void SbasStore::SatelliteIono(SbasCorrection& correction, const Llh& receiver, AzimuthElevation direction,
                              SbasTime now) {
  const std::optional<VerticalDelay> delay = grid_.InterpolateIono(SbasPiercePoint(receiver, direction), ranking_, now);
  if (!delay) return;
  const double obliquity = SbasObliquity(direction.elevation);
  correction.ionosphere = -obliquity * delay->metres;
  correction.variance += Square(obliquity) * delay->variance;
}

}  // namespace plotvista::engine
