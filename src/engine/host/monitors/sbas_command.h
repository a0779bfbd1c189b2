#pragma once

#include "base/bounded_text.h"

namespace plotvista::engine {

/// How the receiver is to choose its SBAS satellites while the base station names none. The numbers appear in the log.
enum class SbasMode {
  Off,            ///< No commands are proposed at all.
  ByCorrections,  ///< Those that send corrections.
  ByEphemerides,  ///< Those that send an ephemeris.
};

/// A "$DIRAD,SBA" command for the receiver, with its line end.
using SbasCommand = BoundedText<31>;

}  // namespace plotvista::engine
