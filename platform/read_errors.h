#pragma once

#include "platform/types.h"

// Returns how often this thread could not read from a file, because the disk or the network behind it failed.
u32 GetThreadReadErrorCount();
