#include "engine/host/device_files.h"

#include "base/text.h"
#include "platform/files/unreadable_files.h"

namespace plotvista::engine {
namespace {

const Folder* FindFolder(const Volumes& volumes, std::string_view name) {
  if (EqualsIgnoringCase(name, "Temp")) return &volumes.Temp();
  if (EqualsIgnoringCase(name, "MyDevice")) return &volumes.Of(Volume::Internal);
  return EqualsIgnoringCase(name, "SD Card") ? &volumes.Of(Volume::Card) : nullptr;
}

}  // namespace

ReadTextFile DeviceFileReader(const Volumes& volumes) {
  return [&volumes](std::string_view path) -> std::optional<std::string> {
    while (path.starts_with('\\')) path.remove_prefix(1);
    const std::vector<std::string_view> names = Split(path, '\\');
    const Folder* folder = names.size() == 2 ? FindFolder(volumes, names.front()) : nullptr;
    if (!folder) return std::nullopt;
    return ReadTextIfPresent(*folder, names.back());
  };
}

}  // namespace plotvista::engine
