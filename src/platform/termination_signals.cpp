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

void HandleWith(void (*handler)(int)) {
  struct sigaction action {};
  action.sa_handler = handler;
  action.sa_flags = SA_RESTART;
  for (const int signal : {SIGINT, SIGTERM}) sigaction(signal, &action, nullptr);
}

}  // namespace

TerminationSignals::TerminationSignals(std::function<void()> onSignal)
    : thread_("signals", [this, onSignal = std::move(onSignal)](const std::stop_token& stop) {
        for (doorbell.Wait(); !stop.stop_requested(); doorbell.Wait()) {
          received_ = true;
          onSignal();
        }
      }) {
  HandleWith([](int) { doorbell.Ring(); });
}

TerminationSignals::~TerminationSignals() {
  HandleWith(SIG_DFL);
  thread_.Stop();
  doorbell.Ring();
}

}  // namespace plotvista
