#pragma once

#include "receiver/stores/almanac_store.h"

namespace plotvista {

inline constexpr int kBuiltInAlmanacWeek = 1221;

/// A healthy satellite in a nominal orbit, to stand in until the receiver has sent the real almanac. `prn` is 1 to 32.
AlmanacRecord BuiltInAlmanac(int prn);

}  // namespace plotvista
