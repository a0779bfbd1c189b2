#pragma once

#include <string_view>

namespace plotvista {

/// What the open job needs of the rest of the program. All calls but the first two may come with the global data lock
/// held.
class JobSurroundings {
 public:
  virtual ~JobSurroundings() = default;

  /// A job in post-processing mode records raw data while its file is open. Neither does harm when repeated.
  virtual void StartRawDataSession() = 0;
  virtual void StopRawDataSession() = 0;

  /// The fields of a "$PQVWWPL," or "$PQVWRTE," line of the job's waypoint file.
  virtual void ImportWaypoint(std::string_view fields) = 0;
  virtual void ImportRoute(std::string_view fields) = 0;

  /// Metres from the mark up to the external antenna.
  virtual double AntennaVerticalHeight() const = 0;

  /// Features have come, gone or changed their shape. Called on any thread.
  virtual void FeaturesChanged() = 0;
};

}  // namespace plotvista
