#pragma once

#include <optional>
#include <string>

#include "tests/support/app/test_app.h"
#include "tests/support/receiver/receiver_rig.h"

namespace plotvista::test {

/// The whole program with a stand-in receiver on "GPS2:", and a base station on the corrections port if wanted, all on
/// pseudo-terminals and in driven time. Plug in, start as a `TestApp`, and let time pass through `RunFor`, `RunUntil`
/// or the screen.
///
/// The receiver's time moves once in each second of the screen's, to half-way between two epochs. By then the epoch has
/// become the current fix and is in the survey's files, and its corrections came before it. So a scenario plays the
/// same on any machine; only what leaves on a data port must be waited for, as with `ReadUntil`.
class Scenario : public TestApp {
 public:
  static constexpr std::string_view kCorrectionsPort = "COM3:";

  /// With `Threads` the engine runs as in the field, and may fall behind.
  explicit Scenario(engine::Scheduling scheduling = engine::Scheduling::LockStep);
  ~Scenario() { Exit(); }

  /// The tracks begin now. A base station's corrections are only used in a survey mode; its port must be there at the
  /// program's start.
  void PlugInReceiver(const sky::Station& rover, const std::optional<sky::Station>& base = {}, int baudRate = 57600,
                      standin::BaseLink link = {});
  /// The same with what a base station sent at the same time, in place of a simulated one.
  void PlugInReceiver(const sky::Station& rover, Bytes corrections);
  /// A real receiver's measurements, at their own date, with a real base station's stream. There is no true position.
  void PlugInReceiver(sky::Recording rover, Bytes corrections);
  /// The base station's cable. What the station sends while it is out is lost.
  void UnplugCorrections() { baseLink_.reset(); }
  void PlugInCorrections();
  ReceiverRig& Receiver() { return receiver_; }

  void RunFor(std::chrono::seconds duration) { Screen().Advance(duration); }
  /// The machine sleeps, while receiver and base station go on unheard.
  void PassAsleep(std::chrono::seconds duration);
  [[nodiscard]] bool RunUntil(const std::function<bool()>& done,
                              std::chrono::seconds limit = std::chrono::seconds(120));

  /// The GPS time of the receiver's newest epoch.
  WeekTime EpochTime() { return kStartTime + std::floor(ToSeconds(Time().Now() + Time().TimeAsleep())); }
  /// Where the rover's antenna is at that GPS time.
  Ecef TruePosition(WeekTime time) const;
  /// Metres from the current fix to the truth at its time.
  double FixError() const;

 private:
  void AdvanceToWholeSecond();
  standin::SimulatedFeed::Settings BeginTracks(const sky::Station& rover);
  void PlugInWithBaseLink(std::unique_ptr<standin::Feed> feed, Bytes recorded = {}, int baudRate = 57600);
  void PassTime(Milliseconds time);

  std::optional<PseudoTerminal> baseLink_;
  ReceiverRig receiver_{*this};
  Duration screenTime_{};
  sky::Track track_;
  WeekTime trackStart_;
};

}  // namespace plotvista::test
