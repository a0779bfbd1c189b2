#pragma once

#include "platform/files/volumes.h"

// Where data are recorded. One rule holds for raw data, survey points and the features of jobs:
//
// - What has been shown as stored is on the medium.
// - A recording whose file is gone, mostly with its card, goes on at once in a file of its own.
// - What is being recorded goes along: that file begins with all of the site, line or feature that is under way, and
//   with the initialisation that it rests on.
// - What belongs together is on one medium: a job and its raw data go together, there and back.
// - A full medium ends the recording, and an alarm says so. Nothing counts on after that, and one key begins again.

namespace plotvista {

/// What the settings choose, whether or not it is present.
Volume GetChosenVolume();

/// Where new data go: to the card when it is chosen and takes them, else to the internal memory.
Volume GetStorageVolume();

/// The same, for whoever is about to write: when the card is chosen but absent or write-protected, the setting falls
/// back to the internal memory, and an alarm says so.
Volume SettleStorageVolume();

/// Where data files are listed and read, a write-protected card too. Only when the card is absent, the setting falls
/// back in the same way.
Volume SettleVolumeToRead();

/// When a recording stays in the internal memory because the card lacks room for all of it: the setting falls back
/// there too, so that what belongs to it follows.
void LeaveFullCard();

/// After `file`, on `volume`, has refused a write: where the recording goes on in another file, of which an alarm tells
/// when that is no longer the card. Nothing when the recording ends.
std::optional<Volume> FindVolumeToGoOn(const File& file, Volume volume);

}  // namespace plotvista
