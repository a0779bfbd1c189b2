#include "tools/sky/receiver_encoder.h"

#include <algorithm>

#include "base/angles.h"

namespace plotvista::sky {
namespace {

using namespace std::chrono_literals;

constexpr Millis kRepeatInterval = 1min;
constexpr double kKilometresPerHour = 3.6;  // for 1 m/s
/// A speed of 0 tells the application that the antenna stands still, so no other is rounded down to it.
constexpr double kLeastSpeed = 0.1;  // km/h

template <typename Integer>
Integer Saturate(double value) {
  using Limits = std::numeric_limits<Integer>;
  return static_cast<Integer>(std::clamp<double>(std::round(value), Limits::min(), Limits::max()));
}

Instant ToUtcScale(Instant time) { return time - LeapSecondsAt(time); }
double UtcSecondsOfDay(Instant time) { return InSeconds(ToUtcScale(time).time_since_epoch() % 24h); }

ZdaMessage ComposeZda(Instant time) {
  return {ToGpsCalendar(ToUtcScale(time)), InSeconds(time.time_since_epoch() % 1s)};
}

void AddSolution(EpochMessages& messages, const Epoch& epoch, Ecef position, const Dilution& dilution) {
  const Horizon horizon(position);
  const Ecef velocity = epoch.velocity.value_or(Ecef{});
  const Enu local = horizon.ToLocal(velocity);
  const bool standing = epoch.velocity == Ecef{};

  PosMessage& pos = *messages.pos;
  pos.latitude = ToDegrees(horizon.Place().latitude);
  pos.longitude = ToDegrees(horizon.Place().longitude);
  pos.altitude = horizon.Place().height;
  pos.course = standing ? 0 : ToDegrees(WrapToTwoPi(std::atan2(local.east, local.north)));
  pos.speed = standing ? 0 : std::max(kLeastSpeed, kKilometresPerHour * std::hypot(local.east, local.north));
  pos.verticalVelocity = local.up;
  pos.pdop = dilution.position;
  pos.hdop = dilution.horizontal;
  pos.vdop = dilution.vertical;
  pos.tdop = dilution.time;

  PbnMessage& pbn = *messages.pbn;
  pbn.position = {position.x, position.y, position.z};
  pbn.velocity = {static_cast<float>(velocity.x), static_cast<float>(velocity.y), static_cast<float>(velocity.z)};
  pbn.pdop = Saturate<std::uint16_t>(100 * dilution.position);
}

/// Old recordings have no strength, or one on a scale of their own; they get that of an open sky.
double StrengthOf(const Signal& signal, double elevation) {
  const bool inDecibelHertz = signal.strength >= 10 && signal.strength <= 65;
  return inDecibelHertz ? signal.strength : 38 + 12 * std::sin(elevation);
}

SignalMeasurement ComposeSignal(const Signal& signal, double elevation, std::optional<Millis> lockTime) {
  SignalMeasurement measurement{.goodBad = kMeasurementUsed,
                                .signalToNoise = Saturate<std::uint8_t>(StrengthOf(signal, elevation)),
                                .fullPhase = signal.phase,
                                .rawRange = signal.code / kSpeedOfLight,
                                .doppler = Saturate<std::int32_t>(signal.doppler / kDopplerUnitHertz),
                                .smoothing = {Saturate<std::uint8_t>(InSeconds(lockTime.value_or(0s)))}};
  measurement.warning.Set(SignalWarning::LossOfLock, lockTime == 0s);
  measurement.warning.Set(SignalWarning::QuestionablePhase, signal.halfCycleOpen);
  return measurement;
}

}  // namespace

Bytes EpochMessages::Encode() const {
  Bytes stream;
  const auto addText = [&stream](const auto& message) {
    std::ranges::copy(EncodeTextMessage(message), std::back_inserter(stream));
  };
  if (zda) addText(*zda);
  if (pos) addText(*pos);
  for (const McaMessage& message : mca) AppendBinaryMessage(stream, message);
  for (const MpcMessage& message : mpc) AppendBinaryMessage(stream, message);
  if (pbn) AppendBinaryMessage(stream, *pbn);
  for (const SnvMessage& message : snv) AppendBinaryMessage(stream, message);
  if (ion) AppendBinaryMessage(stream, *ion);
  if (sbaInf) addText(*sbaInf);
  for (const SbaDatMessage& message : sbaDat) addText(message);
  return stream;
}

EpochMessages ReceiverEncoder::Compose(const Epoch& epoch, const Navigation& navigation,
                                       std::span<const SbasMessage> sbasMessages) {
  const std::optional<Ecef> position =
      epoch.position ? epoch.position : LocateRoughly(epoch, navigation, lastPosition_);
  lastPosition_ = position.value_or(Ecef{});
  std::vector<SeenSatellite> satellites = SortByElevation(epoch, navigation, position);
  if (satellites.size() > kReceiverChannelCount) satellites.resize(kReceiverChannelCount);
  std::ranges::sort(satellites, {}, [](const SeenSatellite& satellite) { return satellite.observation.prn; });
  AssignChannels(satellites);

  Epoch tracked{epoch.time};
  for (const SeenSatellite& satellite : satellites) tracked.observations.push_back(satellite.observation);
  locks_.Update(tracked);

  EpochMessages messages;
  messages.zda = ComposeZda(epoch.time);
  messages.pos = PosMessage{.utcSecondsOfDay = UtcSecondsOfDay(epoch.time)};
  messages.pbn = PbnMessage{.millisecondsOfWeek = MillisecondsOfWeek(epoch.time), .siteName = {'?', '?', '?', '?'}};
  if (const std::optional<Dilution> dilution = ComputeDilution(satellites)) {
    messages.pos->satelliteCount = static_cast<int>(satellites.size());
    AddSolution(messages, epoch, *position, *dilution);
  }
  AddMeasurements(messages, epoch.time, satellites);

  const bool repeat = epoch.time >= nextRepeat_;
  if (repeat) {
    nextRepeat_ = epoch.time + kRepeatInterval;
    sent_ = {};
    messages.ion = ToIonMessage(navigation, epoch.time);
  }
  AddEphemerides(messages, tracked, navigation, repeat ? position : std::nullopt);
  AddSbas(messages, epoch.time, sbasMessages);
  if (repeat && sbasInUse_.count > 0) messages.sbaInf = sbasInUse_;
  lastTime_ = epoch.time;
  return messages;
}

void ReceiverEncoder::AssignChannels(std::span<const SeenSatellite> satellites) {
  const auto prnOf = [](const SeenSatellite& satellite) { return satellite.observation.prn; };
  for (int& prn : channelPrns_) {
    if (std::ranges::count(satellites, prn, prnOf) == 0) prn = 0;
  }
  for (const SeenSatellite& satellite : satellites) {
    if (std::ranges::count(channelPrns_, prnOf(satellite)) == 0) *std::ranges::find(channelPrns_, 0) = prnOf(satellite);
  }
}

void ReceiverEncoder::AddMeasurements(EpochMessages& messages, Instant time,
                                      std::span<const SeenSatellite> satellites) const {
  const bool withL2 = std::ranges::any_of(satellites, [](const auto& seen) { return seen.observation.l2.has_value(); });
  const int tag = MillisecondsOfWeek(time) % kSequencePeriodMilliseconds / kSequenceTagMilliseconds;
  std::size_t remaining = satellites.size();
  for (const auto& [observation, direction] : satellites) {
    const auto [elevation, azimuth] = direction.value_or(LookAngles{});
    const auto channel = std::ranges::find(channelPrns_, observation.prn) - channelPrns_.begin() + 1;
    const MeasurementHeader header{.sequenceTag = static_cast<std::uint16_t>(tag),
                                   .remaining = static_cast<std::uint8_t>(--remaining),
                                   .satellite = static_cast<std::uint8_t>(observation.prn),
                                   .elevation = Saturate<std::uint8_t>(ToDegrees(elevation)),
                                   .halfAzimuth = static_cast<std::uint8_t>(std::lround(ToDegrees(azimuth) / 2) % 180),
                                   .channel = static_cast<std::uint8_t>(channel)};
    const std::optional<Millis> lockTime = locks_.LockTime(observation.prn);
    const SignalMeasurement l1 = ComposeSignal(observation.l1, elevation, lockTime);
    if (withL2) {
      const auto l2 = observation.l2 ? ComposeSignal(*observation.l2, elevation, lockTime) : SignalMeasurement{};
      messages.mpc.push_back({header, {l1, l1, l2}});
    } else {
      messages.mca.push_back({header, l1});
    }
  }
}

/// For the satellites that are tracked and, given a position, those above its horizon. Looking there once a minute is
/// enough for a rising one to have its ephemeris before its first epoch.
void ReceiverEncoder::AddEphemerides(EpochMessages& messages, const Epoch& epoch, const Navigation& navigation,
                                     std::optional<Ecef> position) {
  const Horizon horizon(position.value_or(Ecef{}));
  for (int prn = 1; prn <= kGpsSatelliteCount; ++prn) {
    const bool tracked = std::ranges::count(epoch.observations, prn, &Observation::prn) > 0;
    const Ephemeris* ephemeris = tracked || position ? navigation.Find(prn, epoch.time) : nullptr;
    if (!ephemeris || sent_[prn - 1] == std::pair(ephemeris->toe, ephemeris->iode)) continue;
    if (!tracked && !(horizon.LookAt(ComputeSatellite(*ephemeris, epoch.time).position).elevation > 0)) continue;
    sent_[prn - 1] = {ephemeris->toe, ephemeris->iode};
    messages.snv.push_back(ToSnvMessage(*ephemeris, epoch.time));
  }
}

/// The receiver has two SBAS channels, which go to the first two satellites that it hears.
void ReceiverEncoder::AddSbas(EpochMessages& messages, Instant time, std::span<const SbasMessage> sbasMessages) {
  const auto after = [&](Instant limit) {
    return std::ranges::upper_bound(sbasMessages, limit, {}, &SbasMessage::time);
  };
  for (const SbasMessage& message : std::span(after(std::min(time, lastTime_.value_or(time - 2s))), after(time))) {
    if (std::ranges::count(sbasInUse_.prns, message.prn) == 0) {
      if (sbasInUse_.count == std::ssize(sbasInUse_.prns)) continue;
      sbasInUse_.prns[sbasInUse_.count++] = message.prn;
      messages.sbaInf = sbasInUse_;
    }
    messages.sbaDat.push_back(
        {message.prn, static_cast<int>(UtcSecondsOfDay(message.time)), message.Type(), message.bits});
  }
}

}  // namespace plotvista::sky
