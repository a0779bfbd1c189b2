#pragma once

#include <cstdint>
#include <filesystem>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "base/singleton.h"

namespace plotvista {

inline constexpr std::string_view kDgpsConfigurationKey = R"(\Software\Korvane\DGPSConfiguration)";
inline constexpr std::string_view kRadioConfigurationKey = R"(\Software\Korvane\RadioConfiguration)";

// The kinds of active driver.
inline constexpr std::string_view kSerialDriver = R"(Drivers\BuiltIn\Serial)";
inline constexpr std::string_view kVirtualSerialDriver = R"(Drivers\BuiltIn\VSP)";
inline constexpr std::string_view kUsbFunctionDriver = R"(Drivers\BuiltIn\USBF_Serial)";

struct ActiveDriver {
  std::string name;  ///< the port, in capitals: "COM1:"
  std::string key;   ///< one of the kinds above
};

/// The handheld's registry: "registry.ini" in the device folder. Keys and names match without regard to case. All of it
/// is in UTF-8.
///
/// People and sibling programs edit the file while we run, so every question reads it anew; while it has a fault, its
/// last good contents answer. Any thread may use it.
class Registry : public Singleton<Registry> {
 public:
  explicit Registry(const std::filesystem::path& deviceFolder) : file_(deviceFolder / "registry.ini") {}

  /// Writes a file with explanations when there is none, and checks the file. A failure names the line.
  Result<void> Load();
  /// Warns of each line that nothing will ever ask for. `otherKeys` are those that the program keeps for itself.
  void ReportSlips(std::span<const std::string_view> otherKeys) const;

  std::optional<std::string> Read(std::string_view key, std::string_view name) const;
  /// Changes or adds one line, and leaves the rest of the file as it is.
  Result<void> Write(std::string_view key, std::string_view name, std::string_view value);
  /// Removes the values of a key.
  Result<void> Clear(std::string_view key);

  /// The serial device or pseudo-terminal behind "GPS2:" or "COMn:". A failure says what is wrong with the file.
  Result<std::filesystem::path> PortDevice(std::string_view port) const;
  Result<void> MapPort(std::string_view port, const std::filesystem::path& device);

  /// In the order of the file.
  std::vector<ActiveDriver> ActiveDrivers() const;
  Result<void> AddActiveDriver(std::string_view port, std::string_view driver = kSerialDriver);

 private:
  /// The file's text, or the last good one.
  std::string GoodText() const;

  std::filesystem::path file_;
  mutable std::mutex mutex_;
  mutable std::string lastGoodText_;
};

std::uint32_t ReadRegistryDword(std::string_view key, std::string_view name, std::uint32_t fallback);
std::string ReadRegistryString(std::string_view key, std::string_view name, std::string_view fallback);

}  // namespace plotvista
