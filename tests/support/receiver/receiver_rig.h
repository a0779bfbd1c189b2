#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "tests/support/device/test_device.h"
#include "tests/support/receiver/guarded.h"
#include "tools/receiver/terminal_server.h"

namespace plotvista::test {

/// A stand-in receiver on "GPS2:", and the clock to give the `ReceiverLink` for it.
///
/// The device's time moves only while the link's receiver thread waits on this clock, and the stand-in has its turn at
/// each step. So no time-out passes merely because a thread was slow, however loaded the machine is.
class ReceiverRig final : public Clock {
 public:
  explicit ReceiverRig(TestDevice& device) : device_(device), standInClock_(device.Time()) {}

  /// A receiver that has just been switched on; the feed's first epoch is due at once.
  void PlugIn(std::unique_ptr<standin::Feed> feed, int baudRate = 57600);
  /// The same with a simulated sky from the device's present time on.
  void PlugIn(const sky::Station& antenna, int baudRate = 57600);
  void Unplug();
  /// The receiver loses its power, while its port stays there, as a built-in one does.
  void SwitchOff();
  /// After `SwitchOff`, as `PlugIn`.
  void SwitchOn(const sky::Station& antenna, int baudRate = 57600);
  /// Also for a receiver that is plugged in later. At first it has one.
  void ConnectExternalAntenna(bool connected);
  /// The machine sleeps, while the receiver has power of its own and goes on unheard.
  void PassAsleep(std::chrono::seconds duration);
  /// Puts bytes on the line between two epochs.
  void Inject(std::string_view bytes);

  /// Lets time pass until `done`, and up to a second more. False if it never is.
  [[nodiscard]] bool RunUntil(const std::function<bool()>& done);
  [[nodiscard]] bool RunFor(Duration duration);

  /// All that the receiver has understood, without CR LF.
  std::vector<std::string> Commands() const { return commands_.Get(); }
  /// Has the stand-in read what was sent after the link's last wait.
  void Poll() const;

  Duration Now() const override { return device_.Time().Now(); }
  UtcInstant UtcNow() const override { return device_.Time().UtcNow(); }
  std::chrono::seconds LocalOffsetAt(UtcInstant utc) const override { return device_.Time().LocalOffsetAt(utc); }
  Duration RealTimeBefore(Duration deadline) const override;

 private:
  std::unique_ptr<standin::Feed> SimulateFrom(const sky::Station& antenna) const;
  void Connect(std::unique_ptr<standin::Feed> feed, int baudRate, PseudoTerminal line);

  /// The receiver's time since the device was made. It never sleeps.
  Duration TimeOfReceiver() const { return device_.Time().Now() + device_.Time().TimeAsleep(); }

  /// The same, for a stand-in that must never block.
  struct NeverWaitingClock final : Clock {
    explicit NeverWaitingClock(const Clock& source) : time(source) {}
    Duration Now() const override { return time.Now() + time.TimeAsleep(); }
    UtcInstant UtcNow() const override { return time.UtcNow(); }
    std::chrono::seconds LocalOffsetAt(UtcInstant utc) const override { return time.LocalOffsetAt(utc); }
    Duration RealTimeBefore(Duration) const override { return Duration::zero(); }

    const Clock& time;
  };

  TestDevice& device_;
  NeverWaitingClock standInClock_;
  std::atomic<Duration> limit_{};
  bool externalAntenna_ = true;
  Guarded<std::vector<std::string>> commands_;

  mutable std::mutex mutex_;
  std::unique_ptr<standin::StandInReceiver> receiver_;
  std::unique_ptr<standin::TerminalServer> server_;
  std::optional<PseudoTerminal> lineOfSwitchedOff_;
};

}  // namespace plotvista::test
