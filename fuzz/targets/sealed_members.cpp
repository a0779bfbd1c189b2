#include "fuzz/targets/sealed_members.h"

#include <zlib.h>

#include "fuzz/targets/pieces.h"
#include "mapstore/profile/profile_forms.h"
#include "mapstore/recorddb/db_dictionary.h"

namespace plotvista::fuzz {
namespace {

constexpr std::size_t kPageSize = 1024;
constexpr std::size_t kNameField = 24;
constexpr std::size_t kChecksumOffset = 8;

void AddPage(Bytes& pieces, ByteSpan page) { AddPiece(pieces, page.first(AsText(page).find_last_not_of('\0') + 1)); }

Bytes WholePage(ByteSpan piece) {
  Bytes page = ToBytes(piece);
  page.resize(kPageSize);
  return page;
}

}  // namespace

Bytes UnpackPages(ByteSpan dataFile) {
  Bytes pieces, page(kPageSize);
  AddPage(pieces, dataFile.first(kPageSize));
  for (ByteSpan rest = dataFile.subspan(kPageSize); !rest.empty();) {
    uLong pageSize = page.size(), used = rest.size();
    if (uncompress2(page.data(), &pageSize, rest.data(), &used) != Z_OK) std::abort();
    AddPage(pieces, page);
    rest = rest.subspan(used);
  }
  return pieces;
}

std::vector<mkmap::Member> PackPages(const std::string& name, ByteSpan pieces) {
  const std::vector<ByteSpan> pages = SplitPieces(pieces);
  Bytes data = WholePage(pages.front()), index, stream(compressBound(kPageSize));
  ByteWriter entries(index, ByteOrder::Little);
  entries.U32(kDbPageIndexMark);
  entries.U32(pages.size());
  entries.Fill(kPageSize - entries.Size() + kDbPageHeaderSize);
  for (const ByteSpan piece : std::span(pages).subspan(1)) {
    uLong size = stream.size();
    if (!piece.empty()) compress2(stream.data(), &size, WholePage(piece).data(), kPageSize, Z_BEST_SPEED);
    entries.U32(piece.empty() ? 0 : data.size());  // 0 for an absent page.
    entries.U16(size);
    if (!piece.empty()) Append(data, ByteSpan(stream).first(size));
  }
  std::string indexName = name;
  indexName[name.find('.') + 1] = 'x';
  return {{name, data}, {indexName, index}};
}

Bytes CompileProfile(std::string_view text) {
  const std::vector<ProfileSection> sections = DecodeTextProfile(text);
  Bytes sectionArea, keyArea, valueArea, file;
  ByteWriter records(sectionArea, ByteOrder::Big), keys(keyArea, ByteOrder::Big), values(valueArea, ByteOrder::Big);
  std::size_t keyCount = 0;
  for (const ProfileSection& section : sections) {
    records.Text(section.name, kNameField);
    records.U32(section.entries.size());
    records.U32(keyCount);
    keyCount += section.entries.size();
    for (const auto& [key, value] : section.entries) {
      keys.Text(key, kNameField);
      keys.U32(values.Size());
      values.TerminatedText(value);
    }
  }
  ByteWriter out(file, ByteOrder::Big);
  for (const std::size_t number : {sections.size(), keyCount, std::size_t{0}}) out.U32(number);
  for (const Bytes& area : {sectionArea, keyArea, valueArea}) out.Append(area);
  return file;
}

Bytes SealCompiledProfile(ByteSpan plain) {
  constexpr std::string_view kKey = "MapProfile";
  Bytes file = ToBytes(plain);
  if (file.size() < kChecksumOffset + sizeof(std::uint32_t)) return file;
  const MutableByteSpan checksumField = MutableByteSpan(file).subspan(kChecksumOffset, sizeof(std::uint32_t));
  std::ranges::fill(checksumField, 0);
  std::uint32_t checksum = 0;
  for (const std::uint8_t byte : file) checksum = 3 * checksum + byte;
  ByteWriter(checksumField, ByteOrder::Big).U32(checksum);
  for (std::size_t i = 0; i < file.size(); ++i) file[i] ^= kKey[i % kKey.size()] + i % kKey.size() % 7;
  return file;
}

}  // namespace plotvista::fuzz
