#pragma once

#include <memory>
#include <optional>

#include "app/command_line.h"
#include "app/job_services.h"
#include "app/window_timer.h"
#include "core/navigation_core.h"
#include "jobs/logging/job_store.h"
#include "kit/desktop.h"
#include "kit/fonts/font_table.h"
#include "mapstore/map_store.h"
#include "mapview/raster/raster_map_overlay.h"
#include "mapview/view/map_plugins.h"
#include "mapview/view/map_view.h"
#include "navscreens/waypoints/waypoint_finder.h"
#include "platform/files/unreadable_files.h"
#include "platform/serial/refused_ports.h"
#include "receiver/host/host_link.h"
#include "receiver/positioning.h"
#include "shell/shell.h"
#include "texts/texts.h"

namespace plotvista {

/// The whole program on a display: it owns every subsystem, wires them together, and runs them from start-up to exit.
/// A `Device` must exist for as long as it does. About 200 kB.
class Application {
 public:
  enum class Outcome {
    Ended,
    Restart,      ///< the caller is to start the program again, on all ports
    StartFailed,  ///< for want of a base map, or of access to the stored data; the user has been told
    SaveFailed,   ///< standard error says why
  };

  /// Only constructs and wires: nothing is loaded or started yet.
  Application(Display& display, const Clock& clock, CommandLine commandLine = {}, PositioningPace pace = {});

  /// Once, on the thread that is to be the GUI's. Returns after the orderly exit.
  Outcome Run();

 private:
  void RegisterFeatures();

  // Start-up, in this order. No thread runs before the stores are valid and the maps open.
  void LoadCustomLanguage();
  bool StartStores();
  bool OpenMapSet();
  void CreatePositioning();
  void StartReceiverMode();
  void ReopenJob();

  /// After the machine has slept: what was under way ends or pauses with all that it has, as the unit may be anywhere.
  void StartAfresh();
  /// At each refresh: finds maps again whose card is back, has the job go on whose card is gone, and tells of the files
  /// that cannot be read.
  void WatchFiles();
  /// Also at each refresh: tells why there is nothing from the receiver, no corrections or no NMEA output.
  void WatchPorts();

  // Exit, in this order. Every thread has ended before the stores are saved.
  void CloseScreens();
  bool CloseJob();
  bool StopApplication();

  const CommandLine commandLine_;
  const PositioningPace pace_;

  // Each member may use those above it, and is destroyed before them.
  UnreadableFiles unreadableFiles_;
  RefusedPorts refusedPorts_;
  Texts texts_;
  FontTable fonts_;
  NavigationCore core_;
  MapStore mapStore_;
  MapPlugins mapPlugins_;
  RasterMapOverlay rasterMap_;
  std::unique_ptr<MapView> mapView_;  ///< None without a screen.
  HostLink hostLink_;
  std::optional<Positioning> positioning_;  ///< From when the stores are valid.
  bool wasNmeaOutputOn_ = false;            ///< At the start, which switches it off when its port has no device.
  WaypointFinder waypointFinder_;
  JobServices jobServices_;
  JobStore jobs_{jobServices_};  ///< The threads that log into it have ended before it goes.
  Shell shell_;
  KitDesktop desktop_;
  WindowTimer timer_;
};

}  // namespace plotvista
