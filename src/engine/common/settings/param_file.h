#pragma once

#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/common/numeric/sv_set.h"

// A parameter file has lines of "description : value"; "#" starts a comment. Only the letters and digits of a
// description count, without regard to case.

namespace plotvista::engine {

/// Reads numbers between white space from a text, as scanf does: each takes as much as forms a number. A comma may
/// stand for the decimal point.
class NumberScanner {
 public:
  explicit NumberScanner(std::string_view text) : rest_(text) {}

  /// False, with `value` unchanged, where there is no finite number in range; every later read then fails too.
  bool Read(int& value);
  bool Read(double& value);

 private:
  template <typename Number>
  bool ReadNumber(Number& value);

  std::string_view rest_;
};

/// The letters and digits of a description, in lower case.
std::string ParamKey(std::string_view description);

struct ParamLine {
  std::string key;
  std::string_view value;
};

/// The lines that have a value, in order. A line of more than 146 characters counts as several.
std::vector<ParamLine> SplitParamFile(std::string_view text);

// These leave the field as it is when the text holds no value of its kind.
void ParseParam(std::string_view text, int& field);
void ParseParam(std::string_view text, double& field);
/// The first "y" or "n", in either case, decides.
void ParseParam(std::string_view text, bool& field);
/// The first word, or what stands between double quotes.
void ParseParam(std::string_view text, std::string& field);
/// Adds the satellite that each run of digits numbers.
void ParseParam(std::string_view text, SvSet& field);

/// One key of a file and the field of `Record` that it sets.
template <typename Record>
struct ParamEntry {
  std::string_view description;
  std::variant<int Record::*, double Record::*, bool Record::*, std::string Record::*, SvSet Record::*> field;
};

template <typename Record>
using ParamTable = std::span<const ParamEntry<Record>>;

template <typename Record>
void ApplyParamFile(std::string_view text, ParamTable<Record> entries, Record& record) {
  for (const ParamLine& line : SplitParamFile(text)) {
    for (const ParamEntry<Record>& entry : entries) {
      if (line.key != ParamKey(entry.description)) continue;
      std::visit([&](auto field) { ParseParam(line.value, record.*field); }, entry.field);
    }
  }
}

}  // namespace plotvista::engine
