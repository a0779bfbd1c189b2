#pragma once

#include <array>
#include <cstdint>

namespace plotvista {

/// A pixel's colour: 5 bits of red (the highest), 6 of green and 5 of blue.
struct Colour {
  std::uint16_t bits = 0;

  /// Components are 0 to 255, here and below.
  static constexpr Colour Rgb(int red, int green, int blue) {
    return {static_cast<std::uint16_t>((red >> 3) << 11 | (green >> 2) << 5 | blue >> 3)};
  }

  constexpr int Red() const { return (bits >> 11) * 255 / 31; }
  constexpr int Green() const { return (bits >> 5 & 63) * 255 / 63; }
  constexpr int Blue() const { return (bits & 31) * 255 / 31; }

  constexpr bool operator==(const Colour&) const = default;
};

/// `over` laid on `under` with an opacity of 0 to 255.
constexpr Colour Blend(Colour under, Colour over, int opacity) {
  const auto mix = [opacity](int a, int b) { return (a * (255 - opacity) + b * opacity) / 255; };
  return Colour::Rgb(mix(under.Red(), over.Red()), mix(under.Green(), over.Green()), mix(under.Blue(), over.Blue()));
}

namespace colour {
inline constexpr Colour White = Colour::Rgb(255, 255, 255);
inline constexpr Colour DarkGrey = Colour::Rgb(105, 105, 105);
inline constexpr Colour Grey = Colour::Rgb(127, 127, 127);
inline constexpr Colour Black = Colour::Rgb(0, 0, 0);
inline constexpr Colour Blue = Colour::Rgb(0, 0, 255);
inline constexpr Colour Green = Colour::Rgb(0, 128, 0);
inline constexpr Colour Cyan = Colour::Rgb(0, 255, 255);
inline constexpr Colour Red = Colour::Rgb(255, 0, 0);
inline constexpr Colour Yellow = Colour::Rgb(255, 255, 0);
inline constexpr Colour PaleYellow = Colour::Rgb(240, 240, 192);
inline constexpr Colour PaleGreen = Colour::Rgb(192, 224, 192);
inline constexpr Colour PaleBlue = Colour::Rgb(160, 224, 240);
inline constexpr Colour Orange = Colour::Rgb(255, 165, 0);
inline constexpr Colour DarkRed = Colour::Rgb(192, 0, 0);
inline constexpr Colour SteelBlue = Colour::Rgb(70, 130, 180);
inline constexpr Colour Magenta = Colour::Rgb(255, 0, 255);
}  // namespace colour

/// The colours by the numbers that files and artwork use for them.
inline constexpr std::array<Colour, 16> kPalette = {
    colour::White,  colour::DarkGrey, colour::Grey,      colour::Black,      colour::Blue,      colour::Green,
    colour::Cyan,   colour::Red,      colour::Yellow,    colour::PaleYellow, colour::PaleGreen, colour::PaleBlue,
    colour::Orange, colour::DarkRed,  colour::SteelBlue, colour::Magenta};

}  // namespace plotvista
