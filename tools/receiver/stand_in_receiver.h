#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>

#include "base/sentence.h"
#include "tools/receiver/feed.h"
#include "tools/sky/receiver_encoder.h"

namespace plotvista::standin {

/// The GNSS receiver as the application meets it on its serial line: it answers commands, and reports each epoch in the
/// messages that have been switched on, at first none. It has no port, clock or thread of its own.
class StandInReceiver {
 public:
  struct Settings {
    int baudRate = 57600;  ///< at power-on
    bool externalAntenna = true;
    /// Told of every command line that arrives, without its CR LF.
    std::function<void(std::string_view)> onCommand;
  };

  struct Output {
    Bytes messages;
    Bytes corrections;
  };

  explicit StandInReceiver(std::unique_ptr<Feed> feed) : StandInReceiver(std::move(feed), Settings()) {}
  StandInReceiver(std::unique_ptr<Feed> feed, Settings settings);

  /// Takes the host's bytes in any pieces, and gives the replies to the commands that they complete.
  Bytes Receive(ByteSpan input);

  /// Nothing at the end of the feed.
  std::optional<sky::Instant> NextEpochTime() const { return feed_->NextTime(); }
  /// Only while there is a next epoch.
  Output NextEpoch();

  /// Also while it runs: the cable is pulled or put back.
  void ConnectExternalAntenna(bool connected) { settings_.externalAntenna = connected; }

  int BaudRate() const { return baudRate_; }
  bool SendsMeasurements() const { return IsOn("MCA") || IsOn("MPC"); }

 private:
  // These give the reply, and nothing for a command that is refused.
  using Reply = std::optional<std::string>;
  Reply Execute(std::string_view line);
  Reply Query(std::string_view subject) const;
  Reply SwitchOutput(SentenceFields& fields);
  Reply SetSpeed(std::string_view code);
  Reply SetSbasMode(SentenceFields& fields);
  Reply Restart(SentenceFields& fields);

  bool IsOn(std::string_view code) const { return outputs_.contains(code); }
  void KeepWhatIsOn(sky::EpochMessages& messages) const;
  void ExtendObservationRange(const sky::Epoch& epoch);

  std::unique_ptr<Feed> feed_;
  Settings settings_;
  sky::ReceiverEncoder encoder_;
  sky::Instant now_;
  int baudRate_;
  std::string line_;
  std::set<std::string_view> outputs_;
  std::string sbasMode_ = "AUT,COR";
  double observationRange_ = 0;
};

}  // namespace plotvista::standin
