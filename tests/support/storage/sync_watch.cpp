#include "tests/support/storage/sync_watch.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <mutex>
#include <string>
#include <utility>

namespace plotvista::test {
namespace {

std::mutex mutex;
SyncWatch::Action action;

void Announce(int descriptor) {
  const std::lock_guard lock(mutex);
  if (action) action(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(descriptor)));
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
  plotvista::test::Announce(descriptor);
  return static_cast<int>(syscall(SYS_fsync, descriptor));
}

extern "C" int fdatasync(int descriptor) {
  plotvista::test::Announce(descriptor);
  return static_cast<int>(syscall(SYS_fdatasync, descriptor));
}
