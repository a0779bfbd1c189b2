#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <string_view>

#include "base/singleton.h"
#include "platform/threads/event.h"
#include "platform/threads/thread.h"
#include "platform/time/week_time.h"
#include "receiver/engine_connection.h"
#include "receiver/ports/data_port_table.h"

namespace plotvista {

enum class NmeaOutputMode { Off, LinkPort, SeparatePort };

/// Sends GLL, GGA, GSA, RMC and GSV for each new fix, on a thread of its own. A line that is too slow for that gets the
/// newest fix each time that it has sent the last one. Any thread may use it.
class NmeaOutput final : public Singleton<NmeaOutput>, public Runnable {
 public:
  NmeaOutput(const DataPortTable& ports, const EngineConnection& engine) : ports_(ports), engine_(engine) {}

  int Run(std::stop_token stop) override;

  /// There may be a new fix. Signals that come while the line is busy merge into one, for the newest.
  void Signal();

  NmeaOutputMode Mode() const { return mode_; }
  /// Starts, moves or ends the output as the settings say. A port that it cannot have switches the setting off.
  void ApplySettings();
  /// Whether the port's device is away, refused or in use. The output starts once it is to be had.
  bool IsWaitingForPort() const;
  /// No output, and the separate port free, until the next `ApplySettings`.
  void SwitchOff();

  /// A base station takes the link port for its radio: once this returns, no sentence goes there.
  void LeaveLinkPort();
  /// The base station has stopped.
  void ReturnToLinkPort();

 private:
  bool UsesLinkPort() const;
  NmeaOutputMode OpenNmeaOutputPort() const;
  // False while the line is busy: then try again soon.
  bool SendNmeaOutputSentences();
  bool SendNmeaOutput(std::string_view sentences);

  const DataPortTable& ports_;
  const EngineConnection& engine_;
  Event newFix_;
  std::optional<WeekTime> lastSent_;

  std::recursive_mutex mutex_;  ///< held for a write, and for a change of the two below
  std::atomic<NmeaOutputMode> mode_ = NmeaOutputMode::Off;
  bool linkPortTaken_ = false;
};

inline NmeaOutput& TheNmeaOutput() { return NmeaOutput::Instance(); }
inline void SignalNmeaOutput() { TheNmeaOutput().Signal(); }

}  // namespace plotvista
