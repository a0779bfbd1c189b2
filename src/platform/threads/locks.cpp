#include "platform/threads/locks.h"

namespace plotvista {

Lock LockGlobalData() {
  static CriticalSection section;
  return Lock(section);
}

Lock LockRawLog() {
  static CriticalSection section;
  return Lock(section);
}

}  // namespace plotvista
