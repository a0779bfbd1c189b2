#pragma once

#include <mutex>
#include <set>
#include <string>

namespace plotvista {

/// The site IDs that the points of a survey have used up. Any thread may use it.
class OccupiedSites {
 public:
  void Clear();
  /// Uses up `count` IDs from `id` on. Returns the first free one after them.
  std::string Add(std::string id, int count = 1);
  /// `id`, or the first one after it that is free: neither an occupied site nor a control point has it.
  std::string FindFree(std::string id) const;

 private:
  mutable std::mutex mutex_;
  std::set<std::string> ids_;
};

}  // namespace plotvista
