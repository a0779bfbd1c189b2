#include "fuzz/targets/pieces.h"

#include "base/sentence.h"

namespace plotvista::fuzz {

std::vector<ByteSpan> SplitPieces(ByteSpan input) {
  std::vector<ByteSpan> pieces;
  for (std::size_t end; (end = AsText(input).find(kSeparator)) != std::string_view::npos;) {
    pieces.push_back(input.first(end));
    input = input.subspan(end + kSeparator.size());
  }
  pieces.push_back(input);
  return pieces;
}

void AddPiece(Bytes& input, ByteSpan piece) {
  Append(input, piece);
  Append(input, AsBytes(kSeparator));
}

void AddPieceAsItIs(Bytes& input, ByteSpan piece) {
  input.push_back(kAsItIs);
  AddPiece(input, piece);
}

Bytes JoinTexts(std::initializer_list<std::string_view> pieces) {
  Bytes input;
  for (const std::string_view piece : pieces) AddPiece(input, AsBytes(piece));
  return input;
}

Bytes SealSentence(ByteSpan piece) {
  std::string sentence(AsText(piece));
  AppendNmeaChecksum(sentence);
  return ToBytes(AsBytes(sentence));
}

}  // namespace plotvista::fuzz
