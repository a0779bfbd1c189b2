#pragma once

#include <cstdint>
#include <utility>

namespace plotvista {

/// The outcome of a record database call. The positive ones are answers, the negative ones faults.
enum class DbStatus : std::int16_t {
  Ok = 0,
  EndOfSet = 1,
  NotFound = 2,
  Deleted = 6,
  MemberOfOtherOwner = 10,
  BadSet = -2,
  BadRecordType = -3,
  NoSuchDatabase = -4,
  BadField = -5,
  BadAddress = -6,
  NoCurrentRecord = -7,
  NoCurrentOwner = -8,
  NotOwnerType = -18,
  NotMemberType = -19,
  BadDictionary = -21,
  NameTooLong = -35,
  NoScanPosition = -46,
  PageAbsent = -55,
  BadPackedPage = -901,
  FileMissing = -905,
  ReadFailed = -914,
  TooManyFiles = -946,
  OwnerOfWrongType = -9002,
};

/// A value, which means something only when the status is `Ok`.
template <typename T>
struct [[nodiscard]] DbResult {
  DbResult(T result) : value(std::move(result)) {}
  DbResult(DbStatus failure) : status(failure) {}

  explicit operator bool() const { return status == DbStatus::Ok; }

  DbStatus status = DbStatus::Ok;
  T value{};
};

/// Where a record lies. Slots count from 1; the default value means no record.
struct DbAddress {
  static constexpr int kSlotBits = 24;
  static constexpr std::uint32_t kLastSlot = (1U << kSlotBits) - 1;

  std::uint8_t file = 0;
  std::uint32_t slot = 0;

  /// As stored in files: the file number above the slot.
  static constexpr DbAddress DbSplitAddress(std::uint32_t packed) {
    return {static_cast<std::uint8_t>(packed >> kSlotBits), packed & kLastSlot};
  }
  constexpr std::uint32_t DbMakeAddress() const { return std::uint32_t{file} << kSlotBits | slot; }

  explicit constexpr operator bool() const { return DbMakeAddress() != 0; }
  bool operator==(const DbAddress&) const = default;
};

}  // namespace plotvista
