#include "forms/position_rows.h"

#include "base/text.h"
#include "core/coords/position_text.h"
#include "core/values/lengths.h"

namespace plotvista {
namespace {

Hemisphere HemisphereOf(LatLon position) { return position.latitude < 0 ? Hemisphere::South : Hemisphere::North; }

using OnTyped = std::function<void(PartsOfPosition)>;

void TypePosition(const Binding<GeodeticPosition>& shown, const OnTyped& onTyped, const CoordinateSystem& system,
                  const CoordinateEntry& entry) {
  const auto accept = [=](const EntryPopup::Typed& typed) -> Refusal {
    // It may lie outside the grid, and so may not be what the entry began with.
    GeodeticPosition position = shown.get();
    const bool crossesEquator =
        system.format == CoordinateFormat::Utm && system.utmHemisphere != HemisphereOf(entry.position);
    if (typed[0] || typed[1] || crossesEquator) {
      const std::optional<LatLon> read = entry.Read({typed[0], typed[1]}, system);
      if (!read) return TextId::InvalidCoordinate;
      position.latLon = *read;
      onTyped({.place = true});
    }
    shown.set(position);
    return std::nullopt;
  };
  TheDesktop().Add<EntryPopup>(TextId::Position, std::vector(entry.lines.begin(), entry.lines.end()), accept);
}

void EditPosition(const Binding<GeodeticPosition>& shown, const OnTyped& onTyped) {
  const CoordinateSystem system = ReadCoordinateSystem(PositionDisplay::Primary);
  const std::optional<CoordinateEntry> entry = BuildCoordinateEntry(shown.get().latLon, system);
  if (!entry) return;
  if (system.format != CoordinateFormat::Utm) return TypePosition(shown, onTyped, system, *entry);

  // The text of a UTM position does not say on which side of the equator it lies.
  const Hemisphere present = HemisphereOf(entry->position);
  TheDesktop().Add<ChoiceList>(TextId::UtmHemi, InOrder({TextId::North, TextId::South}), static_cast<int>(present),
                               [=](int hemisphere) {
                                 CoordinateSystem chosen = system;
                                 chosen.utmHemisphere = static_cast<Hemisphere>(hemisphere);
                                 TypePosition(shown, onTyped, chosen, *entry);
                               });
}

}  // namespace

std::string FormatOnOneLine(LatLon position) {
  const PositionLines lines =
      FormatPosition(position, ReadCoordinateSystem(PositionDisplay::Primary)).value_or(PositionLines{});
  return std::string(Trim(lines[0])).append("  ").append(Trim(lines[1]));
}

void AddPositionRows(FormScreen& form, Binding<GeodeticPosition> position, KitText heightCaption, OnTyped onTyped) {
  const Binding<GeodeticPosition> shown{
      [position] { return ToDisplayDatum(position.get()); },
      [position](const GeodeticPosition& typed) {
        // One that is only confirmed does not drift by the way to the display's datum and back.
        const GeodeticPosition present = position.get();
        position.set(typed == ToDisplayDatum(present) ? present : FromDisplayDatum(typed));
      }};
  form.AddAction(
      TextId::Position, [=] { EditPosition(shown, onTyped); }, [shown] { return FormatOnOneLine(shown.get().latLon); });
  form.AddEntry<float>(std::move(heightCaption),
                       {[shown] { return shown.get().height; },
                        [=](float height) {
                          onTyped({.elevation = true});
                          shown.set({shown.get().latLon, height});
                        }},
                       {BuildAltitudeEntry, ParseAltitudeEntry, TextId::InvalidElevation});
}

}  // namespace plotvista
