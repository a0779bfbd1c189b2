#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>

#include "base/bytes.h"

namespace plotvista {

/// The eight pages of a database that were used of late. The one to give way is chosen by a second-chance clock.
class DbPageCache {
 public:
  struct Key {
    int file = 0;
    std::uint32_t page = 0;

    bool operator==(const Key&) const = default;
  };

  /// Null when the page is not held. A page stays valid until the next `Store`.
  const Bytes* Find(Key key);

  /// Takes over the content of `page`, and leaves the buffer of the page that gave way in it for reuse.
  const Bytes& Store(Key key, Bytes& page);

 private:
  struct Entry {
    std::optional<Key> key;
    bool referenced = false;
    Bytes page;
  };

  Entry& ChooseVictim();

  std::array<Entry, 8> entries_;
  std::size_t hand_ = 0;
};

}  // namespace plotvista
