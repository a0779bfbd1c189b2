#include "engine/rtk/models/sbas_geo_slots.h"

#include <algorithm>
#include <cstdlib>

namespace plotvista::engine {
namespace {

constexpr std::uint32_t kTimeoutMs = 300000;
/// Seconds over which a satellite is taken to move in a straight line.
constexpr double kLongestStep = 10;

Vector3 direction(const Vector3& from, const Vector3& to) { return (to - from) / Distance(to, from); }

}  // namespace

void SbasGeoSlots::ExpireOld(WeekMs time) {
  for (std::optional<Slot>& slot : slots_) {
    if (slot && ElapsedMs(slot->time, time) > kTimeoutMs) slot.reset();
  }
}

void SbasGeoSlots::Update(WeekMs time, SvIndex sv, int issue, const Vector3& position, const Vector3& base,
                          const Vector3& rover) {
  const std::optional<int> index = Find(sv);
  if (!index) {
    const int chosen = ChooseSlot(time);
    log_.Print("AddNewSbas(%u): %d = [%d]\n", time, sv.Value(), chosen);
    slots_[chosen] = Slot{sv, time, issue, position};
    return;
  }

  Slot& slot = *slots_[*index];
  const bool newIssue = issue != slot.issue;
  const double elapsed = std::abs(DifferenceMs(time, slot.time)) * 0.001;
  log_.Print("%sIode(%u): %d [%d] = %d\n", newIssue ? "New" : "Same", time, sv.Value(), *index, issue);
  if (newIssue) {
    if (slot.velocity && elapsed < kLongestStep) slot.position += *slot.velocity * elapsed;
    slot.jump = position - slot.position;
    if (slot.error) slot.earlierErrors = {slot.earlierErrors.back(), *slot.error};
  } else if (elapsed > 0 && elapsed < kLongestStep) {
    slot.velocity = (position - slot.position) / elapsed;
    log_.Print("VelNorm(%d): %.4f\n", sv.Value(), Norm(*slot.velocity));
  }
  slot.time = time;
  slot.issue = issue;
  slot.position = position;
  if (newIssue || slot.error) UpdateError(slot, base, rover);
}

bool SbasGeoSlots::IsUsable(SvIndex sv, const ExtraParams& extra) const {
  constexpr double kDefaultErrorLimit = 0.005;  // Metres.
  constexpr double kSlowestSpeed = 0.1;         // m/s; an ephemeris that stands still is only a nominal position.

  const std::optional<int> index = Find(sv);
  if (!index) return false;
  const Slot& slot = *slots_[*index];
  if (!slot.error || !slot.velocity || Norm(*slot.velocity) < kSlowestSpeed) return false;
  return std::max(*slot.error, std::ranges::max(slot.earlierErrors)) <
         extra.ValueOr(Extra::SbasGeoErrorLimit, kDefaultErrorLimit);
}

std::optional<double> SbasGeoSlots::GetError(SvIndex sv) const {
  const std::optional<int> index = Find(sv);
  return index ? std::optional(slots_[*index]->error.value_or(kUnknownError)) : std::nullopt;
}

std::optional<int> SbasGeoSlots::Find(SvIndex sv) const {
  for (int index = 0; index < std::ssize(slots_); ++index) {
    if (slots_[index] && slots_[index]->sv == sv) return index;
  }
  return std::nullopt;
}

int SbasGeoSlots::ChooseSlot(WeekMs time) const {
  const auto age = [&](const std::optional<Slot>& slot) {
    return slot ? ElapsedMs(slot->time, time) : std::uint32_t{kMillisecondsPerWeek};
  };
  return static_cast<int>(std::ranges::max_element(slots_, {}, age) - slots_.begin());
}

/// Axis by axis rather than as a dot product, so that a jump cannot look small by cancellation.
void SbasGeoSlots::UpdateError(Slot& slot, const Vector3& base, const Vector3& rover) const {
  const Vector3 parallax = direction(rover, slot.position) - direction(base, slot.position);
  const Vector3& jump = slot.jump;
  slot.error = Norm({jump.x * parallax.x, jump.y * parallax.y, jump.z * parallax.z});
  log_.Print("UpdateErr: %.3f %.3f %.3f => %.3f\n", jump.x, jump.y, jump.z, *slot.error);
}

}  // namespace plotvista::engine
