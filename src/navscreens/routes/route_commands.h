#pragma once

#include "shell/command_id.h"

namespace plotvista {

/// Does what a line of the route list's menu says, to `route` where it is about one. It may ask or tell the user.
void RunRouteCommand(CommandId command, int route);

}  // namespace plotvista
