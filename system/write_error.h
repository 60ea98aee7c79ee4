#pragma once

#include <string_view>

// Logs that a file cannot be written, with the host's reason. This must be called right after the attempt, because any
// other call to the host may replace the reason.
void LogWriteError(std::u16string_view path);
