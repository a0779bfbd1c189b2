#pragma once

#include "jobs/format/job_container.h"

namespace plotvista {

JobContainer BuildGenericLibrary();
JobContainer BuildTutorialLibrary();

/// Writes "GENERIC.QPF" and "TUTORIAL.QPF" onto the storage volume where they are missing. False when one could not be.
bool CreateBuiltInLibraries();

}  // namespace plotvista
