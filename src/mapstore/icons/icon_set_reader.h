#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "mapstore/container/map_container.h"

namespace plotvista {

/// A symbol bitmap. The pixels are colour slots, stored column by column; each column is padded to whole bytes.
struct IconBitmap {
  static constexpr std::size_t kMaxBytes = 512;

  std::int32_t id = 0;
  int width = 0;
  int height = 0;
  int bitsPerPixel = 0;  ///< 1, 2, 4 or 8
  Bytes image;
  Bytes mask;  ///< Laid out as the image; empty when the icon has none.

  /// The size that the sides and depth give to image and mask; nothing when no icon can have them.
  std::optional<std::size_t> StoredSize() const;

  bool operator==(const IconBitmap&) const = default;
};

/// An icon set (".ics"). Only its index is held in memory; docs/map-formats.md has the layout.
class IconSetReader {
 public:
  static constexpr std::size_t kHeaderSize = 36;
  static constexpr std::size_t kIndexEntrySize = 8;
  static constexpr std::size_t kDescriptorSize = 28;
  /// In place of the offset of an image or mask.
  static constexpr std::uint32_t kNoBits = 0xFFFFFFFF;

  /// Nothing when the header or the index is cut off.
  static std::optional<IconSetReader> Open(MemberHandle source);

  /// The icon at `position` in the index; nothing when there is none, it has no image or it is damaged.
  std::optional<IconBitmap> ReadIcon(int position) const;

 private:
  explicit IconSetReader(MemberHandle source) : source_(std::move(source)) {}

  std::optional<Bytes> Read(std::uint64_t offset, std::uint64_t size) const;

  MemberHandle source_;
  std::vector<std::uint32_t> descriptorOffsets_;
};

}  // namespace plotvista
