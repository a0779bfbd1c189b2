#pragma once

#include <stop_token>
#include <string>
#include <string_view>

#include "receiver/host/sentence_assembler.h"
#include "receiver/ports/data_port.h"

namespace plotvista {

/// What one port's conversation keeps from one service step to the next.
struct HostConversation {
  SentenceAssembler assembler;
  std::string owedReply;  ///< the end of an answer, for which a host that does not read has left no room
};

/// The conversation with the host on one port, for the length of one service step.
class HostChannel {
 public:
  /// While `handshakeOn`, each side acknowledges the other's transfer sentences by sending their checksum back.
  HostChannel(DataPort& port, HostConversation& conversation, const bool& handshakeOn, std::stop_token stop)
      : port_(port), conversation_(conversation), handshakeOn_(handshakeOn), stop_(std::move(stop)) {}

  DataPort& Port() const { return port_; }
  const std::stop_token& Stop() const { return stop_; }

  /// The next sound sentence that has arrived. A damaged one is acknowledged as such, and passed over.
  std::optional<ReceivedSentence> Receive();
  void AcknowledgeSentence(const ReceivedSentence& sentence);

  /// Once, with no wait for an answer. False when the line did not take it.
  bool WriteHostLink(std::string_view sentence);
  /// With the handshake on, up to five times in about 26 s. False when it was never acknowledged, and on a stop.
  bool SendSentenceWithAck(std::string_view sentence);
  /// The same for each in turn, up to the first that fails.
  bool SendAllWithAck(const std::vector<std::string>& sentences);

  // These reach the host in any case, if only once it reads again: without them it would wait, or take what it has for
  // all there is.
  void SendEndReply() { SendReply("END"); }
  void SendUnableReply() { SendReply("UNABLE"); }
  /// Tries again to send the one that is owed, without waiting.
  void SendOwedReply();

 private:
  void SendReply(std::string_view word);
  bool WaitChecksumAck(std::uint8_t checksum);

  DataPort& port_;
  HostConversation& conversation_;
  const bool& handshakeOn_;
  const std::stop_token stop_;
};

}  // namespace plotvista
