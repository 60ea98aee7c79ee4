#pragma once

#include "platform/types.h"

#include <vector>

// Returns the broadcast addresses of the networks that this computer is in. A message to one of them reaches everybody
// in its network.
std::vector<u32> ListBroadcastAddresses();
