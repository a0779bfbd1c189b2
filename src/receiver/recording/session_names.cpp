#include "receiver/recording/session_names.h"

#include <tuple>

#include "base/text.h"
#include "core/store/memory_file.h"
#include "core/store/settings.h"
#include "platform/threads/locks.h"
#include "platform/time/device_clock.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

struct Session {
  int year = 0;  ///< within the century
  int dayOfYear = 0;
  std::string letters;  ///< one or two; the first runs faster
};

std::optional<std::string> LettersAfter(std::string letters) {
  for (char& letter : letters) {
    if (letter >= 'A' && letter < 'Z') {
      ++letter;
      return letters;
    }
    letter = 'A';
  }
  return letters.size() < 2 ? std::optional(letters + 'A') : std::nullopt;
}

std::optional<Session> TakeNextSession() {
  const CalendarTime today = GpsTimeToCalendar(GetSystemTimeAsGps());
  const int year = today.year % 100;
  const int day = DayOfYear(today);
  const bool sameDay = ReadSettings(setting::RawFileYear) == year && ReadSettings(setting::RawFileDay) == day;
  const auto letters = LettersAfter(sameDay ? ReadSettings(setting::RecordingSessionLetters).substr(0, 2) : "");
  if (!letters) return std::nullopt;

  WriteSettings(setting::RawFileYear, year);
  WriteSettings(setting::RawFileDay, day);
  WriteSettings(setting::RecordingSessionLetters, *letters);
  return Session{year, day, *letters};
}

std::string FormatName(SessionFile kind, const Session& session) {
  std::string id = ReadSettings(setting::ReceiverId).substr(0, kReceiverIdLength);
  id.insert(0, kReceiverIdLength - id.size(), '_');
  const std::string year = Format("%02d", session.year).substr(session.letters.size() - 1);
  return static_cast<char>(kind) + id + session.letters + year + Format(".%03d", session.dayOfYear);
}

}  // namespace

std::optional<std::string> TakeSessionFileName(SessionFile kind) {
  const Lock lock = LockRawLog();
  while (const std::optional<Session> session = TakeNextSession()) {
    const std::string name = FormatName(kind, *session);
    // The letters may not have been saved, on a full volume.
    if (VolumeFolder(Volume::Internal).Find(name) || VolumeFolder(Volume::Card).Find(name)) continue;
    // After a kill the next file may go to the other volume. With the same name, a copy would replace this one.
    std::ignore = SaveMemoryFile();
    return name;
  }
  return std::nullopt;
}

}  // namespace plotvista
