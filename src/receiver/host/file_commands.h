#pragma once

#include <string_view>

#include "platform/files/volumes.h"
#include "receiver/host/host_channel.h"
#include "receiver/host/transfer_sentence.h"

namespace plotvista {

/// Lets a host list, fetch, store and delete the files of the two volumes.
///
/// A file in use, such as the open job or a recording, can be fetched but neither replaced nor deleted; nor can the
/// unit's "MEMORY.DAT". An upload replaces a file only once it is complete; of a new file, as much stays as has
/// arrived.
class FileCommands {
 public:
  /// `fields` stands after the command word: "FIRST", "NEXT", "INFO,name", "DOWNLOAD,name" ...
  HostReply HandleFileCommand(HostChannel& channel, SentenceFields fields);

 private:
  HostReply ReportNextListEntry(HostChannel& channel, std::string_view request);

  FileList listing_;
  std::size_t reportedCount_ = 0;
};

/// Makes a file the base map or the detail map from the next start on. `field` is the kind (1 or 2), the volume (0 to
/// 3) and the name in one. False, with nothing changed, unless there is such a map.
bool SelectMapFile(std::string_view field);

}  // namespace plotvista
