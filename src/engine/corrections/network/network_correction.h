#pragma once

#include <optional>

namespace plotvista::engine {

/// How much one satellite's errors at the rover differ from those at the base, in metres, as far as a reference network
/// tells.
struct NetworkCorrection {
  std::optional<double> ionospheric;
  std::optional<double> geometric;  ///< Orbit and troposphere.
};

}  // namespace plotvista::engine
