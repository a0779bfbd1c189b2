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

/// One or two, of which the first runs faster.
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

}  // namespace

std::optional<std::string> TakeSessionFileName(SessionFile kind) {
  const Lock lock = LockRawLog();
  const CalendarTime today = GpsTimeToCalendar(GetSystemTimeAsGps());
  const int year = today.year % 100;
  const int day = DayOfYear(today);
  const bool sameDay = ReadSettings(setting::RawFileYear) == year && ReadSettings(setting::RawFileDay) == day;
  WriteSettings(setting::RawFileYear, year);
  WriteSettings(setting::RawFileDay, day);
  std::string id = ReadSettings(setting::ReceiverId).substr(0, kReceiverIdLength);
  id.insert(0, kReceiverIdLength - id.size(), '_');

  std::optional<std::string> letters = sameDay ? ReadSettings(setting::RecordingSessionLetters).substr(0, 2) : "";
  while ((letters = LettersAfter(*letters))) {
    WriteSettings(setting::RecordingSessionLetters, *letters);
    const std::string name = static_cast<char>(kind) + id + *letters +
                             Format("%02d", year).substr(letters->size() - 1) + Format(".%03d", day);
    // The letters may not have been saved, on a full volume.
    if (IsOnAnyVolume(name)) continue;
    // After a kill the next file may go to the other volume. With the same name, a copy would replace this one.
    std::ignore = SaveMemoryFile();
    return name;
  }
  return std::nullopt;
}

}  // namespace plotvista
