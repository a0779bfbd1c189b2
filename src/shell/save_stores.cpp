#include "shell/save_stores.h"

#include "core/store/memory_file.h"
#include "shell/screens.h"

namespace plotvista {

void SaveStoresOrWarn() {
  if (const Result<void> saved = SaveMemoryFile(); !saved) ShowError(TextId::CouldNotBeSaved, saved.Error().message);
}

}  // namespace plotvista
