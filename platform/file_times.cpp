/*
 * Takes the later of a file's write time and status change time.
 */
#include "platform/file_times.h"

#include "platform/files.h"

#include <algorithm>
#include <sys/stat.h>

u64 GetFileChangeTime(std::u16string_view path)
{
    struct stat host;
    if (stat(HostPath(path).c_str(), &host) != 0) return ~0ull;
    const auto toFileTime = [](const timespec& time) {
        constexpr u64 k1970 = 116444736000000000;
        // Counts in steps of 100 ns: 250 ns after 1970 add 2.
        return k1970 + u64(time.tv_sec) * 10'000'000 + u64(time.tv_nsec) / 100;
    };
    return std::max(toFileTime(host.st_mtim), toFileTime(host.st_ctim));
}
