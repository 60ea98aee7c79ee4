#pragma once

#include "platform/types.h"

// How often the disk, or the network behind it, has failed to give this thread what a file holds.
u32 GetReadErrorCount();
