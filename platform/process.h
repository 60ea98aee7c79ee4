#pragma once

#include "platform/types.h"

#include <optional>
#include <string>
#include <vector>

// Other programs. The first argument is the program, by its path or to be found on the host's search path; no shell
// reads the arguments.
s32 StartHostProgram(const std::vector<std::string>& arguments, const std::string& folder); // 0 when it did not start
std::optional<int> GetHostExitCode(s32 program); // nothing while it runs; -1 after a crash
