// Relief, from the file to its contours. The pieces are the profile, the file's header, and the stream of each tile,
// which the target compresses and enters in the directory.

#include "fuzz/targets/mounted_map.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/targets.h"
#include "mapview/relief/contour_tracer.h"
#include "mapview/relief/relief_config.h"
#include "tools/mkmap/encode/container_encoder.h"
#include "tools/mkmap/encode/elevation_encoder.h"

namespace plotvista::fuzz {
namespace {

constexpr std::size_t kDirectoryEntrySize = 8;
constexpr std::string_view kProfile =
    "[BLX0]\r\ntotal_blx_scale=1 2\r\n0=relief\r\nlower_scale_index=1\r\nparams=20 50 4 50 200 0\r\nlabel_mode=3\r\n"
    "memory=4 1 1 2\r\nscreen_mesh=10\r\nreal_center=0\r\nauto_step=1\r\n";

/// A slope. Its finer bands are run-length coded, with one value each, and two samples are corrected.
Bytes CodedTileStream() {
  constexpr int kCodedBands = (kWaveletLevels - 1) * kDetailBandsPerLevel, kLongestRun = 255;
  Bytes stream{0}, bands;
  ByteWriter headers(stream, ByteOrder::Little), out(bands, ByteOrder::Little);
  for (int index = 0; index < kCodedBands; ++index) {
    const std::size_t start = out.Size();
    const int size = WaveletBand::Detail(index).size;
    out.U8(0);
    for (int zeros = size * size - 1; zeros > 0; zeros -= kLongestRun) out.U8(256 - std::min(zeros, kLongestRun));
    headers.U8(2);
    headers.I16(7);
    headers.U16(out.Size() - start);
  }
  headers.Fill(kDetailBandsPerLevel);  // The coarsest are always raw.
  const int lowSamples = WaveletBand::Low().size * WaveletBand::Low().size;
  out.Fill(kDetailBandsPerLevel * lowSamples * sizeof(std::int16_t));
  for (int sample = 0; sample < lowSamples; ++sample) out.I16(300 + 20 * sample);
  out.Append(Bytes{1, 5, 0, 2, 9, 1, 3});
  Append(stream, bands);
  return stream;
}

/// Two tiles of 1/8 degree, south-east of 0 N 0 E.
std::vector<Bytes> MakeSeeds() {
  const Bytes file = *mkmap::EncodeElevationFile({1440, 720, 1441, 720}, 1.0 / 1024,
                                                 [](double, double) -> std::int16_t { return 300; });
  Bytes input = JoinTexts({kProfile});
  AddPiece(input, ByteSpan(file).first(ElevationFileHeader::kSize));
  AddPiece(input, CodedTileStream());
  return {input};
}

Bytes SealFile(ByteSpan header, std::span<const ByteSpan> streams) {
  Bytes file = ToBytes(header), tiles;
  ByteWriter directory(file, ByteOrder::Little);
  for (const ByteSpan stream : streams) {
    const Bytes compressed = Sealed(stream, mkmap::HuffmanCompress);
    directory.U32(header.size() + streams.size() * kDirectoryEntrySize + tiles.size());
    directory.U16(stream.size());
    directory.U16(compressed.size());
    Append(tiles, compressed);
  }
  Append(file, tiles);
  return file;
}

/// In a small view on the first tile's edge, which then pans. Gives the number of segments.
int TraceContours(ElevationTileStore& store, TilePoint corner) {
  constexpr int kPixels = 40, kMostSegments = 200;
  constexpr std::int64_t kSide = 40 * kTileUnitsPerSample;
  const std::vector<ContourParameters>& rows = store.Level().Settings().zoomRows;
  ContourTracer tracer(store);
  tracer.SetInterval(rows.empty() || rows[0].intervalMetres < 1 ? kDefaultContourInterval : rows[0].intervalMetres);
  int segments = 0;
  for (const TilePoint origin : {corner, corner + TilePoint{kSide / 2, -kSide / 2}}) {
    const TileParallelogram view{origin, {kSide, kSide / 8}, {-kSide / 8, kSide}};
    if (!store.Level().ReliefLevelMeetsView(view.ParallelogramBox())) continue;
    tracer.PrepareView({view, kPixels, kPixels});
    tracer.Trace([&](const ContourSegment&) { return ++segments < kMostSegments; });
    tracer.ElevationAtPoint(origin);
  }
  return segments;
}

bool Read(ByteSpan input) {
  const std::vector<ByteSpan> pieces = SplitPieces(input);
  if (pieces.size() < 2) return false;
  const auto levels = ReadReliefConfig(ProfileFile(DecodeTextProfile(AsText(pieces[0]))));
  if (!levels || levels->empty()) return false;

  const mkmap::Member file{"relief", SealFile(pieces[1], std::span(pieces).subspan(2))};
  const MountedMap map(*mkmap::EncodeContainer({&file, 1}));
  std::optional<ReliefLevel> level = ReliefLevel::Open(levels->front());
  if (!level) return false;
  ElevationTileStore store(std::move(*level));
  const ElevationFileHeader header = ElevationTileFile::Open(file.name)->Header();
  const int segments = TraceContours(store, store.Level().WorldToTileUnits(header.cornerX, header.cornerY));
  store.ElevationAt(header.cornerX + kTileSize * header.sampleSizeX, header.cornerY);
  return store.ElevationAt(0.01, 0.01) && segments > 0;
}

}  // namespace

const Target kRelief{"relief", Read, MakeSeeds, 300};

}  // namespace plotvista::fuzz
