#include "mapview/gfx/draw_styles.h"

#include <array>

#include "mapview/gfx/map_colours.h"

namespace plotvista {
namespace {

/// In place of a colour slot: the layer's colour.
constexpr std::size_t kCurrent = 255;
constexpr std::size_t kWhite = 0;
constexpr std::size_t kDarkGrey = 2;
constexpr std::size_t kBlack = 3;
constexpr std::size_t kRed = 7;
constexpr std::size_t kYellow = 8;
constexpr std::size_t kOrange = 9;

struct PenRow {
  int width = 0;
  std::size_t outer = kCurrent;
  std::size_t inner = kCurrent;
};

constexpr auto kLinePens = [] {
  std::array<PenRow, 38> pens;
  const auto set = [&](std::initializer_list<int> styles, PenRow pen) {
    for (const int style : styles) pens[style] = pen;
  };
  set({1, 11, 12, 13, line_style::Single, 20}, {1, kBlack});
  set({2, 3}, {3, kBlack, kRed});
  set({4}, {3, kBlack, kYellow});
  set({5}, {2, kBlack});
  set({6, 7, 8, 9, 14, 15, 16, 17, 18, 21, 22, 23, 24, 28, 29}, {1, kCurrent});
  set({10, 25}, {5, kCurrent, kCurrent});
  set({26, 32}, {3, kCurrent, kBlack});
  set({27, 30, 31}, {2, kCurrent});
  set({33}, {5, kBlack, kBlack});
  set({line_style::Route}, {6, kWhite, kBlack});
  set({line_style::ActiveLeg}, {5, kRed, kOrange});
  set({36}, {5, kWhite, kDarkGrey});
  set({37}, {3, kBlack, kCurrent});
  return pens;
}();

struct AreaRow {
  std::optional<std::size_t> fill;
  PenRow outline;
};

/// Maps tell hatched and dotted fills from solid ones, as they do dashed lines, but the display draws them all solid.
constexpr auto kAreaStyles = [] {
  std::array<AreaRow, 21> areas;
  const auto set = [&](std::initializer_list<int> styles, AreaRow area) {
    for (const int style : styles) areas[style] = area;
  };
  set({area_style::Solid, 3, 4, 5, 6, 7, 18, 19}, {kCurrent, {}});
  set({area_style::Outline}, {std::nullopt, {1, kBlack}});
  set({10, 11, 12}, {std::nullopt, {1, kCurrent}});
  set({13}, {std::nullopt, {5, kCurrent, kCurrent}});
  set({14}, {kWhite, {1, kBlack}});
  set({15}, {std::nullopt, {3, kCurrent, kBlack}});
  set({16, 17}, {kCurrent, {1, kCurrent}});
  set({20}, {std::nullopt, {2, kCurrent}});
  return areas;
}();

template <typename Table>
const auto& RowOf(const Table& table, int style, int fallback) {
  return table[style >= 0 && style < std::ssize(table) ? style : fallback];
}

Colour Resolve(std::size_t slot, Colour current) { return slot == kCurrent ? current : SlotColour(slot); }

std::optional<CasedPen> Resolve(const PenRow& pen, Colour current) {
  if (pen.width == 0) return std::nullopt;
  return CasedPen{pen.width, Resolve(pen.outer, current), Resolve(pen.inner, current)};
}

using PointSymbols = std::array<const Surface*, 34>;

PointSymbols MakePointSymbols() {
  PointSymbols symbols{};
  const auto set = [&](std::size_t style, std::initializer_list<std::string_view> names) {
    for (const std::string_view name : names) symbols[style++] = BuiltInSymbol(name);
  };
  set(1, {"SMALL_CITIES"});
  symbols[2] = &ShieldPicture(Shield::Interstate);
  symbols[3] = &ShieldPicture(Shield::State);
  symbols[4] = &ShieldPicture(Shield::Us);
  for (std::size_t length = 1; length <= kLongestShieldText; ++length) {
    symbols[4 + length] = &ShieldPicture(Shield::ByLength, length);
  }
  set(12, {"MAJOR_CITIES", "LARGE_CITIES", "MEDIUM_CITIES", "SMALL_CITIES", "AIRPORTS", "FIXED_NAV_AID", "FLOAT_BUOY",
           "LIGHT_HOUSE", "MARINA", "OBSTRUCTION", "TRAIN_STATION", "BUS_STATION", "FERRY_TERM"});
  set(point_style::Dot, {"SMALL_CITIES"});
  return symbols;
}

}  // namespace

std::optional<CasedPen> LinePen(int style, Colour current) {
  return Resolve(RowOf(kLinePens, style, line_style::Single), current);
}

void DrawStyledLine(MapPainter& painter, int style, Segment segment, Colour current) {
  if (const auto pen = LinePen(style, current)) painter.DrawCasedPolyline(std::array{segment.from, segment.to}, *pen);
}

AreaFill AreaStyle(int style, Colour current) {
  const auto& [fill, outline] = RowOf(kAreaStyles, style, area_style::Outline);
  return {fill ? std::optional(Resolve(*fill, current)) : std::nullopt, Resolve(outline, current)};
}

const Surface* PointSymbol(int style) {
  static const PointSymbols symbols = MakePointSymbols();
  return RowOf(symbols, style, point_style::Dot);
}

FontId TextLayerFont(int style) {
  constexpr std::array kFonts = {map_font::Label, map_font::LargeLabel, FontId::Arial11};
  return RowOf(kFonts, style, 0);
}

int LabelStyle::Width(std::string_view label) const {
  return std::max(TextWidth(label, text.font), picture ? picture->Width() : 0);
}

int LabelStyle::Height() const { return std::max(TextHeight(text.font), picture ? picture->Height() : 0); }

LabelStyle ShieldStyle(Shield shield, std::size_t length) {
  // A number that is wider than its shield stays readable on the halo.
  const Colour ink = shield == Shield::Interstate ? colour::White : colour::Black;
  const bool overflows = shield != Shield::ByLength && length > 3;
  return {&ShieldPicture(shield, length), {map_font::Shield, ink, overflows ? TextBacking::Halo : TextBacking::None}};
}

void DrawSymbolAndText(MapPainter& painter, const LabelStyle& style, Point centre, std::string_view text) {
  if (style.picture) painter.DrawSymbolBitmap(*style.picture, centre);
  painter.DrawTextCentred(centre, text, style.text);
}

}  // namespace plotvista
