#include "platform/device.h"

#include <cstdlib>
#include <optional>

namespace plotvista {
namespace {

std::optional<std::filesystem::path> PathFromEnvironment(const char* variable) {
  const char* const value = std::getenv(variable);
  if (value == nullptr || *value == '\0') return std::nullopt;
  return value;
}

}  // namespace

Result<std::filesystem::path> DefaultDeviceFolder() {
  if (const auto folder = PathFromEnvironment("PLOTVISTA_HOME")) return *folder;
  if (const auto data = PathFromEnvironment("XDG_DATA_HOME")) return *data / "plotvista";
  if (const auto home = PathFromEnvironment("HOME")) return *home / ".local/share/plotvista";
  return Failure{"there is no device folder: set PLOTVISTA_HOME"};
}

Device::Device(const std::filesystem::path& folder, const Clock& machineClock)
    : clock_(machineClock), sleep_(clock_), gpsTime_(clock_), volumes_(folder), registry_(folder), nmeaPort_(clock_) {}

Result<void> Device::Prepare() { return volumes_.Prepare(); }

}  // namespace plotvista
