#pragma once

#include "platform/types.h"

#include <vector>

// Where a message reaches everybody in one of the networks that this computer is in: one address for each.
std::vector<u32> ListBroadcastAddresses();
