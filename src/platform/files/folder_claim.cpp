#include "platform/files/folder_claim.h"

#include <fcntl.h>
#include <sys/file.h>

#include <cerrno>

namespace plotvista {

Result<Descriptor> ClaimFolder(const std::filesystem::path& folder) {
  Descriptor claim(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (!claim) return SystemFailure("open", folder.native());
  if (flock(claim.Get(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
    return Failure{folder.native() + " is in use by another Plotvista Pro"};
  }
  return claim;
}

}  // namespace plotvista
