#pragma once

#include "engine/common/records/dgps_corrections.h"
#include "engine/corrections/rtcm2/messages.h"

namespace plotvista::engine {

/// Whether every field of the header is within its range. Type 1 and type 9 corrections are only taken when it is.
bool IsSoundHeader(const Rtcm23Header& header);

/// The message's corrections as the position filter takes them. `time` is its Z-count, placed in week and hour.
DgpsCorrectionSet ToDgpsSet(const Rtcm23Corrections& message, GpsTime time);

}  // namespace plotvista::engine
