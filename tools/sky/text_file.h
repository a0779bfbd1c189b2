#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

namespace plotvista::sky {

Result<std::string> ReadWholeFile(const std::filesystem::path& file);
/// The same for a text, whatever editor it went through: see `PlainUtf8`.
Result<std::string> ReadTextFile(const std::filesystem::path& file);

/// Walks over the lines of a text and reads numbers from their columns. It remembers the first fault with its line,
/// and has no more lines after it, so that a parser reads on and asks once at the end.
class LineReader {
 public:
  /// `name` is what a fault calls the text.
  LineReader(std::string_view text, std::string name) : rest_(text), name_(std::move(name)) {}

  /// Moves to the next line; false at the end or after a fault.
  bool Next();
  /// The same where a line must follow.
  bool Require();

  std::string_view Line() const { return line_; }
  /// Without blanks around it; columns count from 0, and the line may end before them.
  std::string_view Text(std::size_t column, std::size_t width) const;
  /// With an exponent after E or D; a blank field is 0.
  double Real(std::size_t column, std::size_t width);
  /// `what` names the field in the fault when it is not a whole number within the limits.
  int Integer(std::string_view field, int lowest, int highest, std::string_view what);

  void Fail(std::string_view reason);
  bool Ok() const { return !fault_; }
  /// Forgets a fault of the very last line: a log that lost its power ends in the middle of a record.
  void PassOverCutEnd() {
    if (rest_.empty()) fault_.reset();
  }

  /// `value`, or the fault as "name:line: reason".
  template <typename T>
  Result<T> Finish(T value) const {
    if (fault_) return *fault_;
    return value;
  }

 private:
  std::string_view rest_;
  std::string name_;
  std::string_view line_;
  int lineNumber_ = 0;
  std::optional<Failure> fault_;
};

}  // namespace plotvista::sky
