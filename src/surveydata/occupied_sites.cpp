#include "surveydata/occupied_sites.h"

#include <utility>

#include "surveydata/control_points.h"
#include "surveydata/site_id.h"

namespace plotvista {

void OccupiedSites::Clear() {
  const std::lock_guard lock(mutex_);
  ids_.clear();
}

std::string OccupiedSites::Add(std::string id, int count) {
  {
    const std::lock_guard lock(mutex_);
    for (; count > 0; --count) {
      ids_.insert(id);
      id = AdvanceSurveyPointName(id);
    }
  }
  return FindFree(std::move(id));
}

std::string OccupiedSites::FindFree(std::string id) const {
  const std::lock_guard lock(mutex_);
  id = SkipControlPoints(std::move(id));
  // "????" has none after it, and a long line may have used up all.
  for (std::size_t left = ids_.size(); left > 0 && ids_.contains(id); --left) {
    id = AdvanceSurveyPointName(id);
    if (!ids_.contains(id)) id = SkipControlPoints(std::move(id));
  }
  return id;
}

}  // namespace plotvista
