#pragma once

#include "engine/corrections/bits/bit_fields.h"
#include "engine/corrections/rtcm3/messages.h"

// The bodies of messages 1001 to 1008. Values are rounded to the unit of their field. Signal strengths and the antenna
// height are limited to their field; a difference that does not fit is sent as "not available". Every lock field is
// the indicator.

namespace plotvista::engine {

void WriteRtcm3Message(BitWriter& out, const Rtcm3Observations& message);
void WriteRtcm3Message(BitWriter& out, const Rtcm3Station& message);
void WriteRtcm3Message(BitWriter& out, const Rtcm3Antenna& message);

}  // namespace plotvista::engine
