#pragma once

#include <span>
#include <string>

#include "base/bytes.h"
#include "base/result.h"

namespace plotvista::mkmap {

struct Member {
  std::string name;  ///< Up to 8 characters, and up to 6 more after a dot.
  Bytes content;
};

/// A map container of 1 to 299 members whose names differ in more than case.
Result<Bytes> EncodeContainer(std::span<const Member> members);

}  // namespace plotvista::mkmap
