#pragma once

#include <condition_variable>
#include <functional>
#include <optional>
#include <stop_token>

#include "engine/common/records/dgps_corrections.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/common/settings/configuration.h"
#include "engine/common/settings/shared_settings.h"
#include "engine/corrections/message_store.h"
#include "engine/corrections/network/iono_model.h"
#include "engine/corrections/network/network_rtk_store.h"
#include "engine/source/data_source.h"
#include "engine/source/dynamics_estimator.h"
#include "engine/source/epoch_queue.h"
#include "engine/source/sbas_feed.h"
#include "platform/threads/locks.h"
#include "wire/binary_messages.h"

namespace plotvista::engine {

/// Where the engine's two decoders meet its three consumers: the RTK loop, the position filter and the base station.
/// It queues rover and base epochs, and keeps the ephemerides and all kinds of corrections.
///
/// Any thread may call any operation. Each takes the lock that it needs, and none allocates. The object is large: keep
/// it on the heap.
class RawDataSource final : public DataSource, public NetworkMessageSink {
 public:
  /// Gets, for each queued rover epoch, the number of GPS satellites whose pseudorange is impossible. It is called on
  /// the raw decoder's thread, with no lock held.
  using BadCodeHandler = std::function<void(int count)>;

  /// `shared` is told the time of the newest rover and base epochs.
  explicit RawDataSource(EngineSharedSettings& shared, EngineLog log = {}, BadCodeHandler onBadCodes = {});

  /// Takes the allowed SBAS satellites and the tuning of the network interpolation.
  void Configure(const EngineConfiguration& configuration);

  /// The main lock, which its holder may take again: for a caller whose several operations must see one state.
  [[nodiscard]] std::unique_lock<CriticalSection> Lock() const { return std::unique_lock(mutex_); }

  // The raw decoder's side.

  /// Queues the epoch with its week, its satellites' states and its dynamics. A satellite without an ephemeris or below
  /// the horizon stays, without measurements. While the receiver warms up, for as many epochs as it has satellites,
  /// nothing is queued.
  void AddRawData(const RoverRawEpoch& epoch) override;
  /// A GPS ephemeris also tells the week of the epochs that follow.
  void AddEphemeris(const EphemerisRecord& ephemeris) override;
  /// Empty parameters are ignored.
  void SetIonoUtc(const IonoUtcBlock& parameters) override;
  void AddSbasInf(const SbaInfMessage& message) override { sbas_.Select(message); }
  void AddSbasDat(const SbaDatMessage& message) override;

  // The correction decoder's side.

  /// Of the newest rover epoch; while that has no week, of the newest GPS ephemeris message; invalid without either.
  GpsTime GetLastRoverTime() const;
  /// Makes this the current station. A change of station drops the queued base epochs and the area corrections.
  void AddBaseCoord(const Vector3& position, int stationId);
  /// Drops the queued base epochs and the DGPS corrections: they are another station's than the next coordinate.
  void ForgetBaseStation();
  /// An epoch that is empty or not of the current station is dropped.
  void AddBaseData(const BaseEpoch& epoch, int stationId);
  /// `time` is the message's Z-count, placed in its week and hour. A message with an unsound header is dropped.
  void AddType1(const Rtcm23Corrections& message, GpsTime time);
  void AddType9(const Rtcm23Corrections& message, GpsTime time);
  /// The corrections made from a base epoch. An empty set displaces none.
  void AddType1a(const DgpsCorrectionSet& set);
  /// Area corrections, which also make their sender the current station.
  void AddType59(const Rtcm23AreaCorrections& message, GpsTime time, int stationId);
  void AddNetworkAuxStation(const Rtcm3AuxStation& message) override;
  void AddNetworkIono(const Rtcm3NetworkCorrections& message) override { AddNetworkCorrections(message); }
  void AddNetworkGeometric(const Rtcm3NetworkCorrections& message) override { AddNetworkCorrections(message); }
  void AddNetworkCombined(const Rtcm3NetworkCorrections& message) override { AddNetworkCorrections(message); }

  // All consumers.

  /// Whether the reader has something to take: a rover epoch or, for the main reader, a front in both queues.
  bool HasWork(EpochReader reader) const;
  /// Sleeps until it has; false once `stop` is requested. The main reader also waits for the position filter to take
  /// the epoch first, as RTK results are carried forward by its movement. The caller must not hold the main lock.
  bool WaitForWork(EpochReader reader, const std::stop_token& stop) const;

  const EphemerisContainer& Ephemerides() const { return ephemerides_; }
  /// Nothing until the receiver has sent them.
  std::optional<IonoUtcBlock> GetIonoUtc() const;
  /// How the rover moved at an epoch that a reader has taken.
  DynamicsModel GetDynamicsIndex(GpsTime time) const;
  /// Of all rover epochs since the last call, also those that the RTK loop never got.
  DynamicsModel TakeFastestDynamics();

  // The RTK loop, which holds the main lock for one pass. Nothing is copied or dropped while either queue is empty, and
  // a rover and a base epoch only come together when their times are equal.

  /// The earlier of the two fronts' times; while either queue is empty, the last such time.
  GpsTime EarliestFrontTime();
  /// These copy a front if it has the earliest time.
  bool CopyRoverFront(RoverRawEpoch& epoch) const;
  bool CopyBaseFront(BaseEpoch& epoch) const;
  /// Drops the earlier front, or both when they have the same time.
  void PopEarliest();
  void DiscardAll();

  /// Of the current station; -1 before there is one.
  int BaseStationId() const;
  /// Hold the main lock while using these two.
  const NetworkRtkStore& GetNetworkRtkStore() const { return network_; }
  const IonoModel& GetIonoModel() const { return ionoModel_; }

  // The position filter.

  /// Copies the filter's next rover epoch, if there is one.
  bool TakeEpoch(RoverRawEpoch& epoch) { return TakeRover(EpochReader::Filter, epoch); }
  const DgpsCorrections& Dgps() const { return dgps_; }
  /// Once for each epoch.
  SbasResult ComputeSbasCorrections(const SbasRequest& request);
  /// These tell the network corrections where the rover is and how high its satellites stand, in radians. Hold the main
  /// lock around the three, as a new epoch begins without elevations.
  void SetIonoModelEpoch(GpsTime time);
  void SetIonoModelSvValue(SvIndex sv, double elevation);
  void SetRoverPosition(const Vector3& position);

  // The base station.

  /// Copies the base station's next rover epoch, if there is one.
  bool TakeBaseStationEpoch(RoverRawEpoch& epoch) { return TakeRover(EpochReader::BaseStation, epoch); }

 private:
  static constexpr int kNoBaseStation = -1;
  /// Ten seconds of the fastest receiver.
  static constexpr int kRoverSlotCount = 10 * 1000 / kSequenceTagMilliseconds;

  struct RoverRecord {
    RoverRawEpoch epoch;
    DynamicsModel dynamics = DynamicsEstimator::kInitialModel;
  };

  struct FrontTimes {
    GpsTime rover;
    GpsTime base;

    bool RoverIsDue() const { return rover.NotLater(base); }
    bool BaseIsDue() const { return base.NotLater(rover); }
  };

  struct EventCounts {
    PerBand<std::uint8_t> slips;
    PerBand<std::uint8_t> warnings;
  };

  struct CarrierLock {
    double seconds = 0;      ///< The time of week.
    int smoothingCount = 0;  ///< 0: the receiver does not count.
  };

  void NoteRoverTime(const RoverRawEpoch& epoch);
  bool PassesWarmUp(int satelliteCount);
  const RoverRawEpoch& PushRover(const RoverRawEpoch& measured, GpsTime time);
  void LimitRtkDelay(GpsTime now);
  void MarkUntoldLosses(RoverSatMeasurement& satellite, double seconds);
  void CountEvents(RoverSatMeasurement& satellite);
  void EstimateDynamics(RoverRecord& record);
  bool TakeRover(EpochReader reader, RoverRawEpoch& epoch);
  bool FilterHasTakenRtksNext() const;
  std::optional<FrontTimes> Fronts() const;
  void AddNetworkCorrections(const Rtcm3NetworkCorrections& message);
  void LogCorrections(const char* type, GpsTime time, int stationId) const;

  EngineSharedSettings& shared_;
  const EngineLog log_;
  const BadCodeHandler onBadCodes_;

  // These have locks of their own, which may be taken while the main lock is held, never the other way round.
  EphemerisContainer ephemerides_;
  DgpsCorrections dgps_;
  SbasFeed sbas_;

  mutable CriticalSection mutex_;
  mutable std::condition_variable_any queued_;
  EpochQueue<RoverRecord, kRoverSlotCount> roverQueue_;
  EpochQueue<BaseEpoch> baseQueue_;
  GpsTime referenceTime_{-1, -1};  ///< Gives epochs their week.
  GpsTime earliestFrontTime_;
  IonoUtcBlock ionoUtc_;

  double lastRoverSeconds_ = -1;
  int warmUpCount_ = 1;                  ///< 0 once the warm-up is over.
  SvArray<PerBand<CarrierLock>> locks_;  ///< As last measured.
  SvArray<EventCounts> eventCounts_;
  DynamicsEstimator dynamics_;
  DynamicsModel fastestDynamics_ = DynamicsModel::Static;  ///< Since it was last taken.

  int baseStationId_ = kNoBaseStation;
  IonoModel ionoModel_;
  NetworkRtkStore network_;
};

}  // namespace plotvista::engine
