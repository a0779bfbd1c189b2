#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "mapstore/container/container_directory.h"
#include "platform/files/watched_file.h"

namespace plotvista {

/// An open member of a container: a read-only stretch of a file. Reads name their position, so copies do not disturb
/// each other, and a handle keeps its file open for as long as it lives.
class MemberHandle {
 public:
  MemberHandle(std::shared_ptr<WatchedFile> file, std::uint32_t start, std::uint32_t size)
      : file_(std::move(file)), start_(start), size_(size) {}

  std::uint32_t Size() const { return size_; }
  /// The number of bytes read: fewer than asked for at the member's end, and none after an error.
  std::size_t ReadMember(std::uint64_t offset, MutableByteSpan buffer) const;
  /// See `WatchedFile`.
  void ReportDamage() const { file_->ReportDamage(); }

 private:
  std::shared_ptr<WatchedFile> file_;
  std::uint32_t start_;
  std::uint32_t size_;
};

/// An open container file with its directory.
class MapContainer {
 public:
  /// Nothing when the directory is not valid.
  static std::optional<MapContainer> Open(File file);

  const WatchedFile& Watched() const { return *file_; }
  const std::filesystem::path& Path() const { return file_->Path(); }
  std::uint64_t FileSize() const { return fileSize_; }
  bool HasMember(std::string_view name) const { return directory_.FindMember(name) != nullptr; }
  std::optional<MemberHandle> OpenMember(std::string_view name) const;

  /// True when its members could not be read and now can, as their card is back.
  bool Recover();

 private:
  std::shared_ptr<WatchedFile> file_;
  std::uint64_t fileSize_ = 0;
  ContainerDirectory directory_;
};

}  // namespace plotvista
