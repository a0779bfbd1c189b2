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
/// last offers what has been typed to `accept`; when that refuses it, the screen stays. Esc leaves it with nothing
/// changed.
class EntryPopup : public TitledDialog {
 public:
  /// For each field its text, or nothing when the user has only stepped through it.
  using Typed = std::vector<std::optional<std::string>>;
  using Accept = std::function<Refusal(const Typed&)>;

  /// `heading` stands above the fields, a line for each "$".
  EntryPopup(KitText title, const std::vector<EntryField>& lines, Accept accept, std::string_view heading = {});

 private:
  void GoOnFrom(std::size_t line);

  std::vector<SipTextField*> fields_;
  Accept accept_;
};

}  // namespace plotvista
