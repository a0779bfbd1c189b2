#include "mapstore/recorddb/db_page_cache.h"

#include <utility>

namespace plotvista {

const Bytes* DbPageCache::Find(Key key) {
  for (Entry& entry : entries_) {
    if (entry.key == key) {
      entry.referenced = true;
      return &entry.page;
    }
  }
  return nullptr;
}

const Bytes& DbPageCache::Store(Key key, Bytes& page) {
  Entry& entry = ChooseVictim();
  entry.key = key;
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
