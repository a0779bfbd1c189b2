#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "base/bounded_text.h"
#include "core/geodesy/position.h"

// The records of jobs (".QPJ") and feature libraries (".QPF"). Fields have the width and order that they have in the
// file; `kType` is the byte that starts the record there.

namespace plotvista {

enum class JobMode : std::int16_t { Library = 0, RealTime = 1, PostProcessing = 2 };

struct JobModeRecord {
  static constexpr std::uint8_t kType = 25;
  JobMode mode = JobMode::Library;
};

/// Kept and written back, but not used.
struct JobInfoRecord {
  static constexpr std::uint8_t kType = 19;
  std::int16_t firstNumber = 0;
  BoundedText<21> firstText;
  BoundedText<21> secondText;
  std::int16_t secondNumber = 0;
};

// The library: each feature type is followed by its attribute definitions.

enum class FeatureShape : std::int16_t { Point = 0, Line = 1, Area = 2, Grid = 4 };

struct FeatureTypeRecord {
  static constexpr std::uint8_t kType = 1;
  BoundedText<20> name;
  FeatureShape shape = FeatureShape::Point;
  std::int16_t symbol = 0;
  std::int16_t lineStyle = 0;  ///< One of three dash patterns.
  std::int16_t lineWidth = 1;  ///< Pixels.
  std::int16_t labelFont = 1;  ///< 0 to 2.
  std::int16_t colour = 3;     ///< Of the map's 16.
  std::uint16_t attributeCount = 0;
};

struct GridLayout {
  std::int16_t columns = 10;
  std::int16_t rows = 10;
  double spacing = 50;  ///< Metres.
  double heading = 0;   ///< Degrees from true north in which the rows follow each other; a row runs to the right of it.
};

struct GridFeatureTypeRecord {
  static constexpr std::uint8_t kType = 23;
  FeatureTypeRecord type;
  GridLayout grid;
};

struct AttributeDefBase {
  BoundedText<10> name;
  std::uint16_t flags = 0;  ///< Kept and written back, but not used.
};

struct MenuAttributeDef : AttributeDefBase {
  static constexpr std::uint8_t kType = 2;
  std::vector<std::string> items;
  std::int16_t defaultItem = -1;
};

struct NumericAttributeDef : AttributeDefBase {
  static constexpr std::uint8_t kType = 4;
  std::int16_t decimals = 0;
  double minimum = -999999999;
  double maximum = 999999999;
  double defaultValue = 0;
};

struct TextAttributeDef : AttributeDefBase {
  static constexpr std::uint8_t kType = 5;
  std::int16_t maximumLength = 20;
  std::string defaultText;
};

// What is logged: a marker, and then the records of the feature that it names.

struct FeatureMarker {
  static constexpr std::uint8_t kType = 6;
  /// As the number: the feature named last is deleted.
  static constexpr std::uint16_t kDeleteLast = 0xFFFF;
  /// In the type word: the feature was taken up again after it had been ended.
  static constexpr std::uint16_t kUpdated = 0x8000;
  std::uint16_t number = 0;
  std::uint16_t typeWord = 0;
};

/// One for each logged fix. It is the only place where the exact position is kept.
struct FixQualityRecord {
  static constexpr std::uint8_t kType = 10;
  static constexpr std::uint16_t kSbasCorrected = 0x2000;
  static constexpr std::uint16_t kStationCorrected = 0x4000;
  std::int16_t week = 0;
  double secondsOfWeek = 0;
  Ecef position;
  float speed = 0;   ///< Metres per second.
  float course = 0;  ///< Radians.
  std::int16_t averagingSeconds = 0;
  std::uint16_t status = 0;  ///< The satellites used, in the low byte, and the two flags.
  std::int16_t pdopHundredths = 0;
  std::int16_t horizontalErrorMillimetres = 0;
  std::int16_t verticalErrorMillimetres = 0;
};

/// One period of logging, written when it ends.
struct OccupationRecord {
  static constexpr std::uint8_t kType = 11;
  std::int16_t startWeek = 0;
  double startSeconds = 0;
  double duration = 0;
  std::uint16_t flags = 0;
  std::int16_t intervalKind = 0;  ///< 0 for time, 1 for distance.
  std::int16_t interval = 10;     ///< Seconds, or the small distance unit of the settings.
  std::int16_t reserved = 0;
};

struct MenuValue {
  static constexpr std::uint8_t kType = 12;
  std::int16_t item = -1;  ///< -1 for none.
  bool operator==(const MenuValue&) const = default;
};

struct NumericValue {
  static constexpr std::uint8_t kType = 13;
  double value = 0;
  bool operator==(const NumericValue&) const = default;
};

struct TextValue {
  static constexpr std::uint8_t kType = 14;
  std::string text;
  bool operator==(const TextValue&) const = default;
};

/// From the antenna to the feature, in metres. Offsets are recorded for the office; vertices do not include them.
struct PointOffsetRecord {
  static constexpr std::uint8_t kType = 15;
  double bearing = 0;  ///< Degrees.
  double horizontal = 0;
  double vertical = 0;

  bool operator==(const PointOffsetRecord&) const = default;
};

struct LineOffsetRecord {
  static constexpr std::uint8_t kType = 16;
  std::int16_t side = -1;  ///< 1 for right, -1 for left.
  double horizontal = 0;
  double vertical = 0;

  bool operator==(const LineOffsetRecord&) const = default;
};

/// Longitude and negated latitude in units of 1e-5 degree, about 1.1 m.
struct JobVertex {
  std::int32_t x = 0;
  std::int32_t y = 0;
  bool operator==(const JobVertex&) const = default;
};

struct PointVertexRecord {
  static constexpr std::uint8_t kType = 20;
  JobVertex vertex;
};

/// A line, or one part of it.
struct LineVerticesRecord {
  static constexpr std::uint8_t kType = 21;
  double length = 0;  ///< Metres from the start of the whole line.
  std::vector<JobVertex> vertices;
};

struct AreaVerticesRecord {
  static constexpr std::uint8_t kType = 22;
  LineVerticesRecord outline;
  double area = 0;  ///< Square metres; positive when walked clockwise.
};

/// Chooses the nesting level, 0 or 1, to which the following records belong. We read it but never write it.
struct NestingRecord {
  static constexpr std::uint8_t kType = 18;
  std::int16_t level = 0;
};

/// A record of a fixed size that is only read past.
template <std::uint8_t Type, std::size_t Size>
struct OpaqueRecord {
  static constexpr std::uint8_t kType = Type;
};
using PointRecord = OpaqueRecord<7, 24>;
using LineRecord = OpaqueRecord<8, 10>;
using AreaRecord = OpaqueRecord<9, 18>;
/// Zeros, written after each feature's values.
using SkippedBlockRecord = OpaqueRecord<24, 512>;

/// Only read past.
struct AuxTextRecord {
  static constexpr std::uint8_t kType = 17;
  std::string text;
  std::uint32_t number = 0;
};

using JobRecord = std::variant<JobModeRecord, JobInfoRecord, FeatureTypeRecord, GridFeatureTypeRecord, MenuAttributeDef,
                               NumericAttributeDef, TextAttributeDef, FeatureMarker, FixQualityRecord, OccupationRecord,
                               MenuValue, NumericValue, TextValue, PointOffsetRecord, LineOffsetRecord,
                               PointVertexRecord, LineVerticesRecord, AreaVerticesRecord, NestingRecord, PointRecord,
                               LineRecord, AreaRecord, SkippedBlockRecord, AuxTextRecord>;

}  // namespace plotvista
