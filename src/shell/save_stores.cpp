#include "shell/save_stores.h"

#include "core/store/memory_file.h"
#include "shell/screens.h"

namespace plotvista {

bool SaveStoresOrWarn() {
  const Result<void> saved = SaveMemoryFile();
  if (!saved) ShowError(TextId::CouldNotBeSaved, saved.Error().message);
  return static_cast<bool>(saved);
}

}  // namespace plotvista
