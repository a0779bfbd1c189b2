#pragma once

#include <optional>
#include <variant>

#include "engine/common/log/engine_log.h"
#include "engine/corrections/message_store.h"

namespace plotvista::engine {

/// The waiting RTCM 3 message of this number, whose record is a `Record`.
template <typename Record>
std::optional<Record> Take30(RTCM30MessageStore& store, int number) {
  const std::optional<Rtcm3Message> message = store.Take30(number);
  return message ? std::optional(std::get<Record>(*message)) : std::nullopt;
}

/// The same for an RTCM 2.3 type, which goes to the log if one is given.
template <typename Record>
std::optional<Record> Take23(RTCM30MessageStore& store, int type, EngineLog log = {}) {
  const std::optional<Rtcm23Message> message = store.Take23(type);
  if (!message) return std::nullopt;
  log.EngineLogRtcm("\nServer answer Type is %d", type);
  return std::get<Record>(*message);
}

}  // namespace plotvista::engine
