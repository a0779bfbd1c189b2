#include "receiver/recording/record_file.h"

namespace plotvista {

std::optional<RecordFile> RecordFile::Create(const std::optional<std::string>& name, Volume volume) {
  if (!name || IsOnAnyVolume(*name) || VolumeFolder(volume).Has(*name)) return std::nullopt;
  Result<File> stream = CreateFileOnVolume(*name, volume);
  if (!stream) return std::nullopt;
  return RecordFile{*name, volume, std::move(*stream)};
}

std::optional<RecordFile> RecordFile::Create(SessionFile kind, Volume volume) {
  std::optional<RecordFile> file = Create(TakeSessionFileName(kind), volume);
  return file ? std::move(file) : Create(TakeSessionFileName(kind), volume);
}

bool RecordFile::Append(ByteSpan record) {
  const std::uint64_t start = stream.Position();
  if (stream.WriteFileBytes(record)) return true;
  if (stream.Truncate(start)) stream.SeekFile(0, SeekOrigin::End);
  return false;
}

void RecordFile::DeleteIfEmpty() const {
  const std::optional<FileListEntry> listed = VolumeFolder(volume).Find(name);  // It may be another card's by now.
  if (listed && listed->size == 0) DeleteFileOnVolume(name, volume);
}

}  // namespace plotvista
