#include "platform/serial/refused_ports.h"

#include "platform/time/device_clock.h"

namespace plotvista {
namespace {

/// The system may take a moment to set up a device that has just been plugged in.
constexpr Milliseconds kSettlingTime{3000};

}  // namespace

void RefusedPorts::Report(std::string_view port, std::string_view refusal) {
  const std::lock_guard lock(mutex_);
  const Duration now = TheClock().Now();
  Port& refused = ports_.try_emplace(std::string(port), Port{.refusedSince = now}).first->second;
  if (now - refused.refusedSince >= kSettlingTime) refused.refusal = refusal;
}

void RefusedPorts::ReportOpened(std::string_view port) {
  const std::lock_guard lock(mutex_);
  ports_[std::string(port)].isSettled = true;
}

std::optional<std::string> RefusedPorts::TakeUntold(const std::function<bool(std::string_view port)>& isWanted) {
  const std::lock_guard lock(mutex_);
  for (auto& [name, port] : ports_) {
    if (port.isSettled || port.refusal.empty() || !isWanted(name)) continue;
    port.isSettled = true;
    return port.refusal;
  }
  return std::nullopt;
}

void ReportRefusedPort(std::string_view port, std::string_view refusal) {
  if (RefusedPorts::Exists()) RefusedPorts::Instance().Report(port, refusal);
}

void ReportOpenedPort(std::string_view port) {
  if (RefusedPorts::Exists()) RefusedPorts::Instance().ReportOpened(port);
}

}  // namespace plotvista
