#pragma once

#include <string_view>
#include <vector>

#include "base/bytes.h"

// A mutation hardly ever leaves a checksum right. So an input is a series of pieces between separators, each a message
// or record without its length and check, which the target adds. A piece that begins with `kAsItIs` goes to the reader
// as it is, so that broken framing is tried too.

namespace plotvista::fuzz {

inline constexpr std::string_view kSeparator = "<|>";
inline constexpr char kAsItIs = '\xFA';

/// At least one.
std::vector<ByteSpan> SplitPieces(ByteSpan input);
void AddPiece(Bytes& input, ByteSpan piece);
void AddPieceAsItIs(Bytes& input, ByteSpan piece);
Bytes JoinTexts(std::initializer_list<std::string_view> pieces);

/// What `seal` makes of the piece, unless that is empty or to stay as it is.
template <typename Seal>
Bytes Sealed(ByteSpan piece, Seal seal) {
  if (piece.empty()) return {};
  return AsText(piece).starts_with(kAsItIs) ? Bytes(piece.begin() + 1, piece.end()) : seal(piece);
}

inline Bytes ToBytes(ByteSpan bytes) { return {bytes.begin(), bytes.end()}; }
inline void Append(Bytes& bytes, ByteSpan more) { bytes.insert(bytes.end(), more.begin(), more.end()); }

/// With the checksum and line end of NMEA 0183.
Bytes SealSentence(ByteSpan piece);

}  // namespace plotvista::fuzz
