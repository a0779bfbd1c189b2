#pragma once

#include <map>
#include <optional>
#include <string_view>

#include "base/singleton.h"
#include "mapstore/icons/icon_set_reader.h"

namespace plotvista {

enum class IconSetKind { BaseMap = 0, DetailMap = 1, Waypoints = 3 };

/// The open icon sets, one of each kind. Main thread only.
class IconSets : public Singleton<IconSets> {
 public:
  /// Replaces the set of that kind; after a failure there is none.
  bool Open(IconSetKind kind, std::optional<MemberHandle> source);
  void Close(IconSetKind kind) { readers_.erase(kind); }

  std::optional<IconBitmap> ReadMapIcon(IconSetKind kind, int position) const;

 private:
  std::map<IconSetKind, IconSetReader> readers_;
};

/// Opens the container member of that name, or else the file on the card or in the internal memory.
bool OpenIconSetFile(IconSetKind kind, std::string_view name);

/// Nothing when no such set is open or it has no usable icon at `position`; the caller then draws a built-in symbol.
std::optional<IconBitmap> ReadIconImage(IconSetKind kind, int position);

}  // namespace plotvista
