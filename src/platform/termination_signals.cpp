#include "platform/termination_signals.h"

#include <semaphore.h>
#include <unistd.h>

#include <csignal>

namespace plotvista {
namespace {

/// Posting a semaphore is one of the few things that a signal handler may do.
struct Doorbell {
  Doorbell() { sem_init(&semaphore, 0, 0); }
  void Ring() { sem_post(&semaphore); }
  void Wait() { TEMP_FAILURE_RETRY(sem_wait(&semaphore)); }

  sem_t semaphore{};
} doorbell;

void Handle(int signal, void (*handler)(int)) {
  struct sigaction action {};
  action.sa_handler = handler;
  action.sa_flags = SA_RESTART;
  sigaction(signal, &action, nullptr);
}

bool IsIgnored(int signal) {
  struct sigaction action {};
  return sigaction(signal, nullptr, &action) == 0 && action.sa_handler == SIG_IGN;
}

}  // namespace

TerminationSignals::TerminationSignals(std::function<void()> onSignal)
    : handled_{SIGINT, SIGTERM},
      thread_("signals", [this, onSignal = std::move(onSignal)](const std::stop_token& stop) {
        for (doorbell.Wait(); !stop.stop_requested(); doorbell.Wait()) {
          received_ = true;
          onSignal();
        }
      }) {
  if (!IsIgnored(SIGHUP)) handled_.push_back(SIGHUP);  // With nohup, the program is to outlive its terminal.
  for (const int signal : handled_) Handle(signal, [](int) { doorbell.Ring(); });
  // When the terminal or the display goes, whoever writes to it gets an error in place of the end of the process.
  Handle(SIGPIPE, SIG_IGN);
}

TerminationSignals::~TerminationSignals() {
  for (const int signal : handled_) Handle(signal, SIG_DFL);
  Handle(SIGPIPE, SIG_DFL);
  thread_.Stop();
  doorbell.Ring();
}

}  // namespace plotvista
