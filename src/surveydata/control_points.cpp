#include "surveydata/control_points.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/plain_text.h"
#include "base/text.h"
#include "platform/threads/locks.h"
#include "surveydata/site_descriptions.h"
#include "surveydata/site_id.h"
#include "surveydata/survey_state.h"
#include "surveydata/text_table.h"
#include "texts/format_text.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::string_view kFileName = "ctrlpnt.dat";

enum Column { kId, kDescription, kLatitude, kLongitude, kHeight, kColumnCount };

std::optional<GeodeticPosition> ParseMark(const TextRow& row) {
  const std::optional<double> latitude = ParseNumber<double>(WithDecimalPoint(row[kLatitude]));
  const std::optional<double> longitude = ParseNumber<double>(WithDecimalPoint(row[kLongitude]));
  const std::optional<float> height = ParseNumber<float>(WithDecimalPoint(row[kHeight]));
  if (!latitude || !longitude || !height || std::abs(*latitude) > 90 || std::abs(*longitude) > 180) return std::nullopt;
  return GeodeticPosition{{ToRadians(*latitude), ToRadians(*longitude)}, *height};
}

/// Without an ID where that is too long: cut off, it could be another point's.
ControlPointRecord ToRecord(TextRow row) {
  row.resize(kColumnCount);
  ControlPointRecord::Id id;
  if (!id.Append(FromUtf8(TextOfCell(row[kId])))) id = "";
  return {id, FromUtf8(TextOfCell(row[kDescription]), kLongestSiteDescription).c_str(), ParseMark(row)};
}

/// What the record says no differently stays as the office wrote it, and so do the columns that the unit doesn't read.
void Update(TextRow& row, const ControlPointRecord& point) {
  const ControlPointRecord present = ToRecord(row);
  if (row.size() < kColumnCount) row.resize(kColumnCount);
  if (point.id != present.id) row[kId] = ToUtf8(point.id);
  if (point.description != present.description) row[kDescription] = ToUtf8(point.description);
  if (!point.mark || point.mark == present.mark) return;
  row[kLatitude] = Format("%.10f", ToDegrees(point.mark->latLon.latitude));
  row[kLongitude] = Format("%.10f", ToDegrees(WrapToPi(point.mark->latLon.longitude)));
  row[kHeight] = Format("%.4f", point.mark->height);
}

Failure FailureOfList(std::string_view cause) {
  return {FormatPattern("%s:$%s", {Text(TextId::ControlPoints), cause})};
}

Result<std::vector<TextRow>> ReadList() {
  Result<std::vector<TextRow>> rows = ReadTextTable(kFileName);
  return rows ? rows : FailureOfList(rows.Error().message);
}

/// It can fail beside a survey whose point is safe on the card.
Result<void> WriteList(const std::vector<TextRow>& rows) {
  const Result<void> written = WriteTextTable(kFileName, rows);
  return written ? written : FailureOfList(written.Error().message);
}

auto HasId(std::string_view id) {
  return [id](const ControlPointRecord& point) { return EqualsIgnoringCase(point.id, id); };
}

Result<std::vector<ControlPointRecord>> ReadPoints() {
  const Result<std::vector<TextRow>> rows = ReadList();
  if (!rows) return rows.Error();
  std::vector<ControlPointRecord> points;
  std::ranges::transform(*rows, std::back_inserter(points), ToRecord);
  std::erase_if(points, HasId(""));
  return points;
}

std::optional<ControlPointRecord> FindById(const std::vector<ControlPointRecord>& points, std::string_view id) {
  const auto found = std::ranges::find_if(points, HasId(id));
  return found == points.end() ? std::nullopt : std::optional(*found);
}

}  // namespace

std::vector<ControlPointRecord> GetControlPoints() {
  const Result<std::vector<ControlPointRecord>> points = ReadPoints();
  return points ? *points : std::vector<ControlPointRecord>();
}

std::optional<ControlPointRecord> GetControlPoint(std::string_view id) { return FindById(GetControlPoints(), id); }

Result<std::optional<ControlPointRecord>> FindControlPoint(std::string_view id) {
  const Result<std::vector<ControlPointRecord>> points = ReadPoints();
  if (!points) return points.Error();
  return FindById(*points, id);
}

Result<TypedSite> FindTypedSite(std::string_view typed) {
  const Result<std::vector<ControlPointRecord>> points = ReadPoints();
  if (!points) return points.Error();
  const std::string id = NormalizeSiteId(typed);
  for (const std::string_view spelling : {typed, std::string_view(id)}) {
    if (const std::optional<ControlPointRecord> known = FindById(*points, spelling)) return TypedSite{*known};
  }
  return TypedSite{{id.c_str(), "", std::nullopt}, true};
}

std::string SkipControlPoints(std::string id) {
  Result<std::vector<ControlPointRecord>> present = ReadPoints();
  const Lock lock = LockGlobalData();
  std::vector<ControlPointRecord>& points = TheSurveyState().lastControlPoints;
  if (present) points = std::move(*present);
  // "????" has none after it.
  for (std::size_t left = points.size(); left > 0 && std::ranges::any_of(points, HasId(id)); --left) {
    id = AdvanceSurveyPointName(id);
  }
  return id;
}

Result<void> AddControlPoint(const ControlPointRecord& point) {
  const Result<std::optional<ControlPointRecord>> known = FindControlPoint(point.id);
  if (!known) return known.Error();
  return *known ? Result<void>() : StoreControlPoint(point);
}

Result<void> StoreControlPoint(const ControlPointRecord& point) {
  Result<std::vector<TextRow>> rows = ReadList();
  if (!rows) return rows.Error();
  auto row = std::ranges::find(*rows, point.id, [](const TextRow& other) { return ToRecord(other).id; });
  if (row == rows->end()) row = std::ranges::find_if(*rows, HasId(point.id), ToRecord);
  if (row == rows->end()) {
    if (rows->size() >= kSurveyTableCapacity) return FailureOfList(Text(TextId::NotEnoughSpace));
    row = rows->emplace(row);
  }
  Update(*row, point);
  return WriteList(*rows);
}

Result<void> DeleteControlPoint(std::string_view id) {
  Result<std::vector<TextRow>> rows = ReadList();
  if (!rows) return rows.Error();
  std::erase_if(*rows, [id](const TextRow& row) { return ToRecord(row).id == id; });  // Not "pil1" with "PIL1".
  return WriteList(*rows);
}

Result<void> ClearControlPoints() { return WriteList({}); }

}  // namespace plotvista
