#pragma once

#include "platform/files/volumes.h"
#include "shell/screens.h"

namespace plotvista {

/// The data files of a volume, oldest first, to be deleted or copied to the card. "+" before a name says that the file
/// has changed since it was last copied, "-" that it has not. Of very many only the newest are listed, below "...".
class FileManagerScreen : public TitledDialog {
 public:
  explicit FileManagerScreen(Volume volume);

  bool InterceptKey(Key key) override;

 private:
  void FillList(int selectedRow);
  const FileListEntry& SelectedFile() const { return files_[*list_.SelectedId()]; }
  void ShowFileInfo();

  void Delete();
  void DeleteAll();
  void ChooseWhatToCopy();
  void Copy(FileList files);
  void CopyIfRoom(const FileList& files);

  const Volume volume_;
  std::vector<FileListEntry> files_;
  KitVerticalList& list_;
  KitTextBox& info_;
  KitTextButton& delete_;
  KitTextButton& deleteAll_;
  KitTextButton& copy_;
  KitTextButton& done_;
};

}  // namespace plotvista
