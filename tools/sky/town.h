#pragma once

#include "tools/sky/station.h"

namespace plotvista::sky {

/// Takes a station off its tripod in the open, and through a town for so many seconds: whoever holds it sways by
/// centimetres, echoes have its codes wander by metres, and now and then a house or a tree hides a satellite for a
/// moment. It takes itself to be where a receiver does.
Station CarriedThroughTown(Station station, std::chrono::seconds duration);

}  // namespace plotvista::sky
