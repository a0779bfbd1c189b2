#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "base/text.h"
#include "mapstore/map_store.h"
#include "mapstore/names/search_table.h"
#include "tests/support/device/test_device.h"
#include "tests/support/maps/map_members.h"
#include "tools/mkmap/encode/name_db_encoder.h"

namespace plotvista {
namespace {

using test::FromHex;

std::string Zeros(std::size_t bytes) { return std::string(2 * bytes, '0'); }

/// A database typed in by hand. The system record (type 0) owns the set of all towns (type 1). A town has a name of 4
/// bytes, a code of 2, and a compound key of code and name. The towns' file is packed, with two slots in a page of 64
/// bytes: page 1 is a zlib stream, and page 2 is stored plainly. A key file comes last, and is never read.
test::Members HandMadeDatabase() {
  const std::string dictionary =
      "56332E30301A 4000 0400 0200 0300 0100 0100 0000 0200"
      "612E737973" +
      Zeros(43) +
      "0000 63 64 0100 1200 4000 0000"  // a.sys
      "612E746F77" +
      Zeros(43) +
      "0000 63 64 0200 1800 4000 1200"  // a.tow
      "612E696478" +
      Zeros(43) +
      "0000 63 64 0A00 0600 4000 0000"  // a.idx
      "612E6B6579" +
      Zeros(43) +
      "0000 63 6B 0000 0000 4000 1000"  // a.key
      "0000 1200 1200 0000 FFFF 0000   0100 1800 1200 0000 0300 0000"
      "6E 63 0400 0000 0000 0000 0000 0000 1200 0100 0000"
      "6E 73 0200 0000 0000 0000 0000 0000 1600 0100 0000"
      "64 6B 0800 0000 0000 0000 0000 0000 0000 0100 0000"
      "0000 0000 0600 0000 0100 0000   0100 0600 0000 0000   0200 0100 0000 0000   0200 0000 0300 0000";
  const std::string system = "00000000 02000000" + Zeros(56) + "00000000 0000 01000000 02000000 03000001 01000001";
  // Python's zlib.compress of a page with slot 1 ("Oslo", 47) and the deleted slot 2.
  const std::string packedPage = "789C636060606004420646206660067180C0BF38275F9FE1DF7F0682000090A103D2";
  const std::string plainPage = "00000000 0100 03000001 01000000 00000000 01000001 526F6D61 2700";
  const std::string towns = "00000000 06000000 00000000" + plainPage + packedPage;
  const std::string index = "FFFFFFFF 04000000" + Zeros(56) + "00000000 28000000 2200 F3FFFFFF 1C00 00000000 0000";
  return {
      {"a.dbd", FromHex(dictionary)}, {"a.sys", FromHex(system)}, {"a.tow", FromHex(towns)}, {"a.idx", FromHex(index)}};
}

constexpr int kTown = 1;
constexpr int kAllTowns = 0;

std::vector<mkmap::NameTable> StreetsAndPlaces(int streetCount) {
  std::vector<mkmap::NameTable> tables(2);
  for (int i = 0; i < streetCount; ++i) {
    tables[0].records.push_back(
        {Format("%s %04d", i % 2 ? "rue" : "RUE", i), 7U * i, static_cast<std::uint16_t>(i), 2});
  }
  tables[1].records = {{"Caf\xE9", 5, 6, 0, 3, 1}};
  tables[1].categories = {{"Food", {{"Bar"}, {"Inn"}}}, {"Empty"}, {"Drink", {{"Cafe"}}}};
  return tables;
}

class RecordDbTest : public testing::Test {
 protected:
  DbStatus Open(const test::Members& members, std::string_view names = "a") {
    test::MountContainer(members);
    DbResult<RecordDbs> opened = DbOpen(names);
    databases_ = std::move(opened.value);
    return opened.status;
  }

  RecordDb& Database() { return *databases_.at(0); }

  static std::string Field(DbCursor& cursor, int field) {
    return std::string(AsText(cursor.DbReadCurrentField(kTown, field).value));
  }

 private:
  test::TestDevice device_;
  MapStore store_;
  RecordDbs databases_;
};

TEST_F(RecordDbTest, ScansSkipDeletedRecordsAndStartOverAtTheEnd) {
  ASSERT_EQ(Open(HandMadeDatabase()), DbStatus::Ok);
  DbCursor cursor(Database());
  EXPECT_EQ(cursor.DbFindNextRecord(), DbStatus::NoScanPosition);
  EXPECT_EQ(cursor.DbFindFirstRecord(2), DbStatus::BadRecordType);

  ASSERT_EQ(cursor.DbFindFirstRecord(kTown), DbStatus::Ok);
  EXPECT_EQ(Field(cursor, 0), "Oslo");
  EXPECT_EQ(Field(cursor, 2), std::string("\x2F\0\0Oslo\0", 8));
  EXPECT_EQ(cursor.DbReadCurrentField(kTown, 3).status, DbStatus::BadField);
  EXPECT_EQ(cursor.DbFindPrevRecord(), DbStatus::NotFound);
  ASSERT_EQ(cursor.DbFindNextRecord(), DbStatus::Ok);
  ASSERT_EQ(cursor.DbFindNextRecord(), DbStatus::Ok);
  EXPECT_EQ(AsText(cursor.DbReadCurrentRecord().value), std::string("Roma\x27\0", 6));
  EXPECT_EQ(cursor.DbFindNextRecord(), DbStatus::PageAbsent);

  ASSERT_EQ(cursor.DbSetCurrentRecord({1, 3}), DbStatus::Ok);
  ASSERT_EQ(cursor.DbSetRecordCursorToCurrent(kTown), DbStatus::Ok);
  ASSERT_EQ(cursor.DbFindPrevRecord(), DbStatus::Ok);
  EXPECT_EQ(Field(cursor, 0), "Oslo");
}

TEST_F(RecordDbTest, TheSystemRecordOwnsItsSet) {
  ASSERT_EQ(Open(HandMadeDatabase()), DbStatus::Ok);
  DbCursor cursor(Database());
  EXPECT_EQ(cursor.DbCountMembers(kAllTowns).value, 2);
  for (const char* name : {"Roma", "Oslo", "", "Roma"}) {
    ASSERT_EQ(cursor.DbFindNextMember(kAllTowns), *name ? DbStatus::Ok : DbStatus::EndOfSet);
    EXPECT_TRUE(!*name || Field(cursor, 0) == name) << name;
  }
  EXPECT_EQ(cursor.DbSetOwnerToCurrent(kAllTowns), DbStatus::NotOwnerType);
  EXPECT_EQ(cursor.DbFindNextMember(1), DbStatus::BadSet);
}

TEST_F(RecordDbTest, RefusesBadAddressesAndNames) {
  ASSERT_EQ(Open(HandMadeDatabase()), DbStatus::Ok);
  DbCursor cursor(Database());
  for (const DbAddress address : {DbAddress{1, 0}, {1, 6}, {3, 1}}) {
    EXPECT_EQ(cursor.DbSetCurrentRecord(address), DbStatus::BadAddress);
  }
  EXPECT_EQ(cursor.DbSetCurrentRecord({1, 2}), DbStatus::Deleted);
  EXPECT_EQ(cursor.DbReadCurrentRecord().status, DbStatus::NoCurrentRecord);

  EXPECT_EQ(Open(HandMadeDatabase(), "a;a"), DbStatus::NoSuchDatabase);
  EXPECT_EQ(Open(HandMadeDatabase(), "a;b"), DbStatus::NoSuchDatabase);
  EXPECT_EQ(Open(HandMadeDatabase(), "12345678"), DbStatus::NameTooLong);
}

TEST_F(RecordDbTest, DamageIsNamed) {
  enum { kDictionary, kSystem, kTowns, kIndex };
  const struct {
    int member;
    std::size_t offset;
    std::uint8_t value;
    DbStatus expected;
  } cases[] = {
      {kDictionary, 5, 0, DbStatus::BadDictionary},       // The signature.
      {kDictionary, 9, 1, DbStatus::TooManyFiles},        // 260 files.
      {kDictionary, 134, 3, DbStatus::BadDictionary},     // More slots than a page holds.
      {kDictionary, 200, 0x10, DbStatus::BadDictionary},  // A packed page index.
      {kDictionary, 82, 'b', DbStatus::FileMissing},      // A file's name.
      {kIndex, 72, 65, DbStatus::BadPackedPage},          // Longer than a page.
      {kTowns, 50, 0xFF, DbStatus::BadPackedPage},        // The zlib stream.
      {kIndex, 0, 0, DbStatus::ReadFailed},               // No index after all, and too short for plain pages.
  };
  for (const auto& [member, offset, value, expected] : cases) {
    test::Members members = HandMadeDatabase();
    members[member].content.at(offset) = value;
    DbStatus status = Open(members);
    if (status == DbStatus::Ok) {
      DbCursor cursor(Database());
      status = expected == DbStatus::ReadFailed ? cursor.DbFindLastRecord(kTown) : cursor.DbFindFirstRecord(kTown);
    }
    EXPECT_EQ(status, expected) << "member " << member << ", byte " << offset;
  }
}

TEST_F(RecordDbTest, NameTablesReadBackInAnyOrderAndAreSearchable) {
  const std::vector<mkmap::NameTable> tables = StreetsAndPlaces(4000);
  ASSERT_EQ(Open(*mkmap::EncodeNameDb("town", tables), "town"), DbStatus::Ok);
  SearchTable streets = *SearchTable::Open(Database(), 0), places = *SearchTable::Open(Database(), 1);

  ASSERT_EQ(streets.RecordCount(), 4000U);
  for (std::size_t step = 0; step < 4000; ++step) {
    const std::size_t i = step * 37 % 4000;
    ASSERT_EQ(streets.ReadRecord(mkmap::FeatureIdOfName(0, i)), tables[0].records[i]);
  }
  EXPECT_EQ(places.ReadName(mkmap::FeatureIdOfName(1, 0)), "Caf\xE9");
  EXPECT_EQ(places.ReadName(0xFFFFFFFF), std::nullopt);
  EXPECT_EQ(streets.FindFirstFrom("Rue 12"), 1201U);
  EXPECT_EQ(streets.FindFirstFrom("S"), 4001U);

  EXPECT_TRUE(streets.Categories().empty());
  EXPECT_EQ(places.Categories(), tables[1].categories);
  places.Categories()[0].shown = false;
  EXPECT_TRUE(places.IsPoiShown(3, 1));
  EXPECT_FALSE(places.IsPoiShown(1, 1) || places.IsPoiShown(3, 2) || places.IsPoiShown(0, 1));
}

TEST_F(RecordDbTest, AMutatedDatabaseNeverGivesMoreThanItsBounds) {
  const test::Members sound = *mkmap::EncodeNameDb("town", StreetsAndPlaces(40));
  std::mt19937 random(1);
  for (int round = 0; round < 300; ++round) {
    test::Members members = sound;
    Bytes& target = members[round % 2 ? 0 : random() % members.size()].content;
    for (int hit = 0; hit < 4; ++hit) target[random() % target.size()] = static_cast<std::uint8_t>(random());
    if (Open(members, "town") != DbStatus::Ok) continue;
    for (int number = 0; number < 4; ++number) {
      std::optional<SearchTable> table = SearchTable::Open(Database(), number);
      if (!table) continue;
      EXPECT_LE(table->FindFirstFrom("rue 0020"), table->RecordCount() + 1);
      for (std::uint32_t id = 0; id < 42; ++id) EXPECT_LE(table->ReadName(id).value_or("").size(), kLongestObjectName);
    }
  }
}

}  // namespace
}  // namespace plotvista
