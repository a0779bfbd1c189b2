#pragma once

namespace plotvista {

/// What a line of the context menu does, or a key that leads to a screen of a higher folder. The folder that owns the
/// screen registers the command with the Shell; menu/menu_lines.cpp says which menu offers it, and where.
enum class CommandId {
  Exit,

  // Receiver and survey
  ReceiverMode,
  DgpsConfiguration,
  InitializeRtk,
  BaseStation,

  // Jobs and files
  FileManager,
  NewJob,
  OpenJob,
  CloseJob,
  NewFeature,
  CurrentFeature,  ///< back to the screen of the feature being logged
  RepeatFeature,
  Offset,
  LoggingInterval,

  // Navigation and the map
  Mark,  ///< at the map's cursor while that is active, else at the current fix
  GoTo,
  GoToCursor,
  Routes,
  Projection,
  VerticalProfile,
  ShowMapInfo,
  HideMapInfo,
  CustomizeMap,
  RouteProfile,
  ResetTrip,

  Setup,
  Tips,
  About,

  // These go to the screen that opened the menu, and need no registration.
  Customize,
  CreateRoute,
  ActivateRoute,
  DeactivateRoute,
  EditRoute,
  ReverseRoute,
  DeleteRoute,
  ActivateBacktrack,
  DeactivateBacktrack,
  AdvanceLeg,
  SaveTrackToRoute,
  MapViewRoute,
  SelectLeg,
  SaveRoute,
  InsertRoutePoint,
  ReplaceRoutePoint,
  DeleteRoutePoint,
  EditWaypoint,
  DeleteWaypoint,

  // In no menu
  MarkCurrentFix,     ///< the Mark key
  SurveySettings,     ///< the Survey key
  UpdateGoToFeature,  ///< "Yes" on arriving at a feature of the job
  FirstLanguage,      ///< the start-up's language list, which goes on to the DisclaimerScreen
  Alarms,             ///< the alarm limits, from the setup menu
  ChooseRegion,       ///< initialises a unit that has no position
};

}  // namespace plotvista
