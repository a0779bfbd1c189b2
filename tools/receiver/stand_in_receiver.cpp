#include "tools/receiver/stand_in_receiver.h"

#include <algorithm>
#include <cassert>

#include "base/text.h"

namespace plotvista::standin {
namespace {

using enum ReceiverMessageType;

constexpr char kPortLetter = 'A';
constexpr std::size_t kLongestCommand = 128;
constexpr std::array<std::string_view, 12> kOutputCodes{"ZDA", "POS", "MCA", "MPC", "PBN", "SNV",
                                                        "SNW", "ION", "DAT", "INF", "OBI", "A2D"};

std::string Acknowledge() { return EncodeTextMessage(Ack); }
bool IsOurPort(std::string_view field) { return field == std::string_view(&kPortLetter, 1); }
void Append(Bytes& stream, std::string_view text) { stream.insert(stream.end(), text.begin(), text.end()); }

}  // namespace

StandInReceiver::StandInReceiver(std::unique_ptr<Feed> feed, Settings settings)
    : feed_(std::move(feed)),
      settings_(std::move(settings)),
      now_(feed_->NextTime().value_or(sky::Instant())),
      baudRate_(settings_.baudRate) {
  assert(ReceiverBaudCode(baudRate_));
}

Bytes StandInReceiver::Receive(ByteSpan input) {
  Bytes replies;
  for (const char character : AsText(input)) {
    if (character == '$') {
      line_ = character;
    } else if (line_.empty() || line_.size() == kLongestCommand) {
      line_.clear();
    } else if (character != '\r' && character != '\n') {
      line_ += character;
    } else {
      if (settings_.onCommand) settings_.onCommand(line_);
      Append(replies, Execute(line_).value_or(EncodeTextMessage(Nak)));
      line_.clear();
    }
  }
  return replies;
}

StandInReceiver::Reply StandInReceiver::Execute(std::string_view line) {
  if (line.find('*') != std::string_view::npos && !HasValidNmeaChecksum(line)) return std::nullopt;
  SentenceFields fields(line);
  const std::string_view kind = fields.NextNmeaField();
  const std::string_view subject = fields.NextNmeaField();
  if (kind == "$PQZXQ") return Query(subject);
  if (kind != "$DIRAD") return std::nullopt;
  if (subject == "NME") return SwitchOutput(fields);
  if (subject == "SPD" && IsOurPort(fields.NextNmeaField())) return SetSpeed(fields.NextNmeaField());
  if (subject == "SBA") return SetSbasMode(fields);
  if (subject == "INI") return Restart(fields);
  if (subject == "OBI" && fields.NextNmeaField() == "RST") {
    observationRange_ = 0;
    return Acknowledge();
  }
  return std::nullopt;
}

StandInReceiver::Reply StandInReceiver::Query(std::string_view subject) const {
  if (subject == "PRT") return EncodeTextMessage(PrtMessage{kPortLetter, *ReceiverBaudCode(baudRate_)});
  if (subject == "SBA") return EncodeTextMessage(Sba, sbasMode_);
  if (subject == "ION") {
    Bytes message;
    AppendBinaryMessage(message, sky::ToIonMessage(feed_->Broadcast(), now_));
    return std::string(AsText(message));
  }
  if (subject == "ALM") {
    std::string sentences;
    for (const AlmMessage& alm : sky::ToAlmanac(feed_->Broadcast(), now_)) sentences += EncodeTextMessage(alm);
    return sentences;
  }
  return std::nullopt;
}

StandInReceiver::Reply StandInReceiver::SwitchOutput(SentenceFields& fields) {
  const std::string_view code = fields.NextNmeaField();
  const bool ourPort = IsOurPort(fields.NextNmeaField());
  const std::string_view state = fields.NextNmeaField();
  const auto known = std::ranges::find(kOutputCodes, code);
  if (ourPort && code == "ALL" && state == "OFF") {
    outputs_.clear();
  } else if (ourPort && known != kOutputCodes.end() && state == "OFF") {
    outputs_.erase(*known);
  } else if (ourPort && known != kOutputCodes.end() && state == "ON") {
    outputs_.insert(*known);
    encoder_.RepeatNavigation();  // A host that is still setting up may have had no use for it so far.
  } else {
    return std::nullopt;
  }
  return Acknowledge();
}

/// There is no reply, as the host could not read it at either speed for sure.
StandInReceiver::Reply StandInReceiver::SetSpeed(std::string_view code) {
  const std::optional<int> rate = ReceiverBaudRate(ParseNumber<int>(code).value_or(-1));
  if (!rate) return std::nullopt;
  baudRate_ = *rate;
  return "";
}

StandInReceiver::Reply StandInReceiver::SetSbasMode(SentenceFields& fields) {
  std::string mode(fields.NextNmeaField());
  if (mode != "AUT" && mode != "MAN" && mode != "OFF") return std::nullopt;
  while (!fields.AtEnd()) mode.append(",").append(fields.NextNmeaField());
  sbasMode_ = mode;
  return Acknowledge();
}

StandInReceiver::Reply StandInReceiver::Restart(SentenceFields& fields) {
  if (!SetSpeed(fields.NextNmeaField())) return std::nullopt;
  outputs_.clear();
  encoder_ = {};
  observationRange_ = 0;
  return "";
}

StandInReceiver::Output StandInReceiver::NextEpoch() {
  Feed::Step step = feed_->Take();
  ExtendObservationRange(step.epoch);
  now_ = step.epoch.time;
  sky::EpochMessages messages = encoder_.Compose(step.epoch, feed_->Broadcast(), feed_->SbasMessages());
  const ObiMessage obi{messages.pos->utcSecondsOfDay, observationRange_};
  KeepWhatIsOn(messages);

  Output output{messages.Encode(), std::move(step.corrections)};
  if (IsOn("OBI")) Append(output.messages, EncodeTextMessage(obi));
  if (IsOn("A2D")) Append(output.messages, EncodeTextMessage(A2dMessage{settings_.externalAntenna ? 1 : 0}));
  return output;
}

void StandInReceiver::KeepWhatIsOn(sky::EpochMessages& messages) const {
  for (const MpcMessage& mpc : messages.mpc) messages.mca.push_back({mpc.header, mpc.signals[0]});
  const auto keepIf = [](bool wanted, auto& part) {
    if (!wanted) part = {};
  };
  keepIf(IsOn("ZDA"), messages.zda);
  keepIf(IsOn("POS"), messages.pos);
  keepIf(IsOn("MCA"), messages.mca);
  keepIf(IsOn("MPC"), messages.mpc);
  keepIf(IsOn("PBN"), messages.pbn);
  keepIf(IsOn("SNV"), messages.snv);
  keepIf(IsOn("ION"), messages.ion);
  keepIf(IsOn("INF") && sbasMode_ != "OFF", messages.sbaInf);
  keepIf(IsOn("DAT") && sbasMode_ != "OFF", messages.sbaDat);
}

/// A surveyor's rule of thumb for L1: with eight satellites, two minutes of data for each kilometre of baseline.
void StandInReceiver::ExtendObservationRange(const sky::Epoch& epoch) {
  constexpr double kSatelliteSecondsPerKilometre = 8 * 120;
  constexpr double kLongestRange = 99;
  constexpr std::size_t kFewestSatellites = 4;
  if (epoch.observations.size() < kFewestSatellites) return;
  const double satelliteSeconds = static_cast<double>(epoch.observations.size()) * sky::InSeconds(epoch.time - now_);
  observationRange_ = std::min(kLongestRange, observationRange_ + satelliteSeconds / kSatelliteSecondsPerKilometre);
}

}  // namespace plotvista::standin
