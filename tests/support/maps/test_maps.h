#pragma once

#include <string>
#include <string_view>

#include "tests/support/maps/map_members.h"
#include "tools/mkmap/import/map_builder.h"

// Whole maps, for `MountContainer` or `WriteContainer`. Whatever fails here fails the running test.

namespace plotvista::test {

/// A profile of these lines, whose line feeds become the CR LF that it needs.
mkmap::Member ProfileMember(std::string name, std::string_view lines);

/// The least with which the program starts: five members, and one empty layer of lines called "Borders".
Members SmallestBaseMap();

std::vector<mkmap::SourceFeature> ReadFeatures(const std::string& geoJson);

/// A detail map made by data/maps/detail_layers.txt.
Members ImportDetailMap(const std::string& geoJson);
Members ImportDetailMap(std::span<const mkmap::SourceFeature> features);

/// Monaco from the field data, as a detail map. Call `REQUIRE_FIELD_DATA("maps")` first.
Members MonacoMap();

/// Copies the map that the build made for a slot, the world or the demo town, into the internal memory under its
/// default name, where `OpenMapContainers` finds it.
void InstallBuiltMap(ContainerSlot slot);

/// The same, and makes it the open container of its slot.
void MountBuiltMap(ContainerSlot slot);

}  // namespace plotvista::test
