#pragma once

#include <span>

#include "base/bytes.h"
#include "base/result.h"
#include "mapstore/icons/icon_set_reader.h"

namespace plotvista::mkmap {

/// An icon set (".ics"), which may be empty. Each image, and each mask there is, must have its icon's `StoredSize()`.
Result<Bytes> EncodeIconSet(std::span<const IconBitmap> icons);

}  // namespace plotvista::mkmap
