#include "core/store/storage_volume.h"

#include "core/alarms/alarms.h"
#include "core/store/settings.h"

namespace plotvista {

Volume GetChosenVolume() {
  return ReadSettings(setting::DataVolume) == DataVolume::Card ? Volume::Card : Volume::Internal;
}

Volume GetStorageVolume() {
  if (GetChosenVolume() == Volume::Internal) return Volume::Internal;
  if (IsVolumePresent(Volume::Card)) return Volume::Card;
  WriteSettings(setting::DataVolume, DataVolume::Internal);
  RaiseNoSdCardAlarm();
  return Volume::Internal;
}

}  // namespace plotvista
