#include "receiver/recording/stored_sites.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <set>
#include <vector>

#include "base/text.h"
#include "core/store/memory_file.h"
#include "core/store/settings.h"
#include "core/store/storage_volume.h"
#include "platform/files/unreadable_files.h"
#include "receiver/recording/session_names.h"
#include "receiver/recording/vector_records.h"
#include "surveydata/present_site.h"
#include "surveydata/site_id.h"
#include "surveydata/text_table.h"

namespace plotvista {
namespace {

constexpr std::uint64_t kLongFile = 10'000'000;

struct StoredSites {
  std::vector<std::string> last;  ///< as measured, the newest at the end
  int count = 0;                  ///< in the whole file
};

/// When the next survey is set up.
void CountVolumeAgain() { TheSurveyState().volumesSkipped.erase(GetChosenVolume()); }

void ReportUnreadSites(const FileListEntry& file) {
  ReportUnreadableFile(file.name);
  CountVolumeAgain();
}

std::optional<FileListEntry> FindNewest(SessionFile kind) {
  constexpr std::size_t kExtensionLength = 3;
  const Folder& folder = VolumeFolder(GetChosenVolume());
  auto [files, isWhole] = folder.List(static_cast<char>(kind) + std::string("???????.???"));
  if (!isWhole) CountVolumeAgain();
  std::erase_if(files, [&folder](const FileListEntry& file) {
    // Jobs and maps may have such names, but for the day. What this run records goes by the point name already.
    return !std::ranges::all_of(file.name.substr(file.name.size() - kExtensionLength), IsDigit) ||
           folder.IsInUse(file.name);
  });
  const auto age = [](const FileListEntry& file) { return std::pair(CalendarToGpsTime(file.modified), file.name); };
  const auto newest = std::ranges::max_element(files, {}, age);
  return newest == files.end() ? std::nullopt : std::optional(*newest);
}

std::optional<StoredSites> ReadVectorSites(const FileListEntry& entry) {
  if (entry.size < VectorFileHeader::kSize + VectorRecord::kSize) return std::nullopt;
  const std::uint64_t count = (entry.size - VectorFileHeader::kSize) / VectorRecord::kSize;
  const Result<File> file = OpenFileOnVolume(entry.name, GetChosenVolume());
  StoredSites stored{.last = {}, .count = static_cast<int>(count)};
  // More of a long line would take seconds on a card.
  for (std::uint64_t point = count - std::min<std::uint64_t>(count, kSurveyTableCapacity); point < count; ++point) {
    std::array<std::uint8_t, kSiteIdLength> site;
    const std::uint64_t record = VectorFileHeader::kSize + point * VectorRecord::kSize;
    if (!file || file->ReadAt(record + VectorRecord::kSiteOffset, site) != site.size()) {
      ReportUnreadSites(entry);
      return std::nullopt;
    }
    stored.last.emplace_back(AsText(site));
  }
  return stored;
}

int CountOf(std::string_view word, std::string_view text) {
  int count = 0;
  for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + word.size())) ++count;
  return count;
}

/// From one site note to the next.
struct RawStretch {
  std::string site;
  bool moves = false;
  int epochs = 0;
};

/// A line at a time, as a file may be of weeks: each note is one, and the data between them have line feeds enough.
std::optional<std::vector<RawStretch>> ReadRawStretches(const FileListEntry& entry) {
  constexpr std::string_view kSiteNote = "%FTR=", kMoving = "1,", kEpoch = "VFIL";
  Result<File> file = OpenFileOnVolume(entry.name, GetChosenVolume());
  std::vector<RawStretch> stretches;
  while (const std::optional<std::string> line = file ? file->ReadTextLine() : std::nullopt) {
    const std::string_view text = *line;
    const std::size_t note = text.find(kSiteNote);
    if (!stretches.empty()) stretches.back().epochs += CountOf(kEpoch, text.substr(0, note));
    if (note == text.npos) continue;
    const std::string_view named = text.substr(note + kSiteNote.size());
    const std::string_view site = named.substr(std::min(kMoving.size(), named.size()), kSiteIdLength);
    stretches.push_back({.site = std::string(site), .moves = named.starts_with(kMoving)});
  }
  if (file && file->IsEndOfFile()) return stretches;
  ReportUnreadSites(entry);
  return std::nullopt;
}

/// The office numbers the epochs of a moving receiver on from its site. All of a standing one's have the same.
std::optional<StoredSites> ReadRawSites(const FileListEntry& entry) {
  StoredSites stored;
  for (const RawStretch& stretch : ReadRawStretches(entry).value_or(std::vector<RawStretch>())) {
    if (stretch.site == kUnnamedSite) continue;
    const int sites = stretch.moves ? std::max(stretch.epochs, 1) : 1;
    stored.last.push_back(AdvanceSurveyPointName(stretch.site, sites - 1));
    stored.count += sites;
  }
  return stored.count > 0 ? std::optional(stored) : std::nullopt;
}

/// With which a survey goes on that had `next` as its next site before it stored these, or some of them.
std::string SkipSites(const std::string& next, const std::optional<StoredSites>& stored) {
  if (!stored) return next;
  // The user may go back to an earlier number. Only a line that was cut short has used up more than the typed one.
  if (IsTypedSite(next) && !TheSurveyState().unsavedSite) {
    const bool isMeasured = next == stored->last.back() && !TheSurveyState().newSiteEntered;
    return isMeasured ? AdvanceSurveyPointName(next) : next;
  }
  std::set<std::string> ahead;
  // A line with automatic points passes over control points.
  const std::size_t farthest = stored->count + GetControlPoints().size();
  for (std::string site = next; ahead.size() <= farthest && ahead.insert(site).second;) {
    site = AdvanceSurveyPointName(site);
  }
  // A survey may end on control points, and this unit need not know them all.
  for (const std::string& site : stored->last | std::views::reverse) {
    if (GetControlPoint(site)) continue;
    const std::string successor = AdvanceSurveyPointName(site);
    if (SkipControlPoints(successor) == next) return next;
    if (ahead.contains(site)) return successor;
  }
  return next;
}

}  // namespace

void SkipStoredSites(const std::function<void()>& announceLongWork) {
  // A base station stays on its own site. The files count later if the survey's next one is lost.
  const bool isBase = ReadSettings(setting::SiteUser) == SiteUser::BaseStation;
  if (isBase && !TheSurveyState().otherSite) return;
  const Volume volume = GetChosenVolume();
  if (!IsVolumePresent(volume) || !TheSurveyState().volumesSkipped.insert(volume).second || isBase) return;
  // A control point that the user has chosen may be measured again. The survey's own next site waits behind it.
  std::optional<SurveySite>& waiting = TheSurveyState().siteAfterControlPoint;
  SurveySite next = waiting.value_or(PresentSite());
  const std::string saved = next.id;
  const std::optional<FileListEntry> vectors = FindNewest(SessionFile::Vectors);
  const std::optional<FileListEntry> rawData = FindNewest(SessionFile::RawData);
  if (vectors) next.id = SkipSites(next.id, ReadVectorSites(*vectors));
  // In real time the sites are those of the vector file, which bears the same name.
  if (rawData && (!vectors || vectors->name.substr(1) != rawData->name.substr(1))) {
    if (rawData->size >= kLongFile) announceLongWork();
    next.id = SkipSites(next.id, ReadRawSites(*rawData));
  }
  if (next.id == saved) return;
  next.isNew = false;
  if (waiting) {
    waiting = next;
    KeepSite(kSiteAfterControlPoint, next);
  } else {
    ChangeSite(next);
  }
  TheSurveyState().unsavedSite.reset();
  KeepSite(kUnsavedSite, {});
  std::ignore = SaveMemoryFile();  // The next files are going to hide these.
}

}  // namespace plotvista
