#include "mapview/art/map_art.h"

#include <algorithm>
#include <array>
#include <map>
#include <string>

#include "kit/drawing/painter.h"
#include "mapview/art/design.h"

namespace plotvista {
namespace {

constexpr int kFullTurn = 360;
constexpr int kNorthArrowCount = 8;

/// All pictures, painted once.
struct Gallery {
  Gallery() {
    for (const artwork::Design& design : artwork::Designs()) {
      const Surface& picture = named[design.name] = artwork::PaintDesign(design);
      if (design.number >= 0) symbols.at(design.number) = picture;
      if (design.name == "position-arrow") PaintTurns(design, std::span(markers).first(kNoDirectionMarker));
      if (design.name == "north-arrow") PaintTurns(design, northArrows);
    }
    markers[kNoDirectionMarker] = named.at("position-still");
    for (int number = kFirstJobSymbol; number < kBuiltInSymbolCount; number += 2) {
      Painter(symbols[number + 1] = symbols[number]).DrawSurface({}, named.at("tick"));
    }
  }

  static void PaintTurns(const artwork::Design& design, std::span<Surface> pictures) {
    const double step = kFullTurn / static_cast<double>(pictures.size());
    for (int i = 0; i < std::ssize(pictures); ++i) pictures[i] = artwork::PaintDesign(design, i * step);
  }

  std::map<std::string_view, Surface> named;
  std::array<Surface, kBuiltInSymbolCount> symbols;
  std::array<Surface, kNoDirectionMarker + 1> markers;
  std::array<Surface, kNorthArrowCount> northArrows;
};

const Gallery& TheGallery() {
  static const Gallery gallery;
  return gallery;
}

}  // namespace

const Surface* BuiltInSymbol(int number) {
  return number >= 0 && number < kBuiltInSymbolCount ? &TheGallery().symbols[number] : nullptr;
}

const Surface* BuiltInSymbol(std::string_view name) {
  const auto found = TheGallery().named.find(name);
  return found != TheGallery().named.end() ? &found->second : nullptr;
}

const Surface& PositionMarker(int marker) {
  return TheGallery().markers[marker >= 0 && marker < kNoDirectionMarker ? marker : kNoDirectionMarker];
}

const Surface& NorthArrow(int degrees) {
  constexpr int kStep = kFullTurn / kNorthArrowCount;
  return TheGallery().northArrows[(degrees % kFullTurn + kFullTurn + kStep / 2) / kStep % kNorthArrowCount];
}

const Surface& CursorPicture() { return TheGallery().named.at("cursor"); }

const Surface& ShieldPicture(Shield shield, std::size_t length) {
  const auto& named = TheGallery().named;
  if (shield == Shield::Interstate) return named.at("interstate-shield");
  if (shield == Shield::State) return named.at("state-shield");
  if (shield == Shield::Us) return named.at("us-shield");
  return named.at("box-" + std::to_string(std::clamp<std::size_t>(length, 1, kLongestShieldText)));
}

}  // namespace plotvista
