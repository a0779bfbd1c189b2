#include "receiver/internal/receiver_control.h"

#include <algorithm>

#include "base/text.h"
#include "receiver/internal/no_position.h"
#include "receiver/internal/receiver_requests.h"

namespace plotvista {
namespace {

/// The likeliest first.
constexpr std::array kHuntOrder{kReceiverBaudRate, 4800, 9600, 38400, 19200, 2400, 1200, 600, 300, 115200};

constexpr Milliseconds kPause{100};
constexpr Milliseconds kReplyTimeout{1000};
constexpr Milliseconds kRestartTime{60000};
constexpr int kMessagesPerAttempt = 30;

// Its messages come every second.
constexpr Milliseconds kSilenceOfLostReceiver{5000};
constexpr Milliseconds kSilenceOfRestartedReceiver{10000};

/// How hard a command is pressed.
struct Insistence {
  int attempts;
  int writesPerAttempt;
};
constexpr Insistence kWhenQuiet{2, 1};
/// A receiver that is busy sending may miss a command.
constexpr Insistence kWhenTalking{3, 4};

}  // namespace

bool ReceiverControl::Initialise() {
  initialisedConnection_.reset();
  input_.SetReadTimeout(kReplyTimeout);
  const bool up = BringUp();
  input_.SetReadTimeout(ReceiverPortReader::kReadTimeout);
  return up;
}

bool ReceiverControl::BringUp() {
  if (!HuntBaudRate()) return false;
  const int connection = port_.ReconnectionCount();
  ReceiverSendCommand(OutputCommand("ALL", "OFF"), ReceiverMessageType::Ack);
  input_.Sleep(kPause);
  if (!MoveToWorkingSpeed() || !SelectAutomaticSbas()) return false;
  initialisedConnection_ = connection;
  SwitchOutputsOn();
  return true;
}

bool ReceiverControl::HuntBaudRate() {
  return std::ranges::any_of(kHuntOrder, [this](int baudRate) { return QueryPortAt(baudRate); });
}

bool ReceiverControl::QueryPortAt(int baudRate) {
  if (stop_.stop_requested()) return false;
  port_.SetBaudRate(baudRate);
  input_.Sleep(kPause);
  input_.Purge();
  input_.Sleep(kPause);
  const std::optional<ReceiverMessage> reply = ReceiverSendCommand("$PQZXQ,PRT\r\n", ReceiverMessageType::Prt);
  if (reply) receiverPort_ = ParsePrt(reply->Text());
  return reply.has_value();
}

bool ReceiverControl::MoveToWorkingSpeed() {
  const int code = *ReceiverBaudCode(kReceiverBaudRate);
  if (receiverPort_.baudCode == code) return true;
  Send(Format("$DIRAD,SPD,%c,%d\r\n", receiverPort_.port, code));
  return QueryPortAt(kReceiverBaudRate);
}

bool ReceiverControl::SelectAutomaticSbas() {
  return ReceiverSendCommand("$DIRAD,SBA,AUT,COR\r\n", ReceiverMessageType::Ack) &&
         ReceiverSendCommand("$PQZXQ,SBA\r\n", ReceiverMessageType::Sba);
}

void ReceiverControl::SwitchOutputsOn() {
  for (const std::string_view orbits : {"SNV", "SNW"}) Send(OutputCommand(orbits, "ON"));
  Send(Format("$PQZXQ,ALM,%c\r\n", receiverPort_.port));
  for (const std::string_view message : {"POS", "PBN", "MCA", "DAT", "INF", "ZDA", "OBI", "A2D", "ION"}) {
    Send(OutputCommand(message, "ON"));
  }
  Send("$PQZXQ,ION\r\n");
}

bool ReceiverControl::SendOutputsOff() {
  return initialisedConnection_ && port_.Write(AsBytes(OutputCommand("ALL", "OFF")));
}

bool ReceiverControl::IsUp() const {
  return initialisedConnection_ == port_.ReconnectionCount() && reader_.Silence() < kSilenceOfRestartedReceiver;
}

void ReceiverControl::Attend() {
  const bool connected = port_.IsConnected();
  if (!connected || reader_.Silence() >= kSilenceOfLostReceiver) decoder_.ReportReceiverLost();
  if (!connected) return;
  if (IsUp()) {
    ExecuteRequest();
  } else {
    ClearPositionAvailable();
    decoder_.ForgetCarriers();
    Initialise();
  }
}

void ReceiverControl::ExecuteRequest() {
  const std::optional<ReceiverRequest> request = ReceiverRequests::Instance().Take();
  if (!request) return;
  const auto write = [this](std::string_view command) { port_.Write(AsBytes(command), stop_); };
  switch (request->kind) {
    using enum ReceiverRequest::Kind;
    case ObiReset:
      decoder_.ResetObiRecord();
      write("$DIRAD,OBI,RST\r\n");
      break;
    case SbasCommand: write(request->engineSbasCommand); break;
    case Reinitialise: ReinitialiseReceiver(); break;
  }
}

void ReceiverControl::ReinitialiseReceiver() {
  port_.Write(AsBytes("$DIRAD,INI,8,8,,,1,\r\n"), stop_);
  ClearPositionAvailable();
  input_.Sleep(kRestartTime);
  decoder_.ForgetCarriers();
  Initialise();
}

std::optional<ReceiverMessage> ReceiverControl::ReceiverSendCommand(std::string_view command,
                                                                    ReceiverMessageType reply) {
  Insistence insistence = kWhenQuiet;
  for (int attempt = 0; attempt < insistence.attempts; ++attempt) {
    for (int write = 0; write < insistence.writesPerAttempt; ++write) Send(command);
    for (int count = 0; count < kMessagesPerAttempt; ++count) {
      const std::optional<ReceiverMessage> message = reader_.ReadMessage(kReplyTimeout);
      if (!message) break;
      if (message->type == reply) return message;
      insistence = kWhenTalking;
    }
  }
  return std::nullopt;
}

void ReceiverControl::Send(std::string_view command) {
  if (stop_.stop_requested()) return;
  port_.Write(AsBytes(command), stop_);
  input_.Sleep(kPause);
}

std::string ReceiverControl::OutputCommand(std::string_view message, std::string_view state) const {
  return "$DIRAD,NME," + std::string(message) + ',' + receiverPort_.port + ',' + std::string(state) + "\r\n";
}

}  // namespace plotvista
