#pragma once

#include <optional>

#include "platform/serial/pseudo_terminal.h"
#include "platform/time/clock.h"
#include "tools/receiver/stand_in_receiver.h"

namespace plotvista::standin {

/// Puts a stand-in receiver on a pseudo-terminal, and its base station on another, and paces the epochs by a clock.
/// As on a real cable, the receiver understands nothing while the host's line speed differs from its own, and what it
/// sends then arrives as noise.
class TerminalServer {
 public:
  struct Pace {
    double speed = 1;  ///< seconds of data for each second of the clock
    /// The first epoch is due this long after the start, or after measurements are switched on with `waitForHost`.
    Duration delay{};
    bool waitForHost = false;
  };

  /// `receiver` and `clock` outlive the server. Without `corrections`, a base station's stream is dropped.
  TerminalServer(StandInReceiver& receiver, const Clock& clock, Pace pace, PseudoTerminal port,
                 std::optional<PseudoTerminal> corrections = {});

  /// Answers the commands that come within a tenth of a second of real time, and sends the next epoch if it is due.
  /// False at the end of the feed.
  bool Poll();

  /// For a test that puts bytes of its own on the line.
  PseudoTerminal& Port() { return port_.terminal; }

 private:
  struct Line {
    /// Waits for a slow reader, but not again and again where there is none.
    void Send(ByteSpan bytes);

    PseudoTerminal terminal;
    bool stalled = false;
  };

  std::optional<Duration> DueTime(sky::Instant epoch) const;
  void ServeCommands(Duration wait);
  void SendToHost(Bytes bytes);

  StandInReceiver& receiver_;
  const Clock& clock_;
  Pace pace_;
  Line port_;
  std::optional<Line> corrections_;
  sky::Instant firstEpoch_;
  std::optional<Duration> startedAt_;
};

}  // namespace plotvista::standin
