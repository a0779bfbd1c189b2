#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "shell/screens.h"

namespace plotvista {

/// Nothing when an entry is taken; else the message that says why it is not.
using Refusal = std::optional<KitText>;

/// A screen for one value that is typed into one or more masked fields. Enter leads from field to field, and after the
/// last offers the texts to `accept`; when that refuses them, the screen stays. Esc leaves it with nothing changed.
class EntryPopup : public TitledDialog {
 public:
  using Accept = std::function<Refusal(const std::vector<std::string>&)>;

  /// `heading` stands above the fields, a line for each "$".
  EntryPopup(KitText title, const std::vector<EntryField>& lines, Accept accept, std::string_view heading = {});

 private:
  void GoOnFrom(std::size_t line);

  std::vector<SipTextField*> fields_;
  Accept accept_;
};

}  // namespace plotvista
