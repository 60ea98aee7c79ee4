#pragma once

#include "platform/types.h"

// For what engine objects look through while a script calls them: it counts like the script's own searches, and stops a
// script that asks for too much. Without a script that runs it does nothing.
void CountScriptWork(u64 amount);
