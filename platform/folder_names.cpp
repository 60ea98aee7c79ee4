#include "platform/folder_names.h"

#include "platform/text.h"

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include <dirent.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

struct SFolder {
    dev_t Device;
    ino_t Node;
    timespec Time;
    int Watch;
    bool HasChanged = false; // as the host reported; its time tells of changes made on another computer
    std::set<std::pair<std::u16string, std::string>> Names = {}; // in one case, and as the host has them

    void Add(const char* name)
    {
        if (const auto text = FromHostText(name)) Names.emplace(FoldCase(*text), name);
    }
    void Remove(const char* name)
    {
        if (const auto text = FromHostText(name)) Names.erase({ FoldCase(*text), name });
    }
};

class CWatchedFolders {
public:
    // Null when the folder cannot be read; good until the next call.
    const SFolder* Get(const char* path)
    {
        struct stat status;
        if (stat(path, &status) != 0) return nullptr;
        TakeEvents();
        const auto known = std::ranges::find_if(m_Folders, [&](const SFolder& folder) {
            return folder.Node == status.st_ino && folder.Device == status.st_dev;
        });
        if (known != m_Folders.end()) {
            const bool isSameTime =
                known->Time.tv_sec == status.st_mtim.tv_sec && known->Time.tv_nsec == status.st_mtim.tv_nsec;
            if (known->Watch >= 0 && (isSameTime || known->HasChanged)) {
                known->Time = status.st_mtim;
                known->HasChanged = false;
                return &*known;
            }
            Forget(known->Watch);
        }
        if (m_Folders.size() >= kMaxFolders) Forget(m_Folders.front().Watch);
        return Read(path, status);
    }

private:
    static constexpr size_t kMaxFolders = 64;

    const SFolder* Read(const char* path, const struct stat& status)
    {
        // Watched first: what changes while it is read is reported.
        const int watch = inotify_add_watch(m_Events, path, IN_CREATE | IN_DELETE | IN_MOVE | IN_ONLYDIR);
        SFolder& folder = m_Folders.emplace_back(SFolder{ status.st_dev, status.st_ino, status.st_mtim, watch });
        DIR* const handle = opendir(path);
        while (const dirent* entry = handle ? readdir(handle) : nullptr) folder.Add(entry->d_name);
        if (handle) closedir(handle);
        return &folder;
    }

    void Forget(int watch)
    {
        inotify_rm_watch(m_Events, watch);
        std::erase_if(m_Folders, [watch](const SFolder& folder) { return folder.Watch == watch; });
    }

    void TakeEvents()
    {
        alignas(inotify_event) char bytes[0x4000];
        for (ssize_t size; (size = read(m_Events, bytes, sizeof bytes)) > 0;)
            for (const char* at = bytes; at < bytes + size;) {
                const auto& event = *reinterpret_cast<const inotify_event*>(at);
                at += sizeof event + event.len;
                if (event.mask & IN_Q_OVERFLOW) {
                    while (!m_Folders.empty()) Forget(m_Folders.back().Watch);
                    continue;
                }
                const auto folder = std::ranges::find(m_Folders, event.wd, &SFolder::Watch);
                if (folder == m_Folders.end()) continue;
                folder->HasChanged = true;
                if (event.mask & IN_IGNORED)
                    m_Folders.erase(folder); // the folder is gone
                else if (event.mask & (IN_CREATE | IN_MOVED_TO))
                    folder->Add(event.name);
                else
                    folder->Remove(event.name);
            }
    }

    const int m_Events = inotify_init1(IN_NONBLOCK | IN_CLOEXEC); // without it every call reads its folder
    std::vector<SFolder> m_Folders;
};

} // namespace

std::optional<std::u16string> FromHostName(std::string_view name)
{
    std::optional<std::u16string> text = FromHostText(name);
    const auto isForeign = [](char16_t c) {
        return c < 32 || c == 127 || std::u16string_view(u"\\:<>|\"*").find(c) != std::u16string_view::npos;
    };
    return text && std::ranges::none_of(*text, isForeign) ? text : std::nullopt;
}

std::string FindNoCase(const std::string& folder, std::string_view name)
{
    static std::map<pid_t, CWatchedFolders> s_Folders; // a forked process would take what is reported to its parent
    const std::optional<std::u16string> text = FromHostText(name);
    const SFolder* const known = text ? s_Folders[getpid()].Get(folder.empty() ? "." : folder.c_str()) : nullptr;
    if (!known) return {};
    std::u16string wanted = FoldCase(*text);
    const auto found = known->Names.lower_bound({ wanted, {} });
    return found != known->Names.end() && found->first == wanted ? found->second : std::string();
}
