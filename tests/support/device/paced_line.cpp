#include "tests/support/device/paced_line.h"

#include <thread>

#include "platform/serial/line_settings.h"

namespace plotvista::test {
namespace {

constexpr Milliseconds kStep{50};
constexpr Milliseconds kStride{200};
constexpr std::chrono::minutes kSilence{5};
/// In real time, for the port's threads to act, and when they are behind.
constexpr Milliseconds kPatience{1};
constexpr Milliseconds kLongerPatience{50};

}  // namespace

std::string PacedLine::Take(Duration duration) {
  const Duration perCharacter = CharacterTime({.baudRate = cable_.BaudRate()});
  unused_ += duration;
  Bytes bytes(static_cast<std::size_t>(unused_ / perCharacter));
  unused_ %= perCharacter;
  std::size_t count = 0;
  while (count < bytes.size()) {
    const std::size_t more = cable_.Read(MutableByteSpan(bytes).subspan(count), kPatience);
    if (more == 0) break;
    count += more;
  }
  return std::string(AsText(bytes).substr(0, count));
}

std::string PacedLine::Carry(Duration duration) {
  std::string carried;
  for (; duration > Duration::zero(); duration -= kStep) {
    device_.Advance(kStep);
    std::this_thread::sleep_for(kPatience);
    carried += Take(kStep);
  }
  return carried;
}

std::string PacedLine::CarryUntil(std::string_view end) {
  std::string carried;
  for (Duration silent{}; silent < kSilence && carried.find(end) == std::string::npos; silent += kStride) {
    device_.Advance(kStride);
    const std::string more = Take(kStride);
    carried += more;
    if (more.empty()) {
      std::this_thread::sleep_for(kLongerPatience);
    } else {
      silent = {};
    }
  }
  return carried;
}

}  // namespace plotvista::test
