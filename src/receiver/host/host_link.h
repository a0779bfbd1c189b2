#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/time/clock.h"
#include "receiver/host/file_commands.h"
#include "receiver/host/host_channel.h"
#include "receiver/host/route_sentences.h"
#include "receiver/host/unit_reports.h"
#include "receiver/ports/port_poller_task.h"

namespace plotvista {

/// Answers a host computer on every data port, in the transfer protocol and in the receiver's own command language
/// (docs/host-link.md). Any other sentence is dropped. While a transfer runs, the other ports wait.
class HostLink final : public PortService {
 public:
  /// What it needs of the application. All are called on the poller's thread.
  struct Surroundings {
    std::function<void()> requestExit;
    /// Saves the stores, and starts the program again without its start-up screens.
    std::function<void()> requestRestart;
    /// The main map first; none while no map is loaded.
    std::function<std::vector<MapGroupName>()> mapGroups;
  };

  explicit HostLink(Surroundings surroundings) : surroundings_(std::move(surroundings)) {}

  void AttachPorts(const DataPorts& ports) override;
  void ServeDataPort(DataPort& port, const std::stop_token& stop) override;

 private:
  void Dispatch(HostChannel& channel, const ReceivedSentence& sentence);
  void HandleTransferSentence(HostChannel& channel, const ReceivedSentence& sentence);
  HostReply HandleUpload(std::string_view code, std::string_view fields);
  /// The reply to a change of the stores: `reply`, unless they cannot be saved. The first change after a pause is saved
  /// at once, to find out; the others once the host pauses again.
  HostReply SaveChange(HostReply reply);
  void SaveUploads();
  HostReply HandleCommand(HostChannel& channel, std::string_view command);
  HostReply HandleMapCommand(std::string_view file);
  HostReply HandleDeleteCommand(HostChannel& channel, std::string_view what);

  const Surroundings surroundings_;
  std::map<const DataPort*, HostConversation> conversations_;
  bool handshakeOn_ = false;
  RouteUpload routeUpload_;
  std::optional<Duration> unsavedSince_;  ///< The time of the last upload or deletion.
  FileCommands files_;
};

}  // namespace plotvista
