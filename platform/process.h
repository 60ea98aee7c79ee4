#pragma once

#include "platform/types.h"

#include <optional>
#include <string>
#include <vector>

// Starts another program. The first argument is the program: its path, or a name that is looked up on the search path.
// No shell reads the arguments.
s32 StartHostProgram(const std::vector<std::string>& arguments, const std::string& folder); // 0 when it did not start
std::optional<int> GetHostExitCode(s32 program); // returns nothing while `program` runs, and -1 after a crash
