#include "tests/scenario/work_done.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "core/geodesy/ellipsoid.h"
#include "core/store/fix_store.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/recording/vector_file_writer.h"
#include "tests/support/jobs/office_job_reader.h"

namespace plotvista::test {

void WorkDone::NoteFeature(int number, std::string_view type, std::string_view value) {
  features_.Add({number, type, value, GetCurrentFix().value().ecef});
}

void WorkDone::NoteWaypoint(int slot) {
  const WaypointRecord waypoint = GetWaypoint(slot).value();
  waypoints_.Add({waypoint.name, waypoint.position});
}

void WorkDone::NoteSurveyPoint() {
  const VectorFileWriter& file = TheVectorFile();
  const VectorPoint point = file.LastPoint().value();
  surveyPoints_.Add(
      {file.FileName().value().c_str(), file.RecordCount() - 1, point.siteId.c_str(), GeodeticToEcef(point.mark)});
}

void WorkDone::NoteRawData() {
  const RawDataRecorder& recorder = TheRawDataRecorder();
  if (const auto file = recorder.FileName()) rawData_.Add({file->c_str(), recorder.RecordedEpochCount()});
}

void WorkDone::ExpectWaypoints() const {
  for (const Waypoint& saved : waypoints_.All()) {
    const std::optional<int> slot = FindWaypointByName(saved.name);
    EXPECT_TRUE(slot && GetWaypoint(*slot)->position == saved.position) << "waypoint " << saved.name.c_str();
  }
}

void WorkDone::ExpectFiles(const TestDevice& device, std::string_view jobFile, Ending ending) const {
  const std::set<int> recorded = ExpectRawData(device, ending);
  ExpectFeatures(device.PathOf(jobFile), recorded);
  ExpectSurveyPoints(device, ending);
}

void WorkDone::ExpectFeatures(const std::filesystem::path& job, const std::set<int>& recorded) const {
  constexpr double kOneSecondsWalk = 3;  // Metres, with the noise of an uncorrected position.
  const std::vector<OfficeFeature> features = ReadJobInTheOffice(job);
  for (const Feature& logged : features_.All()) {
    SCOPED_TRACE(testing::Message() << "feature " << logged.number);
    ASSERT_LT(logged.number, std::ssize(features));
    const OfficeFeature& feature = features[logged.number];
    EXPECT_EQ(feature.type, logged.type.View());
    EXPECT_TRUE(logged.value.View().empty() || feature.values.at(0) == logged.value.View()) << feature.values.at(0);
    EXPECT_GE(feature.vertices.size(), feature.length > 0 ? 2u : 1u);
    ASSERT_FALSE(feature.fixes.empty());
    EXPECT_TRUE(std::ranges::any_of(feature.fixes, [&recorded](const OfficeFeature::Fix& fix) {
      return recorded.contains(static_cast<int>(fix.seconds));
    })) << "it has no raw data";
    const OfficeFeature::Fix& last = feature.fixes.back();
    const Ecef miss = Ecef{last.x, last.y, last.z} - logged.position;
    EXPECT_LT(std::hypot(miss.x, miss.y, miss.z), kOneSecondsWalk);
  }
}

void WorkDone::ExpectSurveyPoints(const TestDevice& device, Ending ending) const {
  std::map<std::string_view, OfficeVectorFile> files;
  for (const SurveyPoint& stored : surveyPoints_.All()) {
    SCOPED_TRACE(testing::Message() << "point " << stored.number << " of " << stored.file.View());
    const auto [file, isNew] = files.try_emplace(stored.file.View());
    if (isNew) file->second = ReadVectorFileInTheOffice(device.PathOf(stored.file), ending);
    ASSERT_LT(stored.number, std::ssize(file->second.points));
    const OfficeVector& point = file->second.points[stored.number];
    EXPECT_EQ(point.siteId, stored.siteId.View());
    EXPECT_EQ(point.mark, (std::array{stored.mark.x, stored.mark.y, stored.mark.z}));
  }
}

std::set<int> WorkDone::ExpectRawData(const TestDevice& device, Ending ending) const {
  std::set<int> seconds;
  std::map<std::string_view, int> epochCounts;
  for (const RawData& recorded : rawData_.All()) epochCounts[recorded.file.View()] = recorded.epochCount;
  for (const auto& [name, epochCount] : epochCounts) {
    SCOPED_TRACE(name);
    const std::vector<OfficeEpoch> epochs = ReadRawFileInTheOffice(device.PathOf(name), ending).epochs;
    EXPECT_GE(std::ssize(epochs), epochCount);
    for (std::size_t i = 1; i < epochs.size(); ++i)
      EXPECT_EQ(epochs[i].milliseconds, epochs[i - 1].milliseconds + 1000);
    for (const OfficeEpoch& epoch : epochs) seconds.insert(epoch.milliseconds / 1000);
  }
  return seconds;
}

void WorkDone::ExpectSomeOfEach() const {
  std::cout << features_.All().size() << " features, " << waypoints_.All().size() << " waypoints, "
            << surveyPoints_.All().size() << " survey points\n";
  EXPECT_FALSE(features_.All().empty() || waypoints_.All().empty() || surveyPoints_.All().empty());
  EXPECT_TRUE(std::ranges::any_of(rawData_.All(), [](const RawData& file) { return file.epochCount > 0; }));
}

}  // namespace plotvista::test
