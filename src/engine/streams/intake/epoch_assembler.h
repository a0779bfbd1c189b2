#pragma once

#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/common/settings/extra_params.h"
#include "engine/corrections/message_store.h"

namespace plotvista::engine {

/// What the codes and carriers of an assembled epoch are.
enum class BaseValues {
  Ranges,
  RangesWithinMillisecond,  ///< Messages 1001 and 1003 leave out the whole light-milliseconds.
  Residuals,                ///< Observed minus computed already: types 20 and 21.
};

struct AssembledEpoch {
  BaseEpoch epoch;
  int stationId = 0;
  BaseValues values = BaseValues::Ranges;
};

/// Makes a base epoch of the L1 observations of GPS and SBAS, at most 14 satellites, from whichever messages a station
/// sends. It follows each carrier's continuity from epoch to epoch.
class EpochAssembler {
 public:
  EpochAssembler(const ExtraParams& extra, EngineLog log);

  /// Takes the store's observation messages. Of several kinds the last in the order 18/19, 20/21, 1001 to 1004 counts.
  /// Those of another station than `stationId` are dropped, and so is all while `roverTime`, at which they came, is not
  /// valid.
  std::optional<AssembledEpoch> AssembleEpoch(RTCM30MessageStore& store, GpsTime roverTime, int stationId);
  /// The station has lost every carrier before the epoch, the last one assembled, and has not told so.
  void CountLossOfAll(BaseEpoch& epoch);

 private:
  struct Continuity {
    std::uint8_t slipCount = 0;
    int lock = 0;                ///< The last RTCM 3 lock time,
    std::optional<WeekMs> time;  ///< and when it was measured.
  };

  /// A type 18 phase as it was before its field rolled over.
  struct Unwrapping {
    std::optional<int> lossOfContinuity;
    double lastPhase = 0;
    double offset = 0;
  };

  void UnwrapType18Phases(Rtcm23CarrierPhases& phases);
  template <typename Carriers, typename Codes>
  std::optional<AssembledEpoch> BuildEpochFromRtcm23(const std::optional<Carriers>& carriers,
                                                     const std::optional<Codes>& codes, GpsTime roverTime,
                                                     int stationId);
  template <typename Codes>
  BaseEpoch EpochOfCodes(const Codes& codes) const;
  template <typename Carriers>
  BaseEpoch EpochOfCarriers(const Carriers& carriers, const std::optional<BaseEpoch>& withCodes);
  AssembledEpoch BuildEpochFromRtcm3(const Rtcm3Observations& message);
  bool MeasuresLockTimes(const Rtcm3Observations& message);
  BaseSatellite NewRecord(SvIndex sv) const;
  void NoteSlipCount(BaseSatellite& record, int count);

  EngineLog log_;
  PerBand<std::uint8_t> lockIndicators_;
  SvArray<Continuity> continuity_;
  int untoldLosses_ = 0;   ///< What losses of all carriers add to the counts of RTCM 2.3.
  int commonLock_ = 0;     ///< The RTCM 3 lock time that all satellites had,
  int messagesAlike_ = 0;  ///< in so many messages in a row.
  SvArray<Unwrapping> unwrapping_;
};

}  // namespace plotvista::engine
