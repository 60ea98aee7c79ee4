#pragma once

#include <string_view>

// Tells that a file cannot be written, and the host's reason. Right after the attempt: whatever else asks the host may
// leave another one.
void LogWriteError(std::u16string_view path);
