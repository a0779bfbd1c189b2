#include "mapstore/elevation/tile_huffman.h"

#include <algorithm>
#include <vector>

namespace plotvista {
namespace {

constexpr int kEnd = kHuffmanEnd;
constexpr int kLongestCode = 13;

// A canonical code: the symbols in the order of their codes, bytes written as signed, and the count for each length.
// clang-format off
constexpr std::array<int, kHuffmanEnd + 1> kSymbols{
    /*  2 bits */ 0,
    /*  3 bits */ -1, 1,
    /*  4 bits */ 2, 3,
    /*  5 bits */ -2, 4, 5,
    /*  6 bits */ -3, 6, -4, 7, -5, 8,
    /*  7 bits */ 9, -6, 10, -7, 11, -8,
    /*  8 bits */ 12, -9, 16, -10, 13, -11, 14, -12, 15, -13, -14, -15,
    /*  9 bits */ 17, 18, -16, -17, 19, -18, 20, -19, 21, -20, 22, -21, -22, 23, -23,
    /* 10 bits */ 24, -24, -25, 25, -26, -27, 26, -28, 27, -29, -31, -30, 28, 29, -32, 30, 31, -33, 32, -34, 33,
    /* 11 bits */ -35, -36, 34, -37, 35, -38, kEnd, 36, -39, -40, 37, -41, 38, -42, -63, -43, 39, -128, -44, 40,
                  -62, -45, -46, 41, -47, -48, 42, -49, 43, -61, -50, -51, -52, 44, -53, -64, -60, 45, -55, -56,
                  -59, -54, 127, -57, -58,
    /* 12 bits */ 46, 47, 48, 49, 50, 51, -65, 52, -73, 53, 54, 55, -66, 56, 57, -67, 58, -80, 59, 126, 60, -68, 61,
                  63, 62, 64, -127, -69, -70, 65, 66, -71, -72, 68, -82, 67,
    /* 13 bits */ -74, 69, -76, -75, 71, 70, -77, 125, 72, -126, -78, -79, 73, 74, 124, 76, -81, 75, -125, -124, 79,
                  77, 123, 80, -84, -85, 78, -83, 81, -87, 122, 82, -123, -88, 84, -92, -89, 85, -86, -90, -91, 121,
                  -96, -122, -120, -95, 120, 88, 83, 119, -93, -94, -97, 91, -121, 90, 86, -119, 87, 89, -98, -104,
                  -118, -117, 116, -116, 92, 96, -99, -103, 97, 94, 93, 117, -100, -101, 95, 118, -113, -105, -114,
                  104, 100, -108, -112, -102, 115, 113, 98, -110, 112, -111, -107, -115, -106, 103, -109, 99, 108,
                  101, 114, 105, 102, 107, 109, 110, 111, 106,
};
// clang-format on
constexpr std::array<int, kLongestCode + 1> kCountOfLength{0, 0, 1, 2, 2, 3, 6, 6, 12, 15, 21, 45, 36, 108};

constexpr HuffmanCodes kCodes = [] {
  HuffmanCodes codes{};
  auto symbol = kSymbols.begin();
  unsigned bits = 0;
  for (int length = 1; length <= kLongestCode; ++length, bits <<= 1) {
    for (int i = 0; i < kCountOfLength[length]; ++i, ++symbol) {
      codes[*symbol == kEnd ? kEnd : static_cast<std::uint8_t>(*symbol)] = {bits++, length};
    }
  }
  return codes;
}();

/// For each value of the next 13 bits, the symbol whose code they begin with.
const std::vector<std::uint16_t>& SymbolOfWindow() {
  static const std::vector<std::uint16_t> table = [] {
    std::vector<std::uint16_t> symbols(1 << kLongestCode);
    for (std::uint16_t symbol = 0; symbol < kCodes.size(); ++symbol) {
      const int freeBits = kLongestCode - kCodes[symbol].length;
      std::fill_n(symbols.begin() + (kCodes[symbol].bits << freeBits), 1 << freeBits, symbol);
    }
    return symbols;
  }();
  return table;
}

}  // namespace

const HuffmanCodes& TileHuffmanCodes() { return kCodes; }

std::optional<std::size_t> HuffmanExpandTile(ByteSpan compressed, MutableByteSpan stream) {
  const std::vector<std::uint16_t>& symbols = SymbolOfWindow();
  std::uint64_t window = 0;  // Its top `available` bits are input; zeros follow.
  int available = 0;
  for (std::size_t read = 0, written = 0;; ++written) {
    for (; available < kLongestCode && read < compressed.size(); available += 8) {
      window |= std::uint64_t{compressed[read++]} << (56 - available);
    }
    const std::uint16_t symbol = symbols[window >> (64 - kLongestCode)];
    window <<= kCodes[symbol].length;
    available -= kCodes[symbol].length;
    if (available < 0) return std::nullopt;
    if (symbol == kEnd) return written;
    if (written == stream.size()) return std::nullopt;
    stream[written] = static_cast<std::uint8_t>(symbol);
  }
}

}  // namespace plotvista
