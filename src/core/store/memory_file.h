#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string_view>

#include "base/result.h"
#include "base/singleton.h"
#include "core/store/memory_layout.h"

// MEMORY.DAT on the internal volume keeps all stores from one run to the next.

namespace plotvista {

inline constexpr std::string_view kMemoryFileName = "MEMORY.DAT";

/// Fills every store from the file. One that is missing or damaged there silently starts from its defaults; damaged
/// waypoints take routes and long names with them. `applyLanguage` is called as soon as the settings are there,
/// because some defaults are texts. Says whether there was a file. Fails when there is one that cannot be read: every
/// store then has its defaults, and nothing is saved in this run, as that would wipe out what the file holds.
Result<bool> StartDataStores(const std::function<void()>& applyLanguage);

/// Writes the stores as they are at one instant; whatever happens meanwhile, the file is the old one or the new one.
/// Any thread may call it. Does nothing before `StartDataStores` has succeeded and after `DeleteDataStore`.
Result<void> SaveMemoryFile();

/// Deletes the file and keeps it from being written again in this run.
void DeleteDataStore();
bool IsDataStoreValid();

/// For the regions that belong to the receiver link, which checks them itself: what was loaded or last written (empty
/// when neither), and what the next save is to hold.
Bytes ReadStoredRegion(Region region);
void WriteStoredRegion(Region region, Bytes bytes);

/// The state behind the functions above.
struct MemoryFile : Singleton<MemoryFile> {
  std::atomic<bool> valid = false;

  // Under the global data lock
  Regions regions;
  std::uint32_t saveCount = 0;

  // Nobody waits for the global data lock while holding this one.
  std::mutex writing;
  std::uint32_t writtenCount = 0;
};

}  // namespace plotvista
