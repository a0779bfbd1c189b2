#include "receiver/host/file_commands.h"

#include "core/alarms/alarms.h"
#include "core/store/memory_file.h"
#include "core/store/settings.h"
#include "core/store/storage_volume.h"
#include "mapstore/container/map_containers.h"
#include "platform/files/names.h"
#include "receiver/host/xmodem.h"

namespace plotvista {
namespace {

constexpr std::size_t kLongestFileName = 22;
constexpr int kFirstReportedYear = 1900;

// How a host names the volumes.
constexpr std::string_view kInternalVolumeField = "1";
constexpr std::string_view kCardVolumeField = "2";

/// Tells the user of a transfer for as long as it lasts.
class TransferNotice {
 public:
  explicit TransferNotice(std::string_view fileName) { UpdateFileTransferAlarm(true, fileName); }
  ~TransferNotice() { UpdateFileTransferAlarm(false); }
};

std::optional<std::string> CopyFileNameField(std::string_view field, std::size_t longest) {
  const std::string text = ScanText(field);
  const std::optional<std::string_view> name = CheckFileName(text);
  if (!name || name->size() > longest || name->starts_with('.') || name->find(':') != std::string_view::npos)
    return std::nullopt;
  return std::string(*name);
}

/// Archive, folder, and three attributes that no file has here: volume label, system and hidden.
std::string FormatAttributeBits(Flags<FileAttribute> attributes) {
  const auto digit = [&](FileAttribute attribute) { return attributes.Has(attribute) ? '1' : '0'; };
  return {digit(FileAttribute::Archive), digit(FileAttribute::Folder), '0', '0', '0'};
}

FormatSentence DescribeFile(std::string_view request, std::size_t number, const FileListEntry& file) {
  return FormatSentence("FIL")
      .Text(request)
      .Text("OK")
      .Number(static_cast<std::int64_t>(number))
      .Text(file.name)
      .Text(file.TimeOfDayText())
      .Number(file.modified.day, 2)
      .Number(file.modified.month, 2)
      .Number(file.modified.year - kFirstReportedYear, 3)
      .Text(FormatAttributeBits(file.attributes))
      .Number(static_cast<std::int64_t>(file.size));
}

HostReply ReportFile(HostChannel& channel, std::string_view name, std::string_view volumeField) {
  Volume volume = GetChosenVolume();
  std::string_view reportedVolume = volume == Volume::Card ? kCardVolumeField : "0";
  if (!volumeField.empty()) {
    volume = volumeField == kCardVolumeField ? Volume::Card : Volume::Internal;
    reportedVolume = volume == Volume::Card ? kCardVolumeField : kInternalVolumeField;
  }
  const std::optional<FileListEntry> file = FindFileWithDate(name, volume);
  if (!file) return VolumeFolder(volume).Has(name) ? HostReply::Unable : HostReply::End;
  channel.SendSentenceWithAck(DescribeFile("INFO", 1, *file).Text(reportedVolume).Finish());
  return HostReply::None;
}

const Folder& TransferFolder(std::string_view volumeField) {
  if (volumeField.empty()) return VolumeFolder(GetChosenVolume());
  return VolumeFolder(volumeField == kInternalVolumeField ? Volume::Internal : Volume::Card);
}

/// The next save would write over a "MEMORY.DAT" from a host, and until then the unit's own would be gone.
bool HoldsStores(const Folder& folder, std::string_view name) {
  return CompareFolded(name, kMemoryFileName) == 0 && folder.Path() == VolumeFolder(Volume::Internal).Path();
}

bool MayChange(const Folder& folder, std::string_view name) {
  if (HoldsStores(folder, name)) return false;
  const std::optional<FileListEntry> entry = folder.Find(name);
  if (!entry) return !folder.Has(name);
  return !entry->attributes.HasAny({FileAttribute::Folder, FileAttribute::ReadOnly}) && !folder.IsInUse(name);
}

bool IsSameVersion(const std::optional<FileListEntry>& a, const std::optional<FileListEntry>& b) {
  if (!a || !b) return !a && !b;
  return a->size == b->size && CalendarToGpsTime(a->modified) == CalendarToGpsTime(b->modified);
}

HostReply ReplyTo(XmodemResult result) { return result == XmodemResult::Failed ? HostReply::Unable : HostReply::None; }

HostReply Download(HostChannel& channel, const Folder& folder, std::string_view name) {
  const Result<File> file = folder.Open(name, OpenMode::Read);
  if (!file) return HostReply::Unable;
  const TransferNotice notice(name);
  const std::uint64_t size = file->Size();
  const XmodemResult result = XmodemSendFile(*file, channel.Port(), channel.Stop());
  // Of a file that has grown meanwhile, the host does not have all.
  if (result == XmodemResult::Complete && file->Size() == size) folder.ClearArchiveAttribute(name);
  return ReplyTo(result);
}

HostReply Upload(HostChannel& channel, const Folder& folder, std::string_view name) {
  if (!MayChange(folder, name)) return HostReply::Unable;
  const std::optional<FileListEntry> replaced = folder.Find(name);
  const std::string draftName = DraftFileName();
  Result<File> draft = folder.Open(draftName, OpenMode::Create);
  if (!draft) return HostReply::Unable;
  const TransferNotice notice(name);
  const XmodemResult result = XmodemReceiveFile(*draft, channel.Port(), channel.Stop());
  const bool received = result == XmodemResult::Complete;

  // The start of a file that does not fit would take the space that the user's own data needs.
  const bool worthKeeping = received || (draft->Size() > 0 && !draft->RanOutOfSpace() && !folder.Has(name));
  // The user may have opened a file of this name during the transfer, or even written it and closed it again.
  const bool mayReplace = MayChange(folder, name) && IsSameVersion(folder.Find(name), replaced);
  const bool kept = draft->CloseFile() && worthKeeping && mayReplace && folder.Rename(draftName, name);
  if (!kept) folder.Delete(draftName);
  return received && !kept ? HostReply::Unable : ReplyTo(result);
}

bool Delete(const Folder& folder, std::string_view name) { return MayChange(folder, name) && folder.Delete(name); }

}  // namespace

HostReply FileCommands::HandleFileCommand(HostChannel& channel, SentenceFields fields) {
  const std::string_view request = fields.NextNmeaField();
  if (request == "FIRST") {
    listing_ = VolumeFolder(SettleVolumeToRead()).List();
    reportedCount_ = 0;
  }
  if (request == "FIRST" || request == "NEXT") return ReportNextListEntry(channel, request);

  const std::optional<std::string> name = CopyFileNameField(fields.NextNmeaField(), kLongestFileName);
  const std::string_view volume = fields.NextNmeaField();
  if (!name) return HostReply::Unable;
  if (request == "INFO") return ReportFile(channel, *name, volume);
  if (request == "DOWNLOAD") return Download(channel, TransferFolder(volume), *name);
  if (request == "UPLOAD") return Upload(channel, TransferFolder(volume), *name);
  if (request == "DELETE" && Delete(VolumeFolder(GetChosenVolume()), *name)) return HostReply::Accepted;
  return HostReply::Unable;
}

HostReply FileCommands::ReportNextListEntry(HostChannel& channel, std::string_view request) {
  if (reportedCount_ == listing_.entries.size()) return listing_.isWhole ? HostReply::End : HostReply::Unable;
  const FileListEntry& file = listing_.entries[reportedCount_++];
  channel.SendSentenceWithAck(DescribeFile(request, reportedCount_, file).Finish());
  return HostReply::None;
}

bool SelectMapFile(std::string_view field) {
  if (field.size() < 2 || (field[0] != '1' && field[0] != '2') || field[1] < '0' || field[1] > '3') return false;
  const bool isBaseMap = field[0] == '1';
  const int volume = field[1] - '0';
  const Setting<std::string>& nameSetting = isBaseMap ? setting::BaseMapName : setting::DetailMapName;

  // With a base map that does not open, the program could never start again.
  const std::optional<std::string> name = CopyFileNameField(field.substr(2), nameSetting.width - 1);
  if (!name || !CheckMapFile(*name, static_cast<Volume>(volume), isBaseMap ? kBaseMarkerMember : "")) return false;
  WriteSettings(isBaseMap ? setting::BaseMapVolume : setting::DetailMapVolume, volume);
  WriteSettings(nameSetting, *name);
  return true;
}

}  // namespace plotvista
