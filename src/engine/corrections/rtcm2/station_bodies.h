#pragma once

#include "engine/corrections/bits/bit_fields.h"
#include "engine/corrections/rtcm2/messages.h"

// The RTCM 2.3 bodies that describe the station. A body that is too short for its fields fails the reader.

namespace plotvista::engine::rtcm2 {

Rtcm23Station ReadStationBody(const Rtcm23Header& header, BitReader& in);
Rtcm23Text ReadTextBody(const Rtcm23Header& header, BitReader& in);
Rtcm23StationOffsets ReadStationOffsetsBody(const Rtcm23Header& header, BitReader& in);
Rtcm23Antenna ReadAntennaBody(const Rtcm23Header& header, BitReader& in);
Rtcm23ReferencePoint ReadReferencePointBody(const Rtcm23Header& header, BitReader& in);

}  // namespace plotvista::engine::rtcm2
