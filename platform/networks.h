#pragma once

#include "platform/types.h"

#include <vector>

// Returns one address for each network that this computer is in. A message to it reaches everybody in that network.
std::vector<u32> ListBroadcastAddresses();
