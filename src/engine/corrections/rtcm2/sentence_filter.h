#pragma once

#include <cstddef>
#include <cstdint>

namespace plotvista::engine {

/// Tells the bytes of commands and NMEA sentences, which some stations send on the same line, from correction data.
/// They all begin with "$", which is never a data byte.
class Rtcm23SentenceFilter {
 public:
  /// True when the byte belongs to no sentence.
  bool Step(std::uint8_t byte);

 private:
  enum class State { Idle, Opened, CommandName, CommandData, Line };

  void Open(std::uint8_t firstByte);
  bool StartCommand(std::uint8_t secondLetter);

  State state_ = State::Idle;
  std::size_t length_ = 0;  ///< bytes of the sentence so far, with its "$"
  std::size_t longest_ = 0;
  std::uint8_t previous_ = 0;
};

}  // namespace plotvista::engine
