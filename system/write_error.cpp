/*
 * Logs a failed write together with the system's text for errno.
 */
#include "system/write_error.h"

#include "core/log.h"
#include "platform/files.h"

#include <cerrno>
#include <cstring>

void LogWriteError(std::u16string_view path)
{
    // Copied first, because the calls below may change errno. Zero adds no reason.
    const int reason = errno;
    Log("Cannot write file " + HostPath(path) + (reason ? " : " + std::string(std::strerror(reason)) : ""));
}
