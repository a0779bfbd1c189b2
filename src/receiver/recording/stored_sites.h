#pragma once

namespace plotvista {

/// Who used the point name of the settings last. A survey goes on to the next, while a base station stays on its own.
enum class SiteUser { BaseStation, Survey };

/// At the start of either.
void SetSiteUser(SiteUser user);

/// Moves the point name of the settings on past the sites that the newest survey files hold. A program that was killed
/// during a survey has saved an older one, and two points of one name would be one to the office. Before a new file is
/// begun.
void SkipStoredSites();

}  // namespace plotvista
