/*
 * Answers questions about the machine from Linux's text files under /etc, /proc and /sys and from
 * a few system calls. FindValue does the reading for the system name, the memory and the
 * processor; it opens the file anew for each key, and its empty text turns into 0 where a number
 * is wanted.
 */
#include "platform/machine.h"

#include "platform/files.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include <sched.h>
#include <sys/statvfs.h>
#include <sys/vfs.h>
#include <unistd.h>

// Returns a value from a system file with lines such as `key: value` or `key="value"`.
static std::string FindValue(const char* file, std::string_view key)
{
    constexpr const char* kAround = " \t:=\"";
    std::ifstream lines(file);
    for (std::string line; std::getline(lines, line);) {
        // At least one separator must follow the key, so a longer key that merely begins with it
        // does not match. In "cpu MHz", two tabs, a colon, a space and "3400.12", the key has 7
        // characters and the value starts at 11.
        const size_t start = line.find_first_not_of(kAround, key.size());
        if (line.starts_with(key) && start > key.size() && start != line.npos)
            return line.substr(start, line.find_last_not_of(kAround) + 1 - start);
    }
    return {};
}

std::string GetHostSystemName() { return FindValue("/etc/os-release", "PRETTY_NAME"); }

u64 GetFreeBytes(std::u16string_view folder)
{
    struct statvfs host;
    return statvfs(HostPath(folder).c_str(), &host) == 0 ? u64(host.f_bavail) * host.f_frsize : 0;
}

std::string GetHostHardwareAddress()
{
    std::error_code error;
    std::string first, address;
    for (const auto& adapter : std::filesystem::directory_iterator("/sys/class/net", error)) {
        std::string digits;
        std::getline(std::ifstream(adapter.path() / "address"), digits);
        std::erase(digits, ':');
        const std::string name = adapter.path().filename();
        // Skips adapters with a short or missing address or with zeros only, such as the loopback,
        // and those whose name sorts after the best so far.
        if (digits.size() < 12 || digits.find_first_not_of('0') == digits.npos || (!first.empty() && first < name))
            continue;
        first = name;
        address = digits;
    }
    return address;
}

u32 GetHostVolumeSerial()
{
    struct statfs status;
    return statfs("/", &status) == 0 ? u32(status.f_fsid.__val[0] ^ status.f_fsid.__val[1]) : 0;
}

SHostMemory GetHostMemory()
{
    const auto read = [](const char* key) {
        // The file counts in units of 1024 bytes. The conversion stops at the unit, so "16384 kB"
        // gives 16384 * 1024 = 16777216.
        return std::strtoull(FindValue("/proc/meminfo", key).c_str(), nullptr, 10) * 1024;
    };
    constexpr u64 kAddresses = 1ull << 47;
    u64 pages = 0;
    // The first number in this file is the size of the program's whole address space, in pages.
    std::ifstream("/proc/self/statm") >> pages;
    return { read("MemTotal"), read("MemAvailable"), read("SwapTotal"),
             read("SwapFree"), kAddresses,           kAddresses - pages * u64(sysconf(_SC_PAGESIZE)) };
}

SHostProcessor GetHostProcessor()
{
    constexpr const char* kFile = "/proc/cpuinfo";
    cpu_set_t usable;
    const bool isKnown = sched_getaffinity(0, sizeof usable, &usable) == 0;
    const u32 count = u32(sysconf(_SC_NPROCESSORS_CONF));
    // The clock rate loses its fraction: "3400.12" becomes 3400.
    return { FindValue(kFile, "vendor_id"), FindValue(kFile, "model name"),
             u32(std::strtoul(FindValue(kFile, "cpu MHz").c_str(), nullptr, 10)), count,
             isKnown ? u32(CPU_COUNT(&usable)) : count };
}
