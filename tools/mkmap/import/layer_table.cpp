#include "tools/mkmap/import/layer_table.h"

#include <algorithm>
#include <limits>
#include <map>

#include "base/code_page.h"
#include "base/text.h"
#include "mapstore/config/poi_icons.h"

namespace plotvista::mkmap {
namespace {

/// Maps have no name for white, but draw in it whatever has a colour that they do not know.
bool IsColour(std::string_view name) { return name == "WHITE" || ColourByName(name); }

/// Leaves room for the prefix that keeps the names of a base map's layers apart from a detail map's.
constexpr std::size_t kLongestName = 24;
/// Features hold their category and subcategory in a byte each, of which 0 and 255 mean none.
constexpr std::size_t kMostCategories = std::numeric_limits<std::uint8_t>::max() - 1;

const std::map<std::string_view, GroupRole> kRoles{{"plain", GroupRole::Plain},
                                                   {"searched", GroupRole::Searched},
                                                   {"cities", GroupRole::Cities},
                                                   {"streets", GroupRole::Streets},
                                                   {"road numbers", GroupRole::RoadNumbers}};

/// The fields of one line after its first, taken in order. The first fault is kept, and what follows it means nothing.
class Row {
 public:
  explicit Row(std::string_view line) : fields_(Split(line, '|')) {}

  std::string_view Next() {
    Require(next_ < fields_.size(), "a field is missing");
    return next_ < fields_.size() ? Trim(fields_[next_++]) : "";
  }

  std::string NextText() {
    const std::string_view text = Next();
    Require(!text.empty(), "a name is missing");
    return Utf8ToWindows1252(text);
  }

  /// A word that none of `others` has as its name.
  std::string NextName(const auto& others) {
    std::string name = NextText();
    Require(name.size() <= kLongestName && name.find(' ') == std::string::npos,
            Format("a name must be one word of at most %zu characters", kLongestName));
    Require(std::ranges::none_of(others, [&](const auto& other) { return other.name == name; }), "the name is taken");
    return name;
  }

  /// The place among `earlier` of the one that the field names.
  std::size_t NextReference(const auto& earlier) {
    const std::string name = NextText();
    const auto found = std::ranges::find_if(earlier, [&](const auto& other) { return other.name == name; });
    Require(found != earlier.end(), "no earlier line defines " + Windows1252ToUtf8(name));
    return found - earlier.begin();
  }

  std::string NextKnown(auto isKnown, const std::string& what) {
    const std::string name(Next());
    Require(!name.empty() && isKnown(name), "\"" + name + "\" is no " + what);
    return name;
  }

  LevelRange Levels(std::string_view text) {
    if (text == "-") return {};
    FieldCursor ends(text);
    const LevelRange range{ParseNumber<int>(ends.CopyUntil('-')).value_or(0),
                           ParseNumber<int>(ends.Rest()).value_or(0)};
    Require(1 <= range.from && range.from <= range.to && range.to <= ScaleLevels::kLastLevel,
            "\"" + std::string(text) + "\" is no range of zoom levels within 1-17");
    return range;
  }

  TagFilter NextFilter() {
    Result<TagFilter> filter = TagFilter::Parse(Next());
    Require(static_cast<bool>(filter), filter.Error().message);
    return filter ? std::move(*filter) : TagFilter();
  }

  void Require(bool holds, const std::string& fault) {
    if (!holds && fault_.empty()) fault_ = fault;
  }

  /// Empty for a good line.
  const std::string& Finish() {
    Require(next_ == fields_.size(), "there are too many fields");
    return fault_;
  }

 private:
  std::vector<std::string_view> fields_;
  std::size_t next_ = 0;
  std::string fault_;
};

void RequireNoPoiLayerYet(Row& row, const LayerTable& table) {
  row.Require(table.LayersOf(table.PoiGroup()).empty(), "points of interest must come last");
}

void ReadGroup(Row& row, LayerTable& table) {
  RequireNoPoiLayerYet(row, table);
  std::string name = row.NextName(table.groups);
  const auto role = kRoles.find(row.NextKnown([](const std::string& text) { return kRoles.contains(text); }, "role"));
  if (role != kRoles.end()) table.groups.push_back({std::move(name), role->second});
}

template <GeometryKind Kind>
void ReadLayer(Row& row, LayerTable& table) {
  constexpr std::string_view kAlong = "along ";
  RequireNoPoiLayerYet(row, table);
  LayerRule layer{.name = row.NextName(table.layers),
                  .kind = Kind,
                  .group = row.NextReference(table.groups),
                  .colour = row.NextKnown(IsColour, "colour"),
                  .style = row.NextKnown(DrawStyleByName, "style"),
                  .levels = {.shown = row.Levels(row.Next())}};
  const std::string_view labels = row.Next();
  if (Kind == GeometryKind::Line && labels.starts_with(kAlong)) {
    layer.levels.labels = layer.levels.lineLabels = row.Levels(labels.substr(kAlong.size()));
  } else {
    layer.levels.labels = row.Levels(labels);
  }
  layer.filter = row.NextFilter();
  table.layers.push_back(std::move(layer));
}

void ReadPoiLayer(Row& row, LayerTable& table) {
  table.layers.push_back({.name = row.NextName(table.layers),
                          .kind = GeometryKind::Poi,
                          .group = table.PoiGroup(),
                          .levels = {.shown = row.Levels(row.Next())}});
}

void ReadCategory(Row& row, LayerTable& table) {
  const auto isSymbol = [](const std::string& name) { return SymbolName(SymbolNumber(name)) == name; };
  row.Require(table.categories.size() < kMostCategories, "there are too many categories");
  const std::vector<std::size_t> poiLayers = table.LayersOf(table.PoiGroup());
  row.Require(!poiLayers.empty(), "a category must follow a \"pois\" line");
  table.categories.push_back({row.NextText(), row.NextKnown(isSymbol, "symbol"), table.layers.size() - 1});
}

void ReadSubcategory(Row& row, LayerTable& table) {
  if (table.categories.empty()) return row.Require(false, "a kind must follow a category");
  std::vector<SubcategoryRule>& subcategories = table.categories.back().subcategories;
  row.Require(subcategories.size() < kMostCategories, "there are too many kinds in the category");
  subcategories.push_back({row.NextText(), row.NextFilter()});
}

const std::map<std::string_view, void (*)(Row&, LayerTable&)> kRowReaders{{"group", ReadGroup},
                                                                          {"areas", ReadLayer<GeometryKind::Area>},
                                                                          {"lines", ReadLayer<GeometryKind::Line>},
                                                                          {"points", ReadLayer<GeometryKind::Point>},
                                                                          {"pois", ReadPoiLayer},
                                                                          {"category", ReadCategory},
                                                                          {"kind", ReadSubcategory}};

}  // namespace

std::vector<std::size_t> LayerTable::LayersOf(std::size_t group) const {
  std::vector<std::size_t> numbers;
  for (std::size_t number = 0; number < layers.size(); ++number) {
    if (layers[number].group == group) numbers.push_back(number);
  }
  return numbers;
}

Result<LayerTable> ParseLayerTable(std::string_view utf8) {
  LayerTable table;
  int number = 0;
  for (const std::string_view line : Split(utf8, '\n')) {
    ++number;
    if (Trim(line).empty() || Trim(line).starts_with('#')) continue;
    Row row(line);
    const auto isKnown = [](const std::string& word) { return kRowReaders.contains(word); };
    const auto reader = kRowReaders.find(row.NextKnown(isKnown, "sort of line"));
    if (reader != kRowReaders.end()) reader->second(row, table);
    if (const std::string& fault = row.Finish(); !fault.empty()) {
      return Failure{Format("line %d: %s", number, fault.c_str())};
    }
  }
  if (table.layers.empty() || table.layers.front().kind == GeometryKind::Poi) {
    return Failure{"there is no layer of areas, lines or points"};
  }
  return table;
}

}  // namespace plotvista::mkmap
