#include "tests/support/scenario/scenario.h"

#include <gtest/gtest.h>

#include "core/store/fix_store.h"
#include "platform/registry.h"

namespace plotvista::test {
namespace {

using std::chrono::seconds;

constexpr Milliseconds kHalfSecond{500};

/// The simulated sky, with the base station on a cable of its own. It holds each epoch back until the program has read
/// the corrections.
class FeedWithBaseLink final : public standin::Feed {
 public:
  FeedWithBaseLink(standin::SimulatedFeed::Settings settings, PseudoTerminal link, Bytes recorded = {})
      : sky_(std::move(settings)), link_(std::move(link)), recorded_(std::move(recorded)) {}

  std::optional<sky::Instant> NextTime() const override { return sky_.NextTime(); }
  const sky::Navigation& Broadcast() const override { return sky_.Broadcast(); }

  Step Take() override {
    Send(recorded_.TakeUntil(*sky_.NextTime()));
    Step step = sky_.Take();
    Send(std::exchange(step.corrections, {}));
    return step;
  }

 private:
  /// A port's readers get a byte after the engine has.
  void Send(ByteSpan corrections) {
    const std::shared_ptr<DataPort> port = TheDataPorts().Find(Scenario::kCorrectionsPort);
    if (!port || !link_.Write(corrections)) return;
    const SystemClock realTime;
    for (std::size_t i = 0; i < corrections.size(); ++i) {
      ASSERT_TRUE(port->Packets().WaitFor(realTime, seconds(30)) && port->Packets().Get());
    }
  }

  standin::SimulatedFeed sky_;
  PseudoTerminal link_;
  sky::Rtcm3Replay recorded_;
};

}  // namespace

Scenario::Scenario(engine::Scheduling scheduling) {
  pace_ = {&receiver_, scheduling};
  passTime_ = [this](Milliseconds time) { PassTime(time); };
}

standin::SimulatedFeed::Settings Scenario::BeginTracks(const sky::Station& rover) {
  screenTime_ = std::chrono::ceil<seconds>(std::max(screenTime_, Time().Now()));
  Advance(screenTime_ - Time().Now());
  track_ = rover.track;
  trackStart_ = EpochTime();

  standin::SimulatedFeed::Settings settings;
  settings.sky.start = sky::AtWeek(trackStart_.week, seconds(std::lround(trackStart_.seconds)));
  settings.rover = rover;
  return settings;
}

PseudoTerminal Scenario::PlugInBaseLink() {
  EXPECT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, "ModeIndex", "1"));
  EXPECT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, "ComPort", kCorrectionsPort));
  return PlugInDataPort(kCorrectionsPort);
}

void Scenario::PlugInReceiver(const sky::Station& rover, const std::optional<sky::Station>& base, int baudRate) {
  standin::SimulatedFeed::Settings settings = BeginTracks(rover);
  if (!base) return receiver_.PlugIn(rover, baudRate);
  settings.base = base;
  receiver_.PlugIn(std::make_unique<FeedWithBaseLink>(std::move(settings), PlugInBaseLink()), baudRate);
}

void Scenario::PlugInReceiver(const sky::Station& rover, Bytes corrections) {
  receiver_.PlugIn(std::make_unique<FeedWithBaseLink>(BeginTracks(rover), PlugInBaseLink(), std::move(corrections)));
}

void Scenario::PassTime(Milliseconds time) {
  screenTime_ += time;
  if (screenTime_ % seconds(1) != kHalfSecond || !IsRunning()) return;
  if (ReceiverLink::Instance().ReceiverExitCode()) return Advance(screenTime_ - Time().Now());
  EXPECT_TRUE(receiver_.RunFor(screenTime_ - Time().Now()));
}

bool Scenario::RunUntil(const std::function<bool()>& done, seconds limit) { return Screen().AdvanceUntil(done, limit); }

Ecef Scenario::TruePosition(WeekTime time) const {
  const sky::Ecef truth = track_(time - trackStart_);
  return {truth.x, truth.y, truth.z};
}

double Scenario::FixError() const {
  const FixRecord fix = GetCurrentFix().value();
  const Ecef error = fix.ecef - TruePosition(fix.time);
  return std::hypot(error.x, error.y, error.z);
}

}  // namespace plotvista::test
