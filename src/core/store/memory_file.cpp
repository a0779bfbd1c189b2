#include "core/store/memory_file.h"

#include "core/store/fix_store.h"
#include "core/store/route_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/store/track_log.h"
#include "core/store/user_geodesy.h"
#include "core/store/waypoint_store.h"
#include "platform/files/volumes.h"
#include "platform/threads/locks.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

MemoryFile& State() { return MemoryFile::Instance(); }

void CheckWaypointAndRouteStore(Regions& regions) {
  const bool waypointsWhole = CheckWaypointTable(regions[Region::Waypoints]);
  CheckRouteTable(waypointsWhole ? ByteSpan(regions[Region::Routes]) : ByteSpan());
  CheckLongNameTable(regions[Region::LongNames]);
}

void InitStatusWord() {
  ClearStatus(GetStatus());
  SetStatus(GetCurrentFix() ? Status::FixStored : Status::NoValidFix);
}

struct Snapshot {
  std::uint32_t saveCount;
  Regions regions;
};

Snapshot TakeSnapshot() {
  const Lock lock = LockGlobalData();
  Snapshot snapshot{++State().saveCount, State().regions};
  Regions& regions = snapshot.regions;
  regions[Region::Waypoints] = EncodeWaypointTable();
  regions[Region::Routes] = EncodeRouteTable();
  regions[Region::Settings] = Settings::Instance().Encode();
  regions[Region::CurrentFix] = EncodeCurrentFixBlock();
  regions[Region::TrackLog] = EncodeTrackLog();
  regions[Region::LongNames] = EncodeLongNameTable();
  regions[Region::UserDatums] = EncodeUserDatums();
  regions[Region::UserGrids] = EncodeUserGrids();
  return snapshot;
}

}  // namespace

Result<bool> StartDataStores(const std::function<void()>& applyLanguage) {
  const Folder& folder = VolumeFolder(Volume::Internal);
  const Result<Bytes> file = folder.Read(kMemoryFileName);
  const bool isUnreadable = !file && folder.Has(kMemoryFileName);
  const Lock lock = LockGlobalData();
  Regions& regions = State().regions;
  regions = file ? DecodeMemoryFile(*file) : Regions();

  Settings::Instance().CheckSettingsBlock(regions[Region::Settings]);
  applyLanguage();
  ResumeTrackRecording({TrackPause::TrackBack, TrackPause::FeatureLogging});  // Neither outlives the run
  CheckFixStore(regions[Region::CurrentFix]);
  CheckTrackLog(regions[Region::TrackLog]);
  CheckWaypointAndRouteStore(regions);
  ResetUserDatums(regions[Region::UserDatums]);
  ResetUserGrids(regions[Region::UserGrids], Text(TextId::EnterUserGrid));
  InitStatusWord();
  State().valid = !isUnreadable;
  if (isUnreadable) return file.Error();
  return static_cast<bool>(file);
}

Result<void> SaveMemoryFile() {
  const Snapshot snapshot = TakeSnapshot();
  const std::lock_guard writing(State().writing);
  const bool overtaken = snapshot.saveCount < State().writtenCount;
  if (!IsDataStoreValid() || overtaken) return {};
  Result<void> result =
      VolumeFolder(Volume::Internal).Replace(kMemoryFileName, EncodeMemoryFile(snapshot.regions, snapshot.saveCount));
  if (result) State().writtenCount = snapshot.saveCount;
  return result;
}

void DeleteDataStore() {
  const std::lock_guard writing(State().writing);
  State().valid = false;
  DeleteFileOnVolume(kMemoryFileName, Volume::Internal);
}

bool IsDataStoreValid() { return State().valid; }

Bytes ReadStoredRegion(Region region) {
  const Lock lock = LockGlobalData();
  return State().regions[region];
}

void WriteStoredRegion(Region region, Bytes bytes) {
  const Lock lock = LockGlobalData();
  State().regions[region] = std::move(bytes);
}

}  // namespace plotvista
