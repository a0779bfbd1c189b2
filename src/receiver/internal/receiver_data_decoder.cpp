#include "receiver/internal/receiver_data_decoder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "platform/beeper.h"
#include "platform/threads/locks.h"
#include "platform/time/device_clock.h"
#include "platform/time/gps_time_base.h"
#include "receiver/internal/no_position.h"
#include "receiver/internal/receiver_requests.h"
#include "receiver/stores/almanac_store.h"
#include "receiver/stores/ephemeris_store.h"
#include "wire/text_messages.h"

namespace plotvista {
namespace {

/// A receiver that has not heard a satellite yet reports an earlier date.
constexpr int kFirstCredibleYear = 2007;
/// Half a step of a ZDA's time. The nanoseconds of a UTC model must not turn a whole second into the one before.
constexpr double kZdaTolerance = 0.005;

bool HasPosition(const PbnMessage& pbn) {
  return pbn.pdop != 0 || pbn.position != std::array<double, 3>{} || pbn.velocity[0] != 0;
}

/// The engine is up to an epoch behind.
bool EngineHasPosition(WeekTime now) {
  constexpr double kNew = 2;  // Seconds
  const std::optional<FixRecord> fix = GetCurrentFix();
  return fix && HasStatus(Status::PositionAvailable) && now - fix->time < kNew;
}

/// The letters from "A" for the PRNs from 120; beyond those, the receiver's number of the satellite.
std::uint8_t FileIdentifier(const SnwMessage& snw) {
  const int first = snw.prnIndex < kSatelliteRecordCount ? 'A' : kFirstSbasPrn - kSbasPrnOffset;
  return static_cast<std::uint8_t>(first + snw.prnIndex);
}

void PublishChannels(const ChannelStatusTable& channels) {
  const Lock lock = LockGlobalData();
  ReceiverStatus::Instance().record.channels = channels;
  const auto idle = std::ranges::count(channels, ChannelState::Idle, &ChannelRecord::state);
  SetTrackedSatelliteCount(kReceiverChannelCount - static_cast<int>(idle));
}

void PublishSatelliteLists(const ReceiverStatusRecord& satellites) {
  const Lock lock = LockGlobalData();
  ReceiverStatusRecord& published = ReceiverStatus::Instance().record;
  published.gps = satellites.gps;
  published.sbas = satellites.sbas;
}

void PublishSending() {
  const Lock lock = LockGlobalData();
  ReceiverStatus::Instance().sending = true;
}

}  // namespace

ReceiverDataDecoder::ReceiverDataDecoder(ReceiverMessageReader& reader, EngineConnection& engine, RawDataSink& recorder)
    : engine_(engine), recorder_(recorder) {
  using enum ReceiverMessageType;
  using Self = ReceiverDataDecoder;
  constexpr std::pair<ReceiverMessageType, void (Self::*)(const ReceiverMessage&)> kHandlers[] = {
      {Zda, &Self::OnZda}, {Pos, &Self::OnPos}, {Mca, &Self::OnMca}, {Pbn, &Self::OnPbn},
      {Alm, &Self::OnAlm}, {Snv, &Self::OnSnv}, {Snw, &Self::OnSnw}, {Sba, &Self::OnSba},
      {Ion, &Self::OnIon}, {Obi, &Self::OnObi}, {A2d, &Self::OnA2d},
  };
  for (const auto& row : kHandlers) {
    reader.RegisterHandler(row.first, this, [this, handle = row.second](const ReceiverMessage& message) {
      (this->*handle)(message);
      return false;
    });
  }
}

void ReceiverDataDecoder::OnZda(const ReceiverMessage& message) {
  const std::optional<ZdaMessage> zda = ParseZda(message.Text());
  if (!zda || zda->utc.year < kFirstCredibleYear) return;
  const WeekTime gps = UtcToGps(CalendarToGpsTime(zda->utc, zda->fraction)) + kZdaTolerance;
  receiverTime_ = {gps.week, std::floor(gps.seconds)};
  SetGpsTimeBase(*receiverTime_);
}

void ReceiverDataDecoder::OnPos(const ReceiverMessage& message) {
  PublishSending();
  if (!receiverTime_) return;
  if (const PosMessage pos = ParsePos(message.Text()); pos.HasPosition()) {
    standing_ = pos.speed == 0;
  } else {
    SetStationarySince(std::nullopt);
    PublishSatelliteLists({});
  }
  builder_.Begin();
  ResetEngineWhenDue();
}

void ReceiverDataDecoder::ResetEngineWhenDue() {
  const int interval = ReceiverRequests::Instance().engineResetInterval;
  if (interval <= 0) return;
  if (epochsSinceEngineReset_ == 0) {
    engine_.ResetPositionEngine();
    Beep();
  }
  if (++epochsSinceEngineReset_ >= interval) epochsSinceEngineReset_ = 0;
}

void ReceiverDataDecoder::OnMca(const ReceiverMessage& message) {
  const std::optional<McaMessage> mca = ParseBinaryMessage<McaMessage>(message.bytes);
  if (!mca) return;
  builder_.Add(*mca);
  if (builder_.HasAllMeasurements()) PublishChannels(builder_.Satellites().channels);
}

void ReceiverDataDecoder::OnPbn(const ReceiverMessage& message) {
  const std::optional<PbnMessage> pbn = ParseBinaryMessage<PbnMessage>(message.bytes);
  if (!pbn) return;
  const WeekTime time = TimeOfWeekNear(pbn->millisecondsOfWeek / 1000.0, receiverTime_.value_or(GetGpsTime()));
  const bool hasSatellites = builder_.Epoch().measurements.size() >= MeasurementEpoch::kFewestMeasurements;
  // With satellites enough, the engine tells by itself when it has no position either.
  if (!HasPosition(*pbn) && !(hasSatellites && EngineHasPosition(time))) ReportNoPosition(time);
  if (!builder_.Finish(*pbn, time.week)) return;

  // With too few satellites for an epoch, the channels still tell how the search for them is going.
  PublishChannels(builder_.Satellites().channels);
  if (hasSatellites) PublishEpoch();
}

void ReceiverDataDecoder::PublishEpoch() {
  PublishSatelliteLists(builder_.Satellites());
  publishedWeek_ = builder_.Epoch().week;
  UpdateStationarySince();
  KeepSystemClock();
  RecordEpoch();
}

void ReceiverDataDecoder::UpdateStationarySince() const {
  const Lock lock = LockGlobalData();
  if (!standing_) {
    SetStationarySince(std::nullopt);
  } else if (!GetStationarySince()) {
    SetStationarySince(static_cast<int>(GetGpsTime().seconds));
  }
}

/// It runs on the machine's clock, which a network or the user may set at any time.
void ReceiverDataDecoder::KeepSystemClock() const {
  constexpr double kLatestMessage = 5;  // Seconds
  const WeekTime utc = GpsToUtc(*receiverTime_);
  if (HasStatus(Status::SystemClockSet) && std::abs(GetSystemTimeAsGps() - utc) <= kLatestMessage) return;
  SetSystemClockFromGps(utc);
  SetStatus(Status::SystemClockSet);
}

bool ReceiverDataDecoder::IsRecordable() const { return recorder_.IsRecording() && IsExternalAntennaConnected(); }

void ReceiverDataDecoder::RecordEpoch() {
  const MeasurementEpoch& epoch = builder_.Epoch();
  const int interval = ReadSettings(setting::RawDataInterval);
  const int second = epoch.SecondOfWeek();
  const bool isFirstOfSecond = std::exchange(publishedSecond_, second) != second;
  const bool due = IsRecordable() && isFirstOfSecond && interval != 0 && second % interval == 0;
  if (due) {
    const Lock lock = LockGlobalData();
    ReceiverStatus::Instance().obi.recordedSeconds += interval;
  }
  recorder_.RunRecordingCycle(epoch, due);
}

void ReceiverDataDecoder::OnAlm(const ReceiverMessage& message) {
  const AlmMessage alm = ParseAlm(message.Text());
  if (const std::optional<AlmanacRecord> record = ToAlmanacRecord(alm)) StoreAlmanacRecord(*record, alm.prn);
}

void ReceiverDataDecoder::OnSnv(const ReceiverMessage& message) {
  if (const std::optional<SnvMessage> snv = ParseBinaryMessage<SnvMessage>(message.bytes)) StoreEphemeris(*snv);
}

void ReceiverDataDecoder::OnSnw(const ReceiverMessage& message) {
  const std::optional<SnwMessage> snw = ParseBinaryMessage<SnwMessage>(message.bytes);
  if (!snw) return;
  const int week = snw->WeekNear(GetGpsTime().week);
  if (recorder_.IsRecording()) recorder_.RecordReceiverEphemeris(FileIdentifier(*snw), ToFileBlock(*snw, week));
  StoreSatelliteRecord({week, *snw});
}

void ReceiverDataDecoder::OnSba(const ReceiverMessage& message) {
  if (const std::optional<std::string_view> record = SbaDatRecord(message.Text())) {
    RecordMessage("SBAS", AsBytes(*record));
  }
}

void ReceiverDataDecoder::OnIon(const ReceiverMessage& message) {
  const std::optional<IonMessage> ion = ParseBinaryMessage<IonMessage>(message.bytes);
  if (!ion) return;
  // Asked before it has the parameters, a receiver answers with zeros.
  if (ion->leapSeconds > 0) GpsTimeBase::Instance().SetLeapSeconds(ion->leapSeconds);
  RecordMessage("IREC", message.bytes.subspan(kPayloadOffset, MessageKindOf(message.type).PayloadSize()));
}

void ReceiverDataDecoder::RecordMessage(std::string_view tag, ByteSpan payload) {
  if (publishedWeek_ && recorder_.IsRecording()) recorder_.WriteRawReceiverRecord(tag, payload, *publishedWeek_);
}

void ReceiverDataDecoder::OnObi(const ReceiverMessage& message) {
  if (std::exchange(skipNextObi_, false)) return;
  const double range = ParseObi(message.Text()).observationRange;
  const double before = std::exchange(receiverRange_, range);
  if (!IsRecordable()) return;
  const Lock lock = LockGlobalData();
  ReceiverStatus::Instance().obi.observationRange += range < before ? range : range - before;
}

void ReceiverDataDecoder::ResetObiRecord() {
  skipNextObi_ = true;  // It may have left the receiver before the reset arrived.
  receiverRange_ = 0;
  const Lock lock = LockGlobalData();
  ReceiverStatus::Instance().obi = {};
}

void ReceiverDataDecoder::ReportReceiverLost() {
  builder_ = {};
  ReportNoReceiver();
}

void ReceiverDataDecoder::OnA2d(const ReceiverMessage& message) {
  SetExternalAntennaConnected(ParseA2d(message.Text()).antennaState != 0);
}

}  // namespace plotvista
