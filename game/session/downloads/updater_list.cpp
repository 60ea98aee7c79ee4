/*
 * Reads the XML list of updater files, compares it with the copies on disk to tell what must be
 * downloaded or installed, and enters new files in such a list when publishing. A list has to be
 * loaded first; each query then walks the parsed document again, and an empty document has no
 * groups. CollectFilesToUpdate gathers the entries of the requested groups, applies withdrawals to
 * the shared HiddenFiles, and then compares each remaining entry with its installed, waiting and
 * shipped copies. PublishFileForUpdater writes the elements that ReadFileEntry parses.
 */
#include "game/session/downloads/updater_list.h"

#include "core/class_registry.h"
#include "core/log.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "net/http/client.h"
#include "platform/text.h"
#include "plug/container/file_pack.h"
#include "system/engine.h"
#include "system/file.h"
#include "system/file_operations.h"
#include "system/packed_date_time.h"
#include "system/paths.h"

#include <algorithm>
#include <unordered_set>

constexpr char16_t kListName[] = u"updater_files.txt";

// Reading a list.

void CGameUpdaterList::LoadReceivedOrKeptList(const CFastString& received)
{
    // Cleared first, so that after a fall back to the file KeepReceived has nothing to write and
    // leaves the kept list as it is. Well-formed XML without an "updater" element is not taken
    // either.
    m_Received.clear();
    if (!received.empty() && m_Document.LoadFromMemory(received) && m_Document.FirstChildElement("updater")) {
        m_Received = received;
        return;
    }
    // The attempt above may have left another document behind. Either the file replaces it, or
    // Clear makes IsEmpty true.
    const CSystemFid* const list = CSystemEngine::s_Instance->FindConfigFile(kListName);
    const std::unique_ptr<CClassicBuffer> file = list ? list->OpenForReading() : nullptr;
    if (!file || !m_Document.LoadFromBuffer(*file)) m_Document.Clear();
}

void CGameUpdaterList::KeepReceived() const
{
    // A failed write is not reported to the caller.
    if (!m_Received.empty()) (void)CSystemEngine::s_Instance->CreateConfigFile(kListName)->WriteContent(m_Received);
}

static CFastString ReadAttribute(const TiXmlElement* element, const char* name)
{
    // A null element and a missing attribute both read as "", so callers can pass on the result of
    // a search unchecked.
    const char* const value = element ? element->Attribute(name) : nullptr;
    return value ? value : "";
}

CFastStringInt CGameUpdaterList::GetDrovalinkUrl() const
{
    return FromUtf8(ReadAttribute(m_Document.FirstChildElement("updater"), "drovalink"));
}

CGameUpdaterList::SVersions CGameUpdaterList::GetVersions() const
{
    const TiXmlElement* const updater = m_Document.FirstChildElement("updater");
    return { ReadAttribute(updater, "UpdateVersion"), ReadAttribute(updater, "AllowedVersion"),
             FromUtf8(ReadAttribute(updater, "Description")) };
}

// The pointers belong to the document and must not outlive it or its next load. A null parent
// gives an empty vector, so an unknown group has no files.
static std::vector<const TiXmlElement*> ListElements(const TiXmlNode* parent, const char* name)
{
    std::vector<const TiXmlElement*> elements;
    const TiXmlElement* each = parent ? parent->FirstChildElement(name) : nullptr;
    for (; each; each = each->NextSiblingElement(name)) elements.push_back(each);
    return elements;
}

// A list whose version is not "1" counts as having no groups, so HasGroup is false and nothing is
// collected from it. Names match without regard to case, and the first group of a name wins.
const TiXmlElement* CGameUpdaterList::FindGroup(std::string_view name) const
{
    const TiXmlElement* const updater = m_Document.FirstChildElement("updater");
    if (ReadAttribute(updater, "version") != "1") return nullptr;
    for (const TiXmlElement* const group : ListElements(updater, "group"))
        if (EqualsNoCase(ReadAttribute(group, "name"), name)) return group;
    return nullptr;
}

// A SHA-256 has 32 bytes, so exactly 64 hex digits must follow the optional 0x. On failure
// `checksum` keeps its value. 64 zeros are valid here, because that is how a list withdraws a
// file.
static bool ParseChecksum(std::string_view text, SSha256* checksum)
{
    if (text.starts_with("0x") || text.starts_with("0X")) text.remove_prefix(2);
    CFastString bytes;
    if (!ParseHexBytes(text, &bytes) || text.size() != 2 * checksum->size() || bytes.size() != checksum->size())
        return false;
    std::ranges::copy(bytes, checksum->begin());
    return true;
}

// Returns whether a list may name this path. The path must not lead out of the folder that is meant for the file, nor
// into the subfolder "Config".
static bool IsAcceptablePath(std::u16string_view path)
{
    // Only the first folder is compared with "Config". Without a backslash, find returns npos and
    // the whole path is compared, so a plain "Config" is refused too.
    return LeadsDown(path) && HasOnlyLegalChars(path) && !EqualsNoCase(path.substr(0, path.find(u'\\')), u"Config");
}

// Returns null unless the folder lies below the user's or the shared folder. The first of the two
// that contains it decides. The containing folder itself gives an empty relative path and is
// refused.
static CSystemFids* FindUnzipFolder(std::u16string_view path)
{
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    CSystemFids* const folder = system.CreateFolderByPath(path);
    for (const CSystemFids* const drive : { system.GetUserFolder(), system.GetSharedFolder() }) {
        CFastStringInt relative;
        if (folder && folder->GetDirNameRelativeTo(*drive, &relative))
            return !relative.empty() && IsAcceptablePath(relative) ? folder : nullptr;
    }
    return nullptr;
}

// If this returns false, `file` may be half filled and must be dropped. An unknown level or
// quality is no error: the default stays.
static bool ReadFileEntry(const TiXmlElement& element, SUpdaterFileStatus* file)
{
    const auto read = [&](const char* name) { return XmlReadElementText(element.FirstChildElement(name)); };
    SPackedDateTime date;
    file->Filename = FromUtf8(read("filename"));
    // Must come before IsAcceptablePath, which finds the end of the first folder by its backslash.
    // "Config/x.txt" would otherwise be compared as one long name.
    std::ranges::replace(file->Filename, u'/', u'\\');
    if (!IsAcceptablePath(file->Filename) || file->Filename.empty() ||
        !ParseChecksum(read("checksum"), &file->Checksum) || !ParseNatural(read("size"), &file->Size) ||
        !ParsePackedTimeDmyHm(date, read("lastupdate")) || !PackedTimeToFileTime(date, &file->LastUpdate))
        return false;
    const CFastStringInt label = FromUtf8(read("label"));
    file->DisplayName = label.empty() ? file->Filename : label;

    using enum SUpdaterFileStatus::ELevel;
    constexpr std::pair<const char*, SUpdaterFileStatus::ELevel> kLevels[] = {
        { "DontUpdate", DontUpdate },     { "CanBeOlder", CanBeOlder },           { "CanBeNewer", CanBeNewer },
        { "SameCheckSum", SameCheckSum }, { "SameSizeAndDate", SameSizeAndDate },
    };
    const CFastString level = ReadAttribute(&element, "level"), quality = ReadAttribute(&element, "quality");
    for (const auto& [name, value] : kLevels)
        if (level == name) file->Level = value;
    if (quality == "LD") file->Quality = SUpdaterFileStatus::LowDefinition;
    if (quality == "HD") file->Quality = SUpdaterFileStatus::HighDefinition;
    file->ForceNoRestart = XmlReadAttributeBool(&element, "forcenorestart", false);
    file->DontInstall = XmlReadAttributeBool(&element, "dontinstall", false);
    file->UserData = XmlReadAttributeBool(&element, "userdata", false);
    file->Optional = XmlReadAttributeBool(&element, "optional", false);
    file->UnzipTo = FromUtf8(ReadAttribute(&element, "unzipto"));
    // An entry with an unacceptable folder is dropped as a whole, instead of being installed
    // without being unpacked.
    return file->UnzipTo.empty() || FindUnzipFolder(file->UnzipTo);
}

// Comparing a list with the files that are here.

SSha256 ComputeUpdaterChecksum(std::u16string_view path)
{
    // If the header gives no checksum, the whole file is hashed, from position 0 because the
    // attempt has read from the file. A file that cannot be opened or hashed gives the default
    // checksum, which PublishFileForUpdater takes as a failure.
    CSystemFile file(path, CSystemFile::Reads);
    SSha256 checksum = {}, stated;
    if (!file.IsOpen() || ReadPackHeaderChecksum(file, &checksum, &stated)) return checksum;
    file.SetPosition(0);
    return Sha256OfStream(file, &checksum) ? checksum : SSha256();
}

CFastString ChecksumToHex(const SSha256& checksum)
{
    return BytesToHex({ reinterpret_cast<const char*>(checksum.data()), checksum.size() });
}

CSystemFids& GetPacksCacheFolder()
{
    return CSystemEngine::s_Instance->GetSharedFolder()->GetOrCreateFolderByPath(u"PacksCache");
}

namespace {

// A path with the state that its file had at construction, so that all comparisons of one run see
// the same date and size. `Path` must stay declared before `Status`, whose initializer reads it.
struct SUpdaterCopy {
    explicit SUpdaterCopy(CFastStringInt path) : Path(std::move(path)), Status(GetFileStatus(Path)) {}
    bool IsHere() const { return Status.Kind == SFileStatus::File; }

    const CFastStringInt Path;
    const SFileStatus Status;
};

// Returns the newer copy, or the first one if both are of the same age.
const SUpdaterCopy& GetNewerCopy(const SUpdaterCopy& a, const SUpdaterCopy& b)
{
    // If neither copy is here, the result is `b`, so callers still have to ask IsHere.
    return !a.IsHere() || (b.IsHere() && b.Status.LastWriteTime > a.Status.LastWriteTime) ? b : a;
}

// A full check overrides the level of each file. Sizes are left out only for a group with `browse`
// and without a full check.
struct SGroupRules {
    bool IsFullCheck, ComparesSizes;
};

// At the Default level, a copy with the listed size and a date not before LastUpdate is enough.
// Its content is not read, so "rick" passes for "rock". A full check also demands the checksum,
// even for DontUpdate.
bool IsCopyUpToDate(const SUpdaterFileStatus& file, const SUpdaterCopy& copy, const SGroupRules& rules)
{
    constexpr u64 kSameTime = 1'000'000; // 0.1 s
    const u64 time = copy.Status.LastWriteTime;
    const bool isRecent = copy.IsHere() && time >= file.LastUpdate, hasSize = copy.Status.Size == file.Size;
    // Hashing reads the whole file, so it waits until a rule asks for it. In a full check it comes
    // last, after date and size have matched.
    const auto hasContent = [&] { return copy.IsHere() && ComputeUpdaterChecksum(copy.Path) == file.Checksum; };
    if (rules.IsFullCheck || file.Level == SUpdaterFileStatus::Default)
        return isRecent && (hasSize || !rules.ComparesSizes) && (!rules.IsFullCheck || hasContent());
    switch (file.Level) {
    case SUpdaterFileStatus::CanBeOlder:
        return copy.IsHere();
    case SUpdaterFileStatus::CanBeNewer:
        return isRecent;
    case SUpdaterFileStatus::SameSizeAndDate:
        // The times are unsigned, so the smaller is subtracted from the larger. A difference of
        // 1,000,000 steps still counts as the same time, 2,000,000 does not.
        return copy.IsHere() && hasSize &&
               std::max(time, file.LastUpdate) - std::min(time, file.LastUpdate) <= kSameTime;
    case SUpdaterFileStatus::SameCheckSum:
        return hasContent();
    default: // SUpdaterFileStatus::DontUpdate
        // Even a missing copy counts as current here, so the file is not downloaded.
        return true;
    }
}

// Sets `UpToDate`, and returns true if nothing is left to be done for the file. `folder` and `packs` are paths, because
// the engine's file tree would be slow with thousands of files.
bool CompareWithCopies(SUpdaterFileStatus& file, const SGroupRules& rules, const CFastStringInt& folder,
                       const CFastStringInt& packs)
{
    // The ".ref" file is a download that waits to be installed.
    const SUpdaterCopy installed(folder + file.Filename), ref(installed.Path + u".ref"), shipped(packs + file.Filename);
    // On equal dates the first argument wins: the waiting download over the installed file, and
    // below, the shipped file over both.
    const SUpdaterCopy& candidate = GetNewerCopy(ref, installed);
    const SUpdaterCopy& located = GetNewerCopy(shipped, candidate);
    file.UpToDate = IsCopyUpToDate(file, located, rules);
    // An old copy in the cache is deleted, because it would hide the one that came with the program.
    if (file.UpToDate && &located == &shipped && candidate.IsHere() && !file.UserData)
        DeleteFileForced(candidate.Path, true);
    // A waiting download can be current and still has to be installed. `UpToDate` is then true but
    // the result false, so the file is listed without needing a download.
    return file.UpToDate && &located != &ref;
}

// Programs of another system are left out, because nothing here would run them.
bool IsForeignProgram(std::u16string_view name)
{
    return StringIntEndsWithNoCase(name, ".exe") || StringIntEndsWithNoCase(name, ".dll");
}

struct SListedFile {
    SUpdaterFileStatus File;
    SGroupRules Rules;
    bool Restarts;
};

// Hides the files that a list has withdrawn, until a list names them again.
void HideWithdrawn(std::span<const SListedFile> files, const CFastStringInt& user, const CFastStringInt& cache,
                   const CFastStringInt& packs)
{
    // Starting from the present contents keeps the withdrawals of earlier lists. All insertions
    // come before the removals, so a file that one group withdraws and another offers stays
    // visible.
    std::unordered_set<CFastStringInt> hidden(HiddenFiles.begin(), HiddenFiles.end());
    // A file that is not user data may lie in the cache or among the shipped packs, so both paths
    // are hidden. Case is folded so that another spelling gives the same path.
    const auto pathsOf = [&](const SUpdaterFileStatus& file) {
        return std::array{ FoldCase((file.UserData ? user : cache) + file.Filename),
                           FoldCase((file.UserData ? user : packs) + file.Filename) };
    };
    for (const SListedFile& each : files)
        if (each.File.Checksum == SSha256())
            for (const CFastStringInt& path : pathsOf(each.File)) hidden.insert(path);
    for (const SListedFile& each : files)
        if (each.File.Checksum != SSha256())
            for (const CFastStringInt& path : pathsOf(each.File)) hidden.erase(path);
    HiddenFiles.assign(hidden.begin(), hidden.end());
}

} // namespace

CGameUpdaterList::SWanted CGameUpdaterList::CollectFilesToUpdate(std::span<const CFastString> groups,
                                                                 bool isFullCheck) const
{
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    CSystemFids& cache = GetPacksCacheFolder();
    const CFastStringInt packs = system.CreateFolderByPath(u":data:\\Packs\\")->GetFullDirName(),
                         cachePath = cache.GetFullDirName(), userPath = system.GetUserFolder()->GetFullDirName();
    std::vector<SListedFile> listed;
    for (const CFastString& name : groups) {
        const TiXmlElement* const group = FindGroup(name);
        // The rules hold for the whole group. With browse='1' sizes are ignored, but fullcheck='1'
        // beside it brings them back.
        SGroupRules rules = { isFullCheck || XmlReadAttributeBool(group, "fullcheck", false), true };
        rules.ComparesSizes = rules.IsFullCheck || !XmlReadAttributeBool(group, "browse", false);
        const bool restarts = EqualsNoCase(name, "DrovaSphere") || EqualsNoCase(name, "Titles");
        for (const TiXmlElement* const element : ListElements(group, "file")) {
            SUpdaterFileStatus file;
            if (ReadFileEntry(*element, &file) && !IsForeignProgram(file.Filename))
                listed.push_back({ std::move(file), rules, restarts });
        }
    }
    // Needs the entries of all groups at once, withdrawn ones included, which the loop below
    // skips.
    HideWithdrawn(listed, userPath, cachePath, packs);
    SWanted wanted;
    for (auto& [file, rules, restarts] : listed) {
        if (file.Checksum == SSha256() || CompareWithCopies(file, rules, file.UserData ? userPath : cachePath, packs))
            continue;
        file.Folder = file.UserData ? system.GetUserFolder() : &cache;
        // Only files with work left get here, so a group that is up to date asks for no restart.
        wanted.NeedsRestart |= restarts && !file.ForceNoRestart;
        wanted.FilesToInstall.push_back(std::move(file));
    }
    return wanted;
}

// Publishing files for the updater.

static TiXmlElement& AddTextElement(TiXmlElement& parent, const char* name, const CFastString& text)
{
    // LinkEndChild hands the new nodes over to the tree, which deletes them.
    TiXmlElement& element = *parent.LinkEndChild(new TiXmlElement(name))->ToElement();
    element.LinkEndChild(new TiXmlText(text));
    return element;
}

// Case counts here, so `entry.Group` must be spelled exactly as in the list to find an existing
// group.
static TiXmlElement& FindOrAddGroup(TiXmlElement& updater, const SUpdaterEntry& entry)
{
    for (auto* group = updater.FirstChildElement("group"); group; group = group->NextSiblingElement("group"))
        if (ReadAttribute(group, "name") == entry.Group) return *group;
    TiXmlElement& group = *updater.LinkEndChild(new TiXmlElement("group"))->ToElement();
    group.SetAttribute("name", entry.Group);
    if (entry.NewGroupIgnoresSizes) group.SetAttribute("browse", "1");
    return group;
}

// Returns an empty element for the file: the one that the group already has for it, or else a new one.
static TiXmlElement& MakeFileElement(TiXmlElement& group, const SUpdaterEntry& entry)
{
    // The LD and HD variants of one name are separate entries, so both quality and name must
    // match.
    TiXmlElement* element = group.FirstChildElement("file");
    while (element && (ReadAttribute(element, "quality") != entry.Quality ||
                       XmlReadElementTextInt(element->FirstChildElement("filename")) != entry.Name))
        element = element->NextSiblingElement("file");
    if (!element) element = group.LinkEndChild(new TiXmlElement("file"))->ToElement();
    // In TinyXML this deletes the children but keeps the attributes, so a `level` that the entry
    // already has survives a new publication.
    element->Clear();
    if (!entry.Quality.empty()) element->SetAttribute("quality", entry.Quality);
    return *element;
}

// `entry` must have a PackageRegistrationKey. Failures are not returned, because the file is
// already in the list by now.
static void RegisterTitlePackage(const SUpdaterEntry& entry, const CFastStringInt& storedName,
                                 const CFastString& checksum)
{
    if (g_PackageRegistrationHost.empty())
        return Log("No host is set at which to register " + ToUtf8(storedName) + " with");
    constexpr u32 kPatience = 30000; // in ms: how long the program waits for the title to be registered
    const CMwNodRef<CNetHttpClient> client = new CNetHttpClient;
    // Padding keeps the halves apart: 1 and 2 become 32 digits, with the 1 in the 16th place and
    // the 2 in the last.
    const SNumberStyle digits = { .MinWidth = 16, .ZeroPad = true, .Hex = true };
    if (!client->Connect(g_PackageRegistrationHost, 443, {}, true)) return;
    client->RequestGet("game/register_title_package.php?title=" + UrlEncode(FromUtf8(entry.Group)) +
                       "&name=" + UrlEncode(storedName) + "&checksum=" + checksum +
                       "&key=" + FormatNatural((*entry.PackageRegistrationKey)[0], digits) +
                       FormatNatural((*entry.PackageRegistrationKey)[1], digits));
    client->WaitForRequests(kPatience);
}

// The content is stored before the list is written, so a failed copy leaves the list as it was. If
// writing the list fails, the stored copy remains without an entry.
bool PublishFileForUpdater(CSystemFid& file, const SUpdaterEntry& entry, CSystemFids& folder)
{
    if (IsClassIdKindOf(file.GetContentClassId(), ClassIdOf<CPlugFileVideo>)) return false;
    CSystemFid* const list = folder.GetFidByPath(kListName);
    const std::unique_ptr<CClassicBuffer> old = list ? list->OpenForReading() : nullptr;
    CXmlTree document;
    if (!old || !document.LoadFromBuffer(*old)) return false;
    TiXmlElement* const updater = document.FirstChildElement("updater");
    const SSha256 sum = ComputeUpdaterChecksum(file.GetFullFileName());
    const SFileStatus status = GetFileStatus(file.GetFullFileName());
    SPackedDateTime date;
    if (!updater || sum == SSha256() || !PackedTimeFromFileTime(date, status.LastWriteTime)) return false;

    const CFastString checksum = ChecksumToHex(sum);
    // The extensions are taken together: "Rock.Pack.Kvz" is stored as "Rock_", 64 digits and
    // ".Pack.Kvz". New content gets a new name and does not overwrite what was stored earlier.
    const CFastStringInt name = PathGetFileName(entry.Name), extensions = PathSplit(name).Extensions;
    const CFastStringInt storedName =
        name.substr(0, name.size() - extensions.size()) + u'_' + Widen(checksum) + extensions;
    CSystemFid* const stored = folder.GetOrCreateFidByPath(storedName);
    if (!stored || !stored->CanWrite() || !file.CopyContentTo(*stored)) return false;

    TiXmlElement& element = MakeFileElement(FindOrAddGroup(*updater, entry), entry);
    // The listed name keeps its folders, while relative_url names the stored file.
    AddTextElement(element, "filename", ToUtf8(entry.Name));
    AddTextElement(element, "checksum", checksum);
    AddTextElement(element, "size", std::to_string(status.Size));
    AddTextElement(element, "lastupdate", FormatPackedTimeDmyHm(date));
    AddTextElement(element, "relative_url", ToUtf8(storedName));
    CClassicBufferMemory text;
    if (!document.SaveToBuffer(text) || !list->WriteContent(text.Bytes)) return false;
    if (entry.PackageRegistrationKey) RegisterTitlePackage(entry, storedName, checksum);
    return true;
}
