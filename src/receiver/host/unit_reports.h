#pragma once

#include <span>
#include <string>
#include <vector>

// What the unit tells a host about itself, as whole transfer sentences.

namespace plotvista {

struct MapGroupName {
  std::string name;
  std::string version;
};

/// One for each usable satellite, scaled as in the navigation message. The clock terms are 0.
std::vector<std::string> BuildAlmanacSentences();

std::string BuildVersionSentence();
/// The sizes of the internal memory and of the card, in megabytes.
std::string BuildMemorySentence();
/// The free bytes of the data volume; 0 while no map is open.
std::string BuildFreeSpaceSentence();
/// `groups` has the main map first, and is empty while no map is loaded.
std::string BuildMapInformationSentence(std::span<const MapGroupName> groups);

}  // namespace plotvista
