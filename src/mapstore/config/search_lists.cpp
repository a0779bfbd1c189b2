#include "mapstore/config/search_lists.h"

#include <algorithm>
#include <cstdint>

#include "mapstore/profile/field_cursor.h"

namespace plotvista {
namespace {

constexpr int kStoredNone = 0xFFFF;

constexpr int kLastBuiltInState = 74;
constexpr std::string_view kBuiltInStates =
    R"(AL AK "" AZ AR CA "" CO CT DE DC FL GA "" HI ID IL IN IA KS KY LA ME MD MA MI MN MS MO MT NE NV NH NJ NM NY NC )"
    R"(ND OH OK OR PA "" RI SC SD TN TX UT VT VA "" WA WV WI WY "" "" "" AS "" "" "" FM "" GU "" MH MP PW "" PR "" UM)";

int NextNumberOrNone(FieldCursor& fields) {
  if (fields.AtEnd()) return -1;
  const int number = fields.NextInt();
  return number < 0 || number == kStoredNone ? -1 : number;
}

}  // namespace

std::size_t StringList::AddUnique(std::string_view text) {
  if (const auto index = IndexOf(text)) return *index;
  items_.emplace_back(text);
  return items_.size() - 1;
}

std::optional<std::size_t> StringList::IndexOf(std::string_view text) const {
  const auto found = std::ranges::find(items_, text);
  if (found == items_.end()) return std::nullopt;
  return found - items_.begin();
}

std::vector<int> ParseNumberList(std::string_view text) {
  std::vector<int> numbers;
  FieldCursor fields(text);
  fields.ReadCounted([&] { numbers.push_back(fields.NextInt()); });
  return numbers;
}

TableFieldList TableFieldList::Parse(std::string_view text) {
  FieldCursor in(text);
  TableFieldList list{.table = NextNumberOrNone(in)};
  if (list.table >= 0) in.ReadCounted([&] { list.fields.push_back({in.NextInt(), in.NextInt()}); });
  return list;
}

AddressInfoFields AddressInfoFields::Parse(std::string_view text) {
  FieldCursor in(text);
  AddressInfoFields info;
  in.ReadCounted([&] { info.triples.push_back({NextNumberOrNone(in), NextNumberOrNone(in), NextNumberOrNone(in)}); });
  return info;
}

StateNameTable::StateNameTable() : StateNameTable(kBuiltInStates, 1, kLastBuiltInState) {}

StateNameTable::StateNameTable(std::string_view text, int firstCode, int lastCode) : firstCode_(firstCode) {
  FieldCursor fields(text);
  for (std::int64_t code = firstCode; code <= lastCode && !fields.AtEnd(); ++code) {
    const std::string_view name = fields.NextToken();
    names_.emplace_back(name.starts_with('"') ? "" : name);
  }
}

StateNameTable StateNameTable::Parse(std::string_view text, int firstCode, int lastCode) {
  if (text.empty() || lastCode < firstCode || text.find(kBuiltInStates) != std::string_view::npos) return {};
  return {text, firstCode, lastCode};
}

std::string_view StateNameTable::NameOf(int code) const {
  const std::int64_t index = std::int64_t{code} - firstCode_;
  if (index < 0 || index >= std::ssize(names_)) return {};
  return names_[index];
}

}  // namespace plotvista
