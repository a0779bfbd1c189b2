#include "engine/corrections/sbas/sbas_channel.h"

#include <utility>

namespace plotvista::engine {
namespace {

constexpr int kSilentMessages = 60;
constexpr SbasTime kMaskLifetime = 600;

}  // namespace

bool SbasChannel::Silence() { return std::exchange(silentMessages_, kSilentMessages) == 0; }

bool SbasChannel::Admit() { return silentMessages_ == 0 || --silentMessages_ == 0; }

void SbasChannel::StorePrnMask(const SbasPrnMask& mask, SbasTime now) {
  if (prnMaskSender_ != selectedPrn) prnMasks_ = {};
  prnMaskSender_ = selectedPrn;
  prnMasks_[mask.iodp] = {now, mask};
}

void SbasChannel::StoreIgpMask(const SbasIgpMask& mask) {
  if (igpMaskSender_ != selectedPrn || iodi_ != mask.iodi) igpMasks_ = {};
  igpMaskSender_ = selectedPrn;
  iodi_ = mask.iodi;
  igpMasks_[mask.band] = mask.points;
}

const SbasPrnMask* SbasChannel::FindMask(int iodp, SbasTime now) const {
  const std::optional<FiledPrnMask>& filed = prnMasks_[iodp];
  if (!filed || prnMaskSender_ != selectedPrn) return nullptr;
  const SbasTime age = now - filed->received;
  return age >= 0 && age < kMaskLifetime ? &filed->mask : nullptr;
}

std::optional<SbasChannel::IgpList> SbasChannel::FindIgps(int band, int iodi) const {
  if (igpMaskSender_ != selectedPrn || iodi_ != iodi) return std::nullopt;
  IgpList points;
  for (int index = 0; index < kIgpsPerBand; ++index) {
    if (!igpMasks_[band][index]) continue;
    if (const std::optional<GridPoint> point = IgpOfBand(band, index)) points.push_back(*point);
  }
  return points;
}

}  // namespace plotvista::engine
