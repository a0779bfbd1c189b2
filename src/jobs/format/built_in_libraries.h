#pragma once

#include "jobs/format/job_container.h"

namespace plotvista {

JobContainer BuildGenericLibrary();
JobContainer BuildTutorialLibrary();

/// Writes "GENERIC.QPF" and "TUTORIAL.QPF" onto the storage volume where they are missing. False when one could not be.
/// A write-protected card with libraries of its own needs none elsewhere.
bool CreateBuiltInLibraries();

}  // namespace plotvista
