#include "mapview/render/text_placement.h"

#include <algorithm>
#include <array>

namespace plotvista {
namespace {

enum class Align { Start, Stepped, End };

struct Alignment {
  Align across;
  Align down;
};

constexpr std::array<Alignment, 8> kAlignments = {{
    {Align::Start, Align::Start},
    {Align::Stepped, Align::Start},
    {Align::End, Align::Start},
    {Align::Start, Align::Stepped},
    {Align::End, Align::Stepped},
    {Align::Start, Align::End},
    {Align::Stepped, Align::End},
    {Align::End, Align::End},
}};

constexpr int kNoMarginBit = 8;
constexpr int kStepShift = 4;
constexpr int kSteps = 17;
/// The top left corner has no use for a step, so this one there stands for the middle of the box.
constexpr int kCentredStep = 2;
constexpr Point kMargin = {8, 5};

/// Far enough for any text to be out of sight, and near enough for the sums below.
constexpr int kReach = 1 << 24;
constexpr int WithinReach(int coordinate) { return std::clamp(coordinate, -kReach, kReach); }

}  // namespace

Rect PlaceTextInBox(Rect box, int width, int height, std::uint8_t placement) {
  box = {WithinReach(box.left), WithinReach(box.top), WithinReach(box.right), WithinReach(box.bottom)};
  const auto [across, down] = kAlignments[placement % kAlignments.size()];
  const int step = (placement >> kStepShift) + 1;
  if (across == Align::Start && down == Align::Start && step == kCentredStep) {
    return Rect::At({(box.left + box.right - width) / 2, (box.top + box.bottom - height) / 2}, width, height);
  }

  const Point margin = placement & kNoMarginBit ? Point() : kMargin;
  Point corner = box.TopLeft() + margin;
  if (across == Align::End) {
    corner.x = box.right - margin.x - width;
  } else if (across == Align::Stepped) {
    const int left = box.left + (box.right - box.left) * step / kSteps - width * step / kSteps;
    corner.x = std::max(box.left, std::min(left, box.right - width));
  }
  if (down == Align::End) {
    corner.y = box.bottom - margin.y - height;
  } else if (down == Align::Stepped) {
    corner.y = std::max(box.top, box.top + (box.bottom - box.top) * step / kSteps - height);
  }
  return Rect::At(corner, width, height);
}

}  // namespace plotvista
