#include "bench/measured_process.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <ctime>
#include <utility>

#include "base/text.h"
#include "tests/support/temp_folder.h"

namespace plotvista::test {

MeasuredProcess::MeasuredProcess(std::vector<std::string> command) {
  std::vector<char*> arguments;
  for (std::string& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);

  posix_spawn_file_actions_t silence;
  posix_spawn_file_actions_init(&silence);
  for (const int stream : {STDOUT_FILENO, STDERR_FILENO}) {
    posix_spawn_file_actions_addopen(&silence, stream, "/dev/null", O_WRONLY, 0);
  }
  if (posix_spawnp(&id_, arguments[0], &silence, nullptr, arguments.data(), environ) != 0) id_ = 0;
  posix_spawn_file_actions_destroy(&silence);
}

double MeasuredProcess::CpuSeconds() const {
  clockid_t clock{};
  timespec time{};
  if (id_ == 0 || clock_getcpuclockid(id_, &clock) != 0 || clock_gettime(clock, &time) != 0) return std::nan("");
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

std::optional<double> MeasuredProcess::CpuSecondsAtEnd() {
  int status = 0;
  rusage usage{};
  if (id_ == 0 || wait4(std::exchange(id_, 0), &status, 0, &usage) < 0 || status != 0) return std::nullopt;
  const auto seconds = [](timeval time) { return static_cast<double>(time.tv_sec) + time.tv_usec * 1e-6; };
  return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

bool MeasuredProcess::End() { return id_ != 0 && kill(id_, SIGTERM) == 0 && CpuSecondsAtEnd(); }

double MemoryKilobytes(pid_t process, std::string_view figure) {
  constexpr double kKilobytesPerKibibyte = 1.024;
  const std::string status = ReadText(Format("/proc/%d/status", process));
  const std::size_t at = status.find(std::string(figure) + ':');
  return std::stod(status.substr(at + figure.size() + 1)) * kKilobytesPerKibibyte;
}

}  // namespace plotvista::test
