#include "tests/support/storage/write_watch.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <shared_mutex>
#include <string>
#include <utility>

namespace plotvista::test {
namespace {

std::shared_mutex mutex;
WriteWatch::Action action;

void Announce(int descriptor) {
  const std::shared_lock lock(mutex);
  if (action) action(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(descriptor)));
}

void Replace(WriteWatch::Action next) {
  const std::lock_guard lock(mutex);
  action = std::move(next);
}

}  // namespace

WriteWatch::WriteWatch(Action onWrite) { Replace(std::move(onWrite)); }
WriteWatch::~WriteWatch() { Replace({}); }

}  // namespace plotvista::test

extern "C" ssize_t pwrite(int descriptor, const void* buffer, size_t size, off_t offset) {
  plotvista::test::Announce(descriptor);
  return syscall(SYS_pwrite64, descriptor, buffer, size, offset);
}
