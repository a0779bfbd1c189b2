#include "engine/corrections/message_store.h"

#include <algorithm>
#include <span>
#include <utility>

namespace plotvista::engine {
namespace {

/// The place of `kind` among `places`, which are in the order of `kept`; null for a kind that is not kept.
template <typename Places>
auto* PlaceOf(int kind, std::span<const int> kept, Places& places) {
  const auto found = std::ranges::find(kept, kind);
  return found == kept.end() ? nullptr : &places[found - kept.begin()];
}

template <typename Places>
std::optional<int> FirstPending(std::span<const int> kept, const Places& places) {
  for (std::size_t i = 0; i < kept.size(); ++i) {
    if (places[i]) return kept[i];
  }
  return std::nullopt;
}

void PassOn(const Rtcm3Message& message, NetworkMessageSink& network) {
  switch (MessageNumber(message)) {
    case rtcm3::kAuxStation: return network.AddNetworkAuxStation(std::get<Rtcm3AuxStation>(message));
    case rtcm3::kNetworkIono: return network.AddNetworkIono(std::get<Rtcm3NetworkCorrections>(message));
    case rtcm3::kNetworkGeometric: return network.AddNetworkGeometric(std::get<Rtcm3NetworkCorrections>(message));
    case rtcm3::kNetworkCombined: return network.AddNetworkCombined(std::get<Rtcm3NetworkCorrections>(message));
  }
}

template <typename Record>
bool IsOfUse(const Record& record) {
  if (record.header.health == rtcm2::kNotWorking) return false;
  if constexpr (Rtcm23MeasurementRecord<Record>) return record.frequency == rtcm2::kL1;
  return !std::is_same_v<Record, Rtcm23OtherMessage>;
}

}  // namespace

void RTCM30MessageStore::Put30(const Rtcm3Message& message) {
  if (auto* place = PlaceOf(MessageNumber(message), kKept30, waiting30_)) {
    *place = message;
  } else if (network_) {
    PassOn(message, *network_);
  }
}

std::optional<Rtcm3Message> RTCM30MessageStore::Take30(int number) {
  auto* place = PlaceOf(number, kKept30, waiting30_);
  return place ? std::exchange(*place, std::nullopt) : std::nullopt;
}

std::optional<int> RTCM30MessageStore::FirstPending30() const { return FirstPending(kKept30, waiting30_); }

void RTCM30MessageStore::Clear30() { std::ranges::fill(waiting30_, std::nullopt); }

void RTCM30MessageStore::Put23(const Rtcm23Message& message) {
  auto* place = PlaceOf(HeaderOf(message).type, kKept23, waiting23_);
  if (place && std::visit([](const auto& record) { return IsOfUse(record); }, message)) *place = message;
}

std::optional<Rtcm23Message> RTCM30MessageStore::Take23(int type) {
  auto* place = PlaceOf(type, kKept23, waiting23_);
  return place ? std::exchange(*place, std::nullopt) : std::nullopt;
}

std::optional<int> RTCM30MessageStore::FirstPending23() const { return FirstPending(kKept23, waiting23_); }

void RTCM30MessageStore::Clear23() { std::ranges::fill(waiting23_, std::nullopt); }

}  // namespace plotvista::engine
