#pragma once

// The raw-data file of a survey or a base station. The receiver mode or a job may be recording into it already.

namespace plotvista {

/// Opens the file, and has the alarms watch the antenna and the satellites. False, after an alarm, without a file.
bool StartDataCollection();
/// Closes the file, unless an open job needs it. In post-processing mode the next one begins at once.
void StopDataCollection();

/// These two write a site's note whatever the kind of survey. The antenna stands on the site of the settings:
void NoteArrivalAtSite();
/// It is on its way to the next:
void NoteDeparture();

}  // namespace plotvista
