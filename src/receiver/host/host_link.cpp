#include "receiver/host/host_link.h"

#include <algorithm>

#include "core/navigate/clear_memory.h"
#include "core/store/fix_store.h"
#include "core/store/memory_file.h"
#include "core/store/settings.h"
#include "core/text/number_parse.h"
#include "platform/failure_log.h"
#include "receiver/host/receiver_commands.h"
#include "receiver/host/receiver_queries.h"
#include "receiver/host/track_sentences.h"
#include "receiver/host/waypoint_sentences.h"

namespace plotvista {
namespace {

/// Of a sentence code, and of as much of a command word as counts: "WAY" and "WAYPOINT" are the same.
constexpr std::size_t kWordLength = 3;
/// The letter in which "HANDON" and "HANDOFF" differ, as do "NMEAON" and "NMEAOFF".
constexpr std::size_t kOnOffLetter = 5;

HostReply SendSeries(HostChannel& channel, const std::vector<std::string>& sentences, HostReply ifBrokenOff) {
  return channel.SendAllWithAck(sentences) ? HostReply::End : ifBrokenOff;
}

/// The acknowledgement still leaves at the old rate.
HostReply HandleBaudCommand(const HostChannel& channel, std::string_view command) {
  for (int code = 0; code < std::ssize(kDataPortBaudRates); ++code) {
    if (!command.starts_with("BAUD," + std::to_string(kDataPortBaudRates[code]) + '*')) continue;
    if (!channel.Port().SetDataPortBaudCode(code, channel.Stop())) break;
    WriteLinkBaudCode(code);
    return HostReply::None;
  }
  return HostReply::Unable;
}

}  // namespace

void HostLink::AttachPorts(const DataPorts& ports) {
  conversations_.clear();
  for (const auto& port : ports) port->DiscardDataPortAll();
}

void HostLink::ServeDataPort(DataPort& port, const std::stop_token& stop) {
  HostChannel channel(port, conversations_[&port], handshakeOn_, stop);
  channel.SendOwedReply();
  while (const std::optional<ReceivedSentence> sentence = channel.Receive()) Dispatch(channel, *sentence);
  SaveUploads();
}

void HostLink::SaveUploads() {
  constexpr std::chrono::seconds kPause{2};
  if (!unsavedSince_ || TheClock().Now() - *unsavedSince_ < kPause) return;
  unsavedSince_.reset();
  if (const Result<void> saved = SaveMemoryFile(); !saved) ReportFailure(saved.Error());
}

void HostLink::Dispatch(HostChannel& channel, const ReceivedSentence& sentence) {
  const std::string_view text = sentence.text;
  const std::string_view fields = TextField(text, kSetCommandName.size() + 1);
  if (text.starts_with(kSetCommandName)) {
    HandleReceiverSetCommand(channel, fields, surroundings_.requestExit);
  } else if (text.starts_with(kQueryCommandName)) {
    HandleReceiverQueryCommand(channel, fields);
  } else if (text.starts_with(kBinaryCommandName)) {
    HandleReceiverBinaryCommand(channel, fields);
  } else if (text.starts_with(kTransferPrefix)) {
    HandleTransferSentence(channel, sentence);
  }
}

/// A command is acknowledged before it runs, as it may take long; an upload afterwards.
void HostLink::HandleTransferSentence(HostChannel& channel, const ReceivedSentence& sentence) {
  const std::string_view code = TextField(sentence.text, kTransferPrefix.size(), kWordLength);
  const std::string_view fields = TextField(sentence.text, kTransferPrefix.size() + kWordLength + 1);
  const bool isCommand = code == "CMD";
  if (isCommand) channel.AcknowledgeSentence(sentence);

  const HostReply reply = isCommand ? HandleCommand(channel, fields) : HandleUpload(code, fields);
  if (reply == HostReply::None) return;
  if (reply == HostReply::Accepted || !isCommand) channel.AcknowledgeSentence(sentence);
  if (reply == HostReply::End) channel.SendEndReply();
  if (reply == HostReply::Unable) channel.SendUnableReply();
}

HostReply HostLink::HandleUpload(std::string_view code, std::string_view fields) {
  // What is refused may have been taken in part.
  const auto acceptedIf = [this](bool done) { return SaveChange(done ? HostReply::Accepted : HostReply::Unable); };
  if (code == "WPL") return acceptedIf(ParseWaypointSentence(fields));
  if (code == "RTE") return acceptedIf(routeUpload_.ParseRouteSentence(fields));
  if (code == "TRK") return acceptedIf(ParseTrackSentence(fields));
  if (code == "DWP") return acceptedIf(DeleteWaypointByName(fields));
  if (code == "DRT") return acceptedIf(DeleteRouteByIndex(fields));
  return HostReply::None;
}

HostReply HostLink::SaveChange(HostReply reply) {
  if (!unsavedSince_ && !SaveMemoryFile()) return HostReply::Unable;
  unsavedSince_ = TheClock().Now();
  return reply;
}

HostReply HostLink::HandleCommand(HostChannel& channel, std::string_view command) {
  SentenceFields fields(command);
  const std::string_view word = fields.NextNmeaField().substr(0, kWordLength);
  const std::string_view argument = SentenceFields(fields).NextNmeaField();
  const std::string_view onOff = TextField(command, kOnOffLetter, 1);
  const TrackForm trackForm = argument.starts_with('2') ? TrackForm::WithDate : TrackForm::TimeOnly;

  // A host that acknowledges knows what it has.
  const HostReply ifBrokenOff = handshakeOn_ ? HostReply::None : HostReply::Unable;
  if (word == "WAY") return SendSeries(channel, BuildWaypointSentences(), ifBrokenOff);
  if (word == "ROU") return SendSeries(channel, BuildRouteSentences(), HostReply::Unable);
  if (word == "TRA") return SendSeries(channel, BuildTrackSentences(trackForm), ifBrokenOff);
  if (word == "FIL") return files_.HandleFileCommand(channel, fields);
  if (word == "DEL") return HandleDeleteCommand(channel, argument.substr(0, kWordLength));
  if (word == "MAP") return HandleMapCommand(argument);
  if (word == "BAU") return HandleBaudCommand(channel, command);
  if (word == "TON" || word == "TOF") return HostReply::End;

  if (word == "ALM") channel.SendAllWithAck(BuildAlmanacSentences());
  if (word == "VER") channel.WriteHostLink(BuildVersionSentence());
  if (word == "MEM") channel.WriteHostLink(BuildMemorySentence());
  if (word == "FRE") channel.WriteHostLink(BuildFreeSpaceSentence());
  if (word == "MPH") channel.WriteHostLink(BuildMapInformationSentence(surroundings_.mapGroups()));
  if (word == "HAN") handshakeOn_ = onOff != "F";
  if (word == "NME" && onOff == "N") WriteSettings(setting::LinkProtocol, LinkProtocol::Nmea);
  if (word == "NME" && onOff == "F") WriteSettings(setting::LinkProtocol, LinkProtocol::Off);
  return HostReply::None;
}

HostReply HostLink::HandleMapCommand(std::string_view file) {
  if (!SaveMemoryFile()) return HostReply::Unable;  // The restart would bring the old map back.
  if (SelectMapFile(file)) surroundings_.requestRestart();
  return HostReply::None;
}

HostReply HostLink::HandleDeleteCommand(HostChannel& channel, std::string_view what) {
  if (what == "ALL") {
    DeleteDataStore();
    channel.SendEndReply();  // The exit closes the port.
    surroundings_.requestExit();
    return HostReply::None;
  }
  static constexpr std::pair<std::string_view, void (*)()> kClearings[] = {
      {"WAY", ClearAllWaypointsAndRoutes},
      {"ROU", ClearAllRoutes},
      {"TRA", ClearTrackLogAndRedraw},
      {"FIX", ClearRecentFixes},
  };
  for (const auto& [name, clear] : kClearings) {
    if (name != what) continue;
    clear();
    InvalidateNavigationData();
    return SaveChange(HostReply::End);
  }
  return HostReply::Unable;
}

}  // namespace plotvista
