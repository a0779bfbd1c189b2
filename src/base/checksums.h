#pragma once

#include <cstdint>

#include "base/bytes.h"

namespace plotvista {

/// The XOR of all bytes, as in NMEA 0183 sentences.
std::uint8_t XorBytes(ByteSpan bytes);

/// The sum of all bytes; a format keeps as many of its low bits as it needs.
std::uint32_t SumBytes(ByteSpan bytes);

/// The sum of the 16-bit words, modulo 65536. An odd last byte is left out.
std::uint16_t WordSum16(ByteSpan bytes, ByteOrder order);

/// CRC-16 as in XMODEM: polynomial 0x1021, start value 0, most significant bit first.
std::uint16_t Crc16(ByteSpan bytes);

/// CRC-24Q as in RTCM 3 and SBAS: polynomial 0x1864CFB, start value 0, most significant bit first.
std::uint32_t Crc24q(ByteSpan bytes);

}  // namespace plotvista
