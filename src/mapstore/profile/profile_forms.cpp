#include "mapstore/profile/profile_forms.h"

#include <algorithm>
#include <cstdint>

#include "mapstore/profile/field_cursor.h"

namespace plotvista {
namespace {

constexpr std::size_t kLongestSectionName = 19;

/// Part of the file format: it keeps a catalogue from being edited by accident, and protects no secret.
constexpr std::string_view kCatalogueKey = "MapProfile";
constexpr std::size_t kKeyStepPeriod = 7;
constexpr std::size_t kChecksumOffset = 8;
constexpr std::size_t kChecksumSize = 4;
constexpr std::uint32_t kChecksumFactor = 3;
constexpr std::size_t kNameField = 24;
constexpr std::size_t kSectionRecordSize = 32;
constexpr std::size_t kKeyRecordSize = 28;
constexpr std::size_t kLongestValue = 2000;

void DecodeLine(std::string_view line, bool endsWithLineFeed, std::vector<ProfileSection>& sections) {
  if (const std::size_t close = line.find(']'); line.starts_with('[') && close != std::string_view::npos) {
    sections.push_back({std::string(line.substr(1, std::min(close - 1, kLongestSectionName)))});
    return;
  }
  const std::size_t equals = line.find('=');
  if (equals == std::string_view::npos || sections.empty()) return;
  FieldCursor value(line.substr(equals + 1));
  // Two characters must follow the "=", and those of the line end count.
  if (value.Rest().empty() && !endsWithLineFeed) return;
  value.SkipBlanks();
  sections.back().entries.push_back({std::string(line.substr(0, line.find_first_of(" ="))), std::string(value.Rest())});
}

void Unscramble(Bytes& catalogue) {
  for (std::size_t i = 0; i < catalogue.size(); ++i) {
    const std::size_t place = i % kCatalogueKey.size();
    catalogue[i] ^= static_cast<std::uint8_t>(kCatalogueKey[place] + place % kKeyStepPeriod);
  }
}

/// The stored checksum counts as zeros.
std::uint32_t ChecksumOf(ByteSpan catalogue) {
  std::uint32_t sum = 0;
  for (std::size_t i = 0; i < catalogue.size(); ++i) {
    const bool isChecksum = i >= kChecksumOffset && i < kChecksumOffset + kChecksumSize;
    sum = sum * kChecksumFactor + (isChecksum ? 0 : catalogue[i]);
  }
  return sum;
}

std::optional<ProfileEntry> DecodeKey(ByteReader& keys, ByteSpan valueArea) {
  const std::string_view key = keys.Text(kNameField);
  ByteReader values(valueArea, ByteOrder::Big);
  values.Skip(keys.U32());
  const std::string_view value = values.TerminatedText();
  if (!keys.Ok() || !values.Ok() || key.size() == kNameField) return std::nullopt;
  return ProfileEntry{std::string(key), std::string(value.substr(0, kLongestValue))};
}

}  // namespace

std::vector<ProfileSection> DecodeTextProfile(std::string_view text) {
  std::vector<ProfileSection> sections;
  text = text.substr(0, text.find('\0'));
  for (std::size_t end; (end = text.find('\r')) != std::string_view::npos;) {
    const bool lineFeed = text.substr(end + 1).starts_with('\n');
    DecodeLine(text.substr(0, end), lineFeed, sections);
    text.remove_prefix(end + (lineFeed ? 2 : 1));
  }
  return sections;
}

std::optional<std::vector<ProfileSection>> DecodeCompiledProfile(Bytes catalogue) {
  Unscramble(catalogue);
  ByteReader in(catalogue, ByteOrder::Big);
  const std::size_t sectionCount = in.U32();
  const std::size_t keyCount = in.U32();
  if (in.U32() != ChecksumOf(catalogue)) return std::nullopt;
  ByteReader records(in.Take(sectionCount * kSectionRecordSize), ByteOrder::Big);
  const ByteSpan keyArea = in.Take(keyCount * kKeyRecordSize);
  const ByteSpan valueArea = in.Take(in.Remaining());
  if (!in.Ok()) return std::nullopt;

  std::vector<ProfileSection> sections(sectionCount);
  std::size_t keysLeft = keyCount;
  for (ProfileSection& section : sections) {
    section.name = records.Text(kNameField);
    const std::size_t count = records.U32();
    if (section.name.size() == kNameField || count > keysLeft) return std::nullopt;
    keysLeft -= count;
    ByteReader keys(keyArea, ByteOrder::Big);
    keys.Skip(records.U32() * kKeyRecordSize);
    while (section.entries.size() < count) {
      std::optional<ProfileEntry> entry = DecodeKey(keys, valueArea);
      if (!entry) return std::nullopt;
      section.entries.push_back(std::move(*entry));
    }
  }
  return sections;
}

}  // namespace plotvista
