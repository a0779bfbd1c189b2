#include "mapstore/config/scale_levels.h"

#include <algorithm>

namespace plotvista {

int ScaleLevels::FindLevel(double scale) {
  for (int level = 1; level < kLastLevel; ++level) {
    if (scale <= (kScales[level] + kScales[level + 1]) / 2) return level;
  }
  const double lastStep = kScales[kLastLevel] - kScales[kLastLevel - 1];
  return scale > kScales[kLastLevel] + lastStep / 2 ? kBeyondLastLevel : kLastLevel;
}

void ScaleLevels::SetCurrentLevel(int level) { current_ = level == 0 ? 1 : std::min(level, kLastLevel); }

}  // namespace plotvista
