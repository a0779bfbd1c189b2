#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/records/rtk_epoch.h"

namespace plotvista::engine {

/// Remembers two SBAS satellites that the base station observes, so that the rover can be set to track the same. The
/// correction decoder's thread calls it once for each base epoch.
class BaseSbasMonitor {
 public:
  struct Usage {
    static constexpr std::uint32_t kGoneAge = 300;

    std::optional<SvIndex> sv;
    std::uint32_t age = 0;  ///< Solutions since it was last reported.

    bool IsFresh() const { return sv && age < kGoneAge; }
  };

  virtual ~BaseSbasMonitor() = default;
  virtual std::array<Usage, 2> GetSbasUsage() const = 0;
  /// A satellite takes its slot with age 0; nothing leaves the slot as it is.
  virtual void SetBaseDataSbas(std::optional<SvIndex> first, std::optional<SvIndex> second) = 0;
};

/// A satellite that the epoch has again keeps its slot; the other slots go to the epoch's other SBAS satellites.
void ReportBaseSbas(const BaseEpoch& epoch, BaseSbasMonitor& monitor, EngineLog log);

}  // namespace plotvista::engine
