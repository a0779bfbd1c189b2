#include "mapstore/container/map_container.h"

#include <algorithm>

namespace plotvista {
namespace {

std::optional<ContainerDirectory> ReadDirectory(const File& file) {
  Bytes start(ContainerDirectory::kMaxStoredSize);
  start.resize(file.ReadAt(0, start));
  return ContainerDirectory::ReadContainerDirectory(start, file.Size());
}

}  // namespace

std::size_t MemberHandle::ReadMember(std::uint64_t offset, MutableByteSpan buffer) const {
  if (offset >= size_) return 0;
  const std::size_t count = std::min<std::uint64_t>(buffer.size(), size_ - offset);
  return file_->ReadAt(start_ + offset, buffer.first(count)) ? count : 0;
}

std::optional<MapContainer> MapContainer::Open(File file) {
  std::optional<ContainerDirectory> directory = ReadDirectory(file);
  if (!directory) return std::nullopt;
  MapContainer container;
  container.fileSize_ = file.Size();
  container.directory_ = std::move(*directory);
  container.file_ = std::make_shared<WatchedFile>(std::move(file));
  return container;
}

std::optional<MemberHandle> MapContainer::OpenMember(std::string_view name) const {
  const ContainerDirEntry* entry = directory_.FindMember(name);
  if (!entry) return std::nullopt;
  return MemberHandle(file_, entry->offset, entry->size);
}

bool MapContainer::Recover() {
  // Another map of that name has its members elsewhere.
  return file_->Recover(
      [this](const File& found) { return found.Size() == fileSize_ && ReadDirectory(found) == directory_; });
}

}  // namespace plotvista
