#pragma once

#include <functional>
#include <string>

#include "forms/form_screen.h"
#include "surveydata/control_points.h"

// The rows that the survey's forms have in common. They work on the settings.

namespace plotvista {

/// The site's ID and description. A typed ID becomes a control point when the site is occupied; one that names a
/// control point makes that the site, if the user agrees. `onSite` is told of either.
void AddSiteRows(FormScreen& form, std::function<void(const ControlPointRecord&)> onSite = {});
/// Makes a control point the site.
void TakeSiteFrom(const ControlPointRecord& point);
/// Objects to a text that cannot name a site or a receiver. Both go into files, and the latter into their names.
Refusal RefuseId(const std::string& text);

/// The antenna's height as taped, how it was taped, and the way to the antenna's constants.
void AddAntennaRows(FormScreen& form);

/// The raw data's interval, and the receiver ID that names their file.
void AddRecordingRows(FormScreen& form);

void AddWholeNumberRow(FormScreen& form, KitText caption, const Setting<int>& field, int lowest, int highest);
/// Options that read "5 sec".
Options Seconds(std::initializer_list<int> values);

}  // namespace plotvista
