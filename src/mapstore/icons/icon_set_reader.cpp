#include "mapstore/icons/icon_set_reader.h"

#include <bit>

namespace plotvista {
namespace {

constexpr int kBitsPerByte = 8;

struct IconDescriptor {
  IconBitmap icon;
  std::uint32_t imageOffset = 0;
  std::uint32_t maskOffset = 0;
};

/// The skipped fields mean nothing to this program.
IconDescriptor DecodeDescriptor(ByteSpan bytes) {
  ByteReader in(bytes, ByteOrder::Little);
  IconDescriptor descriptor;
  descriptor.icon.id = in.I32();
  in.Skip(4);
  descriptor.imageOffset = in.U32();
  descriptor.maskOffset = in.U32();
  in.Skip(4);
  descriptor.icon.width = in.I16();
  descriptor.icon.height = in.I16();
  in.Skip(1);
  descriptor.icon.bitsPerPixel = in.U8();
  return descriptor;
}

}  // namespace

std::optional<std::size_t> IconBitmap::StoredSize() const {
  const bool knownDepth = bitsPerPixel <= kBitsPerByte && std::has_single_bit(static_cast<unsigned>(bitsPerPixel));
  if (width <= 0 || height <= 0 || bitsPerPixel <= 0 || !knownDepth) return std::nullopt;
  const std::size_t columnSize = (static_cast<std::size_t>(height) * bitsPerPixel + kBitsPerByte - 1) / kBitsPerByte;
  if (columnSize * width > kMaxBytes) return std::nullopt;
  return columnSize * width;
}

std::optional<IconSetReader> IconSetReader::Open(MemberHandle source) {
  IconSetReader reader(std::move(source));
  const std::optional<Bytes> countField = reader.Read(kHeaderSize - sizeof(std::int32_t), sizeof(std::int32_t));
  if (!countField) return std::nullopt;
  const std::int32_t count = ByteReader(*countField, ByteOrder::Little).I32();
  if (count < 0) return std::nullopt;

  const std::optional<Bytes> index = reader.Read(kHeaderSize, count * kIndexEntrySize);
  if (!index) return std::nullopt;
  for (ByteReader in(*index, ByteOrder::Little); in.Remaining() > 0;) {
    in.Skip(sizeof(IconBitmap::id));
    reader.descriptorOffsets_.push_back(in.U32());
  }
  return reader;
}

std::optional<IconBitmap> IconSetReader::ReadIcon(int position) const {
  if (position < 0 || position >= std::ssize(descriptorOffsets_)) return std::nullopt;
  const std::optional<Bytes> descriptor = Read(descriptorOffsets_[position], kDescriptorSize);
  if (!descriptor) return std::nullopt;
  auto [icon, imageOffset, maskOffset] = DecodeDescriptor(*descriptor);
  const std::optional<std::size_t> size = icon.StoredSize();
  if (!size || imageOffset == kNoBits) return std::nullopt;

  std::optional<Bytes> image = Read(imageOffset, *size);
  std::optional<Bytes> mask = maskOffset == kNoBits ? Bytes() : Read(maskOffset, *size);
  if (!image || !mask) return std::nullopt;
  icon.image = std::move(*image);
  icon.mask = std::move(*mask);
  return icon;
}

std::optional<Bytes> IconSetReader::Read(std::uint64_t offset, std::uint64_t size) const {
  if (offset + size > source_.Size()) return std::nullopt;
  Bytes bytes(size);
  if (source_.ReadMember(offset, bytes) != size) return std::nullopt;
  return bytes;
}

}  // namespace plotvista
