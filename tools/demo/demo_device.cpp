#include "tools/demo/demo_device.h"

#include <memory>

#include "base/angles.h"
#include "core/geodesy/ellipsoid.h"
#include "core/navigation_core.h"
#include "platform/files/volumes.h"
#include "platform/registry.h"
#include "platform/serial/serial_port.h"
#include "texts/texts.h"

namespace plotvista::demo {
namespace {

constexpr std::string_view kCorrectionsPort = "COM2:";

// The registry has these names alone, so that they hold wherever the device folder is moved.
constexpr std::string_view kReceiverLink = "stand-in-receiver";
constexpr std::string_view kCorrectionsLink = "stand-in-base";

constexpr GeodeticPosition kTownCentre{{ToRadians(49.2), ToRadians(9.9)}, 450};
constexpr int kStreetZoomLevel = 4;

Result<void> CopyMaps(const Folder& builtMaps) {
  const Folder& internal = VolumeFolder(Volume::Internal);
  for (const std::string_view name : {kDefaultBaseMapName, std::string_view("detail00.imi")}) {
    if (internal.Find(name)) continue;
    if (Result<void> copied = builtMaps.CopyTo(name, internal); !copied) return copied;
  }
  return {};
}

/// A port that leads to the stand-in's link of another device folder, mostly where this one was before, gets our own.
Result<void> BringPortAlong(std::string_view port, std::string_view link, const std::filesystem::path& deviceFolder) {
  Registry& registry = Registry::Instance();
  const Result<std::filesystem::path> device = registry.PortDevice(port);
  if (!device || device->filename() != link || *device == deviceFolder / link) return {};
  return registry.MapPort(port, link);
}

Result<void> ConnectPorts(const std::filesystem::path& deviceFolder) {
  Registry& registry = Registry::Instance();
  if (registry.PortDevice(kReceiverPortName)) {
    const Result<void> corrections = BringPortAlong(kCorrectionsPort, kCorrectionsLink, deviceFolder);
    return corrections ? BringPortAlong(kReceiverPortName, kReceiverLink, deviceFolder) : corrections;
  }
  for (const Result<void>& step :
       {registry.MapPort(kCorrectionsPort, kCorrectionsLink), registry.AddActiveDriver(kCorrectionsPort),
        registry.Write(kDgpsConfigurationKey, "ComPort", kCorrectionsPort),
        registry.Write(kDgpsConfigurationKey, "ModeIndex", "1"), registry.MapPort(kReceiverPortName, kReceiverLink)}) {
    if (!step) return step;
  }
  return {};
}

Result<void> WriteFirstSettings() {
  const Texts texts;
  const auto core = std::make_unique<NavigationCore>();
  const Result<bool> found = StartDataStores([] {});
  if (!found) return found.Error();
  if (*found) return {};

  WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
  WriteSettings(setting::DataVolume, DataVolume::Internal);
  WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  WriteSettings(setting::SpeedUnit, SpeedUnit::KilometresPerHour);
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
  WriteSettings(setting::CurrentPage, PageId::Map);
  WriteSettings(setting::ShowMapTips, false);
  WriteSettings(setting::ZoomLevel, kStreetZoomLevel);
  WriteSettings(setting::MapPageFields[0], NavFieldKind::Speed);
  WriteSettings(setting::MapPageFields[1], NavFieldKind::Heading);
  StoreManualFix({.position = kTownCentre.latLon, .height = kTownCentre.height, .ecef = GeodeticToEcef(kTownCentre)});
  return SaveMemoryFile();
}

}  // namespace

std::filesystem::path ReceiverLinkIn(const std::filesystem::path& deviceFolder) { return deviceFolder / kReceiverLink; }

std::filesystem::path CorrectionsLinkIn(const std::filesystem::path& deviceFolder) {
  return deviceFolder / kCorrectionsLink;
}

Result<void> PrepareDemoDevice(const std::filesystem::path& deviceFolder, const std::filesystem::path& builtMaps) {
  if (Result<void> maps = CopyMaps(Folder(builtMaps)); !maps) return maps;
  if (Result<void> ports = ConnectPorts(deviceFolder); !ports) return ports;
  return WriteFirstSettings();
}

}  // namespace plotvista::demo
