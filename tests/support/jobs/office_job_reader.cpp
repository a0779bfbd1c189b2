#include "tests/support/jobs/office_job_reader.h"

#include <gtest/gtest.h>

#include <bit>
#include <sstream>

#include "tests/support/temp_folder.h"

namespace plotvista::test {
namespace {

class OfficeReader {
 public:
  explicit OfficeReader(std::string file) : file_(std::move(file)) {}

  std::vector<OfficeFeature> Read() {
    EXPECT_EQ(file_.substr(0, 4), std::string("PGJ\0", 4));
    for (at_ = 28; at_ < file_.size();) {
      const auto type = static_cast<int>(Number(4) >> 24);
      sum_ = 0;
      ReadBody(type);
      const unsigned sum = sum_ % 65536;
      EXPECT_EQ(Number(2), sum) << "record of type " << type << " before byte " << at_;
    }
    return features_;
  }

 private:
  std::uint64_t Number(std::size_t size) {
    std::uint64_t value = 0;
    while (size-- > 0) {
      const auto byte = static_cast<unsigned char>(file_.at(at_++));
      value = value << 8 | byte;
      sum_ += byte;
    }
    return value;
  }

  double Real() { return std::bit_cast<double>(Number(8)); }

  std::string String() {
    const std::size_t size = Number(2);
    Number(size);
    return file_.substr(at_ - size, size);
  }

  void ReadVertices(std::size_t count) {
    ++Current().parts;
    while (count-- > 0) {
      const auto x = static_cast<std::int32_t>(Number(4));
      Current().vertices.emplace_back(x, static_cast<std::int32_t>(Number(4)));
    }
  }

  void ReadMarker() {
    const std::size_t number = Number(2), typeWord = Number(2);
    if (number == 65535) {
      features_.erase(features_.begin() + static_cast<std::ptrdiff_t>(current_));
    } else if (number == features_.size()) {
      features_.push_back({.type = types_.at(typeWord)});
    } else {
      OfficeFeature& old = features_.at(number);
      old = {.type = old.type,
             .updated = typeWord >= 0x8000,
             .occupied = old.occupied,
             .fixes = old.fixes,
             .offsets = old.offsets};
    }
    current_ = number;
  }

  void ReadBody(int type) {
    switch (type) {
      case 1:
      case 23:
        types_.push_back(String());
        Number(type == 1 ? 14 : 34);
        break;
      case 2:
        String(), Number(2);
        for (auto items = Number(2); items > 0; --items) String();
        Number(2);
        break;
      case 4: String(), Number(28); break;
      case 5: String(), Number(4), String(); break;
      case 6: ReadMarker(); break;
      case 10:
        Number(2);
        Current().fixes.push_back({Real(), Real(), Real(), Real()});
        Number(14);
        Current().fixes.back().horizontalError = static_cast<std::int16_t>(Number(2));
        Current().fixes.back().verticalError = static_cast<std::int16_t>(Number(2));
        break;
      case 11:
        Number(2), Real();
        Current().occupied += Real();
        Number(8);
        break;
      case 12: Current().values.push_back(std::to_string(static_cast<std::int16_t>(Number(2)))); break;
      case 13: Current().values.push_back((std::ostringstream() << Real()).str()); break;
      case 14: Current().values.push_back(String()); break;
      case 15: Current().offsets.push_back({Real(), Real(), Real()}); break;
      case 16: Current().offsets.push_back({1.0 * static_cast<std::int16_t>(Number(2)), Real(), Real()}); break;
      case 20: ReadVertices(1); break;
      case 21:
      case 22: {
        const std::size_t count = Number(2);
        Current().length = Real();
        ReadVertices(count);
        if (type == 22) Current().area = Real();
        break;
      }
      case 24: Number(512); break;
      case 25: Number(2); break;
      default: ADD_FAILURE() << "record of type " << type << " before byte " << at_; at_ = file_.size() - 2;
    }
  }

  OfficeFeature& Current() { return current_ < features_.size() ? features_[current_] : deleted_; }

  std::string file_;
  std::size_t at_ = 0;
  unsigned sum_ = 0;
  std::vector<std::string> types_;
  std::vector<OfficeFeature> features_;
  std::size_t current_ = 0;
  OfficeFeature deleted_;
};

}  // namespace

std::vector<OfficeFeature> ReadJobInTheOffice(const std::filesystem::path& file) {
  return OfficeReader(ReadText(file)).Read();
}

}  // namespace plotvista::test
