#pragma once

#include <optional>

#include "base/bytes.h"
#include "engine/corrections/rtcm3/messages.h"

namespace plotvista::engine {

/// Decodes the body of a frame: 1001 to 1012, 1014 to 1017, and the header of multiple signal messages. Nothing for any
/// other message, and for one that is shorter than its own counts say.
std::optional<Rtcm3Message> ReadRtcm3Message(ByteSpan body);

}  // namespace plotvista::engine
