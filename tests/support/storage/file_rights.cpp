#include "tests/support/storage/file_rights.h"

#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <stdexcept>
#include <thread>

namespace plotvista::test {
namespace {

/// Of the calling thread, and of those that it starts.
void GiveUpRootsRights() {
  constexpr std::uint32_t kRights = 1U << CAP_DAC_OVERRIDE | 1U << CAP_DAC_READ_SEARCH;
  __user_cap_header_struct header{.version = _LINUX_CAPABILITY_VERSION_3, .pid = 0};
  __user_cap_data_struct rights[_LINUX_CAPABILITY_U32S_3] = {};
  bool done = syscall(SYS_capget, &header, rights) == 0;
  rights[0].effective &= ~kRights;
  rights[0].permitted &= ~kRights;
  rights[0].inheritable &= ~kRights;
  done = done && syscall(SYS_capset, &header, rights) == 0;
  if (!done) throw std::runtime_error("cannot give up root's rights");
}

}  // namespace

void ObeyPermissionsIn(const std::function<void()>& body) {
  std::thread([&body] {
    GiveUpRootsRights();
    body();
  }).join();
}

}  // namespace plotvista::test
