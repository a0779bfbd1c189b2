#include "platform/serial/refused_ports.h"

#include "platform/time/device_clock.h"

namespace plotvista {
namespace {

/// The system may take a moment to set up a device that has just been plugged in.
constexpr Milliseconds kSettlingTime{3000};

}  // namespace

void RefusedPorts::Report(std::string_view port, std::string_view refusal) {
  const std::lock_guard lock(mutex_);
  Port& refused = ports_[std::string(port)];
  refused.refusal = refusal;
  if (!refused.refusedSince) refused.refusedSince = TheClock().Now();
}

void RefusedPorts::ReportOpened(std::string_view port) {
  const std::lock_guard lock(mutex_);
  ports_[std::string(port)] = {.isSettled = true};
}

std::optional<std::string> RefusedPorts::TakeUntold(const std::function<bool(std::string_view port)>& isWanted) {
  const std::lock_guard lock(mutex_);
  const Duration now = TheClock().Now();
  for (auto& [name, port] : ports_) {
    const bool hasLasted = port.refusedSince && now - *port.refusedSince >= kSettlingTime;
    if (port.isSettled || !hasLasted || !isWanted(name)) continue;
    port.isSettled = true;
    return name;
  }
  return std::nullopt;
}

std::string RefusedPorts::RefusalOf(std::string_view port) {
  const std::lock_guard lock(mutex_);
  Port& refused = ports_[std::string(port)];
  refused.isSettled = true;
  return refused.refusal.empty() ? std::string(port) : refused.refusal;
}

bool RefusedPorts::IsRefused(std::string_view port) {
  const std::lock_guard lock(mutex_);
  const auto found = ports_.find(port);
  return found != ports_.end() && !found->second.refusal.empty();
}

void ReportRefusedPort(std::string_view port, std::string_view refusal) {
  if (RefusedPorts::Exists()) RefusedPorts::Instance().Report(port, refusal);
}

void ReportOpenedPort(std::string_view port) {
  if (RefusedPorts::Exists()) RefusedPorts::Instance().ReportOpened(port);
}

std::string RefusalOfPort(std::string_view port) {
  return RefusedPorts::Exists() ? RefusedPorts::Instance().RefusalOf(port) : std::string(port);
}

}  // namespace plotvista
