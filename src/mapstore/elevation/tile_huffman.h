#pragma once

#include <array>
#include <cstddef>
#include <optional>

#include "base/bytes.h"

// The outer stage of an elevation tile's compression: one fixed Huffman code for all files, most significant bit first.

namespace plotvista {

/// The symbol after the 256 byte values.
inline constexpr int kHuffmanEnd = 256;

struct HuffmanCode {
  unsigned bits = 0;
  int length = 0;
};
using HuffmanCodes = std::array<HuffmanCode, kHuffmanEnd + 1>;

/// The code of each symbol.
const HuffmanCodes& TileHuffmanCodes();

/// The number of bytes before the end symbol. Nothing when the input ends first, or `stream` is too small.
std::optional<std::size_t> HuffmanExpandTile(ByteSpan compressed, MutableByteSpan stream);

}  // namespace plotvista
