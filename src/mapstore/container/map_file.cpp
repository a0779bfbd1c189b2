#include "mapstore/container/map_file.h"

#include "mapstore/container/map_containers.h"

namespace plotvista {

bool MapFile::Open() {
  if (!member_ || failed_) member_ = OpenMember(name_);
  failed_ = !member_;
  return !failed_;
}

void MapFile::Close() {
  member_.reset();
  failed_ = false;
}

std::uint32_t MapFile::Size() { return Usable() ? member_->Size() : 0; }

bool MapFile::ReadAt(std::uint64_t offset, MutableByteSpan buffer) {
  failed_ = !Usable() || member_->ReadMember(offset, buffer) != buffer.size();
  return !failed_;
}

std::optional<Bytes> MapFile::ReadAll() {
  Bytes content(Size());
  if (!ReadAt(0, content)) return std::nullopt;
  return content;
}

}  // namespace plotvista
