#include "tests/support/receiver/receiver_rig.h"

#include <algorithm>

namespace plotvista::test {
namespace {

constexpr Duration kStep = Milliseconds(50);
constexpr Duration kStride = Milliseconds(1000);

}  // namespace

void ReceiverRig::PlugIn(std::unique_ptr<standin::Feed> feed, int baudRate) {
  Unplug();
  Connect(std::move(feed), baudRate, device_.PlugIn(kReceiverPortName));
}

void ReceiverRig::Connect(std::unique_ptr<standin::Feed> feed, int baudRate, PseudoTerminal line) {
  const auto note = [this](std::string_view command) {
    commands_.Update([&](auto& all) { all.emplace_back(command); });
  };
  const std::lock_guard lock(mutex_);
  receiver_ = std::make_unique<standin::StandInReceiver>(
      std::move(feed),
      standin::StandInReceiver::Settings{.baudRate = baudRate, .externalAntenna = externalAntenna_, .onCommand = note});
  server_ = std::make_unique<standin::TerminalServer>(*receiver_, standInClock_, standin::TerminalServer::Pace(),
                                                      std::move(line));
}

void ReceiverRig::PlugIn(const sky::Station& antenna, int baudRate) { PlugIn(SimulateFrom(antenna), baudRate); }

std::unique_ptr<standin::Feed> ReceiverRig::SimulateFrom(const sky::Station& antenna) const {
  standin::SimulatedFeed::Settings settings{.rover = antenna};
  settings.sky.start =
      sky::AtWeek(TestDevice::kStartTime.week) +
      std::chrono::floor<std::chrono::seconds>(FromSeconds(TestDevice::kStartTime.seconds) + TimeOfReceiver());
  return std::make_unique<standin::SimulatedFeed>(std::move(settings));
}

void ReceiverRig::Unplug() {
  const std::lock_guard lock(mutex_);
  server_.reset();
  receiver_.reset();
  lineOfSwitchedOff_.reset();
}

void ReceiverRig::SwitchOff() {
  const std::lock_guard lock(mutex_);
  lineOfSwitchedOff_.emplace(std::move(server_->Port()));
  server_.reset();
  receiver_.reset();
}

void ReceiverRig::SwitchOn(const sky::Station& antenna, int baudRate) {
  PseudoTerminal line = std::move(lineOfSwitchedOff_).value();
  lineOfSwitchedOff_.reset();
  Connect(SimulateFrom(antenna), baudRate, std::move(line));
}

void ReceiverRig::ConnectExternalAntenna(bool connected) {
  const std::lock_guard lock(mutex_);
  externalAntenna_ = connected;
  if (receiver_) receiver_->ConnectExternalAntenna(connected);
}

void ReceiverRig::PassAsleep(std::chrono::seconds duration) {
  const std::lock_guard lock(mutex_);
  device_.Time().PassAsleep(duration);
  for (; receiver_ && duration.count() > 0; --duration) receiver_->NextEpoch();
}

void ReceiverRig::Inject(std::string_view bytes) {
  const std::lock_guard lock(mutex_);
  server_->Port().Write(AsBytes(bytes));
}

bool ReceiverRig::RunUntil(const std::function<bool()>& done) {
  return Eventually([&] {
    if (done()) return true;
    limit_ = Now() + kStride;
    return false;
  });
}

bool ReceiverRig::RunFor(Duration duration) {
  const Duration end = Now() + duration;
  limit_ = end;
  return Eventually([&] { return Now() >= end; });
}

void ReceiverRig::Poll() const {
  const std::lock_guard lock(mutex_);
  if (server_) server_->Poll();
}

Duration ReceiverRig::RealTimeBefore(Duration deadline) const {
  const Duration step = std::min({kStep, deadline - Now(), limit_.load() - Now()});
  if (step <= Duration::zero()) return device_.Time().RealTimeBefore(deadline);
  device_.Advance(step);
  Poll();
  return Duration::zero();
}

}  // namespace plotvista::test
