#include "platform/display/window_layout.h"

#include <algorithm>

namespace plotvista {
namespace {

/// On a desktop with room for more, which no tablet has, the window leaves the rest to others.
constexpr int kLargestFirstScale = 6;
/// What the window's frame takes, and panels that the desktop has not told of, as on Wayland.
constexpr int kRoomForDesktop = 72;

/// A row or column of the enlarged picture: `weight` of the picture's row or column `index`, and the rest to
/// `kWholeWeight` of the one before.
struct Mixture {
  int index;
  std::uint32_t weight;
};
constexpr std::uint32_t kWholeWeight = 256;

/// By how much of each the place covers when `size` rows are spread over `enlargedSize`.
Mixture MixtureAt(int place, int size, int enlargedSize) {
  const int end = (place + 1) * size;
  const int index = (end - 1) / enlargedSize;
  const int covered = std::min(end - index * enlargedSize, size);
  return {index, kWholeWeight * covered / size};
}

constexpr std::uint32_t Mix(std::uint32_t before, std::uint32_t colour, std::uint32_t weight) {
  constexpr std::uint32_t kRedAndBlue = 0xFF00FF;
  constexpr std::uint32_t kGreen = 0x00FF00;
  const auto mixed = [&](std::uint32_t part) {
    return ((before & part) * (kWholeWeight - weight) + (colour & part) * weight) / kWholeWeight & part;
  };
  return mixed(kRedAndBlue) | mixed(kGreen);
}

std::uint32_t ToRgb(Colour colour) {
  return static_cast<std::uint32_t>(colour.Red() << 16 | colour.Green() << 8 | colour.Blue());
}

}  // namespace

WindowLayout::WindowLayout(std::span<const Keypad> keypads, int windowWidth, int windowHeight) {
  for (const Keypad& keypad : keypads) {
    const int width = keypad.Face().Width();
    const int height = keypad.Face().Height();
    const bool fillsWidth = windowWidth * height < windowHeight * width;
    const Rect place = Rect::At({0, 0}, windowWidth, windowHeight)
                           .Centred(std::max(fillsWidth ? windowWidth : windowHeight * width / height, 1),
                                    std::max(fillsWidth ? windowWidth * height / width : windowHeight, 1));
    if (keypad_ && place.Width() * keypad_->Face().Width() <= place_.Width() * width) continue;
    keypad_ = &keypad;
    place_ = place;
  }
}

Point WindowLayout::PixelAt(Point point) const {
  // The one that is seen in the middle of the window's pixel. Division alone would take the margin's edge to the face.
  const auto scaled = [](int offset, int size, int enlargedSize) {
    const int middle = (2 * offset + 1) * size;
    return (middle - (middle < 0 ? 2 * enlargedSize - 1 : 0)) / (2 * enlargedSize);
  };
  const Rect face = keypad_->Face();
  const Point offset = point - place_.TopLeft();
  return {scaled(offset.x, face.Width(), place_.Width()), scaled(offset.y, face.Height(), place_.Height())};
}

void WindowLayout::Enlarge(const Surface& face, const std::function<void(std::span<const std::uint32_t>)>& show) const {
  const std::size_t width = place_.Width();
  std::vector<Mixture> columns;
  for (int x = 0; x < place_.Width(); ++x) columns.push_back(MixtureAt(x, face.Width(), place_.Width()));

  std::vector<std::uint32_t> colours(face.Width()), before(width), row(width), mixed(width);
  const auto enlargeRow = [&](int y) {
    std::ranges::transform(face.Row(y), colours.begin(), ToRgb);
    std::ranges::transform(columns, row.begin(), [&](const Mixture& column) {
      const std::uint32_t colour = colours[column.index];
      return column.weight == kWholeWeight ? colour : Mix(colours[column.index - 1], colour, column.weight);
    });
  };
  int enlarged = -1;
  for (int y = 0; y < place_.Height(); ++y) {
    const auto [index, weight] = MixtureAt(y, face.Height(), place_.Height());
    while (enlarged < index) {
      std::swap(before, row);
      enlargeRow(++enlarged);
    }
    if (weight == kWholeWeight) {
      show(row);
      continue;
    }
    for (std::size_t x = 0; x < width; ++x) mixed[x] = Mix(before[x], row[x], weight);
    show(mixed);
  }
}

FirstWindow PlanFirstWindow(std::span<const Keypad> keypads, int desktopWidth, int desktopHeight) {
  const WindowLayout layout(keypads, desktopWidth - kRoomForDesktop, desktopHeight - kRoomForDesktop);
  const Rect place = layout.Place();
  const Rect face = layout.Keys().Face();
  const int scale = std::min(place.Width() / face.Width(), place.Height() / face.Height());
  if (scale < kLargestFirstScale) return {place.Width(), place.Height(), true};
  return {face.Width() * kLargestFirstScale, face.Height() * kLargestFirstScale, false};
}

}  // namespace plotvista
