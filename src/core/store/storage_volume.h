#pragma once

#include "platform/files/volumes.h"

namespace plotvista {

/// What the settings choose, whether or not it is present.
Volume GetChosenVolume();

/// Where data files go: the card when it is chosen and present, else the internal memory.
Volume GetStorageVolume();

/// The same, for whoever is about to use it: when the card is chosen but absent, the setting falls back to the internal
/// memory, and an alarm says so.
Volume SettleStorageVolume();

}  // namespace plotvista
