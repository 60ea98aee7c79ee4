#pragma once

#include "platform/types.h"

// Adds to the progress of a load. Work on what was loaded counts like bytes that were read from files.
void AddLoadProgress(u32 size);
