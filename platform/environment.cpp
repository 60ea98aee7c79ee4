/*
 * Answers from environment variables, the user database and system files. Paths stay in the host's
 * own encoding while GetHome and GetXdgFolder put them together, and ToText converts the finished
 * path. What cannot be found becomes an empty text, or 0 minutes for the time zone.
 */
#include "platform/environment.h"

#include "platform/text.h"

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <initializer_list>

#include <pwd.h>
#include <time.h>
#include <unistd.h>

static std::string GetVariable(const char* name)
{
    const char* value = getenv(name);
    return value ? value : "";
}

static std::string GetHome()
{
    // A HOME that is unset, empty or relative does not count, and the user database is asked
    // instead.
    if (std::string home = GetVariable("HOME"); home.starts_with('/')) return home;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "";
}

// Returns the folder that a variable names, or else one below the home folder.
static std::string GetXdgFolder(const char* variable, const char* belowHome)
{
    if (std::string folder = GetVariable(variable); folder.starts_with('/')) return folder;
    const std::string home = GetHome();
    return home.empty() ? home : home + belowHome;
}

static std::u16string ToText(const std::string& name) { return FromHostText(name).value_or(std::u16string()); }

std::u16string GetHostProgramPath()
{
    std::error_code error;
    // With `error` given, a failure yields an empty path and no exception.
    return ToText(std::filesystem::read_symlink("/proc/self/exe", error));
}

std::u16string GetHostCurrentFolder()
{
    std::error_code error;
    return ToText(std::filesystem::current_path(error));
}

std::u16string GetHostHomeFolder() { return ToText(GetHome()); }

std::u16string GetHostDocumentsFolder()
{
    const std::string home = GetHome(), start = "XDG_DOCUMENTS_DIR=\"", atHome = "$HOME";
    std::ifstream folders(GetXdgFolder("XDG_CONFIG_HOME", "/.config") + "/user-dirs.dirs");
    for (std::string line; std::getline(folders, line);) {
        if (!line.starts_with(start)) continue;
        // Takes what stands between the first quote and the last one. Without a closing quote,
        // rfind finds the opening one, the length wraps round to npos, and the rest of the line is
        // taken.
        const std::string folder = line.substr(start.size(), line.rfind('"') - start.size());
        if (folder.starts_with('/')) return ToText(folder);
        // With the home folder "/home/u", "$HOME/Papers" becomes "/home/u/Papers".
        if (folder.starts_with(atHome)) return ToText(home + folder.substr(atHome.size()));
    }
    return home.empty() ? std::u16string() : ToText(home + "/Documents");
}

std::u16string GetHostDataFolder() { return ToText(GetXdgFolder("XDG_DATA_HOME", "/.local/share")); }

std::string GetHostId()
{
    std::string id;
    std::getline(std::ifstream("/etc/machine-id"), id);
    return id;
}

std::u16string GetHostLoginName()
{
    const passwd* user = getpwuid(getuid());
    return user ? ToText(user->pw_name) : std::u16string();
}

std::string GetHostLocale()
{
    // The first variable that is not empty wins, so LC_ALL overrides the others.
    for (const char* variable : { "LC_ALL", "LC_MESSAGES", "LANG" })
        if (std::string value = GetVariable(variable); !value.empty()) return value;
    return {};
}

s32 GetHostMinutesAheadOfUtc() { return GetHostMinutesAheadOfUtcAt(time(nullptr)); }

s32 GetHostMinutesAheadOfUtcAt(s64 unixSeconds)
{
    // localtime_r does not notice that the computer has got another time zone. tzset() does, but takes memory, and some
    // callers ask in each frame. So it is called once a minute.
    static std::atomic<s64> s_Minute;
    const s64 minute = time(nullptr) / 60;
    // Of several threads in a new minute, only the first to exchange the value calls tzset(). The
    // others go on without waiting for it.
    if (s_Minute.exchange(minute) != minute) tzset();
    const time_t then = unixSeconds;
    tm local;
    // tm_gmtoff is in seconds, positive east of UTC: 7200 gives 120, and -12600 gives -210.
    return localtime_r(&then, &local) ? s32(local.tm_gmtoff / 60) : 0;
}
