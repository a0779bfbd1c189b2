#include "core/store/storage_volume.h"

#include "core/alarms/alarms.h"
#include "core/store/settings.h"

namespace plotvista {

Volume GetChosenVolume() {
  return ReadSettings(setting::DataVolume) == DataVolume::Card ? Volume::Card : Volume::Internal;
}

Volume GetStorageVolume() {
  const Volume chosen = GetChosenVolume();
  return IsVolumePresent(chosen) ? chosen : Volume::Internal;
}

Volume SettleStorageVolume() {
  if (GetChosenVolume() == Volume::Card && !IsVolumePresent(Volume::Card)) {
    WriteSettings(setting::DataVolume, DataVolume::Internal);
    RaiseNoSdCardAlarm();
  }
  return GetStorageVolume();
}

}  // namespace plotvista
