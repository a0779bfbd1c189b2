#pragma once

#include <filesystem>

#include "base/result.h"
#include "platform/beeper.h"
#include "platform/failure_log.h"
#include "platform/files/volumes.h"
#include "platform/power.h"
#include "platform/registry.h"
#include "platform/serial/nmea_com_port.h"
#include "platform/time/device_clock.h"
#include "platform/time/gps_time_base.h"
#include "platform/time/sleep_watch.h"

namespace plotvista {

/// $PLOTVISTA_HOME, else plotvista/ in $XDG_DATA_HOME or in ~/.local/share.
Result<std::filesystem::path> DefaultDeviceFolder();

/// The handheld, but for its display and keys. The application or a test makes one before everything else; while it
/// lives, the free functions of platform/ work.
class Device {
 public:
  Device(const std::filesystem::path& folder, const Clock& machineClock);

  /// Creates what is missing of the device folder and checks that it can be used.
  Result<void> Prepare();

 private:
  FailureLog failures_;
  DeviceClock clock_;
  SleepWatch sleep_;
  GpsTimeBase gpsTime_;
  Volumes volumes_;
  Registry registry_;
  NmeaComPort nmeaPort_;
  Power power_;
  Beeper beeper_;
};

}  // namespace plotvista
