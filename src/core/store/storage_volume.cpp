#include "core/store/storage_volume.h"

#include <tuple>

#include "core/alarms/alarms.h"
#include "core/store/memory_file.h"
#include "core/store/settings.h"

namespace plotvista {
namespace {

void LeaveCard(void (&raiseAlarm)() = RaiseNoSdCardAlarm) {
  WriteSettings(setting::DataVolume, DataVolume::Internal);
  raiseAlarm();
  std::ignore = SaveMemoryFile();  // After a kill, a job is looked for on the volume that is chosen.
}

}  // namespace

Volume GetChosenVolume() {
  return ReadSettings(setting::DataVolume) == DataVolume::Card ? Volume::Card : Volume::Internal;
}

Volume GetStorageVolume() {
  const Volume chosen = GetChosenVolume();
  return IsVolumeWritable(chosen) ? chosen : Volume::Internal;
}

Volume SettleStorageVolume() {
  if (GetChosenVolume() == Volume::Card && !IsVolumeWritable(Volume::Card)) LeaveCard();
  return GetChosenVolume();
}

Volume SettleVolumeToRead() {
  if (GetChosenVolume() == Volume::Card && !IsVolumePresent(Volume::Card)) LeaveCard();
  return GetChosenVolume();
}

void LeaveFullCard() {
  if (GetChosenVolume() == Volume::Card && IsVolumeWritable(Volume::Card)) LeaveCard(RaiseFullCardAlarm);
}

std::optional<Volume> FindVolumeToGoOn(const File& file, Volume volume) {
  if (!file.IsInPlace()) return SettleStorageVolume();
  if (file.RanOutOfSpace() || volume == Volume::Internal) return std::nullopt;
  if (GetChosenVolume() == Volume::Card) LeaveCard();  // It is broken, or has been locked.
  return Volume::Internal;
}

}  // namespace plotvista
