#include "mapstore/config/field_decoders.h"

namespace plotvista {

bool FieldDecoderTable::ReadFieldDefinitions(const ProfileFile& profile, std::span<const SearchGroup> groups,
                                             const SearchDatabase& database) {
  constexpr std::string_view kInterpreters = "FLDS_INTERPRETATORS";
  bool known = true;
  const auto readFields = [&](FieldCursor in, Fields& fields) {
    in.ReadCounted([&] {
      const int group = in.NextInt(), field = in.NextInt();
      const auto table = group >= 0 && group < std::ssize(groups) ? database.TableIndexOf(groups[group]) : std::nullopt;
      known = known && table && field >= 0 && field < database.Table(*table).FieldCount();
      if (known) fields.emplace(*table, field);
    });
  };

  const int count = profile.GetInt(kInterpreters, "NUMBER");
  for (const ProfileEntry& entry : profile.Entries(kInterpreters)) {
    const int number = FieldCursor(entry.key).NextInt();
    if (number < 0 || number >= count || entry.key != std::to_string(number)) continue;
    FieldCursor in = profile.GetFields(kInterpreters, entry.key);
    in.SkipBlanks();
    if (!in.Rest().starts_with('!')) continue;
    in.CopyUntil('!');
    if (in.CopyUntil('!') != "STATE_IND_FLD") return false;
    readFields(in, stateCodes_);
  }
  readFields(profile.GetFields("UNVISIBLE_FIELDS", "FIELDS"), hidden_);
  return known;
}

std::string FieldDecoderTable::DecodeValue(std::size_t table, int field, std::string_view value) const {
  return std::string(stateCodes_.contains({table, field}) ? stateNames_.NameOf(FieldCursor(value).NextInt()) : value);
}

}  // namespace plotvista
