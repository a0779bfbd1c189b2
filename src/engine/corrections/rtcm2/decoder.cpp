#include "engine/corrections/rtcm2/decoder.h"

#include <cmath>
#include <utility>

namespace plotvista::engine {
namespace {

/// Times are whole microseconds; the half keeps rounding from deciding at exactly 0.01 s.
constexpr double kSameEpochSeconds = 0.01 + 0.5e-6;

template <typename Record>
std::optional<double> TimeOfMeasurement(const Record& record) {
  if constexpr (Rtcm23MeasurementRecord<Record>) return record.timeOfMeasurement;
  return std::nullopt;
}

template <typename Record>
bool IsGlonassMeasurement(const Record& record) {
  if constexpr (Rtcm23MeasurementRecord<Record>) {
    return !record.satellites.empty() && record.satellites.front().signal.glonass;
  }
  return false;
}

bool EndsEpoch(int type) {
  return type == rtcm2::kCorrections || type == rtcm2::kStation || type == rtcm2::kPartialCorrections;
}

}  // namespace

DecodeStatus RTCM23Decoder::NextHeader() { return Advance(Rtcm23Framer::State::InBody); }

DecodeStatus RTCM23Decoder::DecodeEpoch(RTCM30MessageStore& store) {
  if (state_ != EpochState::Collecting) BeginEpoch(store);
  while (state_ == EpochState::Collecting) {
    if (const DecodeStatus status = Advance(Rtcm23Framer::State::Complete); status != DecodeStatus::Done) return status;
    if (const std::optional<Rtcm23Message> message = DecodeMessage()) Collect(*message, store);
  }
  return DecodeStatus::Done;
}

DecodeStatus RTCM23Decoder::Advance(Rtcm23Framer::State goal) {
  while (true) {
    const Rtcm23Framer::State reached = framer_.FrameStep();
    if (reached != Rtcm23Framer::State::Searching) searched_ = 0;
    if (reached >= goal) return DecodeStatus::Done;
    if (searched_ == kRtcmSearchLimit) return GiveUp();
    if (stream_.Ahead().empty()) return DecodeStatus::NeedInput;

    const std::uint8_t byte = stream_.Ahead().front();
    stream_.Skip(1);
    ++searched_;
    if (filter_.Step(byte)) framer_.AddByte(byte);
  }
}

DecodeStatus RTCM23Decoder::GiveUp() {
  stream_.Rewind(std::exchange(searched_, 0));
  filter_ = {};
  framer_ = {};
  return DecodeStatus::WrongFormat;
}

std::optional<Rtcm23Message> RTCM23Decoder::DecodeMessage() {
  std::optional<Rtcm23Message> message = reader_.Read(framer_.Header(), framer_.Body());
  if (message) {
    framer_.KeepRest();
  } else {
    framer_.Resync();
  }
  return message;
}

void RTCM23Decoder::BeginEpoch(RTCM30MessageStore& store) {
  if (state_ == EpochState::NeverDecoded) store.Clear23();
  log_.EngineLogRtcm("\n\nStart decode epoch:");
  state_ = EpochState::Collecting;
  if (const std::optional<Rtcm23Message> opening = std::exchange(held_, std::nullopt)) {
    epochTime_.reset();
    Collect(*opening, store);
  }
}

void RTCM23Decoder::Collect(const Rtcm23Message& message, RTCM30MessageStore& store) {
  timeOffset_ = std::visit([](const auto& record) { return TimeOfMeasurement(record); }, message).value_or(timeOffset_);
  if (std::visit([](const auto& record) { return IsGlonassMeasurement(record); }, message)) return;

  const Rtcm23Header& header = HeaderOf(message);
  const double time = header.zCount + timeOffset_;
  if (!epochTime_) epochTime_ = time;
  if (std::abs(time - *epochTime_) > kSameEpochSeconds) {
    held_ = message;
    state_ = EpochState::EndedByNextEpoch;
    return;
  }
  store.Put23(message);
  if (EndsEpoch(header.type)) state_ = EpochState::EndedByMessage;
}

}  // namespace plotvista::engine
