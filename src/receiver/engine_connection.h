#pragma once

#include "base/bounded_text.h"
#include "base/bytes.h"

namespace plotvista {

enum class RtkStatus { None, Float, Fixed };

/// What a solution says beyond the fix that is made of it.
struct SolutionQuality {
  RtkStatus rtk = RtkStatus::None;
  double correctionAge = 0;  ///< seconds
  BoundedText<4> baseId;
};

/// The positioning engine as the link's threads see it. They call it at the same time.
class EngineConnection {
 public:
  virtual ~EngineConnection() = default;

  /// Every byte from the receiver, in order, whether or not it belongs to a good message.
  virtual void FeedEngineRoverData(ByteSpan bytes) = 0;
  /// The bytes from the corrections port, while the unit is in a survey mode.
  virtual void FeedEngineBaseData(ByteSpan bytes) = 0;
  virtual void ResetPositionEngine() = 0;
  /// Of the newest solution.
  virtual SolutionQuality LatestSolutionQuality() const = 0;
};

}  // namespace plotvista
