#include "core/alarms/alarm_list.h"

#include <algorithm>

#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

AlarmList& Lists() { return AlarmList::Instance(); }

}  // namespace

AlarmRecord MakeAlarm(AlarmType type, std::string_view title, std::string_view text, int reference) {
  return {.type = type, .title = title, .text = text, .reference = reference, .time = GetGpsTime()};
}

bool AddActiveAlarm(const AlarmRecord& alarm) {
  const Lock lock = LockGlobalData();
  std::vector<AlarmRecord>& active = Lists().activeAlarmList;
  const auto isSame = [&alarm](const AlarmRecord& earlier) {
    return earlier.type == alarm.type && earlier.reference == alarm.reference;
  };
  std::erase_if(active, [&](const AlarmRecord& earlier) {
    return isSame(earlier) && (earlier.place != alarm.place || earlier.left);
  });
  if (std::ranges::any_of(active, isSame)) return false;
  std::erase_if(Lists().pendingAlarmList, isSame);  // Nobody has seen the earlier one yet.
  if (active.size() == kMaxActiveAlarms) {
    const auto arrival = std::ranges::find(active, AlarmType::AlarmArrival, &AlarmRecord::type);
    active.erase(arrival != active.end() ? arrival : active.begin());
  }
  active.push_back(alarm);
  PostAlarmNotice(alarm);
  return true;
}

void RemoveAlarm(AlarmType type) {
  const Lock lock = LockGlobalData();
  const auto isOfType = [type](const AlarmRecord& alarm) { return alarm.type == type; };
  std::erase_if(Lists().activeAlarmList, isOfType);
  std::erase_if(Lists().pendingAlarmList, isOfType);
}

void NoteDeparture(int slot) {
  const Lock lock = LockGlobalData();
  for (AlarmRecord& alarm : Lists().activeAlarmList) {
    if (alarm.type == AlarmType::AlarmArrival && alarm.reference == slot) alarm.left = true;
  }
}

bool IsAlarmActive(AlarmType type, int reference) {
  const Lock lock = LockGlobalData();
  return std::ranges::any_of(Lists().activeAlarmList, [=](const AlarmRecord& alarm) {
    return alarm.type == type && alarm.reference == reference;
  });
}

std::vector<AlarmRecord> GetActiveAlarms() {
  const Lock lock = LockGlobalData();
  return Lists().activeAlarmList;
}

bool IsUrgent(const AlarmRecord& alarm) {
  return alarm.type == AlarmType::AlarmRecordingStopped || alarm.type == AlarmType::AlarmLoggingMemoryFull ||
         alarm.type == AlarmType::AlarmStopped;
}

void PostAlarmNotice(const AlarmRecord& alarm) {
  const Lock lock = LockGlobalData();
  std::deque<AlarmRecord>& pending = Lists().pendingAlarmList;
  pending.insert(IsUrgent(alarm) ? std::ranges::find_if_not(pending, IsUrgent) : pending.end(), alarm);
}

void DropAlarmNotice(const AlarmRecord& alarm) {
  const Lock lock = LockGlobalData();
  std::erase_if(Lists().pendingAlarmList, [&alarm](const AlarmRecord& notice) {
    return notice.type == alarm.type && notice.reference == alarm.reference && notice.text == alarm.text;
  });
}

bool HearAlarmNotice() {
  const Lock lock = LockGlobalData();
  std::deque<AlarmRecord>& pending = Lists().pendingAlarmList;
  const auto unheard = std::ranges::find_if(pending, [](const AlarmRecord& notice) {
    return !notice.heard && notice.type != AlarmType::AlarmFileTransfer && IsAlarmActive(notice.type, notice.reference);
  });
  if (unheard == pending.end()) return false;
  unheard->heard = true;
  return true;
}

std::optional<AlarmRecord> TakeAlarmNotice(bool urgentOnly) {
  const Lock lock = LockGlobalData();
  for (auto& pending = Lists().pendingAlarmList; !pending.empty();) {
    const AlarmRecord notice = pending.front();
    if (urgentOnly && !IsUrgent(notice)) break;
    pending.pop_front();
    if (IsAlarmActive(notice.type, notice.reference)) return notice;
  }
  return std::nullopt;
}

}  // namespace plotvista
