#pragma once

#include <cstdint>

#include "platform/time/clock.h"

namespace plotvista {

// The values of both are the codes in the settings and the registry.
enum class Parity : std::uint8_t { None, Odd, Even, Mark, Space };
/// Linux sends one and a half stop bits as one.
enum class StopBits : std::uint8_t { One, OneAndAHalf, Two };

struct LineSettings {
  int baudRate = 9600;
  Parity parity = Parity::None;
  StopBits stopBits = StopBits::OneAndAHalf;
  int dataBits = 8;

  bool operator==(const LineSettings&) const = default;
};

/// How long the line takes for one character, with its start, parity and stop bits.
constexpr Duration CharacterTime(const LineSettings& settings) {
  const int parityBits = settings.parity == Parity::None ? 0 : 1;
  const int stopBits = settings.stopBits == StopBits::Two ? 2 : 1;
  return Duration(std::chrono::seconds(1)) * (1 + settings.dataBits + parityBits + stopBits) / settings.baudRate;
}

}  // namespace plotvista
