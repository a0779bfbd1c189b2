#include "tools/mkmap/encode/record_db_encoder.h"

#include <zlib.h>

#include <algorithm>
#include <array>

#include "base/text.h"
#include "mapstore/recorddb/db_dictionary.h"

namespace plotvista::mkmap {
namespace {

constexpr int kPageSize = 1024;           // Small, since a label needs one record and a whole page is inflated for it.
constexpr std::size_t kMostTables = 100;  // File names have two digits for it.
constexpr std::size_t kFilesPerTable = 2;
constexpr std::uint16_t kPackedFlag = 0x10;

void WriteWords(ByteWriter& out, std::initializer_list<std::ptrdiff_t> words) {
  for (const std::ptrdiff_t word : words) out.I16(static_cast<std::int16_t>(word));
}

DbFileDesc DescribeFile(std::string name, int slotSize, std::uint16_t flags) {
  return {.name = std::move(name),
          .slotsPerPage = (kPageSize - kDbPageHeaderSize) / slotSize,
          .slotSize = slotSize,
          .pageSize = kPageSize,
          .flags = flags};
}

/// A slot holds its header, the pointer as an owner, the pointer as a member, and the fields.
DbDictionary Describe(const std::string& name, std::span<const DbTable> tables) {
  DbDictionary dictionary;
  for (int type = 0; type < std::ssize(tables); ++type) {
    int offset = kDbSlotHeaderSize;
    if (tables[type].ownsNextTable) {
      dictionary.sets.push_back({type, offset, static_cast<int>(dictionary.sets.size()), 1});
      offset += kDbSetPointerSize;
    }
    if (type > 0 && tables[type - 1].ownsNextTable) {
      dictionary.members.push_back({type, offset});
      offset += kDbSetPointerSize;
    }
    DbRecordDesc record{.file = AddressOfRecord(type, 0).file,
                        .dataOffset = offset,
                        .firstField = static_cast<int>(dictionary.fields.size()),
                        .fieldCount = static_cast<int>(tables[type].fieldSizes.size())};
    for (const int size : tables[type].fieldSizes) {
      dictionary.fields.push_back({.type = 'c', .length = size, .offset = offset, .record = type});
      offset += size;
    }
    record.slotLength = offset;
    dictionary.records.push_back(record);
    dictionary.files.push_back(DescribeFile(Format("%s.d%02d", name.c_str(), type), offset, kPackedFlag));
    dictionary.files.push_back(DescribeFile(Format("%s.x%02d", name.c_str(), type), kDbPageIndexEntrySize, 0));
  }
  return dictionary;
}

Bytes EncodeDictionary(const DbDictionary& db) {
  Bytes bytes;
  ByteWriter out(bytes, ByteOrder::Little);
  out.Append(AsBytes(kDbSignature));
  WriteWords(out, {kPageSize, std::ssize(db.files), std::ssize(db.records), std::ssize(db.fields), std::ssize(db.sets),
                   std::ssize(db.members), /*sorts*/ 0, /*keys*/ 0});
  for (const DbFileDesc& file : db.files) {
    out.Text(file.name, kDbFileNameSize);
    out.U16(0);
    out.U8('c');  // Closed.
    out.U8(file.type);
    WriteWords(out, {file.slotsPerPage, file.slotSize, file.pageSize, file.flags});
  }
  for (const DbRecordDesc& record : db.records) {
    WriteWords(out, {record.file, record.slotLength, record.dataOffset, record.firstField, record.fieldCount, 0});
  }
  for (const DbFieldDesc& field : db.fields) {
    out.U8('n');  // Not a key.
    out.U8(field.type);
    WriteWords(out, {field.length, /*dimensions*/ 0, 0, 0, /*key*/ 0, 0, field.offset, field.record, 0});
  }
  for (const DbSetDesc& set : db.sets) {
    WriteWords(out, {0, set.ownerRecord, set.ownerPointerOffset, set.firstMember, set.memberCount, 0});
  }
  for (const DbMemberDesc& member : db.members) WriteWords(out, {member.record, member.memberPointerOffset, 0, 0});
  return bytes;
}

/// For each member, the addresses of its owner and of the previous and the next member.
using MemberChain = std::vector<std::array<DbAddress, 3>>;

MemberChain ChainMembers(const DbTable& owners, std::size_t memberType) {
  MemberChain chain;
  for (std::size_t owner = 0; owner < owners.records.size(); ++owner) {
    const int count = owners.records[owner].memberCount;
    for (int member = 0; member < count; ++member) {
      chain.push_back({AddressOfRecord(memberType - 1, owner),
                       member > 0 ? AddressOfRecord(memberType, chain.size() - 1) : DbAddress{},
                       member + 1 < count ? AddressOfRecord(memberType, chain.size() + 1) : DbAddress{}});
    }
  }
  return chain;
}

Bytes EncodeSlots(std::span<const DbTable> tables, std::size_t type) {
  const bool isMember = type > 0 && tables[type - 1].ownsNextTable;
  MemberChain chain = isMember ? ChainMembers(tables[type - 1], type) : MemberChain{};
  if (isMember) chain.resize(tables[type].records.size());

  Bytes slots;
  ByteWriter out(slots, ByteOrder::Little);
  std::size_t index = 0, firstMember = 0;
  for (const auto& [data, memberCount] : tables[type].records) {
    out.I16(static_cast<std::int16_t>(type));
    out.U32(AddressOfRecord(type, index).DbMakeAddress());
    if (tables[type].ownsNextTable) {
      out.I32(memberCount);
      out.U32(memberCount > 0 ? AddressOfRecord(type + 1, firstMember).DbMakeAddress() : 0);
      firstMember += memberCount;
      out.U32(memberCount > 0 ? AddressOfRecord(type + 1, firstMember - 1).DbMakeAddress() : 0);
    }
    if (isMember) {
      for (const DbAddress address : chain[index]) out.U32(address.DbMakeAddress());
    }
    out.Append(data);
    ++index;
  }
  return slots;
}

/// The header page, and then the pages of the slots.
std::vector<Bytes> Paginate(const DbFileDesc& file, ByteSpan slots, std::uint32_t mark) {
  std::vector<Bytes> pages(1, Bytes(kPageSize));
  ByteWriter header{MutableByteSpan(pages.front()), ByteOrder::Little};
  header.U32(mark);
  header.U32(static_cast<std::uint32_t>(slots.size() / file.slotSize + 1));
  while (!slots.empty()) {
    const std::size_t size = std::min<std::size_t>(slots.size(), file.slotsPerPage * file.slotSize);
    std::ranges::copy(slots.first(size), pages.emplace_back(kPageSize).begin() + kDbPageHeaderSize);
    slots = slots.subspan(size);
  }
  return pages;
}

void AddPackedFile(std::vector<Member>& members, const DbFileDesc& file, const DbFileDesc& indexFile, ByteSpan slots) {
  const std::vector<Bytes> pages = Paginate(file, slots, 0);
  Bytes packed = pages[0], entries, stream(kPageSize);
  ByteWriter packedOut(packed, ByteOrder::Little), entriesOut(entries, ByteOrder::Little);
  for (const Bytes& page : std::span(pages).subspan(1)) {
    uLongf size = stream.size();
    const bool shrank = compress2(stream.data(), &size, page.data(), page.size(), Z_BEST_COMPRESSION) == Z_OK;
    const ByteSpan stored = shrank ? ByteSpan(stream).first(size) : ByteSpan(page);
    const auto offset = static_cast<std::int32_t>(packed.size());
    entriesOut.I32(shrank ? offset : ~offset);
    entriesOut.I16(static_cast<std::int16_t>(stored.size()));
    packedOut.Append(stored);
  }
  members.push_back({file.name, std::move(packed)});

  ByteWriter index(members.emplace_back(Member{indexFile.name}).content, ByteOrder::Little);
  for (const Bytes& page : Paginate(indexFile, entries, kDbPageIndexMark)) index.Append(page);
}

}  // namespace

DbAddress AddressOfRecord(std::size_t table, std::size_t record) {
  return {static_cast<std::uint8_t>(table * kFilesPerTable), static_cast<std::uint32_t>(record + 1)};
}

Result<std::vector<Member>> EncodeRecordDb(const std::string& name, std::span<const DbTable> tables) {
  if (name.empty() || name.size() > kLongestDbName) {
    return Failure{Format("database \"%s\": a name has 1 to %zu characters", name.c_str(), kLongestDbName)};
  }
  if (tables.size() > kMostTables) return Failure{"database \"" + name + "\" has too many tables"};

  const DbDictionary dictionary = Describe(name, tables);
  std::vector<Member> members{{name + ".dbd", EncodeDictionary(dictionary)}};
  for (std::size_t type = 0; type < tables.size(); ++type) {
    if (tables[type].records.size() >= DbAddress::kLastSlot) {
      return Failure{"database \"" + name + "\" has too many records"};
    }
    const std::size_t file = dictionary.records[type].file;
    AddPackedFile(members, dictionary.files[file], dictionary.files[file + 1], EncodeSlots(tables, type));
  }
  return members;
}

}  // namespace plotvista::mkmap
