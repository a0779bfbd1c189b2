#include "platform/descriptor.h"

#include <unistd.h>

#include <cerrno>
#include <string>
#include <system_error>

namespace plotvista {

Descriptor& Descriptor::operator=(Descriptor&& other) noexcept {
  const Descriptor former(std::exchange(number_, std::exchange(other.number_, -1)));
  return *this;
}

bool Descriptor::Close() { return number_ < 0 || close(std::exchange(number_, -1)) == 0; }

Failure SystemFailure(std::string_view action, std::string_view subject) {
  const std::string reason = std::generic_category().message(errno);
  return {"cannot " + std::string(action) + " " + std::string(subject) + ": " + reason};
}

}  // namespace plotvista
