#include "mapview/raster/geo_reference.h"

#include <geo_normalize.h>
#include <geotiff.h>
#include <geovalues.h>
#include <proj.h>

#include <algorithm>
#include <cmath>

namespace plotvista {
namespace {

/// Failures are told by results, and not on standard error.
void KeepQuiet(GTIF*, int, const char*, ...) {}

/// From the tie point and pixel scale, or from the transformation matrix.
std::optional<Affine> ReadPixelToModel(GTIF* keys, double width, double height) {
  unsigned short rasterType = RasterPixelIsArea;
  GTIFKeyGetSHORT(keys, GTRasterTypeGeoKey, &rasterType, 0, 1);
  const double shift = rasterType == RasterPixelIsPoint ? -0.5 : 0;
  MapPoint corners[] = {{shift, shift}, {shift + width, shift}, {shift, shift + height}};
  for (MapPoint& corner : corners) {
    if (!GTIFImageToPCS(keys, &corner.x, &corner.y)) return std::nullopt;
  }
  const MapPoint across = (corners[1] - corners[0]) * (1 / width), down = (corners[2] - corners[0]) * (1 / height);
  return Affine{across.x, down.x, across.y, down.y, corners[0].x, corners[0].y};
}

/// In degrees, the pixels of an aerial survey are so small that `Affine::Inverted` would call them degenerate.
std::optional<Affine> InverseOf(const Affine& m) {
  const double determinant = m.Determinant();
  if (!std::isnormal(determinant)) return std::nullopt;
  const Affine linear{m.d / determinant, -m.b / determinant, -m.c / determinant, m.a / determinant};
  return linear.Through({m.tx, m.ty}, {0, 0});
}

/// libgeotiff prints these numbers into buffers of a fixed size, which an absurd one would overrun.
bool HasEarthlyNumbers(const GTIFDefn& system) {
  constexpr double kLargest = 1e9;
  const auto isEarthly = [](double number) { return std::abs(number) <= kLargest; };
  return std::ranges::all_of(system.ProjParm, isEarthly) && std::ranges::all_of(system.TOWGS84, isEarthly) &&
         isEarthly(system.SemiMajor) && isEarthly(system.SemiMinor) && isEarthly(system.UOMLengthInMeters);
}

/// Files for ESRI's programs may describe their system in a text, and leave the model type open. Empty without one.
std::string EsriDefinition(GTIF* keys) {
  constexpr std::string_view kTitle = "ESRI PE String = ";
  std::string text(GTIFKeyInfo(keys, PCSCitationGeoKey, nullptr, nullptr), '\0');
  GTIFKeyGetASCII(keys, PCSCitationGeoKey, text.data(), static_cast<int>(text.size()));
  return text.starts_with(kTitle) ? text.substr(kTitle.size()) : "";
}

/// By its EPSG code if it has one: the parameters alone do not tell Web Mercator from the true one.
std::string ProjectionDefinition(GTIF* keys, GTIFDefn& system) {
  if (system.PCS != KvUserDefined) return "EPSG:" + std::to_string(system.PCS);
  if (system.Model != ModelTypeProjected) return EsriDefinition(keys);
  if (!HasEarthlyNumbers(system)) return "";
  const std::unique_ptr<char, decltype(&GTIFFreeMemory)> parameters(GTIFGetProj4Defn(&system), GTIFFreeMemory);
  return parameters ? std::string(parameters.get()) + " +type=crs" : "";
}

}  // namespace

void GeoReference::Release::operator()(pj_ctx* context) const { proj_context_destroy(context); }
void GeoReference::Release::operator()(PJconsts* projection) const { proj_destroy(projection); }

Result<GeoReference> GeoReference::Read(const TiffImage& image) {
  GeoReference reference;
  reference.context_.reset(proj_context_create());
  proj_log_func(reference.context_.get(), nullptr, [](void*, int, const char*) {});

  const std::unique_ptr<GTIF, decltype(&GTIFFree)> keys(GTIFNewEx(image.File(), KeepQuiet, nullptr), GTIFFree);
  if (!keys) return Failure{"its geographic keys are damaged"};
  GTIFAttachPROJContext(keys.get(), reference.context_.get());
  GTIFDefn system{};
  if (!GTIFGetDefn(keys.get(), &system)) return Failure{"it has no coordinate system"};
  if (system.Datum != Datum_WGS84) return Failure{"its datum is not WGS 84"};
  const bool usable = system.Model == ModelTypeGeographic
                          ? std::abs(system.UOMAngleInDegrees - 1) < 1e-9
                          : reference.SetProjection(ProjectionDefinition(keys.get(), system));
  if (!usable) return Failure{"it is neither in degrees nor in a known projection"};

  const std::optional<Affine> pixelToModel = ReadPixelToModel(keys.get(), image.Width(), image.Height());
  const std::optional<Affine> modelToPixel = pixelToModel ? InverseOf(*pixelToModel) : std::nullopt;
  if (!modelToPixel) return Failure{"it does not say where its pixels lie"};
  reference.pixelToModel_ = *pixelToModel;
  reference.modelToPixel_ = *modelToPixel;

  const MapPoint middle = reference.PixelToWorld({image.Width() / 2.0, image.Height() / 2.0});
  if (!std::isfinite(middle.x) || !(std::abs(middle.y) <= kWorldWidth / 4))
    return Failure{"it does not lie on the earth"};
  reference.middleLongitude_ = middle.x;
  return reference;
}

bool GeoReference::SetProjection(const std::string& definition) {
  const std::unique_ptr<PJ, Release> inOwnAxisOrder(
      proj_create_crs_to_crs(context_.get(), "EPSG:4326", definition.c_str(), nullptr));
  if (inOwnAxisOrder) projection_.reset(proj_normalize_for_visualization(context_.get(), inOwnAxisOrder.get()));
  return projection_ != nullptr;
}

MapPoint GeoReference::PixelToWorld(MapPoint pixel) const {
  const MapPoint model = pixelToModel_(pixel);
  if (!projection_) return {model.x, -model.y};
  const PJ_XY degrees = proj_trans(projection_.get(), PJ_INV, proj_coord(model.x, model.y, 0, 0)).xy;
  return {middleLongitude_ + std::remainder(degrees.x - middleLongitude_, kWorldWidth), -degrees.y};
}

MapPoint GeoReference::WorldToPixel(MapPoint world) const {
  if (!projection_) return modelToPixel_({world.x, -world.y});
  const PJ_XY model = proj_trans(projection_.get(), PJ_FWD, proj_coord(world.x, -world.y, 0, 0)).xy;
  return modelToPixel_({model.x, model.y});
}

}  // namespace plotvista
