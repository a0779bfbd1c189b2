#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <memory>
#include <sstream>

#include "base/code_page.h"
#include "base/plain_text.h"
#include "base/text.h"
#include "platform/files/file.h"
#include "platform/files/volumes.h"
#include "tools/command_line.h"
#include "tools/mkmap/import/map_builder.h"
#include "tools/mkmap/import/relief_builder.h"

namespace plotvista::mkmap {
namespace {

struct Arguments {
  std::string features;
  std::string layers;
  std::string heights;
  std::string output;
  MapOptions map;
};

using TextStream = std::unique_ptr<std::istream>;

std::string ReadRest(std::istream& text) { return {std::istreambuf_iterator(text), {}}; }

/// To be read piece by piece, as the data of a country would not fit into memory.
Result<TextStream> OpenText(const std::string& name) {
  TextStream file = std::make_unique<std::ifstream>(name);
  if (!*file) return SystemFailure("open", name);
  constexpr int kUtf8Mark = 0xEF, kUtf8MarkSize = 3, kLeastByteOfUtf16Mark = 0xFE;
  const int first = file->peek();
  if (file->bad()) return SystemFailure("read", name);
  int second = first;
  if (file->rdbuf()->in_avail() > 1) {  // A pipe may hand over a single byte, and takes none back after the next.
    file->get();
    second = file->peek();
    file->unget();
  }
  if (first == kUtf8Mark) file->ignore(kUtf8MarkSize);
  // Windows saves what a converter prints in UTF-16.
  if (first >= kLeastByteOfUtf16Mark || first == 0 || second == 0) {
    file = std::make_unique<std::istringstream>(PlainText(ReadRest(*file)));
  }
  return file;
}

Result<LayerTable> ReadLayerTable(const std::string& file) {
  const Result<TextStream> text = OpenText(file);
  if (!text) return text.Error();
  Result<LayerTable> table = ParseLayerTable(PlainUtf8(ReadRest(**text)));
  if (!table) return Failure{file + ": " + table.Error().message};
  return table;
}

/// The unit has the letters of western Europe only; any other becomes "?".
class LostLetters {
 public:
  void LookFor(const Tags& tags) {
    const auto name = tags.find("name");
    if (name == tags.end() || Utf8ToWindows1252(name->second, '\0').find('\0') == std::string::npos) return;
    if (names_++ == 0) first_ = name->second;
  }

  void Warn(const std::string& file) const {
    if (names_ == 0) return;
    std::cerr << file << ": " << names_
              << " of the names have letters that the unit does not have and shows as \"?\", such as " << first_
              << '\n';
  }

 private:
  std::size_t names_ = 0;
  std::string first_;
};

/// The unit finds a map by its ending. Any other could also be a slip that writes over the map's source.
Result<void> CheckEnding(const std::string& output, ContainerSlot slot) {
  const auto [sort, ending] = slot == ContainerSlot::Base ? std::pair("base", ".vxb") : std::pair("detail", ".imi");
  if (EndsWithIgnoringCase(output, ending)) return {};
  return Failure{output + ": the name of a " + sort + " map ends with " + ending};
}

Result<void> MakeMap(const Arguments& arguments) {
  if (const Result<void> named = CheckEnding(arguments.output, arguments.map.slot); !named) return named;
  const Result<LayerTable> table = ReadLayerTable(arguments.layers);
  if (!table) return table.Error();
  const Result<TextStream> features = OpenText(arguments.features);
  if (!features) return features.Error();
  MapBuilder builder(*table, arguments.map);
  LostLetters lostLetters;
  const Result<void> read = ReadGeoJson(**features, [&](const SourceFeature& feature) {
    builder.Add(feature);
    lostLetters.LookFor(feature.tags);
  });
  if (!read) return Failure{arguments.features + ": " + read.Error().message};

  Result<std::vector<Member>> members = std::move(builder).Build();
  if (members && !arguments.heights.empty()) {
    const Result<TextStream> heights = OpenText(arguments.heights);
    if (!heights) return heights.Error();
    const Result<HeightGrid> grid = ReadHeightGrid(**heights);
    const Result<void> added = grid ? AddRelief(*members, *grid, arguments.map.slot) : grid.Error();
    if (!added) return Failure{arguments.heights + ": " + added.Error().message};
  }
  const Result<Bytes> container = members ? EncodeContainer(*members) : members.Error();
  if (!container) return Failure{"cannot make " + arguments.output + ": " + container.Error().message};
  lostLetters.Warn(arguments.features);
  return ReplaceFile(arguments.output, *container);
}

/// Downloads tend to have long names, and the unit passes such a map over without a word.
void WarnOfLongName(const std::string& output) {
  if (std::filesystem::path(output).filename().string().size() <= MapCatalogEntry::kLongestName) return;
  std::cerr << output << ": the unit lists a map only if its file name has at most " << MapCatalogEntry::kLongestName
            << " characters\n";
}

}  // namespace
}  // namespace plotvista::mkmap

int main(int argc, char** argv) {
  plotvista::CommandLine app(
      "plotvista-mkmap",
      "Makes a map for Plotvista Pro from GeoJSON with OpenStreetMap tags, as `osmium export` writes it.");
  plotvista::mkmap::Arguments arguments;
  app.add_option("geojson", arguments.features, "A FeatureCollection in WGS 84")->required();
  app.add_option("--layers", arguments.layers,
                 "The table from tags to layers, such as detail_layers.txt in data/maps or share/plotvista-maps")
      ->required();
  app.add_option("--heights", arguments.heights, "The terrain: an ESRI ASCII grid of metres, in degrees of WGS 84");
  app.add_option("-o,--output", arguments.output,
                 "The map to write: NAME.imi, or NAME.vxb for a base map; the unit lists a NAME of up to 9 characters")
      ->required();
  app.add_flag_callback(
      "--base", [&] { arguments.map.slot = plotvista::ContainerSlot::Base; }, "Make a base map, not a detail map");
  app.add_option("--name", arguments.map.name, "The map's name, of up to 18 characters");
  app.add_option("--notice", arguments.map.notices, "A line of up to 23 characters that credits the data; up to 9")
      ->allow_extra_args(false);
  CLI11_PARSE(app, argc, argv);

  const auto made = plotvista::mkmap::MakeMap(arguments);
  if (!made) {
    std::cerr << made.Error().message << '\n';
    return 1;
  }
  plotvista::mkmap::WarnOfLongName(arguments.output);
  return 0;
}
