#include "jobs/files/job_waypoints.h"

#include <algorithm>
#include <tuple>

#include "base/checksums.h"
#include "base/plain_text.h"
#include "base/text.h"
#include "core/geodesy/great_circle.h"
#include "core/store/route_store.h"
#include "core/store/waypoint_store.h"
#include "jobs/logging/job_store.h"
#include "platform/files/unreadable_files.h"
#include "platform/registry.h"
#include "platform/threads/locks.h"
#include "receiver/host/route_sentences.h"
#include "receiver/host/waypoint_sentences.h"

namespace plotvista {
namespace {

constexpr std::string_view kWaypoint = "$PQVWWPL,";
constexpr std::string_view kRoute = "$PQVWRTE,";

/// A spreadsheet puts each into quotes, as it has commas.
std::vector<std::string> SentencesIn(std::string_view text) {
  std::vector<std::string> sentences;
  for (const std::string_view line : Split(text, '\n')) sentences.push_back(TextOfCell(TrimRight(line)));
  return sentences;
}

/// Whether the unit's waypoint of that name is so far off that a route through it would lead astray.
bool IsElsewhere(const WaypointRecord& sent) {
  constexpr float kSamePlace = 100;  // Metres
  const Lock lock = LockGlobalData();
  const std::optional<int> slot = FindWaypointByName(sent.name);
  return slot && ComputeDistanceBearing(GetWaypoint(*slot)->position, sent.position).length > kSamePlace;
}

}  // namespace

std::optional<JobWaypoints> JobWaypoints::Read(std::string_view jobName, Volume volume) {
  std::string fileName = JobFileNameOf(jobName, kJobWaypointsExtension);
  std::optional<std::string> text = ReadTextIfPresent(VolumeFolder(volume), fileName);
  if (!text) return std::nullopt;
  return JobWaypoints(std::move(fileName), *std::move(text));
}

JobWaypoints::JobWaypoints(std::string fileName, std::string text)
    : fileName_(std::move(fileName)), text_(std::move(text)), fingerprint_(Format("%06X", Crc24q(AsBytes(text_)))) {}

bool JobWaypoints::WereTaken() const {
  return ReadRegistryString(kJobWaypointsKey, ToUtf8(fileName_), "") == fingerprint_;
}

std::vector<WaypointName> JobWaypoints::NewsOfStoredOnes() const {
  std::vector<WaypointName> names;
  if (WereTaken()) return names;
  for (const std::string_view line : SentencesIn(text_)) {
    if (!line.starts_with(kWaypoint)) continue;
    const std::optional<SentWaypoint> waypoint = ScanWaypointSentence(line.substr(kWaypoint.size()));
    if (waypoint && CompareWithStored(*waypoint) == StoredForm::Other) names.push_back(waypoint->record.name);
  }
  return names;
}

JobWaypoints::Outcome JobWaypoints::Take(bool replaceWaypoints) const {
  // A route that has been changed since it was taken is the user's.
  const bool wereTaken = WereTaken();
  // Those that are replaced may be another job's, which then has to ask for them again.
  if (replaceWaypoints) ForgetAllTaken();
  RouteUpload routes(wereTaken ? RouteUpload::Taken::Skip : RouteUpload::Taken::Move);
  std::vector<WaypointName> names;
  Outcome outcome = Outcome::Complete;
  const auto note = [&outcome](Outcome failure) { outcome = std::max(outcome, failure); };
  for (const std::string_view line : SentencesIn(text_)) {
    if (line.starts_with(kWaypoint)) {
      const std::optional<SentWaypoint> waypoint = ScanWaypointSentence(line.substr(kWaypoint.size()));
      if (!waypoint) {
        note(Outcome::Errors);
        continue;
      }
      const StoredForm stored = CompareWithStored(*waypoint);
      const bool isNameTaken = std::ranges::count(names, waypoint->record.name) > 0;
      names.push_back(waypoint->record.name);
      if (stored == StoredForm::Other && isNameTaken) {
        if (!wereTaken) note(Outcome::DuplicateNames);
      } else if (stored == StoredForm::None || (stored == StoredForm::Other && replaceWaypoints)) {
        const StoredPart part = StoreSentWaypoint(*waypoint);
        if (part == StoredPart::None) note(Outcome::WaypointsFull);
        if (part == StoredPart::AllButLongName) note(Outcome::LongNamesFull);
      } else if (IsElsewhere(waypoint->record)) {
        routes.Avoid(waypoint->record.name);
      }
    } else if (line.starts_with(kRoute) && !routes.ParseRouteSentence(line.substr(kRoute.size()))) {
      note(FindFreeRoute() ? Outcome::Errors : Outcome::RoutesFull);
    }
  }
  if (routes.HasLeftOutForThat() && !wereTaken) note(Outcome::RoutesMisled);
  return outcome;
}

void JobWaypoints::MarkAsTaken() const {
  // Otherwise the user is only asked again.
  std::ignore = Registry::Instance().Write(kJobWaypointsKey, ToUtf8(fileName_), fingerprint_);
}

void JobWaypoints::ForgetAllTaken() { std::ignore = Registry::Instance().Clear(kJobWaypointsKey); }

}  // namespace plotvista
