#pragma once

#include "core/text/text.h"

// What the application is busy with: in menus, in a map of its own, on a server. As players see it in each other's
// records.
CFastString GetGameStateName(u32 state);
