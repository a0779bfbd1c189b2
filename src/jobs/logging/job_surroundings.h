#pragma once

#include <optional>

#include "platform/files/volumes.h"

namespace plotvista {

/// What the open job needs of the rest of the program. Main thread only.
class JobSurroundings {
 public:
  virtual ~JobSurroundings() = default;

  /// A job in post-processing mode records raw data while its file is open. Neither does harm when repeated, and
  /// a recording that others need goes on.
  virtual void StartRawDataSession() = 0;
  virtual void StopRawDataSession() = 0;
  /// Whether what it has recorded is on that storage medium, to which the recording moves. Never asked with the global
  /// data lock held.
  virtual bool SecureRawData(Volume volume) = 0;
  /// The epochs of the open session, or nothing while it cannot get any. Never asked with the global data lock held.
  virtual std::optional<int> RecordedEpochs() const = 0;

  /// Metres from the ground up to the antenna. Asked with the global data lock held.
  virtual double AntennaVerticalHeight() const = 0;
};

}  // namespace plotvista
