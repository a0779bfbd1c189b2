#include "platform/process.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>

#include "base/text.h"
#include "platform/descriptor.h"
#include "platform/files/folder.h"

namespace plotvista {
namespace {

constexpr Milliseconds kPollInterval{5};
constexpr Milliseconds kTimeToEnd{1500};
constexpr int kSignalExitBase = 128;

/// Our own folder, then those of $PATH that do not depend on the working directory.
std::vector<std::filesystem::path> ProgramFolders() {
  std::vector<std::filesystem::path> folders{ProgramFolder()};
  const char* const path = std::getenv("PATH");
  for (const std::string_view folder : Split(path ? path : "", ':')) {
    if (folder.starts_with('/')) folders.emplace_back(folder);
  }
  return folders;
}

}  // namespace

Result<ChildProcess> ChildProcess::Start(const std::filesystem::path& program,
                                         const std::vector<std::string>& arguments) {
  std::vector<std::string> words{program.native()};
  words.insert(words.end(), arguments.begin(), arguments.end());
  std::vector<char*> pointers;
  pointers.reserve(words.size() + 1);
  for (std::string& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);

  pid_t id = 0;
  if (const int error = posix_spawn(&id, program.c_str(), nullptr, nullptr, pointers.data(), environ); error != 0) {
    errno = error;
    return SystemFailure("run", program.native());
  }
  return ChildProcess(id);
}

ChildProcess::~ChildProcess() {
  if (Wait(Duration::zero())) return;
  kill(id_, SIGTERM);
  if (Wait(kTimeToEnd)) return;
  kill(id_, SIGKILL);
  TEMP_FAILURE_RETRY(waitpid(id_, nullptr, 0));
}

std::optional<int> ChildProcess::Wait(Duration timeout) {
  const SystemClock sinceStart;
  while (!exitCode_) {
    int status = 0;
    if (waitpid(id_, &status, WNOHANG) != 0) {
      exitCode_ = WIFSIGNALED(status) ? kSignalExitBase + WTERMSIG(status) : WEXITSTATUS(status);
    } else if (sinceStart.Now() >= timeout) {
      break;
    } else {
      sinceStart.Sleep(kPollInterval);
    }
  }
  return exitCode_;
}

void OccupyStandardStreams() {
  int lowest = 0;
  do {
    lowest = open("/dev/null", O_RDWR);
  } while (lowest >= 0 && lowest <= STDERR_FILENO);
  if (lowest >= 0) close(lowest);
}

std::filesystem::path ProgramPath() {
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error);
}

std::filesystem::path ProgramFolder() { return ProgramPath().parent_path(); }

std::filesystem::path InstalledMapsFolder() { return ProgramFolder().parent_path() / "share/plotvista-maps"; }

std::optional<std::filesystem::path> FindSiblingProgram(std::string_view name) {
  constexpr std::string_view kExtension = ".exe";
  const std::string_view bare =
      EndsWithIgnoringCase(name, kExtension) ? name.substr(0, name.size() - kExtension.size()) : name;
  for (const std::filesystem::path& place : ProgramFolders()) {
    for (const std::string_view candidate : {name, bare}) {
      const Result<std::filesystem::path> program = Folder(place).Locate(candidate);
      if (program && access(program->c_str(), X_OK) == 0) return *program;
    }
  }
  return std::nullopt;
}

Result<ChildProcess> StartSiblingProgram(std::string_view name, const std::vector<std::string>& arguments) {
  if (const auto program = FindSiblingProgram(name)) return ChildProcess::Start(*program, arguments);
  errno = ENOENT;
  return SystemFailure("run", name);
}

Failure RestartProgram(const char* argument) {
  const std::filesystem::path program = ProgramPath();
  std::fflush(nullptr);
  execl(program.c_str(), program.c_str(), argument, nullptr);
  return SystemFailure("restart", program.native());
}

}  // namespace plotvista
