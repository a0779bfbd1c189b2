#include "engine/host/monitors/sbas_monitor.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace plotvista::engine {
namespace {

constexpr std::uint32_t kTicksPerCheck = 60;
constexpr std::uint32_t kTicksPerRepeat = 600;

/// Satellites that serve one region, by their numbers in the receiver (PRN - 87).
constexpr std::array<int, 4> kPartnerRings[] = {{47, 35, 48, 51}, {33, 37, 39, 44}};

/// The receiver's manual mode always takes two satellites.
int PartnerOf(int number) {
  for (const auto& ring : kPartnerRings) {
    const auto member = std::ranges::find(ring, number);
    if (member != ring.end()) return member + 1 == ring.end() ? ring.front() : member[1];
  }
  return number - 1;
}

SbasCommand ManualCommand(int first, int second) {
  char text[SbasCommand::kCapacity + 1];
  return std::snprintf(text, sizeof text, "$DIRAD,SBA,MAN,%d,%d\r\n", first, second) > 0 ? text : "";
}

}  // namespace

bool SbasMonitor::Tick() {
  const std::lock_guard lock(mutex_);
  if (!pending_.empty()) return true;
  const Satellites fresh = SelectSbasPrns();
  if (++ticks_ % kTicksPerCheck != 0 || mode_ == SbasMode::Off) return false;

  const Selection wanted{fresh, fresh.empty() && mode_ == SbasMode::ByEphemerides};
  if (wanted == lastSent_ && ticks_ % kTicksPerRepeat != 0) return false;
  lastSent_ = wanted;
  pending_ = Compose(wanted);
  return true;
}

SbasCommand SbasMonitor::TakeCommand() {
  const std::lock_guard lock(mutex_);
  return std::exchange(pending_, {});
}

void SbasMonitor::SetMode(SbasMode mode) {
  const std::lock_guard lock(mutex_);
  log_.Print("SBAMON: SetCurrentSbasMode: %d\n", static_cast<int>(mode));
  mode_ = mode;
}

SbasMode SbasMonitor::Mode() const {
  const std::lock_guard lock(mutex_);
  return mode_;
}

std::array<BaseSbasMonitor::Usage, 2> SbasMonitor::GetSbasUsage() const {
  const std::lock_guard lock(mutex_);
  return usage_;
}

void SbasMonitor::SetBaseDataSbas(std::optional<SvIndex> first, std::optional<SvIndex> second) {
  const std::lock_guard lock(mutex_);
  log_.Print("SBAMON: SetBaseDataSbas: %d %d\n", first.value_or(SvIndex()).Value(), second.value_or(SvIndex()).Value());
  if (first) usage_[0] = {first};
  if (second) usage_[1] = {second};
}

/// Also ages them.
SbasMonitor::Satellites SbasMonitor::SelectSbasPrns() {
  Satellites fresh;
  for (Usage& usage : usage_) {
    if (usage.IsFresh()) fresh.push_back(*usage.sv);
    usage.age = std::min(usage.age + 1, kOldestAge);
  }
  return fresh;
}

SbasCommand SbasMonitor::Compose(const Selection& selection) const {
  const Satellites& satellites = selection.satellites;
  if (satellites.empty()) {
    log_.Print("SBAMON: SEND %s\n", selection.byEphemerides ? "EPH" : "COR");
    return selection.byEphemerides ? "$DIRAD,SBA,AUT,EPH\r\n" : "$DIRAD,SBA,AUT,COR\r\n";
  }
  const SvIndex first = satellites.front();
  if (satellites.full()) {
    log_.Print("SBAMON: SEND TWO %d %d\n", first.Value(), satellites.back().Value());
    return ManualCommand(first.DisplayNumber(), satellites.back().DisplayNumber());
  }
  const int partner = PartnerOf(first.DisplayNumber());
  log_.Print("SBAMON: SEND ONE %d (second selected: %d)\n", first.Value(), partner - 1);
  return ManualCommand(first.DisplayNumber(), partner);
}

}  // namespace plotvista::engine
