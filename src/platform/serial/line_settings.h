#pragma once

#include <cstdint>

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

}  // namespace plotvista
