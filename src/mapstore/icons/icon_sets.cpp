#include "mapstore/icons/icon_sets.h"

#include "mapstore/container/map_containers.h"

namespace plotvista {

bool IconSets::Open(IconSetKind kind, std::optional<MemberHandle> source) {
  Close(kind);
  if (!source) return false;
  std::optional<IconSetReader> reader = IconSetReader::Open(std::move(*source));
  if (!reader) return false;
  readers_.emplace(kind, std::move(*reader));
  return true;
}

std::optional<IconBitmap> IconSets::ReadMapIcon(IconSetKind kind, int position) const {
  const auto reader = readers_.find(kind);
  if (reader == readers_.end()) return std::nullopt;
  return reader->second.ReadIcon(position);
}

bool OpenIconSetFile(IconSetKind kind, std::string_view name) {
  return IconSets::Instance().Open(kind, OpenMapSourceFile(name));
}

std::optional<IconBitmap> ReadIconImage(IconSetKind kind, int position) {
  return IconSets::Instance().ReadMapIcon(kind, position);
}

}  // namespace plotvista
