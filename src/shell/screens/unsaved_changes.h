#pragma once

namespace plotvista {

/// A screen that holds changes which would be lost with it.
class UnsavedChanges {
 public:
  /// Asks about them, before a key leaves the screen and before the program ends. False when the user is to stay.
  virtual bool ConfirmLeaving() = 0;

 protected:
  ~UnsavedChanges() = default;
};

}  // namespace plotvista
