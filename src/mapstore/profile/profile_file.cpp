#include "mapstore/profile/profile_file.h"

#include <algorithm>
#include <string>

#include "mapstore/container/map_file.h"

namespace plotvista {
namespace {

constexpr std::string_view kCompiledExtension = ".dat";

std::string_view ValueOf(const ProfileEntry& entry) {
  return std::string_view(entry.value).substr(0, ProfileFile::kLongestValue);
}

}  // namespace

std::optional<ProfileFile> ProfileFile::Open(std::string_view name) {
  if (name.size() < kCompiledExtension.size()) return std::nullopt;
  MapFile compiled(std::string(name.substr(0, name.size() - kCompiledExtension.size())).append(kCompiledExtension));
  if (compiled.Open()) {
    auto sections = DecodeCompiledProfile(compiled.ReadAll().value_or(Bytes()));
    if (!sections) return std::nullopt;
    return ProfileFile(std::move(*sections));
  }
  const std::optional<Bytes> text = MapFile(name).ReadAll();
  if (!text) return std::nullopt;
  return ProfileFile(DecodeTextProfile(AsText(*text)));
}

std::span<const ProfileEntry> ProfileFile::Entries(std::string_view section) const {
  const auto found = std::ranges::find(sections_, section, &ProfileSection::name);
  if (found == sections_.end()) return {};
  return found->entries;
}

std::string_view ProfileFile::GetString(std::string_view section, std::string_view key,
                                        std::string_view fallback) const {
  const std::span<const ProfileEntry> entries = Entries(section);
  const auto found = std::ranges::find(entries, key, &ProfileEntry::key);
  return found == entries.end() ? fallback : ValueOf(*found);
}

int ProfileFile::GetInt(std::string_view section, std::string_view key, int fallback) const {
  return FieldCursor(GetString(section, key, std::to_string(fallback))).NextInt();
}

std::string_view ProfileWalk::GetNextString(std::string_view key) {
  const auto found = std::ranges::find(rest_, key, &ProfileEntry::key);
  if (found == rest_.end()) return {};
  rest_ = {found + 1, rest_.end()};
  return ValueOf(*found);
}

}  // namespace plotvista
