#pragma once

#include <sys/types.h>

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/result.h"
#include "platform/time/clock.h"

namespace plotvista {

/// Opens whichever of the standard streams the program was started without. What it opens next would take their place
/// otherwise, and a port or a file would get its messages. Comes first.
void OccupyStandardStreams();

/// A program that we started, without a shell. One that still runs when the object goes is asked to end, killed if it
/// has not within 1.5 s, and waited for.
class ChildProcess {
 public:
  static Result<ChildProcess> Start(const std::filesystem::path& program,
                                    const std::vector<std::string>& arguments = {});

  ChildProcess(ChildProcess&& other) noexcept : id_(other.id_), exitCode_(std::exchange(other.exitCode_, 0)) {}
  ~ChildProcess();

  /// The exit code (128 plus its number when a signal ended it), or nothing if it still runs after `timeout` of real
  /// time.
  std::optional<int> Wait(Duration timeout);

 private:
  explicit ChildProcess(pid_t id) : id_(id) {}

  pid_t id_;
  std::optional<int> exitCode_;
};

/// The running program, and its folder.
std::filesystem::path ProgramPath();
std::filesystem::path ProgramFolder();

/// The maps that were installed with the program. They are found from there, wherever both have been moved. With the
/// prefix ~/.local, "share/plotvista" is the device folder.
std::filesystem::path InstalledMapsFolder();

/// A program that lies beside ours or on the $PATH, such as "DGPSConfiguration.exe": under that name in any case, or
/// without the ".exe". The volumes are never searched, since a host can put files there.
std::optional<std::filesystem::path> FindSiblingProgram(std::string_view name);
Result<ChildProcess> StartSiblingProgram(std::string_view name, const std::vector<std::string>& arguments = {});

/// Replaces this process by a fresh start of the same program, with this argument or, if it is null, with none. For
/// after the orderly exit; it returns only when it fails.
Failure RestartProgram(const char* argument);

}  // namespace plotvista
