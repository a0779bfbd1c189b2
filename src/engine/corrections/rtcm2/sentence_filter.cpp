#include "engine/corrections/rtcm2/sentence_filter.h"

#include <array>
#include <string_view>

namespace plotvista::engine {
namespace {

/// A binary command: "$$", two letters, data.
struct Command {
  std::string_view name;
  std::size_t length;
};

constexpr std::array<Command, 5> kCommands{{{"SA", 8}, {"NM", 8}, {"SK", 10}, {"FL", 8}, {"RF", 7}}};
constexpr std::size_t kCommandHeadLength = 4;

// A line that never ends must not swallow the stream.
constexpr std::size_t kLongestSentence = 1 + 128;
constexpr std::size_t kLongestOtherLine = 1 + 80;

}  // namespace

bool Rtcm23SentenceFilter::Step(std::uint8_t byte) {
  bool isData = false;
  ++length_;
  switch (state_) {
    case State::Idle:
      isData = byte != '$';
      if (!isData) state_ = State::Opened;
      length_ = 1;
      break;
    case State::Opened: Open(byte); break;
    case State::CommandName:
      if (length_ == kCommandHeadLength) isData = !StartCommand(byte);
      break;
    case State::CommandData:
      if (length_ == longest_) state_ = State::Idle;
      break;
    case State::Line:
      if (length_ == longest_ || (previous_ == '\r' && byte == '\n')) state_ = State::Idle;
      break;
  }
  previous_ = byte;
  return isData;
}

void Rtcm23SentenceFilter::Open(std::uint8_t firstByte) {
  state_ = firstByte == '$' ? State::CommandName : State::Line;
  longest_ = firstByte == 'P' || firstByte == 'G' ? kLongestSentence : kLongestOtherLine;
}

bool Rtcm23SentenceFilter::StartCommand(std::uint8_t secondLetter) {
  for (const Command& command : kCommands) {
    if (command.name[0] == previous_ && command.name[1] == secondLetter) {
      state_ = State::CommandData;
      longest_ = command.length;
      return true;
    }
  }
  state_ = State::Idle;
  return false;
}

}  // namespace plotvista::engine
