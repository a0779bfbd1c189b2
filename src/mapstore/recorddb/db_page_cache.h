#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>

#include "base/bytes.h"

namespace plotvista {

/// The eight pages of a file that were used of late. The one to give way is chosen by a second-chance clock.
class DbPageCache {
 public:
  /// Null when the page is not held. A page stays valid until the next `Store`.
  const Bytes* Find(std::uint32_t number);

  /// Takes over the content of `page`, and leaves the buffer of the page that gave way in it for reuse.
  const Bytes& Store(std::uint32_t number, Bytes& page);

 private:
  struct Entry {
    std::optional<std::uint32_t> number;
    bool referenced = false;
    Bytes page;
  };

  Entry& ChooseVictim();

  std::array<Entry, 8> entries_;
  std::size_t hand_ = 0;
};

}  // namespace plotvista
