#include "tests/support/scenario/scenario.h"

#include <gtest/gtest.h>

#include "core/store/fix_store.h"
#include "platform/registry.h"
#include "receiver/solution/engine_interface.h"

namespace plotvista::test {
namespace {

using std::chrono::seconds;

constexpr Milliseconds kHalfSecond{500};
constexpr seconds kPatienceForAByte{5};

/// A feed with its base station on a cable of its own. It holds each epoch back until the program has read
/// the corrections.
class FeedWithBaseLink final : public standin::Feed {
 public:
  FeedWithBaseLink(std::unique_ptr<Feed> sky, std::optional<PseudoTerminal>& link, Bytes recorded)
      : sky_(std::move(sky)), link_(link), recorded_(std::move(recorded)) {}

  std::optional<sky::Instant> NextTime() const override { return sky_->NextTime(); }
  const sky::Navigation& Broadcast() const override { return sky_->Broadcast(); }
  std::span<const sky::SbasMessage> SbasMessages() const override { return sky_->SbasMessages(); }

  Step Take() override {
    Send(recorded_.TakeUntil(*sky_->NextTime()));
    Step step = sky_->Take();
    Send(std::exchange(step.corrections, {}));
    return step;
  }

 private:
  /// A port's readers get a byte after the engine has. Some bytes may never come, as the host link empties a port that
  /// has just been opened.
  void Send(ByteSpan corrections) {
    const std::shared_ptr<DataPort> port = TheDataPorts().Find(Scenario::kCorrectionsPort);
    if (!port || !port->IsOpen() || !link_) return;
    port->Packets().Discard();
    if (!link_->Write(corrections)) return;
    const SystemClock realTime;
    for (std::size_t i = 0; i < corrections.size(); ++i) {
      if (!port->Packets().WaitFor(realTime, kPatienceForAByte) || !port->Packets().Get()) return;
    }
  }

  std::unique_ptr<Feed> sky_;
  std::optional<PseudoTerminal>& link_;
  sky::Rtcm3Replay recorded_;
};

/// In the field, the engine's threads have a second for each epoch.
void GiveEngineItsTime() {
  const auto isBehind = [] {
    const engine::SolutionRecord solution = GetSolutionCopy();
    return solution.wn > 0 && TheEngine().GetLastRoverTime() - engine::GpsTime{solution.wn, solution.tow} > 1;
  };
  const SystemClock realTime;
  while (EngineInterface::Exists() && isBehind() && realTime.Now() < seconds(1)) realTime.Sleep(Milliseconds(1));
}

}  // namespace

Scenario::Scenario(engine::Scheduling scheduling) {
  pace_ = {&receiver_, scheduling};
  passTime_ = [this](Milliseconds time) { PassTime(time); };
}

void Scenario::AdvanceToWholeSecond() {
  screenTime_ = std::chrono::ceil<seconds>(std::max(screenTime_, Time().Now()));
  Advance(screenTime_ - Time().Now());
}

standin::SimulatedFeed::Settings Scenario::BeginTracks(const sky::Station& rover) {
  AdvanceToWholeSecond();
  track_ = rover.track;
  trackStart_ = EpochTime();

  standin::SimulatedFeed::Settings settings;
  settings.sky.start = sky::AtWeek(trackStart_.week, seconds(std::lround(trackStart_.seconds)));
  settings.rover = rover;
  return settings;
}

void Scenario::PlugInCorrections() {
  UnplugCorrections();
  baseLink_.emplace(PlugInDataPort(kCorrectionsPort));
}

void Scenario::PlugInWithBaseLink(std::unique_ptr<standin::Feed> feed, Bytes recorded, int baudRate) {
  EXPECT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, "ModeIndex", "1"));
  EXPECT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, "ComPort", kCorrectionsPort));
  PlugInCorrections();
  receiver_.PlugIn(std::make_unique<FeedWithBaseLink>(std::move(feed), baseLink_, std::move(recorded)), baudRate);
}

void Scenario::PlugInReceiver(const sky::Station& rover, const std::optional<sky::Station>& base, int baudRate,
                              standin::BaseLink link) {
  standin::SimulatedFeed::Settings settings = BeginTracks(rover);
  if (!base) return receiver_.PlugIn(rover, baudRate);
  settings.base = base;
  settings.link = link;
  PlugInWithBaseLink(std::make_unique<standin::SimulatedFeed>(std::move(settings)), {}, baudRate);
}

void Scenario::PlugInReceiver(const sky::Station& rover, Bytes corrections) {
  PlugInWithBaseLink(std::make_unique<standin::SimulatedFeed>(BeginTracks(rover)), std::move(corrections));
}

void Scenario::PlugInReceiver(sky::Recording rover, Bytes corrections) {
  AdvanceToWholeSecond();
  PlugInWithBaseLink(std::make_unique<standin::RecordedFeed>(std::move(rover), std::move(corrections)));
}

void Scenario::PassTime(Milliseconds time) {
  screenTime_ += time;
  if (screenTime_ % seconds(1) != kHalfSecond || !IsRunning()) return;
  EXPECT_TRUE(receiver_.RunFor(screenTime_ - Time().Now()));
  if (pace_.engine == engine::Scheduling::Threads) GiveEngineItsTime();
}

void Scenario::PassAsleep(seconds duration) {
  std::optional<PseudoTerminal> link = std::exchange(baseLink_, std::nullopt);
  receiver_.PassAsleep(duration);
  if (link) baseLink_.emplace(std::move(*link));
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
