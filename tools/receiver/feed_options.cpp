#include "tools/receiver/feed_options.h"

#include <cstdio>

#include "base/text.h"
#include "tools/sky/text_file.h"

namespace plotvista::standin {
namespace {

constexpr std::string_view kNoPoint = "is not a point (latitude,longitude,height[,pause])";
/// As far off as a receiver's own uncorrected position is.
constexpr sky::Ecef kOwnPositionError{1.2, -0.8, 1.5};

std::string NoPoint(std::string_view text) { return '"' + std::string(text) + "\" " + std::string(kNoPoint); }

Result<std::vector<sky::Waypoint>> CollectPoints(const FeedOptions& options) {
  if (!options.walkFile.empty()) return ReadWalk(options.walkFile);
  std::vector<sky::Waypoint> points;
  for (const std::string& text : options.points) {
    const std::optional<sky::Waypoint> point = ParsePoint(text);
    if (!point) return Failure{NoPoint(text)};
    points.push_back(*point);
  }
  if (points.empty()) return Failure{"one of --at, --walk and --rover is needed"};
  return points;
}

Result<sky::Instant> ParseStart(const std::string& text) {
  CalendarTime utc;
  int length = 0;
  std::sscanf(text.c_str(), "%4d-%2d-%2d%*1[T ]%2d:%2d:%2d%n", &utc.year, &utc.month, &utc.day, &utc.hour, &utc.minute,
              &utc.second, &length);
  const bool inRange =
      length == std::ssize(text) && utc.year > 1980 && utc.year < 2150 && utc.month >= 1 && utc.month <= 12;
  if (!inRange || ToCalendarTime(ToGpsSeconds(utc)) != utc) {
    return Failure{'"' + text + "\" is not a time (YYYY-MM-DDThh:mm:ss, from 1981 to 2149)"};
  }
  return sky::FromUtc(utc);
}

sky::Station MakeStation(sky::Track track, int seed, double noiseFactor) {
  sky::Station station{.track = std::move(track), .seed = seed, .positionError = kOwnPositionError};
  sky::Noise& noise = station.noise;
  for (double* sigma : {&noise.code, &noise.phase, &noise.codeMultipath, &noise.phaseMultipath}) *sigma *= noiseFactor;
  return station;
}

Result<std::unique_ptr<Feed>> MakeSimulatedFeed(const FeedOptions& options, sky::Instant now) {
  const Result<std::vector<sky::Waypoint>> points = CollectPoints(options);
  if (!points) return points.Error();
  const Result<sky::Instant> start = options.start.empty() ? now : ParseStart(options.start);
  if (!start) return start.Error();

  SimulatedFeed::Settings settings{
      .sky = {.start = *start},
      .rover = MakeStation(sky::WalkAlong(*points, options.walkSpeed, options.loop), options.seed, options.noise),
      .stationId = options.stationId,
      .epochCount = options.duration};
  if (!options.basePoint.empty()) {
    const std::optional<sky::Waypoint> base = ParsePoint(options.basePoint);
    if (!base) return Failure{NoPoint(options.basePoint)};
    settings.base = MakeStation(sky::StandAt(base->position), ~options.seed, options.noise);
  }
  return std::unique_ptr<Feed>(std::make_unique<SimulatedFeed>(std::move(settings)));
}

Result<std::unique_ptr<Feed>> MakeRecordedFeed(const FeedOptions& options) {
  Result<sky::Recording> recording =
      sky::ReadRecording(options.observationFile, options.navigationFile, options.sbasFile);
  if (!recording) return recording.Error();
  sky::MoveInTime(*recording, std::chrono::weeks(options.shiftWeeks));
  const Result<std::string> base = options.baseFile.empty() ? std::string() : sky::ReadWholeFile(options.baseFile);
  if (!base) return base.Error();
  return std::unique_ptr<Feed>(
      std::make_unique<RecordedFeed>(std::move(*recording), Bytes(base->begin(), base->end())));
}

}  // namespace

std::optional<sky::Waypoint> ParsePoint(std::string_view text) {
  constexpr double kGreatestHeight = 20000;
  std::vector<double> numbers;
  for (const std::string_view field : Split(text, ',')) {
    const std::optional<double> number = ParseNumber<double>(Trim(field));
    if (!number) return std::nullopt;
    numbers.push_back(*number);
  }
  if (numbers.size() == 3) numbers.push_back(0);
  if (numbers.size() != 4) return std::nullopt;
  const auto [latitude, longitude, height, pause] = std::tie(numbers[0], numbers[1], numbers[2], numbers[3]);
  if (std::abs(latitude) > 90 || std::abs(longitude) > 180 || std::abs(height) > kGreatestHeight || pause < 0) {
    return std::nullopt;
  }
  return sky::Waypoint{sky::PlaceAt(latitude, longitude, height), pause};
}

Result<std::vector<sky::Waypoint>> ReadWalk(const std::string& file) {
  const Result<std::string> text = sky::ReadTextFile(file);
  if (!text) return text.Error();
  sky::LineReader in(*text, file);
  std::vector<sky::Waypoint> points;
  while (in.Next()) {
    const std::string_view line = Trim(in.Line().substr(0, in.Line().find('#')));
    if (const std::optional<sky::Waypoint> point = ParsePoint(line)) {
      points.push_back(*point);
    } else if (!line.empty()) {
      in.Fail(NoPoint(line));
    }
  }
  if (points.empty()) in.Fail("the file has no points");
  return in.Finish(std::move(points));
}

Result<std::unique_ptr<Feed>> MakeFeed(const FeedOptions& options, sky::Instant now) {
  return options.observationFile.empty() ? MakeSimulatedFeed(options, now) : MakeRecordedFeed(options);
}

}  // namespace plotvista::standin
