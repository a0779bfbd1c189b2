#include "shell/save_stores.h"

#include "core/store/memory_file.h"
#include "shell/screens.h"

namespace plotvista {

void SaveStoresOrWarn() {
  if (!SaveMemoryFile()) ShowError(TextId::CouldNotBeSaved);
}

}  // namespace plotvista
