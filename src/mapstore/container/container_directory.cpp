#include "mapstore/container/container_directory.h"

#include <algorithm>

#include "platform/files/names.h"

namespace plotvista {
namespace {

std::optional<ContainerDirEntry> DecodeEntry(ByteReader& in, std::uint64_t fileSize) {
  ContainerDirEntry entry;
  entry.baseName = in.Text(ContainerDirEntry::kBaseNameField);
  entry.extension = in.Text(ContainerDirEntry::kExtensionField);
  entry.offset = in.U32();
  entry.size = in.U32();
  const bool terminated = entry.baseName.size() < ContainerDirEntry::kBaseNameField &&
                          entry.extension.size() < ContainerDirEntry::kExtensionField;
  if (!terminated || std::uint64_t{entry.offset} + entry.size > fileSize) return std::nullopt;
  return entry;
}

}  // namespace

MemberName::MemberName(std::string_view name) : baseName(name.substr(0, name.find('.'))) {
  if (baseName.size() < name.size()) extension = name.substr(baseName.size() + 1);
}

std::optional<ContainerDirectory> ContainerDirectory::ReadContainerDirectory(ByteSpan start, std::uint64_t fileSize) {
  ByteReader in(start, ByteOrder::Little);
  const std::size_t memberCount = in.U32();
  const std::size_t tableSize = in.U32();
  if (memberCount < 1 || memberCount > kMaxMembers || memberCount > tableSize || tableSize > kMaxTableSize ||
      in.Remaining() < tableSize * ContainerDirEntry::kStoredSize) {
    return std::nullopt;
  }
  ContainerDirectory directory;
  for (std::size_t i = 0; i < memberCount; ++i) {
    std::optional<ContainerDirEntry> entry = DecodeEntry(in, fileSize);
    if (!entry) return std::nullopt;
    directory.entries_.push_back(std::move(*entry));
  }
  return directory;
}

const ContainerDirEntry* ContainerDirectory::FindMember(std::string_view name) const {
  const MemberName wanted(name);
  const auto found = std::ranges::find_if(entries_, [&](const ContainerDirEntry& entry) {
    return CompareFolded(entry.baseName, wanted.baseName) == 0 && CompareFolded(entry.extension, wanted.extension) == 0;
  });
  return found == entries_.end() ? nullptr : &*found;
}

}  // namespace plotvista
