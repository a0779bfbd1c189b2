#include "mapview/raster/tiff_image.h"

#include <xtiffio.h>

#include <algorithm>
#include <map>

#include "platform/files/watched_file.h"

namespace plotvista {
namespace {

constexpr std::uint32_t kLongestSide = 1 << 24;
/// In pixels.
constexpr std::size_t kLargestBlock = 64 << 20;
constexpr std::size_t kCacheSize = 8 << 20;
/// For a screen that needs more. The vector maps keep a quarter of the budget.
constexpr std::size_t kLargestCacheSize = MemBudget::kDefaultLimit / 4 * 3 / sizeof(Colour);
constexpr std::size_t kMostCachedBlocks = 1024;
/// So many pixels take some 50 ms to decode.
constexpr std::size_t kLongRead = 1 << 20;
constexpr int kStopOnError = 1;
constexpr std::size_t kReasonSize = 1024;

/// Failures are told by results, and not on standard error.
int KeepQuiet(TIFF*, void*, const char*, const char*, va_list) { return 1; }

Colour ToColour(std::uint32_t rgba) {
  constexpr std::uint32_t kHalfOpaque = 128;
  if (TIFFGetA(rgba) < kHalfOpaque) return TiffImage::kNoPixel;
  Colour colour = Colour::Rgb(TIFFGetR(rgba), TIFFGetG(rgba), TIFFGetB(rgba));
  if (colour == TiffImage::kNoPixel) --colour.bits;
  return colour;
}

}  // namespace

/// What libtiff reads. It must not map the file into memory, where a card that is pulled out would end the program.
struct TiffImage::Source {
  static Source& Of(thandle_t handle) { return *static_cast<Source*>(handle); }

  static tmsize_t Read(thandle_t handle, void* buffer, tmsize_t size) {
    Source& source = Of(handle);
    const std::uint64_t end = source.file.Size();
    const std::size_t count = std::min<std::uint64_t>(size, end - std::min(end, source.position));
    // Not -1 for a failure: libtiff clears what follows the bytes that it got, and would begin before its buffer.
    if (!source.file.ReadAt(source.position, {static_cast<std::uint8_t*>(buffer), count})) return 0;
    source.position += count;
    return static_cast<tmsize_t>(count);
  }
  static tmsize_t RefuseToWrite(thandle_t, void*, tmsize_t) { return -1; }
  static toff_t Seek(thandle_t handle, toff_t offset, int origin) {
    const std::uint64_t base = origin == SEEK_CUR ? Of(handle).position : origin == SEEK_END ? Size(handle) : 0;
    return Of(handle).position = base + offset;
  }
  static toff_t Size(thandle_t handle) { return Of(handle).file.Size(); }
  static int Close(thandle_t) { return 0; }

  TIFF* OpenQuietly() {
    XTIFFInitialize();  // Makes the GeoTIFF tags known.
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                   TIFFOpenOptionsFree);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), KeepQuiet, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), KeepQuiet, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), kLargestBlock * sizeof(std::uint32_t));
    return TIFFClientOpenExt(file.Path().c_str(), "rm", this, Read, RefuseToWrite, Seek, Close, Size, nullptr, nullptr,
                             options.get());
  }

  WatchedFile file;
  std::uint64_t position = 0;
};

void TiffImage::CloseSource::operator()(Source* source) const { delete source; }
void TiffImage::CloseFile::operator()(tiff* file) const { TIFFClose(file); }

Result<TiffImage> TiffImage::Open(const std::filesystem::path& path) {
  Result<plotvista::File> file = plotvista::File::Open(path, OpenMode::Read);
  if (!file) return file.Error();
  TiffImage image;
  image.source_.reset(new Source{WatchedFile(std::move(*file))});
  image.file_.reset(image.source_->OpenQuietly());
  if (!image.file_) return Failure{"it is no TIFF file, or cut short"};
  if (const Result<void> read = image.ReadLayout(); !read) return read.Error();
  if (const Result<void> whole = image.CheckBlocks(image.source_->file.Size()); !whole) return whole.Error();
  return image;
}

const WatchedFile& TiffImage::Watched() const { return source_->file; }

bool TiffImage::Recover() {
  const auto hasSameSize = [this](const plotvista::File& found) { return found.Size() == source_->file.Size(); };
  if (!source_->file.Recover(hasSameSize)) return false;
  cache_.remove_if([](const Block& block) { return !block.pixels; });
  return true;
}

Result<void> TiffImage::ReadLayout() {
  char reason[kReasonSize];
  if (!TIFFRGBAImageOK(File(), reason)) return Failure{reason};
  std::uint16_t orientation = 0;
  TIFFGetFieldDefaulted(File(), TIFFTAG_ORIENTATION, &orientation);
  if (orientation != ORIENTATION_TOPLEFT) return Failure{"its pixels do not begin at the top left"};

  const auto field = [this](std::uint32_t tag) {
    std::uint32_t value = 0;
    TIFFGetFieldDefaulted(File(), tag, &value);
    return value;
  };
  const std::uint32_t width = field(TIFFTAG_IMAGEWIDTH), height = field(TIFFTAG_IMAGELENGTH);
  const bool tiled = TIFFIsTiled(File());
  const std::uint32_t blockWidth = tiled ? field(TIFFTAG_TILEWIDTH) : width;
  const std::uint32_t blockHeight = tiled ? field(TIFFTAG_TILELENGTH) : std::min(field(TIFFTAG_ROWSPERSTRIP), height);
  const auto [shortest, longest] = std::minmax({width, height, blockWidth, blockHeight});
  if (shortest == 0 || longest > kLongestSide || std::size_t{blockWidth} * blockHeight > kLargestBlock) {
    return Failure{"its image, tiles or strips are empty or too large"};
  }
  width_ = static_cast<int>(width);
  height_ = static_cast<int>(height);
  blockWidth_ = static_cast<int>(blockWidth);
  blockHeight_ = static_cast<int>(blockHeight);
  return {};
}

Result<void> TiffImage::CheckBlocks(std::uintmax_t fileSize) {
  const std::uint32_t blocks = TIFFIsTiled(File()) ? TIFFNumberOfTiles(File()) : TIFFNumberOfStrips(File());
  std::optional<std::size_t> firstStored;  // A sparse file leaves out the blocks that are empty.
  for (std::uint32_t block = 0; block < blocks; ++block) {
    const std::uint64_t size = TIFFGetStrileByteCount(File(), block);
    if (size > fileSize || TIFFGetStrileOffset(File(), block) > fileSize - size) return Failure{"it is cut short"};
    if (size > 0 && !firstStored) firstStored = block;
  }
  if (!firstStored || !Fetch(*firstStored).pixels) return Failure{"its pixels cannot be decoded"};
  return {};
}

std::vector<Colour> TiffImage::ReadPixels(std::span<const Point> pixels, const std::function<void()>& beforeLongRead) {
  std::map<std::size_t, std::vector<std::size_t>> wantedOfBlock;
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    if (!Rect::At({0, 0}, width_, height_).Contains(pixels[i])) continue;
    wantedOfBlock[pixels[i].y / blockHeight_ * BlocksAcross() + pixels[i].x / blockWidth_].push_back(i);
  }

  // The blocks that are held come first, or those that are not would push them out.
  std::vector<std::size_t> numbers;
  for (const auto& [number, wanted] : wantedOfBlock) numbers.push_back(number);
  const auto missing = std::ranges::stable_partition(numbers, [this](std::size_t number) { return IsCached(number); });
  if (beforeLongRead && missing.size() * BlockSize() >= kLongRead) beforeLongRead();

  std::vector<Colour> colours(pixels.size(), kNoPixel);
  for (const std::size_t number : numbers) {
    const Block& block = Fetch(number, numbers.size());
    if (!block.pixels) continue;
    for (const std::size_t i : wantedOfBlock[number]) {
      colours[i] = block.pixels[pixels[i].y % blockHeight_ * blockWidth_ + pixels[i].x % blockWidth_];
    }
  }
  return colours;
}

bool TiffImage::IsCached(std::size_t number) const {
  return std::ranges::find(cache_, number, &Block::number) != cache_.end();
}

const TiffImage::Block& TiffImage::Fetch(std::size_t number, std::size_t wanted) {
  if (const auto cached = std::ranges::find(cache_, number, &Block::number); cached != cache_.end()) {
    cache_.splice(cache_.begin(), cache_, cached);
  } else {
    const std::size_t room = std::max(kCacheSize / BlockSize(), std::min(wanted, kLargestCacheSize / BlockSize()));
    while (cache_.size() >= std::clamp<std::size_t>(room, 1, kMostCachedBlocks)) cache_.pop_back();
    cache_.push_front({number, Decode(number)});
  }
  return cache_.front();
}

BudgetArray<Colour> TiffImage::Decode(std::size_t number) const {
  const std::size_t left = number % BlocksAcross() * blockWidth_, top = number / BlocksAcross() * blockHeight_;
  if (top >= static_cast<std::size_t>(height_)) return {};
  const bool tiled = TIFFIsTiled(File());
  std::vector<std::uint32_t> rgba(BlockSize());
  if (!(tiled ? TIFFReadRGBATileExt(File(), left, top, rgba.data(), kStopOnError)
              : TIFFReadRGBAStripExt(File(), top, rgba.data(), kStopOnError))) {
    return {};
  }

  // The rows come from the bottom up. The last strip has fewer of them; a tile is always whole.
  const std::size_t rows = tiled ? blockHeight_ : std::min<std::size_t>(blockHeight_, height_ - top);
  auto pixels = MemBudgetAlloc<Colour>(rows * blockWidth_);
  if (!pixels) return {};
  for (std::size_t row = 0; row < rows; ++row) {
    std::ranges::transform(std::span(rgba).subspan((rows - 1 - row) * blockWidth_, blockWidth_),
                           pixels.begin() + row * blockWidth_, ToColour);
  }
  return pixels;
}

}  // namespace plotvista
