// The user's own grid: a projection, and those of its constants that the chosen variant needs.

#include <string>

#include "base/angles.h"
#include "core/coords/lat_lon_text.h"
#include "core/coords/notation.h"
#include "core/store/user_geodesy.h"
#include "core/values/grid_parameters.h"
#include "setup/setup_pages.h"
#include "shell/screens/unsaved_changes.h"

namespace plotvista {
namespace {

KitText Joined(TextId first, TextId second, std::string_view end = {}) {
  return [=] { return std::string(Text(first)).append(" ").append(Text(second)).append(end); };
}

/// The constants hang together, so the grid is edited as a draft and replaces the stored one only on "Save".
class UserGridScreen : public FormScreen, public UnsavedChanges {
 public:
  explicit UserGridScreen(PositionDisplay display)
      : FormScreen(TextId::UserGrid), display_(display), grid_(GetUserGrid(display)) {
    SetRows([this] { AddRows(); });
  }

  bool OnKey(Key key) override {
    const bool leaves = key == Key::Escape || IsFunctionKey(key);
    return (leaves && !ConfirmLeaving()) || FormScreen::OnKey(key);
  }

  bool ConfirmLeaving() override { return grid_ == GetUserGrid(display_) || !AskToSave(TextId::UserGrid) || Save(); }

 private:
  void AddRows() {
    AddChoice<ProjectionKind>(
        TextId::GridProjection,
        {Bind(grid_.kind).get,
         [this](ProjectionKind kind) {
           if (kind != grid_.kind) Reshape(kind, 0);  // The grid type is one of the projection's own.
         }},
        InOrder({TextId::TransMerc, TextId::LambertCon, TextId::Stereograph, TextId::OblqMerc, TextId::Polyconic}));
    switch (grid_.kind) {
      case ProjectionKind::LambertConformalConic: AddLambertRows(); break;
      case ProjectionKind::Stereographic: AddStereographicRows(); break;
      case ProjectionKind::ObliqueMercator: AddObliqueMercatorRows(); break;
      default: AddOriginRows();
    }
    const EntryFormat<double> factor{BuildFactorEntry, ParseFactorEntry};
    const EntryFormat<double> gridUnits{
        [this](double metres) { return BuildScaledValueEntry(metres, grid_.metresPerUnit); },
        [this](std::string_view text) { return ParseScaledValueEntry(text, grid_.metresPerUnit); }};
    AddEntry(TextId::ScaleFactor, Bind(grid_.scale), factor);
    AddEntry(TextId::UnitToMetersConv, Bind(grid_.metresPerUnit), factor);
    AddEntry(TextId::FalseEastAtOrigin, Bind(grid_.falseEasting), gridUnits);
    AddEntry(TextId::FalseNorthAtOrigin, Bind(grid_.falseNorthing), gridUnits);
    AddSeparator();
    AddAction(TextId::Save, [this] {
      if (Save()) Destroy();
    });
  }

  void AddLambertRows() {
    AddVariantRow({TextId::TwoStandardParallels, TextId::OneStandardParallel});
    AddOriginRows();
    AddAngle(Joined(TextId::LatitudeOf, TextId::Parallel1), grid_.first.latitude, Axis::Latitude);
    if (IsVariant(LambertVariant::TwoParallels)) {
      AddAngle(Joined(TextId::LatitudeOf, TextId::Parallel2), grid_.second.latitude, Axis::Latitude);
    }
  }

  void AddStereographicRows() {
    AddVariantRow({TextId::ScaleAtNorthPol, TextId::ScaleAtSouthPol, TextId::ScaleAtInputPar, TextId::Oblique,
                   TextId::Equatorial});
    if (IsVariant(StereographicVariant::PolarWithTrueScale)) {
      AddAngle(Joined(TextId::LatitudeOf, TextId::ConstantScale), grid_.origin.latitude, Axis::Latitude);
    } else if (IsVariant(StereographicVariant::Oblique)) {
      AddAngle(TextId::LatitudeOfOrigin, grid_.origin.latitude, Axis::Latitude);
    }
    AddAngle(TextId::LongitudeOfOrigin, grid_.origin.longitude, Axis::Longitude);
  }

  void AddObliqueMercatorRows() {
    AddVariantRow({TextId::PointAz, TextId::TwoPoints});
    AddOriginRows();
    if (IsVariant(ObliqueMercatorVariant::CentreAndAzimuth)) {
      AddEntry<double>(Joined(TextId::AzimuthOf, TextId::CentralLine),
                       {[this] { return ToDegrees(WrapToTwoPi(grid_.azimuth)); },
                        [this](double degrees) { grid_.azimuth = WrapToPi(ToRadians(degrees)); }},
                       NumberFormat(0, 360, 8));
      return;
    }
    for (const auto& [point, number] : {std::pair{&grid_.first, " 1"}, {&grid_.second, " 2"}}) {
      AddAngle(Joined(TextId::CentralLine, TextId::Latitude, number), point->latitude, Axis::Latitude);
      AddAngle(Joined(TextId::CentralLine, TextId::Longitude, number), point->longitude, Axis::Longitude);
    }
  }

  void AddOriginRows() {
    AddAngle(TextId::LatitudeOfOrigin, grid_.origin.latitude, Axis::Latitude);
    AddAngle(TextId::LongitudeOfOrigin, grid_.origin.longitude, Axis::Longitude);
  }

  void AddVariantRow(std::initializer_list<KitText> names) {
    AddChoice<std::uint16_t>(TextId::GridType,
                             {Bind(grid_.variant).get, [this](std::uint16_t variant) { Reshape(grid_.kind, variant); }},
                             InOrder(names));
  }

  void AddAngle(KitText caption, double& angle, Axis axis) {
    constexpr LatLonFormat kFinest = LatLonFormat::DegMinSec5;
    AddEntry<double>(
        std::move(caption), Bind(angle),
        {[axis](double value) { return BuildLatLonEntry(value, axis, kFinest); },
         [axis](std::string_view text) { return ParseLatLonEntry(text, axis, kFinest); }, TextId::InvalidCoordinate});
  }

  bool IsVariant(auto variant) const { return grid_.variant == static_cast<std::uint16_t>(variant); }

  void Reshape(ProjectionKind kind, std::uint16_t variant) {
    grid_.kind = kind;
    grid_.variant = variant;
    Rebuild();
  }

  bool Save() {
    CoordinateSystem system = ReadCoordinateSystem(display_, CoordinateFormat::UserGrid);
    system.userGrid = grid_;
    if (!IsUserGridUsable(system)) {
      ShowError(TextId::InvalidValue);
      return false;
    }
    SetUserGrid(grid_, display_);
    return true;
  }

  PositionDisplay display_;
  UserGridRecord grid_;
};

}  // namespace

void OpenUserGridSetup(PositionDisplay display) { TheDesktop().Add<UserGridScreen>(display); }

}  // namespace plotvista
