#pragma once

#include <vector>

#include "shell/command_id.h"
#include "shell/menu/screen_kind.h"
#include "texts/text_id.h"

namespace plotvista {

struct MenuLine {
  CommandId command;
  TextId text;
};

/// The lines that the context menu has at this moment, from the top.
std::vector<MenuLine> ListMenuLines(ScreenKind kind);

}  // namespace plotvista
