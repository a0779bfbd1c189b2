#pragma once

#include "core/alarms/alarm_list.h"
#include "core/alarms/alarm_monitor.h"
#include "core/navigate/navigation.h"
#include "core/navigate/simulator.h"
#include "core/navigate/track_back.h"
#include "core/store/fix_store.h"
#include "core/store/memory_file.h"
#include "core/store/route_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/store/track_log.h"
#include "core/store/user_geodesy.h"
#include "core/store/waypoint_store.h"

namespace plotvista {

/// Owns all state of core/: while one lives, the free functions of this folder work. The application or a test makes
/// it after the `Device` and then calls `StartDataStores`. About 200 kB.
class NavigationCore {
  Settings settings_;
  StatusWord status_;
  FixStore fixes_;
  TrackLog track_;
  WaypointStore waypoints_;
  RouteStore routes_;
  UserGeodesy userGeodesy_;
  MemoryFile memoryFile_;
  GoToState goTo_;
  TrackBackState trackBack_;
  SimulatorState simulator_;
  AlarmList alarms_;
  AlarmMonitorState alarmMonitor_;
};

}  // namespace plotvista
