#pragma once

#include <filesystem>
#include <functional>
#include <list>
#include <memory>
#include <span>
#include <vector>

#include "base/result.h"
#include "mapstore/memory/mem_budget.h"
#include "platform/display/colour.h"
#include "platform/display/geometry.h"

struct tiff;

namespace plotvista {

class WatchedFile;

/// The pixels of a TIFF file of any colour model and compression that libtiff reads. Only the blocks (tiles or strips)
/// that are asked for are decoded. Those of one screen are kept, as far as the map's memory budget goes.
class TiffImage {
 public:
  /// For a pixel outside the image, a transparent one, and one of a damaged block. No other has this colour.
  static constexpr Colour kNoPixel = colour::Magenta;

  /// Fails for a file that is cut short, or whose first block cannot be decoded.
  static Result<TiffImage> Open(const std::filesystem::path& path);

  int Width() const { return width_; }
  int Height() const { return height_; }
  /// For its other tags.
  tiff* File() const { return file_.get(); }

  /// Decodes no block twice, whatever the order of the pixels. When that is going to take long, `beforeLongRead` is
  /// called first.
  std::vector<Colour> ReadPixels(std::span<const Point> pixels, const std::function<void()>& beforeLongRead = {});

  const WatchedFile& Watched() const;
  /// True when blocks could not be read and now can, as the card is back.
  bool Recover();

 private:
  struct Source;
  struct CloseSource {
    void operator()(Source* source) const;
  };
  struct CloseFile {
    void operator()(tiff* file) const;
  };
  struct Block {
    std::size_t number = 0;
    BudgetArray<Colour> pixels;  ///< None for a damaged one.
  };

  Result<void> ReadLayout();
  Result<void> CheckBlocks(std::uintmax_t fileSize);
  std::size_t BlocksAcross() const { return (width_ - 1) / blockWidth_ + 1; }
  std::size_t BlockSize() const { return static_cast<std::size_t>(blockWidth_) * blockHeight_; }
  bool IsCached(std::size_t number) const;
  /// Decodes it unless it is held. `wanted` blocks are to be held together, if there is room.
  const Block& Fetch(std::size_t number, std::size_t wanted = 1);
  BudgetArray<Colour> Decode(std::size_t number) const;

  std::unique_ptr<Source, CloseSource> source_;
  std::unique_ptr<tiff, CloseFile> file_;  ///< Reads the source.
  int width_ = 0;
  int height_ = 0;
  int blockWidth_ = 0;
  int blockHeight_ = 0;
  std::list<Block> cache_;  ///< The one used last comes first.
};

}  // namespace plotvista
