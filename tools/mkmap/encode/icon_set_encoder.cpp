#include "tools/mkmap/encode/icon_set_encoder.h"

#include "base/text.h"

namespace plotvista::mkmap {
namespace {

bool IsWellFormed(const IconBitmap& icon) {
  return icon.StoredSize() == icon.image.size() && (icon.mask.empty() || icon.mask.size() == icon.image.size());
}

/// The descriptor, then the image and the mask.
void WriteIcon(ByteWriter& out, const IconBitmap& icon) {
  const std::size_t imageOffset = out.Size() + IconSetReader::kDescriptorSize;
  out.I32(icon.id);
  out.Fill(4);
  out.U32(imageOffset);
  out.U32(icon.mask.empty() ? IconSetReader::kNoBits : imageOffset + icon.image.size());
  out.Fill(4);
  out.I16(icon.width);
  out.I16(icon.height);
  out.Fill(1);
  out.U8(icon.bitsPerPixel);
  out.Fill(imageOffset - out.Size());
  out.Append(icon.image);
  out.Append(icon.mask);
}

}  // namespace

Result<Bytes> EncodeIconSet(std::span<const IconBitmap> icons) {
  Bytes set;
  ByteWriter out(set, ByteOrder::Little);
  out.Fill(IconSetReader::kHeaderSize - sizeof(std::int32_t));
  out.U32(icons.size());

  std::size_t offset = out.Size() + icons.size() * IconSetReader::kIndexEntrySize;
  for (const IconBitmap& icon : icons) {
    if (!IsWellFormed(icon)) {
      return Failure{Format("icon %d: its bits do not fit %d x %d pixels of %d bits within %zu bytes", icon.id,
                            icon.width, icon.height, icon.bitsPerPixel, IconBitmap::kMaxBytes)};
    }
    out.I32(icon.id);
    out.U32(offset);
    offset += IconSetReader::kDescriptorSize + icon.image.size() + icon.mask.size();
  }
  for (const IconBitmap& icon : icons) WriteIcon(out, icon);
  return set;
}

}  // namespace plotvista::mkmap
