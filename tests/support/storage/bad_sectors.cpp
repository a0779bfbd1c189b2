#include "tests/support/storage/bad_sectors.h"

#include <dirent.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>

namespace plotvista::test {
namespace {

struct Stretch {
  std::string fileName;
  std::uint64_t from = 0;
  std::uint64_t to = 0;
  int mostFailures = std::numeric_limits<int>::max();
};

std::mutex mutex;
std::optional<Stretch> unreadable;
int tries = 0;
std::string firstBadName;
int nameFailuresLeft = 0;

bool IsReadable(int descriptor, std::uint64_t offset, std::uint64_t size) {
  const std::lock_guard lock(mutex);
  if (!unreadable || offset >= unreadable->to || offset + size <= unreadable->from) return true;
  const std::filesystem::path path = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(descriptor));
  // Linux adds a note to a deleted one's.
  const bool isMeant = path.filename().native().starts_with(unreadable->fileName);
  tries += isMeant;
  return !isMeant || tries > unreadable->mostFailures;
}

bool IsNameReadable(std::string_view name) {
  const std::lock_guard lock(mutex);
  return name != firstBadName || nameFailuresLeft-- <= 0;
}

}  // namespace

BadSectors::BadSectors(std::string_view fileName, std::uint64_t from, std::uint64_t to) {
  const std::lock_guard lock(mutex);
  unreadable = {std::string(fileName), from, to};
  tries = 0;
}

void BadSectors::EndAfter(int failures) {
  const std::lock_guard lock(mutex);
  unreadable->mostFailures = failures;
}

int BadSectors::CountTries() const {
  const std::lock_guard lock(mutex);
  return tries;
}

BadSectors::~BadSectors() {
  const std::lock_guard lock(mutex);
  unreadable.reset();
}

BadNames::BadNames(std::string_view first, int failures) {
  const std::lock_guard lock(mutex);
  firstBadName = first;
  nameFailuresLeft = failures;
}

BadNames::~BadNames() {
  const std::lock_guard lock(mutex);
  firstBadName.clear();
}

}  // namespace plotvista::test

extern "C" ssize_t pread(int descriptor, void* buffer, size_t size, off_t offset) {
  if (plotvista::test::IsReadable(descriptor, static_cast<std::uint64_t>(offset), size)) {
    return syscall(SYS_pread64, descriptor, buffer, size, offset);
  }
  errno = EIO;
  return -1;
}

extern "C" dirent* readdir(DIR* folder) {
  auto* const entry = reinterpret_cast<dirent*>(readdir64(folder));  // They are the same on machines of 64 bits.
  if (!entry || plotvista::test::IsNameReadable(entry->d_name)) return entry;
  errno = EIO;
  return nullptr;
}
