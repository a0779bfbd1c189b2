#include "mapstore/container/map_container.h"

#include <algorithm>

namespace plotvista {

std::size_t MemberHandle::ReadMember(std::uint64_t offset, MutableByteSpan buffer) const {
  if (offset >= size_) return 0;
  return file_->ReadAt(start_ + offset, buffer.first(std::min<std::uint64_t>(buffer.size(), size_ - offset)));
}

std::optional<MapContainer> MapContainer::Open(File file) {
  Bytes start(ContainerDirectory::kMaxStoredSize);
  start.resize(file.ReadAt(0, start));
  MapContainer container;
  container.fileSize_ = file.Size();
  std::optional<ContainerDirectory> directory = ContainerDirectory::ReadContainerDirectory(start, container.fileSize_);
  if (!directory) return std::nullopt;
  container.directory_ = std::move(*directory);
  container.file_ = std::make_shared<File>(std::move(file));
  return container;
}

std::optional<MemberHandle> MapContainer::OpenMember(std::string_view name) const {
  const ContainerDirEntry* entry = directory_.FindMember(name);
  if (!entry) return std::nullopt;
  return MemberHandle(file_, entry->offset, entry->size);
}

}  // namespace plotvista
