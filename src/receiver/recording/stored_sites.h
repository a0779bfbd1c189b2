#pragma once

#include <functional>

namespace plotvista {

/// Moves the point name of the settings on past the sites that the newest survey files hold. A program that was killed
/// during a survey has saved an older one, and two points of one name would be one to the office. Before a new file is
/// begun, and when a survey is set up, as the card may have been out until then. Each volume counts until its files
/// have been read once in a run: what the user types afterwards is meant. So is what was typed or chosen before, until
/// it is measured. After a start as a base station, which has kept the survey's next site, a volume that is there does
/// not count. Before a file that takes a slow card a second or more, it calls `announceLongWork`.
void SkipStoredSites(const std::function<void()>& announceLongWork = [] {});

}  // namespace plotvista
