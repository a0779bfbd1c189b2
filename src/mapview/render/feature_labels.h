#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "mapview/labels/label_manager.h"
#include "mapview/labels/street_name_placer.h"
#include "mapview/render/layer_view.h"

namespace plotvista {

/// The labels of one map image. It decides which features are worth a label and where it could go, as they are drawn;
/// the label manager and the street-name placer then choose among the candidates.
class FeatureLabels {
 public:
  explicit FeatureLabels(Rect view);

  StreetNamePlacer& StreetNames() { return streetNames_; }

  void RequestPointLabel(const LayerView& layer, const FeatureReader& point, Point pixel);
  void RequestAreaLabel(const LayerView& layer, const FeatureReader& area);
  void RequestLineLabels(const LayerView& layer, const FeatureReader& line, std::span<const Point> pixels);

  void ResolveAndDraw(MapPainter& painter);

 private:
  /// With its name still to be read. Nothing for a feature without one.
  static std::optional<LabelRecord> FillLabelRecord(const LayerView& layer, const FeatureReader& feature,
                                                    LabelKind kind);
  /// The feature is large enough to be seen under a label.
  bool IsWorthLabel(Rect box) const;
  void OfferNameAlong(std::string_view name, const MapInfo& map, std::span<const Point> pixels);
  void QueueAtMidpoints(LabelRecord label, std::span<const Point> pixels);

  Rect view_;
  int characterWidth_;
  int textHeight_;
  LabelManager labels_;
  StreetNamePlacer streetNames_;
};

}  // namespace plotvista
