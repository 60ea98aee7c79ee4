#pragma once

#include "platform/types.h"

// Counts the work of engine objects while a script calls them, such as their searches, together with the script's own.
// If the sum gets too large, throws an SScriptFailure, which stops the script. Does nothing while no script runs.
void CountScriptWork(u64 amount);
