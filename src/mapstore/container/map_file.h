#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "mapstore/container/map_container.h"

namespace plotvista {

/// A member of the open map containers, opened on first use and read in whole ranges. A missing member or a short read
/// is an error that lasts until the file is closed or opened again.
class MapFile {
 public:
  explicit MapFile(std::string_view name) : name_(name) {}

  const std::string& Name() const { return name_; }
  bool Failed() const { return failed_; }

  /// Whether the member exists. Clears an earlier error.
  bool Open();
  void Close();

  /// 0 when the member is missing or the file is in error.
  std::uint32_t Size();
  /// Fills all of `buffer`, or fails.
  bool ReadAt(std::uint64_t offset, MutableByteSpan buffer);
  std::optional<Bytes> ReadAll();
  /// See `WatchedFile`.
  void ReportDamage() const {
    if (member_) member_->ReportDamage();
  }

 private:
  bool Usable() { return !failed_ && Open(); }

  std::string name_;
  std::optional<MemberHandle> member_;
  bool failed_ = false;
};

}  // namespace plotvista
