#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace plotvista::test {

/// A program whose costs are wanted: started without a shell, and with its output thrown away. One that still runs when
/// the object goes is ended.
class MeasuredProcess {
 public:
  /// The program, by its path or from $PATH, and its arguments.
  explicit MeasuredProcess(std::vector<std::string> command);
  ~MeasuredProcess() { End(); }
  MeasuredProcess(const MeasuredProcess&) = delete;
  MeasuredProcess& operator=(const MeasuredProcess&) = delete;

  pid_t Id() const { return id_; }
  /// The user and system time of all its threads so far.
  double CpuSeconds() const;
  /// The same when it has ended by itself. Nothing if it failed, or could not be started.
  std::optional<double> CpuSecondsAtEnd();
  /// Sends SIGTERM and waits. True after an orderly exit.
  bool End();

 private:
  pid_t id_ = 0;  ///< 0 when it does not run
};

/// A figure that Linux keeps for a running process, such as "VmRSS" (resident now) or "VmHWM" (its peak), in units of
/// 1000 bytes.
double MemoryKilobytes(pid_t process, std::string_view figure);

}  // namespace plotvista::test
