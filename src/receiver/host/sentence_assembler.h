#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/threads/byte_ring.h"

namespace plotvista {

// The receiver's own command language, in which the checksum is optional and never tested.
inline constexpr std::string_view kSetCommandName = "$DIRAD";
inline constexpr std::string_view kQueryCommandName = "$PQZXQ";
inline constexpr std::string_view kBinaryCommandName = "$PQZXB";

struct ReceivedSentence {
  std::string text;  ///< from "$" up to the CR LF
  /// What an acknowledgement carries: the sender's checksum or, for a damaged sentence, a value that differs from it.
  std::uint8_t checksum = 0;
  bool damaged = false;
};

/// Finds the sentences in the input of one port. A sentence may arrive in any number of pieces.
class SentenceAssembler {
 public:
  static constexpr std::size_t kShortestSentence = 9;
  static constexpr std::size_t kLongestSentence = 256;

  /// Reads up to the end of the next sentence; nothing when the input runs out first. A byte that no sentence can hold
  /// ends the one that it is in: corrections may arrive between sentences.
  std::optional<ReceivedSentence> AssembleSentence(ByteRing::Reader& input);

 private:
  enum class Phase { BetweenSentences, Collecting, AfterCarriageReturn };

  Phase phase_ = Phase::BetweenSentences;
  std::string text_;
};

}  // namespace plotvista
