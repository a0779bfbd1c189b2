#include "platform/threads/thread.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <utility>

#include "base/bounded_text.h"

namespace plotvista {
namespace {

using ThreadName = BoundedText<15>;

void ApplyToThisThread(ThreadPriority priority) {
  constexpr int kNiceStep = 5;
  if (priority == ThreadPriority::Normal) return;
  // On Linux each thread has its own nice value. Lowering it takes a privilege, and the thread runs without it too.
  const auto thread = static_cast<id_t>(gettid());
  const int step = priority == ThreadPriority::High ? -kNiceStep : kNiceStep;
  setpriority(PRIO_PROCESS, thread, getpriority(PRIO_PROCESS, thread) + step);
}

}  // namespace

Thread::Thread(std::string_view name, Runnable& task, ThreadPriority priority) {
  const auto run = [&task](std::stop_token stop) { return task.Run(std::move(stop)); };
  Start(name, run, priority);
}

Thread::Thread(std::string_view name, std::function<void(std::stop_token)> body, ThreadPriority priority) {
  auto run = [body = std::move(body)](std::stop_token stop) {
    body(std::move(stop));
    return 0;
  };
  Start(name, std::move(run), priority);
}

void Thread::Start(std::string_view name, std::function<int(std::stop_token)> body, ThreadPriority priority) {
  std::promise<int> result;
  exitCode_ = result.get_future();
  thread_ = std::jthread([name = ThreadName(name), body = std::move(body), result = std::move(result),
                          priority](std::stop_token stop) mutable {
    pthread_setname_np(pthread_self(), name.c_str());
    ApplyToThisThread(priority);
    result.set_value(body(std::move(stop)));
  });
}

bool Thread::Wait(Duration timeout) const { return exitCode_.wait_for(timeout) == std::future_status::ready; }

std::optional<int> Thread::ExitCode() const {
  if (!Wait(Duration::zero())) return std::nullopt;
  return exitCode_.get();
}

}  // namespace plotvista
