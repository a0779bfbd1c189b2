#include "jobs/screens/file_manager_screen.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "base/text.h"
#include "core/store/settings.h"
#include "jobs/files/data_files.h"
#include "jobs/logging/job_store.h"
#include "jobs/screens/action_list_popup.h"
#include "jobs/screens/job_screen.h"
#include "jobs/screens/please_wait.h"
#include "platform/files/names.h"

namespace plotvista {
namespace {

constexpr std::size_t kMostFilesListed = 1000;
constexpr double kKilobyte = 1024;

constexpr Rect kVolumeName{4, 20, 235, 39};
constexpr Rect kList{4, 40, 235, 166};
constexpr Rect kInfo{4, 169, 235, 244};
constexpr Rect kButtons{2, 246, 237, 315};
constexpr Rect kCopyChoice{30, 120, 209, 199};

constexpr Rect ButtonAt(int row, int column) { return kButtons.Row(row, 2).Column(column, 2).Inset(2); }

std::string MarkedName(const FileListEntry& file) {
  return (file.attributes.Has(FileAttribute::Archive) ? '+' : '-') + file.name;
}

std::string LocalDate(const CalendarTime& utc) {
  const CalendarTime local = ToCalendarTime(ToGpsSeconds(utc) + ReadSettings(setting::LocalUtcOffset));
  return Format("%04d-%02d-%02d", local.year, local.month, local.day);
}

}  // namespace

FileManagerScreen::FileManagerScreen(Volume volume)
    : TitledDialog(TextId::FileManager),
      volume_(volume),
      list_(Add<KitVerticalList>(kList, Frame::Thin)),
      info_(Add<KitTextBox>(kInfo)),
      delete_(Add<KitTextButton>(ButtonAt(0, 0), TextId::FileDelete, [this] { Delete(); })),
      deleteAll_(Add<KitTextButton>(ButtonAt(0, 1), TextId::DeleteAll, [this] { DeleteAll(); })),
      copy_(Add<KitTextButton>(ButtonAt(1, 0), TextId::Copy, [this] { ChooseWhatToCopy(); })),
      done_(Add<KitTextButton>(ButtonAt(1, 1), TextId::Done, [this] { Destroy(); })) {
  Add<KitLabel>(kVolumeName, volume == Volume::Card ? TextId::SdCard : TextId::InternalMemory);
  list_.onSelect = [this](KitListItem&) { ShowFileInfo(); };
  FillList(0);
}

void FileManagerScreen::FillList(int selectedRow) {
  auto [files, isWhole] = ListDataFiles(volume_, Companions::Without);
  files_ = std::move(files);
  list_.Clear();
  if (KeepNewest(files_, kMostFilesListed)) list_.AddToEnd("...").enabled = false;
  int id = 0;
  for (const FileListEntry& file : files_) list_.AddToEnd(MarkedName(file), id++);
  // A damaged card does not pass for an empty one.
  if (files_.empty() || !isWhole) list_.AddToEnd(isWhole ? TextId::NoFiles : TextId::Error).enabled = files_.empty();
  list_.Select(selectedRow);
  list_.TakeFocus();
  delete_.SetEnabled(!files_.empty());
  deleteAll_.SetEnabled(!files_.empty());
  copy_.SetEnabled(!files_.empty() && volume_ == Volume::Internal);
  ShowFileInfo();
}

void FileManagerScreen::ShowFileInfo() {
  std::string text;
  if (!files_.empty()) {
    const FileListEntry& file = SelectedFile();
    text = FormatPattern("%s\n%s: %s\n%s: %.2f KB\n",
                         {MarkedName(file), Text(TextId::Modified), LocalDate(file.modified), Text(TextId::Size),
                          static_cast<double>(SizeWithRawData(file, volume_)) / kKilobyte});
  }
  const auto free = static_cast<double>(QueryVolumeSpace(volume_).value_or(VolumeSpace{}).freeBytes);
  info_.SetText(text + FormatPattern("%s: %.0f KB", {Text(TextId::Free), free / kKilobyte}));
}

/// The arrows follow the places of the buttons, and lead out of them to the list.
bool FileManagerScreen::InterceptKey(Key key) {
  const struct {
    KitWidget& from;
    std::array<KitWidget*, 4> to;
  } moves[] = {
      {list_, {nullptr, nullptr, &delete_, &deleteAll_}}, {delete_, {&list_, &copy_, &list_, &deleteAll_}},
      {deleteAll_, {&list_, &done_, &delete_, &list_}},   {copy_, {&delete_, nullptr, &list_, &done_}},
      {done_, {&deleteAll_, nullptr, &copy_, &list_}},
  };
  constexpr std::array kArrows{Key::Up, Key::Down, Key::Left, Key::Right};
  const auto arrow = std::ranges::find(kArrows, key);
  if (arrow == kArrows.end()) return false;
  for (const auto& move : moves) {
    if (!move.from.HasFocus()) continue;
    KitWidget* const target = move.to[arrow - kArrows.begin()];
    if (!target) return !list_.HasFocus();
    // A disabled button stands for "Done", or for the list when coming from there.
    KitWidget& substitute = done_.HasFocus() ? static_cast<KitWidget&>(list_) : done_;
    (target->CanTakeFocus() ? *target : substitute).TakeFocus();
    return true;
  }
  return false;
}

void FileManagerScreen::Delete() {
  const FileListEntry listed = SelectedFile();
  if (!AskQuestion(FormatText(TextId::AskDeleteFile, listed.name), TextId::Warning)) return;
  const bool deleted = IsStillThere(listed, volume_) && DeleteDataFile(listed.name, volume_);
  FillList(list_.SelectedIndex());
  if (!deleted) ShowRefusal(Text(TextId::CannotDeleteFile), volume_);
}

void FileManagerScreen::DeleteAll() {
  FillList(0);  // Another card may have come in: the user is to see what goes.
  if (files_.empty() || !AskQuestion(TextId::AskDeleteAll, TextId::Warning)) return;
  const bool deleted = DeleteDataFiles(files_, volume_);
  FillList(0);
  if (!deleted) ShowRefusal(Text(TextId::CannotDeleteFile), volume_);
}

void FileManagerScreen::ChooseWhatToCopy() {
  if (!IsVolumePresent(Volume::Card)) return ShowError(TextId::NoSdCard);
  if (!IsVolumeWritable(Volume::Card)) return ShowRefusal(Text(TextId::CannotCopyToCard), Volume::Card);
  auto& choices = TheDesktop().Add<ActionListPopup>(kCopyChoice, TextId::CopyTitle);
  choices.Offer(TextId::AllFiles, [this] { CopyIfRoom(AllFilesToCopy()); });
  choices.Offer(TextId::SelectedFile, [this] { Copy(FilesToCopyWith(SelectedFile().name)); });
  choices.Offer(TextId::NewFiles, [this] { CopyIfRoom(NewFilesToCopy()); });
}

void FileManagerScreen::CopyIfRoom(const FileList& files) {
  if (!IsVolumePresent(Volume::Card)) return ShowError(TextId::NoSdCard);
  if (!HasRoomOnSdCard(files.entries)) return ShowError(TextId::NotEnoughSpace);
  Copy(files);
}

void FileManagerScreen::Copy(FileList files) {
  // Files with their size and time on the card: during a question another one may come in, also with such a file.
  std::set<std::tuple<std::string, std::uint64_t, std::int64_t>> asked;
  bool hasAsked = false;
  do {
    hasAsked = false;
    for (const std::string& name : ShowPleaseWait([&files] { return FilesWithOwnWorkOnSdCard(files.entries); })) {
      if (!IsVolumePresent(Volume::Card)) return ShowError(TextId::NoSdCard);
      const bool isLeftOut = std::ranges::count(files.entries, name, &FileListEntry::name) == 0;
      const Folder& card = VolumeFolder(Volume::Card);
      // A job that is being logged there grows during each question.
      const FileListEntry onCard = (card.IsInUse(name) ? std::nullopt : card.Find(name)).value_or(FileListEntry());
      if (isLeftOut || !asked.emplace(name, onCard.size, ToGpsSeconds(onCard.modified)).second) continue;
      hasAsked = true;
      if (AskQuestion(name + std::string(Text(TextId::AskReplaceExisting)), TextId::Warning)) continue;
      // The companions on the card go with the job there.
      std::erase_if(files.entries, [&name](const FileListEntry& file) {
        const bool isCompanion = !IsDataFileName(file.name, Companions::Without);
        return file.name == name || (isCompanion && HasExtension(name, kJobExtension) &&
                                     CompareFolded(BaseNameOf(file.name), BaseNameOf(name)) == 0);
      });
    }
  } while (hasAsked);
  const Result<void> copied = ShowPleaseWait([&files] { return CopyFilesToSdCard(files); });
  FillList(0);
  if (!copied) ShowRefusal(Text(TextId::CannotCopyToCard), Volume::Card, copied.Error().message);
}

}  // namespace plotvista
