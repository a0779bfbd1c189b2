#pragma once

#include "platform/files/volumes.h"

namespace plotvista {

/// Where data files go: the card when the settings choose it, else the internal memory. When the card is chosen but
/// absent, the setting falls back to the internal memory, and an alarm says so.
Volume GetStorageVolume();

/// What the settings choose, whether or not it is present.
Volume GetChosenVolume();

}  // namespace plotvista
