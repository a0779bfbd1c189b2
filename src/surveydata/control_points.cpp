#include "surveydata/control_points.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/text.h"
#include "surveydata/site_id.h"
#include "surveydata/text_table.h"
#include "texts/format_text.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::string_view kFileName = "ctrlpnt.dat";

enum Column { kId, kDescription, kLatitude, kLongitude, kHeight, kColumnCount };

std::optional<GeodeticPosition> ParseMark(const TextRow& row) {
  const std::optional<double> latitude = ParseNumber<double>(row[kLatitude]);
  const std::optional<double> longitude = ParseNumber<double>(row[kLongitude]);
  const std::optional<float> height = ParseNumber<float>(row[kHeight]);
  if (!latitude || !longitude || !height || std::abs(*latitude) > 90 || std::abs(*longitude) > 180) return std::nullopt;
  return GeodeticPosition{{ToRadians(*latitude), ToRadians(*longitude)}, *height};
}

TextRow ToRow(const ControlPointRecord& point) {
  TextRow row{point.id.c_str(), point.description.c_str()};
  if (point.mark) {
    row.push_back(Format("%.10f", ToDegrees(point.mark->latLon.latitude)));
    row.push_back(Format("%.10f", ToDegrees(WrapToPi(point.mark->latLon.longitude))));
    row.push_back(Format("%.4f", point.mark->height));
  }
  return row;
}

Failure FailureOfList(std::string_view cause) {
  return {FormatPattern("%s:$%s", {Text(TextId::ControlPoints), cause})};
}

auto HasId(std::string_view id) {
  return [id](const ControlPointRecord& point) { return EqualsIgnoringCase(point.id, id); };
}

}  // namespace

std::vector<ControlPointRecord> GetControlPoints() {
  std::vector<ControlPointRecord> points;
  for (TextRow& row : ReadTextTable(kFileName)) {
    row.resize(kColumnCount);
    if (!row[kId].empty()) points.push_back({row[kId].c_str(), row[kDescription].c_str(), ParseMark(row)});
  }
  return points;
}

std::optional<ControlPointRecord> GetControlPoint(std::string_view id) {
  const std::vector<ControlPointRecord> points = GetControlPoints();
  const auto found = std::ranges::find_if(points, HasId(id));
  return found == points.end() ? std::nullopt : std::optional(*found);
}

std::string SiteIdOf(std::string_view typed) {
  const std::optional<ControlPointRecord> point = GetControlPoint(typed);
  return point ? point->id.c_str() : NormalizeSiteId(typed);
}

std::string SkipControlPoints(std::string id) {
  const std::vector<ControlPointRecord> points = GetControlPoints();
  // "????" has none after it.
  for (std::size_t left = points.size(); left > 0 && std::ranges::any_of(points, HasId(id)); --left) {
    id = AdvanceSurveyPointName(id);
  }
  return id;
}

Result<void> SaveControlPoints(const std::vector<ControlPointRecord>& points) {
  std::vector<TextRow> rows;
  std::ranges::transform(points, std::back_inserter(rows), ToRow);
  const Result<void> written = WriteTextTable(kFileName, rows);
  // It can fail beside a survey whose point is safe on the card.
  return written ? written : FailureOfList(written.Error().message);
}

Result<void> StoreControlPoint(const ControlPointRecord& point) {
  std::vector<ControlPointRecord> points = GetControlPoints();
  if (const auto old = std::ranges::find_if(points, HasId(point.id)); old != points.end()) {
    *old = point;
  } else if (points.size() >= kSurveyTableCapacity) {
    return FailureOfList(Text(TextId::NotEnoughSpace));
  } else {
    points.push_back(point);
  }
  return SaveControlPoints(points);
}

}  // namespace plotvista
