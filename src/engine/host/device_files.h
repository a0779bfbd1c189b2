#pragma once

#include "engine/common/settings/configuration.h"
#include "platform/files/volumes.h"

namespace plotvista::engine {

/// Reads configuration files by their device paths: a name in "\Temp", "\MyDevice" or "\SD Card", behind any number of
/// backslashes. No other path can be read. `volumes` outlives the reader.
ReadTextFile DeviceFileReader(const Volumes& volumes);

}  // namespace plotvista::engine
