#include "jobs/format/job_record_codec.h"

#include <algorithm>
#include <limits>
#include <type_traits>

#include "base/checksums.h"

namespace plotvista {
namespace {

constexpr std::size_t kReservedSize = 3;
constexpr std::size_t kLongestString = std::numeric_limits<std::int16_t>::max();

template <typename T>
concept WholeNumber = std::is_integral_v<T> || std::is_enum_v<T>;

// Each body is described once, below, as a list of fields; these two run through such a list.

class BodyReader {
 public:
  explicit BodyReader(ByteReader& in) : in_(in) {}

  void operator()(auto&... fields) { (Field(fields), ...); }
  void Zeros(std::size_t count) { in_.Skip(count); }

  /// Reads the count of a list and sizes the list for it.
  void CountOf(auto& list) {
    const int count = in_.I16();
    malformed_ |= count < 0;
    if (count > 0 && static_cast<std::size_t>(count) <= in_.Remaining()) {
      list.resize(count);
    } else if (count > 0) {
      in_.Skip(count);
    }
  }

  bool Malformed() const { return malformed_; }

 private:
  template <WholeNumber T>
  void Field(T& value) {
    value = static_cast<T>(in_.Unsigned(sizeof value));
  }
  void Field(float& value) { value = in_.F32(); }
  void Field(double& value) { value = in_.F64(); }
  void Field(std::string& text) { text = in_.Text(std::max<int>(in_.I16(), 0)); }
  template <std::size_t Capacity>
  void Field(BoundedText<Capacity>& text) {
    text = in_.Text(std::max<int>(in_.I16(), 0));
  }

  ByteReader& in_;
  bool malformed_ = false;
};

class BodyWriter {
 public:
  explicit BodyWriter(ByteWriter& out) : out_(out) {}

  void operator()(const auto&... fields) { (Field(fields), ...); }
  void Zeros(std::size_t count) { out_.Fill(count); }
  void CountOf(const auto& list) { out_.U16(static_cast<std::uint16_t>(list.size())); }

 private:
  template <WholeNumber T>
  void Field(T value) {
    out_.Unsigned(static_cast<std::uint64_t>(value), sizeof value);
  }
  void Field(float value) { out_.F32(value); }
  void Field(double value) { out_.F64(value); }
  void Field(std::string_view text) {
    text = text.substr(0, kLongestString);
    out_.U16(static_cast<std::uint16_t>(text.size()));
    out_.Append(AsBytes(text));
  }

  ByteWriter& out_;
};

void Body(auto& fields, JobModeRecord& r) { fields(r.mode); }
void Body(auto& fields, JobInfoRecord& r) { fields(r.firstNumber, r.firstText, r.secondText, r.secondNumber); }
void Body(auto& fields, FeatureMarker& r) { fields(r.number, r.typeWord); }
void Body(auto& fields, MenuValue& r) { fields(r.item); }
void Body(auto& fields, NumericValue& r) { fields(r.value); }
void Body(auto& fields, TextValue& r) { fields(r.text); }
void Body(auto& fields, PointOffsetRecord& r) { fields(r.bearing, r.horizontal, r.vertical); }
void Body(auto& fields, LineOffsetRecord& r) { fields(r.side, r.horizontal, r.vertical); }
void Body(auto& fields, PointVertexRecord& r) { fields(r.vertex.x, r.vertex.y); }
void Body(auto& fields, NestingRecord& r) { fields(r.level); }
void Body(auto& fields, AuxTextRecord& r) { fields(r.text, r.number); }
void Body(auto& fields, TextAttributeDef& r) { fields(r.name, r.flags, r.maximumLength, r.defaultText); }

void Body(auto& fields, NumericAttributeDef& r) {
  fields(r.name, r.flags, r.decimals, r.minimum, r.maximum, r.defaultValue);
}

void Body(auto& fields, MenuAttributeDef& r) {
  fields(r.name, r.flags);
  fields.CountOf(r.items);
  for (std::string& item : r.items) fields(item);
  fields(r.defaultItem);
}

void Body(auto& fields, FeatureTypeRecord& r) {
  fields(r.name, r.shape, r.symbol, r.lineStyle, r.lineWidth, r.labelFont, r.colour, r.attributeCount);
}

void Body(auto& fields, GridFeatureTypeRecord& r) {
  Body(fields, r.type);
  fields(r.grid.columns, r.grid.rows, r.grid.spacing, r.grid.heading);
}

void Body(auto& fields, FixQualityRecord& r) {
  fields(r.week, r.secondsOfWeek, r.position.x, r.position.y, r.position.z, r.speed, r.course, r.averagingSeconds,
         r.status, r.pdopHundredths, r.horizontalErrorMillimetres, r.verticalErrorMillimetres);
}

void Body(auto& fields, OccupationRecord& r) {
  fields(r.startWeek, r.startSeconds, r.duration, r.flags, r.intervalKind, r.interval, r.reserved);
}

void Body(auto& fields, LineVerticesRecord& r) {
  fields.CountOf(r.vertices);
  fields(r.length);
  for (JobVertex& vertex : r.vertices) fields(vertex.x, vertex.y);
}

void Body(auto& fields, AreaVerticesRecord& r) {
  Body(fields, r.outline);
  fields(r.area);
}

template <std::uint8_t Type, std::size_t Size>
void Body(auto& fields, OpaqueRecord<Type, Size>&) {
  fields.Zeros(Size);
}

template <typename... Records>
constexpr bool HaveTypesOfTheirOwn(std::type_identity<std::variant<Records...>>) {
  std::array types{Records::kType...};
  std::ranges::sort(types);
  return std::ranges::adjacent_find(types) == types.end();
}
static_assert(HaveTypesOfTheirOwn(std::type_identity<JobRecord>()));

template <std::size_t Index = 0>
std::optional<JobRecord> MakeRecord(std::uint8_t type) {
  if constexpr (Index == std::variant_size_v<JobRecord>) {
    return std::nullopt;
  } else if (type == std::variant_alternative_t<Index, JobRecord>::kType) {
    return JobRecord(std::in_place_index<Index>);
  } else {
    return MakeRecord<Index + 1>(type);
  }
}

std::uint16_t CheckOf(ByteSpan body) { return static_cast<std::uint16_t>(SumBytes(body)); }

}  // namespace

void WriteJobRecord(JobRecord record, Bytes& out) {
  ByteWriter writer(out, kJobByteOrder);
  writer.U8(std::visit([](const auto& r) { return r.kType; }, record));
  writer.Fill(kReservedSize);
  const std::size_t bodyStart = out.size();
  BodyWriter fields(writer);
  std::visit([&](auto& r) { Body(fields, r); }, record);
  writer.U16(CheckOf(ByteSpan(out).subspan(bodyStart)));
}

std::optional<JobRecord> ReadJobRecord(ByteReader& in, ByteSpan file) {
  std::uint8_t type = 0;
  while (type == 0 && in.Remaining() > 0) type = in.U8();
  std::optional<JobRecord> record = MakeRecord(type);
  if (!record) return std::nullopt;

  in.Skip(kReservedSize);
  const std::size_t bodyStart = in.Position();
  BodyReader fields(in);
  std::visit([&](auto& r) { Body(fields, r); }, *record);
  const std::uint16_t check = CheckOf(file.first(in.Position()).subspan(bodyStart));
  if (in.U16() != check || !in.Ok() || fields.Malformed()) return std::nullopt;
  return record;
}

}  // namespace plotvista
