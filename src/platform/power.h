#pragma once

#include <filesystem>
#include <mutex>
#include <optional>

#include "base/singleton.h"

namespace plotvista {

struct PowerStatus {
  bool externalPower = true;
  int batteryPermille = 0;  ///< 0 to 1000; 0 also without a battery and while it charges

  bool operator==(const PowerStatus&) const = default;
};

/// From the kernel's list of power supplies. A machine that has no battery, or does not tell, is on external power.
PowerStatus ReadPowerStatus(const std::filesystem::path& supplies = "/sys/class/power_supply");

class Power : public Singleton<Power> {
 public:
  PowerStatus Status() const;
  /// From now on, reports this in place of the machine's status.
  void Simulate(PowerStatus status);

 private:
  mutable std::mutex mutex_;
  std::optional<PowerStatus> simulated_;
};

inline bool IsExternalPower() { return Power::Instance().Status().externalPower; }
inline int GetBatteryPermille() { return Power::Instance().Status().batteryPermille; }

}  // namespace plotvista
