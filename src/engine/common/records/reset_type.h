#pragma once

namespace plotvista::engine {

/// How much of the RTK core starts afresh. The numbers appear in the log.
enum class ResetType {
  PositionAndAmbiguities = 2,
  WholeRtk = 7,  ///< The filter, the baseline and the hardware-bias calibration.
  Soft = 8,      ///< Keeps the position.
  WholeFilter = 9,
};

}  // namespace plotvista::engine
