#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "mapstore/container/map_containers.h"
#include "tools/mkmap/encode/container_encoder.h"
#include "tools/mkmap/encode/map_db_encoder.h"

// For tests that have a `TestDevice` and, after it, a `MapStore`. Whatever fails here fails the running test.

namespace plotvista::test {

using Members = std::vector<mkmap::Member>;

mkmap::Member TextMember(std::string name, std::string_view text);

/// Bytes typed in as pairs of hexadecimal digits; blanks between the pairs are free.
Bytes FromHex(std::string_view digits);

/// Adds "<name>.lay" and "<name>.clt", and gives the features' addresses.
std::vector<FeatureAddress> AddLayer(Members& members, const std::string& name, const mkmap::MapDbSpec& spec,
                                     const std::vector<mkmap::MapFeature>& features);

/// Writes a container file onto a volume.
void WriteContainer(std::string_view fileName, const Members& members, Volume volume = Volume::Internal);

/// Makes a container of these members the open one of a slot, without the settings and checks of start-up.
void MountContainer(const Members& members, ContainerSlot slot = ContainerSlot::Base);

}  // namespace plotvista::test
