#pragma once

namespace plotvista {

/// Moves the point name of the settings on past the sites that the newest survey files hold. A program that was killed
/// during a survey has saved an older one, and two points of one name would be one to the office. When they name the
/// site of a base station, the next survey's is put by. Before a new file is begun.
void SkipStoredSites();

}  // namespace plotvista
