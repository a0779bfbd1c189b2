// What the encoders write is read back in tests/mapstore; these are the inputs that they must tidy or refuse.

#include <gmock/gmock.h>

#include "tests/support/maps/map_members.h"
#include "tools/mkmap/encode/icon_set_encoder.h"

namespace plotvista::mkmap {
namespace {

using testing::HasSubstr;

template <typename T>
std::string ErrorOf(const Result<T>& result) {
  return result ? "no error" : result.Error().message;
}

std::vector<Vertex> Zigzag(int count, int step) {
  std::vector<Vertex> vertices;
  for (int i = 0; i < count; ++i) vertices.push_back({{i, i % 2 * step}});
  return vertices;
}

TEST(EncodeContainer, RefusesWhatTheDirectoryCannotHold) {
  for (const char* name : {"", "ninechars.lay", "roads.sevench", "GOOD.LAY"}) {
    const Member members[] = {{"good.lay"}, {name}};
    EXPECT_THAT(ErrorOf(EncodeContainer(members)), HasSubstr('"' + std::string(name) + '"'));
  }
  std::vector<Member> members;
  EXPECT_FALSE(EncodeContainer(members));
  while (members.size() < 300) members.push_back({std::to_string(members.size())});
  EXPECT_FALSE(EncodeContainer(members));
  members.pop_back();
  EXPECT_TRUE(EncodeContainer(members));
}

TEST(EncodeIconSet, RefusesBitsOfTheWrongSize) {
  for (const IconBitmap& icon :
       {IconBitmap{5, 13, 13, 4, Bytes(84)}, {5, 2, 2, 4, Bytes(2), Bytes(1)}, {5, 32, 40, 4, Bytes(640)}}) {
    EXPECT_THAT(ErrorOf(EncodeIconSet({&icon, 1})), HasSubstr("icon 5"));
  }
}

TEST(EncodeRecord, DropsRepeatedAndClosingVertices) {
  const Vertex a{{0, 0}}, b{{10, 0}}, c{{10, 20}}, cutAtC{{10, 20}, false};
  EXPECT_EQ(EncodeRecord(GeometryKind::Line, {.parts = {{a, a, b, b, c}}})->payload, test::FromHex("0000 0380 0a00"));
  EXPECT_EQ(EncodeRecord(GeometryKind::Line, {.parts = {{b, b}}})->payload, test::FromHex("0000 0160"));
  EXPECT_EQ(EncodeRecord(GeometryKind::Area, {.parts = {{a, b, c, cutAtC, a}}, .id = 0x02001234})->payload,
            test::FromHex("0200 0300 01c0 0a00 0014 00 010100 3412"));
}

TEST(EncodeMapDatabase, NamesTheFeatureThatDoesNotFit) {
  const struct {
    GeometryKind kind;
    MapFeature feature;
    const char* error;
  } cases[] = {{GeometryKind::Line, {}, "geometry"},
               {GeometryKind::Poi, {.parts = {Zigzag(2, 1)}}, "geometry"},
               {GeometryKind::Line, {.parts = {Zigzag(8192, 1)}}, "8191"},
               {GeometryKind::Area, {.parts = {Zigzag(16383, 1)}}, "16383"},
               {GeometryKind::Area, {.parts = {Zigzag(9000, 100'000)}}, "64 KB"},
               {GeometryKind::Line, {.parts = {Zigzag(2, 2'000'000'000)}}, "too far"},
               {GeometryKind::Point, {.parts = {Zigzag(1, 0)}, .id = 0xF8000001}, "0xF8"},
               {GeometryKind::Point, {.parts = {Zigzag(1, 0)}, .text = std::string(81, 'x')}, "80"}};
  for (const auto& [kind, feature, error] : cases) {
    const MapFeature features[] = {{.parts = {Zigzag(1, 0)}}, feature};
    EXPECT_THAT(ErrorOf(EncodeMapDatabase({.kind = kind}, features)),
                testing::AllOf(HasSubstr("feature 2"), HasSubstr(error)));
  }
  EXPECT_FALSE(EncodeMapDatabase({.mapId = 0xFFFF}, {}));
}

}  // namespace
}  // namespace plotvista::mkmap
