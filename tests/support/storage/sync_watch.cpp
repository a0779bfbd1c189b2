#include "tests/support/storage/sync_watch.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <mutex>
#include <string>
#include <utility>

namespace plotvista::test {
namespace {

std::mutex mutex;
SyncWatch::Action action;

bool Announce(int descriptor) try {
  const std::lock_guard lock(mutex);
  if (action) action(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(descriptor)));
  return true;
} catch (MediumFailure) {
  errno = EIO;
  return false;
}

void Replace(SyncWatch::Action next) {
  const std::lock_guard lock(mutex);
  action = std::move(next);
}

}  // namespace

SyncWatch::SyncWatch(Action onSync) { Replace(std::move(onSync)); }
SyncWatch::~SyncWatch() { Replace({}); }

}  // namespace plotvista::test

extern "C" int fsync(int descriptor) {
  return plotvista::test::Announce(descriptor) ? static_cast<int>(syscall(SYS_fsync, descriptor)) : -1;
}

extern "C" int fdatasync(int descriptor) {
  return plotvista::test::Announce(descriptor) ? static_cast<int>(syscall(SYS_fdatasync, descriptor)) : -1;
}
