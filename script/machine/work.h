#pragma once

#include "platform/types.h"

// Counts the work of engine objects while a script calls them, such as their searches. It counts like the script's own
// work. If that gets too much, throws an SScriptFailure, which stops the script. Does nothing while no script runs.
void CountScriptWork(u64 amount);
