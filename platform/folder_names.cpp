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

// Accents. A Mac writes the letter, then a character for the accent (Mark). Other systems have one character for both.
constexpr struct {
    char16_t Mark;
    std::u16string_view Letters, Marked;
} kMarks[] = {
    { 0x0300, u"aeiouеиâăêôơưy", u"àèìòùѐѝầằềồờừỳ" },
    { 0x0301, u"aeiouyclnrszϊαεηιϋουωгкâăêôơư", u"áéíóúýćĺńŕśźΐάέήίΰόύώѓќấắếốớứ" },
    { 0x0302, u"aeioucghjswyạẹọ", u"âêîôûĉĝĥĵŝŵŷậệộ" },
    { 0x0303, u"anoiuâăeêôơưy", u"ãñõĩũẫẵẽễỗỡữỹ" },
    { 0x0304, u"aeiou", u"āēīōū" },
    { 0x0306, u"aegiouиуạ", u"ăĕğĭŏŭйўặ" },
    { 0x0307, u"cegz", u"ċėġż" },
    { 0x0308, u"aeiouyιυеі", u"äëïöüÿϊϋёї" },
    { 0x0309, u"aâăeêioôơuưy", u"ảẩẳẻểỉỏổởủửỷ" },
    { 0x030A, u"au", u"åů" },
    { 0x030B, u"ou", u"őű" },
    { 0x030C, u"cdelnrstza", u"čďěľňřšťžǎ" },
    { 0x031B, u"ou", u"ơư" },
    { 0x0323, u"aeioơuưy", u"ạẹịọợụựỵ" },
    { 0x0326, u"st", u"șț" },
    { 0x0327, u"cgklnrst", u"çģķļņŗşţ" },
    { 0x0328, u"aeiu", u"ąęįų" },
    { 0x3099, u"かきくけこさしすせそたちつてとはひふへほうカキクケコサシスセソタチツテトハヒフヘホウ",
      u"がぎぐげござじずぜぞだぢづでどばびぶべぼゔガギグゲゴザジズゼゾダヂヅデドバビブベボヴ" },
    { 0x309A, u"はひふへほハヒフヘホ", u"ぱぴぷぺぽパピプペポ" },
};

// Joins `next` to `letter` if a single letter for both is known here. Returns false if none is.
bool Compose(char16_t& letter, char16_t next)
{
    if (next < 0x300) return false;
    // Korean syllables: a consonant, a vowel, perhaps another consonant.
    constexpr char16_t kSyllables = 0xAC00, kFirsts = 0x1100, kVowels = 0x1161, kNoLast = 0x11A7;
    const u32 first = u32(letter - kFirsts), vowel = u32(next - kVowels), last = u32(next - kNoLast),
              syllable = u32(letter - kSyllables);
    if (first < 19 && vowel < 21) return letter = char16_t(kSyllables + (first * 21 + vowel) * 28), true;
    if (syllable < 19 * 21 * 28 && syllable % 28 == 0 && last - 1 < 27) return letter = char16_t(letter + last), true;

    const auto mark = std::ranges::find(kMarks, next, [](const auto& row) { return row.Mark; });
    const size_t place = mark == std::end(kMarks) ? std::u16string_view::npos : mark->Letters.find(letter);
    if (place == std::u16string_view::npos) return false;
    letter = mark->Marked[place];
    return true;
}

struct SFolder {
    dev_t Device;
    ino_t Node;
    timespec Time;
    int Watch;
    bool HasChanged = false; // the system has reported a change; changes from another computer only show in `Time`
    // For each name on the disk that is UTF-8: its key, and the name itself.
    std::set<std::pair<std::u16string, std::string>> Names = {};

    void Add(const char* name)
    {
        if (const auto text = FromHostText(name)) Names.emplace(GetNameKey(*text), name);
    }
    void Remove(const char* name)
    {
        if (const auto text = FromHostText(name)) Names.erase({ GetNameKey(*text), name });
    }
};

class CWatchedFolders {
public:
    // Returns null if the folder cannot be found. The result is valid until the next call.
    const SFolder* Get(const char* path)
    {
        struct stat status;
        if (stat(path, &status) != 0) return nullptr;
        ReadEvents();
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
        // The folder is watched before it is read, so that changes during the reading are reported.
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

    void ReadEvents()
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
                    m_Folders.erase(folder); // IN_IGNORED: the folder does not exist any more
                else if (event.mask & (IN_CREATE | IN_MOVED_TO))
                    folder->Add(event.name);
                else
                    folder->Remove(event.name);
            }
    }

    const int m_Events = inotify_init1(IN_NONBLOCK | IN_CLOEXEC); // if this fails, each call reads the folder anew
    std::vector<SFolder> m_Folders;
};

} // namespace

std::optional<std::u16string> FromHostFileName(std::string_view name)
{
    std::optional<std::u16string> text = FromHostText(name);
    const auto isForeign = [](char16_t c) {
        return c < 32 || c == 127 || std::u16string_view(u"\\:<>|\"*").find(c) != std::u16string_view::npos;
    };
    return text && std::ranges::none_of(*text, isForeign) ? text : std::nullopt;
}

std::u16string GetNameKey(std::u16string_view name)
{
    std::u16string key;
    for (const char16_t c : FoldCase(name))
        if (key.empty() || !Compose(key.back(), c)) key += c;
    return key;
}

std::string FindNoCase(const std::string& folder, std::string_view name)
{
    // Each process has an object of its own. Otherwise, a forked process would take the reports of changed folders that
    // are meant for its parent.
    static std::map<pid_t, CWatchedFolders> s_Folders;
    const std::optional<std::u16string> text = FromHostText(name);
    const SFolder* const known = text ? s_Folders[getpid()].Get(folder.empty() ? "." : folder.c_str()) : nullptr;
    if (!known) return {};
    std::u16string wanted = GetNameKey(*text);
    const auto found = known->Names.lower_bound({ wanted, {} });
    return found != known->Names.end() && found->first == wanted ? found->second : std::string();
}
