#pragma once

#include <array>
#include <filesystem>
#include <string>
#include <vector>

// Reads raw-data and vector files as office software would: from the formats' description, with none of the program's
// code. A broken check, length or constant fails the running test.

namespace plotvista::test {

/// A file whose writer was killed may end in a part of a record, and a vector file's last point may not be counted yet.
enum class Ending { Whole, PerhapsCut };

struct OfficeMeasurement {
  int prn = 0;
  int channel = 0;
  int warning = 0;
  double range = 0;  ///< seconds
  int doppler = 0;
  int signalToNoise = 0;
  double phase = 0;   ///< cycles
  int smoothing = 0;  ///< centimetres
  int smoothingCount = 0;
};

struct OfficeEpoch {
  int bodySize = 0;
  std::vector<OfficeMeasurement> measurements;
  int milliseconds = 0;
  int shortWeek = 0;
  std::string site;
  std::array<double, 3> position{};
  std::array<double, 3> velocity{};
  int clockOffset = 0;
  int pdop = 0;
};

struct OfficeEphemeris {
  int identifier = 0;
  std::string block;
};

struct OfficeRawFile {
  std::string version;
  std::string receiverId;
  int week = 0;
  std::vector<OfficeEpoch> epochs;
  std::vector<OfficeEphemeris> ephemerides;
  std::vector<std::string> notes;  ///< with their times, without padding
  /// A letter for each record: Header, Measurements, Ephemeris, Note, Ionosphere, SBAS.
  std::string order;

  std::string RinexObservations() const;
  std::string RinexNavigation() const;
};

OfficeRawFile ReadRawFileInTheOffice(const std::filesystem::path& path, Ending ending = Ending::Whole);

struct OfficeVector {
  std::string baseId, siteId, description, receiverId, pointName;
  int type = 0;
  std::array<float, 3> antenna{};  ///< height, radius, offset
  std::array<double, 3> mark{}, base{}, baseline{};
  std::vector<int> satellites;
  std::array<float, 3> sigmas{}, covariances{};
  float ratio = 0;
  std::pair<int, double> start, taken;  ///< week and seconds
};

struct OfficeVectorFile {
  std::pair<int, double> firstPoint;
  int surveyKind = 0;
  std::vector<OfficeVector> points;
};

OfficeVectorFile ReadVectorFileInTheOffice(const std::filesystem::path& path, Ending ending = Ending::Whole);

}  // namespace plotvista::test
