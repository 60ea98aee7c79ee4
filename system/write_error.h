#pragma once

#include <string_view>

// Logs that a file cannot be written, with the reason that the operating system gives. This must be called right after
// the attempt, because any further system call may replace the reason.
void LogWriteError(std::u16string_view path);
