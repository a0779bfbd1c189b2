#include "mapstore/recorddb/record_db.h"

#include <zlib.h>

#include <algorithm>
#include <array>

#include "base/text.h"
#include "mapstore/container/map_containers.h"
#include "mapstore/container/map_file.h"

namespace plotvista {
namespace {

constexpr std::size_t kFileHeaderSize = 12;

/// Reads as much as there is; the rest of `buffer` stays as it was.
DbStatus DbReadAt(const MemberHandle& member, std::uint64_t offset, MutableByteSpan buffer) {
  return member.ReadMember(offset, buffer) > 0 ? DbStatus::Ok : DbStatus::ReadFailed;
}

DbStatus Inflate(ByteSpan stream, MutableByteSpan page) {
  uLongf size = page.size();
  const bool whole = uncompress(page.data(), &size, stream.data(), stream.size()) == Z_OK && size == page.size();
  return whole ? DbStatus::Ok : DbStatus::BadPackedPage;
}

}  // namespace

RecordDb::RecordDb(std::string_view name, DbDictionary dictionary)
    : name_(name), dictionary_(std::move(dictionary)), files_(dictionary_.files.size()) {}

DbResult<std::unique_ptr<RecordDb>> RecordDb::Open(std::string_view name) {
  if (name.size() > kLongestDbName) return DbStatus::NameTooLong;
  const std::optional<Bytes> bytes = MapFile(std::string(name) + ".dbd").ReadAll();
  if (!bytes) return DbStatus::NoSuchDatabase;
  DbResult<DbDictionary> dictionary = ParseDbDictionary(*bytes);
  if (!dictionary) return dictionary.status;
  return std::unique_ptr<RecordDb>(new RecordDb(name, std::move(dictionary.value)));
}

DbResult<std::uint32_t> RecordDb::DbNextSlot(int file) {
  if (file >= std::ssize(files_) || dictionary_.files[file].type != DbFileDesc::kDataFile) return DbStatus::BadAddress;
  if (const DbStatus status = DbOpenFileForPages(file); status != DbStatus::Ok) return status;
  return files_[file]->nextSlot;
}

DbResult<ByteSpan> RecordDb::DbGetSlot(DbAddress address) {
  const DbResult<std::uint32_t> next = DbNextSlot(address.file);
  if (!next) return next.status;
  if (address.slot == 0 || address.slot >= next.value) return DbStatus::BadAddress;
  return LocateSlot(address.file, address.slot);
}

DbStatus RecordDb::DbOpenFileForPages(int file) {
  if (files_[file]) return DbStatus::Ok;
  const DbFileDesc& description = dictionary_.files[file];
  const std::optional<MemberHandle> member = OpenMember(description.name);
  if (!member) return DbStatus::FileMissing;

  std::array<std::uint8_t, kFileHeaderSize> header{};
  if (member->ReadMember(0, header) != header.size()) return DbStatus::ReadFailed;
  ByteReader in(header, ByteOrder::Little);
  OpenFile opened{.member = *member};
  opened.isPageIndex = in.U32() == kDbPageIndexMark;
  opened.nextSlot = std::clamp(in.U32(), 1U, DbAddress::kLastSlot + 1);

  if (description.IsPacked()) {
    if (const DbStatus status = DbOpenFileForPages(file + 1); status != DbStatus::Ok) return status;
    opened.packed = files_[file + 1]->isPageIndex;
  }
  files_[file] = std::move(opened);
  return DbStatus::Ok;
}

DbResult<ByteSpan> RecordDb::LocateSlot(int file, std::uint32_t slot) {
  const DbFileDesc& description = dictionary_.files[file];
  OpenFile& opened = *files_[file];
  const std::uint32_t number = (slot - 1) / description.slotsPerPage + 1;
  const Bytes* page = opened.pages.Find(number);
  if (!page) {
    const DbStatus status = opened.packed ? ReadPackedPage(file, number) : ReadPage(file, number);
    if (status != DbStatus::Ok) return status;
    page = &opened.pages.Store(number, page_);
  }
  const std::size_t offset = kDbPageHeaderSize + (slot - 1) % description.slotsPerPage * description.slotSize;
  return ByteSpan(*page).subspan(offset, description.slotSize);
}

DbStatus RecordDb::ReadPage(int file, std::uint32_t page) {
  page_.assign(dictionary_.files[file].pageSize, 0);
  return DbReadAt(files_[file]->member, std::uint64_t{page} * page_.size(), page_);
}

DbStatus RecordDb::ReadPackedPage(int file, std::uint32_t page) {
  const DbResult<ByteSpan> entry = LocateSlot(file + 1, page);
  if (!entry) return entry.status;
  ByteReader in(entry.value, ByteOrder::Little);
  const std::int32_t offset = in.I32();
  const int length = in.I16();

  const DbFileDesc& description = dictionary_.files[file];
  page_.assign(description.pageSize, 0);
  if (offset == 0) return description.flags & DbFileDesc::kNoAbsentPagesFlag ? DbStatus::PageAbsent : DbStatus::Ok;
  if (length < 1 || length > description.pageSize) return DbStatus::BadPackedPage;

  // A page that zlib could not shrink is stored as it is, and marked by the complement of its offset.
  const MemberHandle& member = files_[file]->member;
  if (offset < 0) return DbReadAt(member, ~offset, MutableByteSpan(page_).first(length));
  packed_.assign(length, 0);
  const DbStatus status = DbReadAt(member, offset, packed_);
  return status == DbStatus::Ok ? Inflate(packed_, page_) : status;
}

DbResult<RecordDbs> DbOpen(std::string_view names) {
  RecordDbs databases;
  for (const std::string_view name : Split(names, ';')) {
    if (DbFindDatabase(databases, name)) return DbStatus::NoSuchDatabase;
    DbResult<std::unique_ptr<RecordDb>> database = RecordDb::Open(name);
    if (!database) return database.status;
    databases.push_back(std::move(database.value));
  }
  return databases;
}

RecordDb* DbFindDatabase(const RecordDbs& databases, std::string_view name) {
  const auto found = std::ranges::find(databases, name, &RecordDb::Name);
  return found == databases.end() ? nullptr : found->get();
}

}  // namespace plotvista
