#pragma once

#include <optional>

#include "engine/corrections/bits/bit_fields.h"
#include "engine/corrections/rtcm2/messages.h"

// The RTCM 2.3 bodies that have an entry for each satellite. Each reads as many entries as the body holds.

namespace plotvista::engine::rtcm2 {

Rtcm23Corrections ReadCorrectionsBody(const Rtcm23Header& header, BitReader& in);

/// `in` stands behind the identifier.
Rtcm23AreaCorrections ReadAreaCorrectionsBody(const Rtcm23Header& header, BitReader& in);

/// These give nothing when the body ends within an entry or the time of measurement is above 0.6 s.
std::optional<Rtcm23CarrierPhases> ReadCarrierPhasesBody(const Rtcm23Header& header, BitReader& in);
std::optional<Rtcm23Pseudoranges> ReadPseudorangesBody(const Rtcm23Header& header, BitReader& in);
std::optional<Rtcm23CarrierCorrections> ReadCarrierCorrectionsBody(const Rtcm23Header& header, BitReader& in);
std::optional<Rtcm23PseudorangeCorrections> ReadPseudorangeCorrectionsBody(const Rtcm23Header& header, BitReader& in);

}  // namespace plotvista::engine::rtcm2
