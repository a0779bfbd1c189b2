#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/files/volumes.h"

namespace plotvista {

// The user's data on a volume: jobs, feature libraries, detail maps and raster maps, known by their extension, and the
// survey's raw-data and vector files, such as "R1234A07.123". A job's companions have its base name and the extension
// "QPW" (waypoints) or "R00" to "R99" (raw data). Case counts nowhere.

enum class Companions { Without, With };

bool IsDataFileName(std::string_view name, Companions companions);
/// `extension` with its dot, against all of the name from its first dot on.
bool HasExtension(std::string_view name, std::string_view extension);

/// Oldest first.
FileList ListDataFiles(Volume volume, Companions companions);
/// Takes the oldest files off a list that has more than `most`. False when it has not.
bool KeepNewest(std::vector<FileListEntry>& files, std::size_t most);
std::uint64_t TotalSize(const std::vector<FileListEntry>& files);
/// False when another card has come in since the file was listed, even with a file of that name.
bool IsStillThere(const FileListEntry& listed, Volume volume);
/// For a job, with its raw data.
std::uint64_t SizeWithRawData(const FileListEntry& file, Volume volume);

/// A job takes its waypoints along, and its raw data up to the first missing number. False, with nothing deleted, also
/// for a file in use: the open job, a file being recorded or an open map.
bool DeleteDataFile(std::string_view name, Volume volume);
/// These, and all companions that then have no job. False when some of them are or may be left, as they are in use,
/// have changed since they were listed, or cannot be deleted.
bool DeleteDataFiles(const std::vector<FileListEntry>& listed, Volume volume);

// Copying goes from the internal memory to the card.

FileList AllFilesToCopy();
/// Those written since they were last copied.
FileList NewFilesToCopy();
/// The file itself, and the companions of a job.
FileList FilesToCopyWith(std::string_view name);

/// Of these, the files with work on the card that ours do not have: it was logged there, or by another unit whose files
/// have the same names, or the office has put another library, other waypoints or another map there. Replacing them
/// would lose that. So might replacing one when either cannot be read.
std::vector<std::string> FilesWithOwnWorkOnSdCard(const std::vector<FileListEntry>& files);
bool HasRoomOnSdCard(const std::vector<FileListEntry>& files);
/// Replaces files of the same names, and marks each original as copied, unless it has grown meanwhile. A failure if one
/// cannot be copied, or the list may lack some; the others are copied. Its message says so when there was no room.
Result<void> CopyFilesToSdCard(const FileList& files);

}  // namespace plotvista
