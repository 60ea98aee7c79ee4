#pragma once

#include "platform/types.h"

#include <optional>
#include <string>
#include <vector>

// Starts another program. Returns 0 if the program did not start. The first argument is the program: its path, or a
// name that is looked up on the search path. No shell reads the arguments.
s32 StartHostProgram(const std::vector<std::string>& arguments, const std::string& folder);
// Returns nothing while `program` runs, then its exit code, but only once. Returns -1 after a crash, and when asked
// again.
std::optional<int> TakeProgramExitCode(s32 program);
