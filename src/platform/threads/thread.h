#pragma once

#include <functional>
#include <future>
#include <optional>
#include <stop_token>
#include <string_view>
#include <thread>

#include "platform/time/clock.h"

namespace plotvista {

/// A background task.
class Runnable {
 public:
  virtual ~Runnable() = default;

  /// The thread's body; the result is its exit code. It hands `stop` to each of its waits, and so returns soon after a
  /// stop is requested.
  virtual int Run(std::stop_token stop) = 0;
};

/// A hint: the operating system may refuse it.
enum class ThreadPriority { Low, Normal, High };

/// A thread that starts when it is made. It is never killed: the destructor asks it to stop and waits for it, so
/// declare it after everything that it uses.
class Thread {
 public:
  /// `name` shows in debuggers and process lists, cut to 15 characters.
  Thread(std::string_view name, Runnable& task, ThreadPriority priority = ThreadPriority::Normal);
  Thread(std::string_view name, std::function<void(std::stop_token)> body,
         ThreadPriority priority = ThreadPriority::Normal);

  /// Asks the body to return, and does not wait for it.
  void Stop() { thread_.request_stop(); }
  /// Whether the body has returned within `timeout` of real time.
  bool Wait(Duration timeout) const;
  /// Nothing while the body runs; 0 for a body without a result.
  std::optional<int> ExitCode() const;

 private:
  void Start(std::string_view name, std::function<int(std::stop_token)> body, ThreadPriority priority);

  std::shared_future<int> exitCode_;
  std::jthread thread_;
};

}  // namespace plotvista
