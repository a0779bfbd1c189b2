#pragma once

#include <filesystem>
#include <vector>

#include "base/result.h"
#include "tools/sky/ephemeris.h"
#include "tools/sky/epoch.h"
#include "tools/sky/sbas_messages.h"

namespace plotvista::sky {

/// All that one receiver took in during a session, from files or from the simulated sky.
struct Recording {
  std::vector<Epoch> epochs;
  Navigation navigation;
  std::vector<SbasMessage> sbasMessages;
};

/// From RINEX 3 files and, unless that path is empty, a log of SBAS messages. Within about a kilometre of the position
/// in the file's header an epoch has one that the codes gave a short while ago, and elsewhere none.
Result<Recording> ReadRecording(const std::filesystem::path& observations, const std::filesystem::path& navigation,
                                const std::filesystem::path& sbasLog = {});

/// Moves a recording to another date. The satellites keep their tracks over the earth, so it gives the same positions.
void MoveInTime(Recording& recording, std::chrono::days shift);

}  // namespace plotvista::sky
