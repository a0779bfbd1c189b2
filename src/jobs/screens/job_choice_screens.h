#pragma once

namespace plotvista {

// The ways into a job. Both close the one that is open.

/// Asks for a name, a feature library and the job's mode, and ends at the choice of the first feature.
void StartNewJob();
/// Lists the jobs of the storage volume. One that has a detail map of its name is opened with it, by a restart.
void ChooseJobToOpen();

/// When the open job is a feature library, which has no mode yet.
void AskForJobMode();
/// Takes the waypoints that the office has sent along with the open job. To be called after it has been opened.
void TakeJobWaypoints();

}  // namespace plotvista
