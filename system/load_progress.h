#pragma once

#include "platform/types.h"

// For work on what was loaded: it counts like bytes read from files.
void AddLoadProgress(u32 size);
