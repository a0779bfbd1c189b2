#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

// The two forms in which a profile is stored. docs/map-configuration.md describes them.

namespace plotvista {

struct ProfileEntry {
  std::string key;
  std::string value;

  bool operator==(const ProfileEntry&) const = default;
};

struct ProfileSection {
  std::string name;
  std::vector<ProfileEntry> entries;  ///< In file order; a key may occur more than once.

  bool operator==(const ProfileSection&) const = default;
};

/// Only a carriage return ends a line. Whatever is neither a header nor a key line is passed over.
std::vector<ProfileSection> DecodeTextProfile(std::string_view text);

/// Nothing when the checksum is wrong, or a count, index or text leads outside the catalogue.
std::optional<std::vector<ProfileSection>> DecodeCompiledProfile(Bytes catalogue);

}  // namespace plotvista
