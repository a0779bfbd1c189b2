#pragma once

#include <mutex>

#include "engine/common/numeric/sv_set.h"
#include "engine/corrections/sbas/sbas_store.h"
#include "wire/text_messages.h"

namespace plotvista::engine {

struct SbasResult {
  SbasCorrections corrections;
  GpsTime lastMessageTime;  ///< Invalid until a message has been taken.
};

/// The data source's SBAS side: the raw decoder feeds the store and the position filter draws on it, under a lock of
/// their own so that neither holds up the epoch queues.
class SbasFeed {
 public:
  /// Only messages of these satellites are taken; an empty set allows all.
  void SetAllowed(SvSet satellites);
  void SetSbasTime(GpsTime time);
  void Select(const SbaInfMessage& message);
  /// The message bears only its UTC time of day: `roverTime` gives it its day.
  void Add(const SbaDatMessage& message, GpsTime roverTime, int leapSeconds);
  SbasResult Compute(const SbasRequest& request, const KlobucharCoefficients& klobuchar);

 private:
  bool IsSbasPrnAllowed(int prn) const;

  std::mutex mutex_;
  SvSet allowed_;
  SbasStore store_;
  GpsTime lastMessageTime_;
};

}  // namespace plotvista::engine
