#include "engine/corrections/rtcm3/decoder.h"

#include <utility>

#include "engine/corrections/rtcm3/message_reader.h"
#include "engine/corrections/rtcm3/transport.h"

namespace plotvista::engine {
namespace {

constexpr int kMaxDamagedFrames = 5;

}  // namespace

DecodeStatus RTCM30Decoder::NextHeader() {
  while (true) {
    switch (FindFrame()) {
      case Search::Found: return DecodeStatus::Done;
      case Search::NeedInput: return DecodeStatus::NeedInput;
      case Search::Damaged: break;
      case Search::Exhausted: RestartSearch(); return DecodeStatus::WrongFormat;
    }
  }
}

DecodeStatus RTCM30Decoder::DecodeEpoch(RTCM30MessageStore& store) {
  if (!epoch_) {
    epoch_.emplace();
    store.Clear30();
    const std::optional<Rtcm3Message> opening = std::exchange(pending_, std::nullopt);
    if (opening && CompletesEpoch(*opening, store)) return EndEpoch();
  }
  while (true) {
    switch (FindFrame()) {
      case Search::Found:
        if (const auto message = DecodeMessage(); message && CompletesEpoch(*message, store)) return EndEpoch();
        break;
      case Search::NeedInput: return DecodeStatus::NeedInput;
      case Search::Damaged:
        if (++epoch_->damagedFrames == kMaxDamagedFrames) return GiveUp();
        break;
      case Search::Exhausted: return GiveUp();
    }
  }
}

RTCM30Decoder::Search RTCM30Decoder::FindFrame() {
  while (searched_ < kRtcmSearchLimit) {
    const ByteSpan ahead = stream_.Ahead();
    if (ahead.empty()) return Search::NeedInput;
    if (ahead.front() != RTCM30Transport::kPreamble) {
      PassByte();
      continue;
    }

    const std::optional<ByteSpan> frame = RTCM30Transport::FrameAt(ahead);
    if (!frame) return Search::NeedInput;
    if (RTCM30Transport::HasCorrectCrc(*frame)) {
      RestartSearch();
      return Search::Found;
    }

    // A long damaged frame holds several bytes that look like a preamble; they are not further damage.
    const bool isNewDamage = searched_ >= damagedUntil_;
    if (isNewDamage) damagedUntil_ = searched_ + frame->size();
    PassByte();
    if (isNewDamage) return Search::Damaged;
  }
  return Search::Exhausted;
}

void RTCM30Decoder::PassByte() {
  stream_.Skip(1);
  ++searched_;
}

void RTCM30Decoder::RestartSearch() { searched_ = damagedUntil_ = 0; }

std::optional<Rtcm3Message> RTCM30Decoder::DecodeMessage() {
  const ByteSpan frame = *RTCM30Transport::FrameAt(stream_.Ahead());
  stream_.Skip(frame.size());
  return ReadRtcm3Message(RTCM30Transport::BodyOf(frame));
}

bool RTCM30Decoder::CompletesEpoch(const Rtcm3Message& message, RTCM30MessageStore& store) {
  const auto* observations = std::get_if<Rtcm3Observations>(&message);
  if (!observations) {
    store.Put30(message);
    return false;
  }
  // Other systems' satellites are not used, but their message may be the last that the GPS message has announced.
  if (!observations->IsGps()) return epoch_->stationId == observations->stationId && !observations->synchronous;
  if (epoch_->timeMs && *epoch_->timeMs != observations->timeMs) {
    pending_ = message;
    return true;
  }
  epoch_->timeMs = observations->timeMs;
  epoch_->stationId = observations->stationId;
  store.Put30(message);
  return !observations->synchronous;
}

DecodeStatus RTCM30Decoder::EndEpoch() {
  epoch_.reset();
  return DecodeStatus::Done;
}

DecodeStatus RTCM30Decoder::GiveUp() {
  stream_.Rewind(searched_);
  RestartSearch();
  epoch_.reset();
  return DecodeStatus::WrongFormat;
}

}  // namespace plotvista::engine
