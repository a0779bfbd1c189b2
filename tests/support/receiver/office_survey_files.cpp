#include "tests/support/receiver/office_survey_files.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <ctime>
#include <numbers>

#include "base/text.h"
#include "tests/support/temp_folder.h"

namespace plotvista::test {
namespace {

using namespace std::string_literals;

static_assert(std::endian::native == std::endian::little);

template <typename T>
T At(const std::string& bytes, std::size_t offset) {
  T value{};
  bytes.copy(reinterpret_cast<char*>(&value), sizeof value, offset);
  return value;
}

std::string TextAt(const std::string& bytes, std::size_t offset) { return bytes.c_str() + offset; }

/// Of big-endian words: whether the last is the sum of those before it.
bool EndsInWordSum(const std::string& bytes) {
  const auto word = [&](std::size_t at) { return At<std::uint8_t>(bytes, at) << 8 | At<std::uint8_t>(bytes, at + 1); };
  int sum = 0;
  for (std::size_t at = 0; at + 2 < bytes.size(); at += 2) sum += word(at);
  return sum % 65536 == word(bytes.size() - 2);
}

struct BitStream {
  std::uint64_t Unsigned(int width) {
    std::uint64_t value = 0;
    for (; width > 0; --width, ++position) value = value << 1 | (bytes.at(position / 8) >> (7 - position % 8) & 1);
    return value;
  }
  int Int(int width) { return static_cast<int>(Unsigned(width)); }
  int Signed(int width) { return Int(width) << (32 - width) >> (32 - width); }

  const std::string& bytes;
  std::size_t position = 0;
};

OfficeMeasurement ReadMeasurement(BitStream& bits) {
  OfficeMeasurement m;
  m.prn = (bits.Int(5) + 31) % 32 + 1;
  m.channel = bits.Signed(6);
  m.warning = bits.Int(8);
  m.range = std::bit_cast<double>(bits.Unsigned(64));
  m.doppler = bits.Signed(25);
  m.signalToNoise = bits.Int(8);
  const int sign = bits.Int(1) ? -1 : 1;
  const int whole = bits.Int(28);
  m.phase = sign * (whole + bits.Int(11) / 2000.0);
  EXPECT_EQ(bits.Int(7), 0);
  m.smoothing = bits.Signed(14);
  m.smoothingCount = bits.Int(8);
  return m;
}

OfficeEpoch ReadEpoch(const std::string& body) {
  EXPECT_TRUE(EndsInWordSum(body.substr(2)));
  OfficeEpoch epoch;
  epoch.bodySize = static_cast<int>(body.size());
  BitStream bits{body};
  EXPECT_EQ(bits.Int(16), 9);
  EXPECT_EQ(bits.Int(4), 14);
  for (int count = bits.Int(6); count > 0; --count) epoch.measurements.push_back(ReadMeasurement(bits));
  epoch.milliseconds = bits.Int(30);
  epoch.shortWeek = bits.Int(11);
  for (int i = 0; i < 4; ++i) epoch.site += static_cast<char>(bits.Int(8));
  for (double& metres : epoch.position) metres = bits.Signed(31) / 100.0;
  for (double& speed : epoch.velocity) speed = bits.Signed(21) / 100.0;
  epoch.clockOffset = bits.Signed(22);
  epoch.pdop = bits.Int(9);
  EXPECT_EQ(bits.Int(static_cast<int>(-bits.position % 16)), 0);
  EXPECT_EQ(bits.position + 16, 8 * body.size());
  return epoch;
}

void ReadFileHeader(const std::string& body, OfficeRawFile& file) {
  ASSERT_EQ(body.size(), 90u);
  EXPECT_EQ(body.substr(0, 31), "Version:\0\0\3QANTREL3\0\0UNKNOWN\0\0\0"s);
  EXPECT_EQ(At<std::uint16_t>(body, 41), 1);
  EXPECT_EQ(body[47], 1);
  file.version = TextAt(body, 31);
  file.week = At<std::int32_t>(body, 43);
  file.receiverId = TextAt(body, 48);
}

/// Of the record that `rest` begins with; more than there is, when that is cut.
std::size_t RawRecordSize(const std::string& rest) {
  if (rest.size() < 8) return 8;
  if (rest.starts_with("IREC")) return 4 + 76;
  if (rest.starts_with("SBAS")) return std::min(rest.find('*'), rest.size()) + 3;
  return rest.starts_with("DRC ") ? 2 * At<std::uint8_t>(rest, 4) + 7 : At<std::uint16_t>(rest, 4) + 8;
}

void ReadRawRecord(const std::string& record, OfficeRawFile& file) {
  const std::string tag = record.substr(0, 4);
  if (tag == "IREC" || tag == "SBAS") {
    file.order += tag.front();
    return;
  }
  if (tag == "DRC ") {
    EXPECT_TRUE(EndsInWordSum(record.substr(5)));
    file.notes.push_back(TextAt(record.substr(5, record.size() - 7), 0));
    file.order += 'N';
    return;
  }

  int sum = At<std::uint16_t>(record, 6);
  for (int i = 0; i < 6; ++i) sum += At<std::int8_t>(record, i);
  EXPECT_EQ(sum & 0xFFFF, 0xCACA);
  const std::string body = record.substr(8);
  if (tag == "EFIL") {
    ASSERT_TRUE(record.size() == 138 && body[0] == 0);
    file.ephemerides.push_back({body[1], body.substr(2)});
    file.order += 'E';
  } else if (tag == "VFIL" && body[0] == 'V') {
    ReadFileHeader(body, file);
    file.order += 'H';
  } else {
    EXPECT_EQ(tag, "VFIL");
    file.epochs.push_back(ReadEpoch(body));
    file.order += 'M';
  }
}

std::string RinexTime(int week, int seconds) {
  const std::time_t time = 315964800 + 604800LL * week + seconds;
  std::tm parts{};
  char text[32];
  std::strftime(text, sizeof text, "%Y %m %d %H %M %S", gmtime_r(&time, &parts));
  return text;
}

std::string RinexHeaderLine(const char* text, const char* label) { return Format("%-60s%s\n", text, label); }

OfficeVector ReadVector(const std::string& record) {
  using Xyz = std::array<double, 3>;
  using Floats = std::array<float, 3>;
  OfficeVector point;
  point.baseId = TextAt(record, 0);
  point.base = At<Xyz>(record, 106);
  const std::string site = record.substr(130, 130);
  point.siteId = TextAt(site, 0);
  point.description = TextAt(site, 6);
  point.receiverId = TextAt(site, 32);
  point.pointName = TextAt(site, 44);
  point.type = At<std::uint16_t>(site, 72);
  point.antenna = At<Floats>(site, 74);
  point.mark = At<Xyz>(site, 106);

  const std::string block = record.substr(point.type == 4 ? 1194 : 260, 934);
  EXPECT_EQ(record.substr(point.type == 4 ? 260 : 1194, 934), std::string(934, '\0'));
  EXPECT_EQ(At<Xyz>(block, 0), point.mark);
  for (int i = 0; i < At<std::uint16_t>(block, 32); ++i)
    point.satellites.push_back(At<std::uint16_t>(block, 36 + 2 * i));
  point.sigmas = At<Floats>(block, 852);
  point.covariances = At<Floats>(block, 868);
  point.baseline = At<Xyz>(block, 904);
  point.ratio = At<float>(block, 928);

  const auto time = [&](int i) {
    return std::pair<int, double>(At<std::uint16_t>(record, 2128 + 2 * i), At<double>(record, 2136 + 8 * i));
  };
  EXPECT_EQ(point.start = time(0), time(1));
  EXPECT_EQ(point.taken = time(2), time(3));
  return point;
}

}  // namespace

OfficeRawFile ReadRawFileInTheOffice(const std::filesystem::path& path, Ending ending) {
  constexpr std::size_t kLongestRecord = 512;
  const std::string bytes = ReadText(path);
  OfficeRawFile file;
  for (std::size_t at = 0, size = 0; at < bytes.size(); at += size) {
    size = RawRecordSize(bytes.substr(at, kLongestRecord));
    if (at + size <= bytes.size()) {
      ReadRawRecord(bytes.substr(at, size), file);
    } else {
      EXPECT_TRUE(ending == Ending::PerhapsCut && size <= kLongestRecord) << "the last record is cut";
    }
  }
  return file;
}

std::string OfficeRawFile::RinexObservations() const {
  std::string text = RinexHeaderLine("     3.04           OBSERVATION DATA    G", "RINEX VERSION / TYPE") +
                     RinexHeaderLine("G    2 C1C L1C", "SYS / # / OBS TYPES") + RinexHeaderLine("", "END OF HEADER");
  for (const OfficeEpoch& epoch : epochs) {
    const int epochWeek = week + ((epoch.shortWeek - week) & 2047);
    text += Format("> %s.0000000  0%3zu\n", RinexTime(epochWeek, epoch.milliseconds / 1000).c_str(),
                   epoch.measurements.size());
    for (const OfficeMeasurement& m : epoch.measurements) {
      text += Format("G%02d%14.3f  %14.3f\n", m.prn, m.range * 299792458, m.phase);
    }
  }
  return text;
}

std::string OfficeRawFile::RinexNavigation() const {
  constexpr double kPi = std::numbers::pi;
  std::string text = RinexHeaderLine("     3.04           N: GNSS NAV DATA    G", "RINEX VERSION / TYPE") +
                     RinexHeaderLine("", "END OF HEADER");
  for (const OfficeEphemeris& ephemeris : ephemerides) {
    const auto i16 = [&](int at) -> double { return At<std::int16_t>(ephemeris.block, at); };
    const auto i32 = [&](int at) -> double { return At<std::int32_t>(ephemeris.block, at); };
    const auto f32 = [&](int at) -> double { return At<float>(ephemeris.block, at); };
    const auto f64 = [&](int at) { return At<double>(ephemeris.block, at); };
    // The week is that of the transmission. What is sent late on a Saturday holds at the beginning of the next one.
    const double sent = i32(2), holdsAt = i32(62), itsWeek = i16(0) + std::round((sent - holdsAt) / 604800);
    text += Format("G%02d %s%19.12E%19.12E%19.12E\n", ephemeris.identifier,
                   RinexTime(static_cast<int>(itsWeek), static_cast<int>(i32(14))).c_str(), f32(26), f32(22), f32(18));
    const double orbit[][4] = {{i32(30), f32(78), f32(34) * kPi, f64(38) * kPi},
                               {f32(82), f64(46), f32(86), f64(54)},
                               {i32(62), f32(66), f64(90) * kPi, f32(74)},
                               {f64(106) * kPi, f32(70), f64(98) * kPi, f32(114) * kPi},
                               {f32(118) * kPi, 0, itsWeek, 0},
                               {i16(122), i16(124), f32(6), i32(10)},
                               {i32(2), i16(126), 0, 0}};
    for (const auto& row : orbit) text += Format("    %19.12E%19.12E%19.12E%19.12E\n", row[0], row[1], row[2], row[3]);
  }
  return text;
}

OfficeVectorFile ReadVectorFileInTheOffice(const std::filesystem::path& path, Ending ending) {
  const std::string bytes = ReadText(path);
  EXPECT_EQ(bytes.substr(0, 60), "VECTOR FILE\0\1\0Qantrel3\0\0"s + '1' + std::string(33, '\0') + "A\0"s);
  EXPECT_EQ(bytes.substr(70, 4) + bytes.substr(76, 2) + bytes.substr(80, 4), "\0\0\x80?\1\0\0\0\0\0"s);
  const std::size_t counted = 84 + 2180 * At<std::uint16_t>(bytes, 78);
  EXPECT_GE(bytes.size(), counted);
  EXPECT_LE(bytes.size(), counted + (ending == Ending::PerhapsCut ? 2180 : 0));
  OfficeVectorFile file{{At<std::uint16_t>(bytes, 60), At<double>(bytes, 62)}, At<std::uint16_t>(bytes, 74), {}};
  for (std::size_t at = 84; at + 2180 <= std::min(counted, bytes.size()); at += 2180)
    file.points.push_back(ReadVector(bytes.substr(at, 2180)));
  return file;
}

}  // namespace plotvista::test
