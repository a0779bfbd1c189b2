#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <string_view>

namespace plotvista {

/// A text of at most `Capacity` characters, held in place: for names in fixed-size records, and for code that must not
/// allocate. What does not fit is cut off.
template <std::size_t Capacity>
class BoundedText {
 public:
  static constexpr std::size_t kCapacity = Capacity;

  constexpr BoundedText() = default;
  constexpr BoundedText(std::string_view text) { Append(text); }
  constexpr BoundedText(const char* text) { Append(text); }

  constexpr BoundedText& operator=(std::string_view text) { return *this = BoundedText(text); }
  constexpr BoundedText& operator=(const char* text) { return *this = BoundedText(text); }

  /// False when `text` had to be cut.
  constexpr bool Append(std::string_view text) {
    const std::size_t count = std::min(text.size(), Capacity - size_);
    std::copy_n(text.begin(), count, characters_.begin() + size_);
    size_ += count;
    return count == text.size();
  }

  constexpr std::string_view View() const { return {characters_.data(), size_}; }
  constexpr operator std::string_view() const { return View(); }
  constexpr const char* c_str() const { return characters_.data(); }
  constexpr std::size_t size() const { return size_; }
  constexpr bool empty() const { return size_ == 0; }

  constexpr bool operator==(const BoundedText& other) const { return View() == other.View(); }
  constexpr bool operator==(std::string_view other) const { return View() == other; }
  constexpr bool operator==(const char* other) const { return View() == other; }

 private:
  std::array<char, Capacity + 1> characters_{};
  std::size_t size_ = 0;
};

}  // namespace plotvista
