#include "platform/power.h"

#include <algorithm>
#include <fstream>
#include <string>

#include "base/text.h"

namespace plotvista {
namespace {

std::string ReadAttribute(const std::filesystem::path& file) {
  std::string value;
  std::getline(std::ifstream(file), value);
  return value;
}

}  // namespace

PowerStatus ReadPowerStatus(const std::filesystem::path& supplies) {
  int batteries = 0;
  int percentSum = 0;
  bool charging = false;
  bool discharging = false;
  std::error_code error;
  for (std::filesystem::directory_iterator entry(supplies, error), end; !error && entry != end;
       entry.increment(error)) {
    const std::filesystem::path& supply = entry->path();
    // The battery of a mouse or a headset has the scope "Device".
    if (ReadAttribute(supply / "type") != "Battery" || ReadAttribute(supply / "scope") == "Device") continue;
    const std::optional<int> percent = ParseNumber<int>(ReadAttribute(supply / "capacity"));
    if (!percent) continue;
    const std::string state = ReadAttribute(supply / "status");
    ++batteries;
    percentSum += std::clamp(*percent, 0, 100);
    charging = charging || state == "Charging";
    discharging = discharging || state == "Discharging";
  }
  if (batteries == 0 || charging) return {};
  return {.externalPower = !discharging, .batteryPermille = 10 * percentSum / batteries};
}

PowerStatus Power::Status() const {
  const std::lock_guard lock(mutex_);
  return simulated_ ? *simulated_ : ReadPowerStatus();
}

void Power::Simulate(PowerStatus status) {
  const std::lock_guard lock(mutex_);
  simulated_ = status;
}

}  // namespace plotvista
