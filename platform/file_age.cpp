/*
 * Compares one file's status change time, which utimensat cannot set freely, with another's write
 * time. If either is missing, the answer is false.
 */
#include "platform/file_age.h"

#include "platform/files.h"

#include <sys/stat.h>
#include <tuple>

bool HasChangedSince(std::u16string_view path, std::u16string_view other)
{
    struct stat file, since;
    if (stat(HostPath(path).c_str(), &file) != 0 || stat(HostPath(other).c_str(), &since) != 0) return false;
    return std::tie(file.st_ctim.tv_sec, file.st_ctim.tv_nsec) > std::tie(since.st_mtim.tv_sec, since.st_mtim.tv_nsec);
}
