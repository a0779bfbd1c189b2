#pragma once

#include <cstdint>
#include <functional>

#include "base/bytes.h"
#include "base/result.h"
#include "mapstore/elevation/elevation_tile_file.h"
#include "mapstore/elevation/tile_codec.h"

namespace plotvista::mkmap {

/// The tile's stream with raw bands and no corrections: it decodes to exactly the same samples.
Bytes EncodeTileStream(ElevationTile tile);

Bytes HuffmanCompress(ByteSpan stream);

/// Metres, or `kMissingElevation`, at a longitude and latitude in degrees.
using Terrain = std::function<std::int16_t(double longitude, double latitude)>;

/// A tile file that holds `tiles` of the world-wide grid whose samples lie `sampleSize` degrees apart.
Result<Bytes> EncodeElevationFile(const GridRect& tiles, double sampleSize, const Terrain& terrain);

}  // namespace plotvista::mkmap
