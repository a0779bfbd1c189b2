#include "mapstore/recorddb/db_page_cache.h"

#include <utility>

namespace plotvista {

const Bytes* DbPageCache::Find(std::uint32_t number) {
  for (Entry& entry : entries_) {
    if (entry.number == number) {
      entry.referenced = true;
      return &entry.page;
    }
  }
  return nullptr;
}

const Bytes& DbPageCache::Store(std::uint32_t number, Bytes& page) {
  Entry& entry = ChooseVictim();
  entry.number = number;
  entry.referenced = true;
  entry.page.swap(page);
  return entry.page;
}

DbPageCache::Entry& DbPageCache::ChooseVictim() {
  while (true) {
    Entry& entry = entries_[hand_];
    hand_ = (hand_ + 1) % entries_.size();
    if (!std::exchange(entry.referenced, false)) return entry;
  }
}

}  // namespace plotvista
