#include "tests/support/storage/mounted_medium.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>

namespace plotvista::test {
namespace {

std::atomic<ino_t> root = 0;

}  // namespace

MountedMedium::MountedMedium(const std::filesystem::path& folder) {
  struct stat status {};
  stat(folder.c_str(), &status);
  root = status.st_ino;
}

MountedMedium::~MountedMedium() { root = 0; }

}  // namespace plotvista::test

extern "C" int stat(const char* path, struct stat* status) noexcept {
  const long result = syscall(SYS_newfstatat, AT_FDCWD, path, status, 0);
  if (result == 0 && status->st_ino == plotvista::test::root) ++status->st_dev;
  return static_cast<int>(result);
}
