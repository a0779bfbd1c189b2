#pragma once

#include <cstddef>
#include <string_view>

namespace plotvista {

/// Splits a value of a profile into fields. Only the blank separates tokens. What it gives are views of the text.
class FieldCursor {
 public:
  explicit FieldCursor(std::string_view text) : rest_(text) {}

  /// Whether no token is left.
  bool AtEnd() const { return rest_.find_first_not_of(' ') == std::string_view::npos; }
  std::string_view Rest() const { return rest_; }

  void SkipBlanks();
  /// Moves behind the blank that ends the token. Empty after the last.
  std::string_view NextToken();
  /// As `NextToken`, but stops on that blank.
  std::string_view ReadWord();
  /// The first `longest` characters of what comes before `separator`, which is passed too.
  std::string_view CopyUntil(char separator, std::size_t longest = std::string_view::npos);

  /// The number with which the next token begins; 0 when there is none. Integers stop at the ends of their range.
  int NextInt();
  double NextDouble();

  /// Reads a count, then calls `readItem` that often, or until the text runs out.
  template <typename ReadItem>
  void ReadCounted(ReadItem readItem) {
    for (int left = NextInt(); left > 0 && !AtEnd(); --left) readItem();
  }

 private:
  std::string_view rest_;
};

}  // namespace plotvista
