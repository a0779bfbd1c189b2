#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "mapstore/profile/field_cursor.h"
#include "mapstore/profile/profile_forms.h"

namespace plotvista {

/// A configuration file of a map: sections of keys with text values, held in memory. Case matters in all names. The
/// texts it gives are valid as long as it is. An empty profile answers everything with the default.
class ProfileFile {
 public:
  static constexpr std::size_t kLongestValue = 1999;

  ProfileFile() = default;
  explicit ProfileFile(std::vector<ProfileSection> sections) : sections_(std::move(sections)) {}

  /// Reads a member of the open map containers; `name` ends in an extension of four characters, such as ".ini". Where
  /// there is a compiled ".dat" of that name, it is read instead, and if it is damaged the result is nothing.
  static std::optional<ProfileFile> Open(std::string_view name);

  /// The first value of that key. An empty value is a value: only a missing one gives `fallback`.
  std::string_view GetString(std::string_view section, std::string_view key, std::string_view fallback = {}) const;
  int GetInt(std::string_view section, std::string_view key, int fallback = 0) const;
  FieldCursor GetFields(std::string_view section, std::string_view key) const {
    return FieldCursor(GetString(section, key));
  }

  /// Empty when there is no such section.
  std::span<const ProfileEntry> Entries(std::string_view section) const;

 private:
  std::vector<ProfileSection> sections_;
};

/// Reads a run of keys of one section in one pass.
class ProfileWalk {
 public:
  ProfileWalk(const ProfileFile& profile, std::string_view section) : rest_(profile.Entries(section)) {}

  /// Searches on from the last key found. Empty when this key does not follow it.
  std::string_view GetNextString(std::string_view key);

 private:
  std::span<const ProfileEntry> rest_;
};

}  // namespace plotvista
