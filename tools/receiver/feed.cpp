#include "tools/receiver/feed.h"

namespace plotvista::standin {

SimulatedFeed::SimulatedFeed(Settings settings)
    : settings_(std::move(settings)), navigation_(settings_.sky.Broadcast(settings_.sky.start)) {
  if (settings_.base) baseEncoder_.emplace(settings_.base->track(0), settings_.stationId);
}

std::optional<sky::Instant> SimulatedFeed::NextTime() const {
  if (taken_ == settings_.epochCount) return std::nullopt;
  return settings_.sky.start + std::chrono::seconds(taken_);
}

Feed::Step SimulatedFeed::Take() {
  const sky::Instant time = NextTime().value();
  ++taken_;
  navigation_ = settings_.sky.Broadcast(time);
  Step step{settings_.sky.Observe(settings_.rover, time)};
  const sky::Millis sent = time - settings_.link.delay - settings_.sky.start;
  if (baseEncoder_ && sent >= sky::Millis(0) && sent % settings_.link.interval == sky::Millis(0)) {
    const sky::Epoch epoch = settings_.sky.Observe(*settings_.base, settings_.sky.start + sent);
    step.corrections = baseEncoder_->Encode(epoch, navigation_);
  }
  return step;
}

std::optional<sky::Instant> RecordedFeed::NextTime() const {
  if (taken_ == recording_.epochs.size()) return std::nullopt;
  return recording_.epochs[taken_].time;
}

Feed::Step RecordedFeed::Take() {
  const sky::Epoch& epoch = recording_.epochs.at(taken_++);
  const ByteSpan corrections = corrections_.TakeUntil(epoch.time);
  return {epoch, Bytes(corrections.begin(), corrections.end())};
}

}  // namespace plotvista::standin
