/*
 * Mirrors folders of the disk as a tree in memory. A folder holds its children by counted
 * references, in lists sorted by name without regard to case, and the children point back to it.
 * Path lookups clean the path, follow its folders with Walk and search the last one with Find;
 * depending on the mode, they add what is missing. Browse brings a folder in line with the disk,
 * and what it removes stays alive until ReleaseRemovedEntries is called.
 */
#include "system/fids.h"

#include "core/class_registry.h"
#include "core/text/format.h"
#include "platform/text.h"
#include "system/file_kinds.h"
#include "system/file_name_advice.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CSystemFids) = {
    .ClassId = 0x0B009000,
    .Members = {
        NODE(Trees, CSystemFids, .Access = kRead),
        NODE(Leaves, CSystemFid, .Access = kRead),
    },
};

// ByteSize and ByteSizeEd both come from GetSizeInKiB, so their unit is KiB, not bytes.
MW_CLASS_TABLE(CSystemFidsFolder) = {
    .ClassId = 0x0B00B000,
    .Factory = MwNew<CSystemFidsFolder>,
    .Members = {
        VALUE(u32, ByteSize, .Access = kRead, GET(GetSizeInKiB)),
        VALUE(u32, ByteSizeEd, .Access = kRead, GET(GetSizeInKiB)),
        FIELD(DirName, .Access = kRead),
        VALUE(CFastStringInt, FullDirName, .Access = kRead, GET(GetFullName)),
    },
};

MW_CLASS_TABLE(CSystemFidsDrive) = {
    .ClassId = 0x0B00C000,
    .Factory = MwNew<CSystemFidsDrive>,
};

// The names by which lists of files and folders are sorted. Listings of the disk have the same order, so that Find can
// search them, too.
static const CFastStringInt& NameOf(const CMwNodRef<CSystemFid>& fid) { return fid->FileName; }
static const CFastStringInt& NameOf(const CMwNodRef<CSystemFids>& folder) { return folder->DirName; }
static const CFastStringInt& NameOf(const SFileEntry& entry) { return entry.Name; }
constexpr auto kName = [](const auto& entry) -> const CFastStringInt& { return NameOf(entry); };
constexpr auto kBefore = [](std::u16string_view a, std::u16string_view b) { return CompareNoCase(a, b) < 0; };

// Needs a list sorted by kBefore. lower_bound gives the first name that is not before `name`,
// which may be a different one, hence the second comparison. Returns the end if the name is
// absent.
template <class List> static auto Find(List& list, std::u16string_view name)
{
    const auto found = std::ranges::lower_bound(list, name, kBefore, kName);
    return found != list.end() && EqualsNoCase(NameOf(*found), name) ? found : list.end();
}

// Does not look for duplicates. An equal name goes behind those already there, so Find still
// returns the oldest of them.
template <class List> static auto& Insert(List& list, typename List::value_type node)
{
    return **list.insert(std::ranges::upper_bound(list, NameOf(node), kBefore, kName), node);
}

// Children that are held elsewhere outlive the folder, and must not point back to it.
CSystemFids::~CSystemFids()
{
    for (const auto& fid : Leaves) fid->Folder = nullptr;
    for (const auto& folder : Trees) folder->Parent = nullptr;
}

void CSystemFids::Sort()
{
    std::ranges::stable_sort(Trees, kBefore, kName);
    std::ranges::stable_sort(Leaves, kBefore, kName);
}

// The path ends with a separator, so callers append a name directly. A folder "Skins" in a drive
// at "C:\Game" gives "C:\Game\Skins\" as its path.
CFastStringInt CSystemFids::GetFullDirName(bool withDriveName) const
{
    return (Parent ? Parent->GetFullDirName(withDriveName) : CFastStringInt()) + DirName + u'\\';
}

// The path is empty if this folder is `root` itself. If `root` is not above this folder, the
// result is false and `path` holds the names up to the top of the tree.
bool CSystemFids::GetDirNameRelativeTo(const CSystemFids& root, CFastStringInt* path) const
{
    path->clear();
    for (const CSystemFids* folder = this; folder != &root; folder = folder->Parent) {
        if (!folder) return false;
        path->insert(0, folder->DirName + u'\\');
    }
    return true;
}

CSystemFids& CSystemFids::GetRoot() { return Parent ? Parent->GetRoot() : *this; }

// Zero steps give the folder itself, and more steps than there are parents give null.
CSystemFids* CSystemFids::GetAncestor(u32 steps)
{
    CSystemFids* folder = this;
    while (folder && steps-- != 0) folder = folder->Parent;
    return folder;
}

bool CSystemFids::IsAncestorOrSelfOf(const CSystemFids& folder) const
{
    CFastStringInt path;
    return folder.GetDirNameRelativeTo(*this, &path);
}

// One reference is that of the parent's list, so a count above one means that something else holds
// the folder. A single held entry further down is enough, too.
bool CSystemFids::IsHeld() const
{
    return GetRefCount() > 1 || std::ranges::any_of(Leaves, [](auto& fid) { return fid->IsHeld(); }) ||
           std::ranges::any_of(Trees, [](auto& folder) { return folder->IsHeld(); });
}

// Checks neither the disk nor the list, so callers first make sure with Find that the name is new.
CSystemFid& CSystemFids::AddFid(CFastStringInt name)
{
    CSystemFid& fid = Insert(Leaves, new CSystemFidFile(std::move(name)));
    fid.Folder = this;
    return fid;
}

// Detaches the objects that were loaded from a file. An object that lives on then belongs to no file, and is saved
// within the objects that refer to it.
static void GiveUpObjects(CSystemFid& fid)
{
    fid.UnlinkNod();
    for (CSystemFid* const alias : fid.Aliases) alias->UnlinkNod();
}

static void LeaveFolder(CSystemFid& fid)
{
    fid.Folder = nullptr;
    GiveUpObjects(fid);
}

void CSystemFids::RemoveFid(CSystemFid& fid)
{
    // This comes before the erasing, which may drop the last reference and destroy `fid`.
    LeaveFolder(fid);
    std::erase_if(Leaves, [&](auto& leaf) { return leaf.Get() == &fid; });
}

// Follows the folders of a clean path, and returns the last one, or null if `look` does not find it. What stands behind
// the last separator is the name of a file, and is ignored.
CSystemFids* CSystemFids::Walk(std::u16string_view path, ELook look)
{
    CSystemFids* folder = this;
    // For "Media\Skins\a.dds", this visits "Media" and "Skins" and then stops, because no
    // separator follows "a.dds".
    for (size_t end; (end = path.find(u'\\')) != path.npos; path.remove_prefix(end + 1)) {
        const std::u16string_view name = path.substr(0, end);
        const auto known = Find(folder->Trees, name);
        if (known != folder->Trees.end()) {
            folder = known->Get();
            continue;
        }
        if (look == InTree || name == u"..") return nullptr;
        // Folders found on the disk are added to the tree, and stay there even if a later part of
        // the path is not found.
        if (look == OnDisk && !IsDirectory(folder->GetFullDirName() + CFastStringInt(name))) return nullptr;
        CSystemFids& made = Insert(folder->Trees, new CSystemFidsFolder(CFastStringInt(name)));
        made.Parent = folder;
        folder = &made;
    }
    return folder;
}

CSystemFids* CSystemFids::GetFolderByPath(std::u16string_view path, bool lookOnDisk)
{
    if (!HasOnlyLegalChars(path)) return nullptr;
    return Walk(PathSanitize(path, kPathFolder | kPathSeparators | kPathClimbs | kPathLong),
                lookOnDisk ? OnDisk : InTree);
}

CSystemFids& CSystemFids::GetOrCreateFolderByPath(std::u16string_view path)
{
    // Relies on the cleaned path having no ".." folder, the one case in which Walk returns null
    // when it creates.
    return *Walk(PathSanitize(path, kPathFolder | kPathSeparators | kPathLong), Create);
}

CSystemFid* CSystemFids::GetFidByPath(std::u16string_view path, bool lookOnDisk)
{
    if (!HasOnlyLegalChars(path)) return nullptr;
    const CFastStringInt clean = PathSanitize(path, kPathSeparators | kPathClimbs | kPathLong);
    CSystemFids* folder = Walk(clean, lookOnDisk ? OnDisk : InTree);
    if (!folder) return nullptr;
    const CFastStringInt name = PathGetFileName(clean);
    const auto known = Find(folder->Leaves, name);
    // A file known to the tree is returned without a look at the disk, so it may be a missing one.
    if (known != folder->Leaves.end()) return known->Get();
    if (!lookOnDisk || !FileExists(folder->GetFullDirName() + name)) return nullptr;
    return &folder->AddFid(name);
}

// Unless any class will do, the extension in `path` is ignored: "Car.dds" can find "Car.png" if
// the content of that file has the wanted class. The first match in the order of names wins.
CSystemFid* CSystemFids::FindFidByNameAndClass(std::u16string_view path, u32 classId)
{
    if (classId == 0xFFFFFFFF) return GetFidByPath(path);
    CSystemFids* const folder = HasOnlyLegalChars(path) ? GetFolderByPath(PathGetFolder(path)) : nullptr;
    if (!folder) return nullptr;
    // Without this, files that are new on the disk would not be among the leaves searched below.
    folder->Browse(false);
    const CFastStringInt name = PathGetFileNameNoExt(path);
    for (const auto& fid : folder->Leaves)
        if (!fid->Master && EqualsNoCase(PathGetFileNameNoExt(fid->FileName), name) && fid->Exists() &&
            IsClassIdKindOf(fid->GetContentClassId(), classId))
            return fid.Get();
    return nullptr;
}

CSystemFid* CSystemFids::GetOrCreateFidByPath(std::u16string_view path)
{
    const CFastStringInt clean = PathSanitize(path, kPathSeparators | kPathLong);
    const CFastStringInt name = PathGetFileName(clean);
    // Tested before Walk, so that a bad name leaves no new folders in the tree.
    if (!IsSingleName(name)) return nullptr;
    CSystemFids& folder = *Walk(clean, Create);
    const auto known = Find(folder.Leaves, name);
    return known != folder.Leaves.end() ? known->Get() : &folder.AddFid(name);
}

// Files and folders that Browse took out of the tree. These references keep plain pointers to them
// valid until ReleaseRemovedEntries.
static std::vector<CMwNodRef<CMwNod>> s_Removed;

void CSystemFids::ReleaseRemovedEntries() { s_Removed.clear(); }

void CSystemFids::Browse(bool recursive)
{
    const std::optional<SFolderListing> listing = ListFolder(GetFullDirName());
    // If the folder cannot be listed, its entries stay as they are.
    if (!listing) return;
    if (g_LogsFileNameAdvice) LogFileNameAdvice(GetFullDirName(), *listing);
    const std::vector<SFileEntry>& folders = listing->Folders;
    const std::vector<SFileEntry>& files = listing->Files;
    // If the tree has A and B, and the disk B and C, then A goes unless it is held, B stays the
    // same object, and C is added below. Entries with a master are not sought on the disk; they
    // stay as long as they have an object.
    std::erase_if(Leaves, [&](const auto& fid) {
        const bool stays =
            fid->Master ? fid->Nod != nullptr : fid->IsHeld() || Find(files, fid->FileName) != files.end();
        if (stays) return false;
        s_Removed.push_back(fid.Get());
        LeaveFolder(*fid);
        return true;
    });
    for (const SFileEntry& file : files)
        if (Find(Leaves, file.Name) == Leaves.end()) AddFid(file.Name);
    std::erase_if(Trees, [&](const auto& folder) {
        const bool stays = folder->IsHeld() || Find(folders, folder->DirName) != folders.end();
        if (stays) return false;
        folder->Parent = nullptr;
        s_Removed.push_back(folder.Get());
        // The files stay in the removed folder, but their objects must no longer belong to them.
        for (CSystemFid* const fid : folder->CollectFids()) GiveUpObjects(*fid);
        return true;
    });
    // The separator is needed because Walk ignores what follows the last one. Folders that are
    // already known are only found again.
    for (const SFileEntry& folder : folders) Walk(folder.Name + u'\\', Create);
    if (recursive)
        for (const auto& folder : Trees) folder->Browse(true);
}

std::vector<CSystemFid*> CSystemFids::CollectFids()
{
    std::vector<CSystemFid*> fids;
    for (const auto& fid : Leaves)
        if (!fid->Master && !EqualsNoCase(fid->FileName, u"Thumbs.db") && !EqualsNoCase(fid->FileName, u".dummy"))
            fids.push_back(fid.Get());
    for (const auto& folder : Trees) std::ranges::copy(folder->CollectFids(), std::back_inserter(fids));
    return fids;
}

std::vector<CSystemFid*> CSystemFids::GetAllChildFidByClassId(u32 classId, std::span<const u32> furtherClassIds)
{
    std::vector<CSystemFid*> fids = CollectFids();
    if (classId == 0xFFFFFFFF) return fids;
    const auto isWanted = [&](u32 id) {
        return IsClassIdKindOf(id, classId) ||
               std::ranges::any_of(furtherClassIds, [id](u32 further) { return IsClassIdKindOf(id, further); });
    };
    std::erase_if(fids, [&](CSystemFid* fid) {
        // "Car.dds.loc" stands for "Car.dds": it is left out if that file is on the disk, and
        // otherwise judged by the class that the shorter name suggests.
        if (!StringIntEndsWithNoCase(fid->FileName, ".loc")) return !isWanted(fid->GetContentClassId());
        CFastStringInt path = fid->GetFullFileName();
        PathRemoveLastExtension(path);
        return FileExists(path) || !isWanted(ClassIdFromFileName(path));
    });
    return fids;
}

SResult CSystemFids::CreateOnDisk()
{
    const CFastStringInt path = GetFullDirName();
    if (!HasOnlyLegalChars(path)) return { u"The folder is not on the disk" }; // such as the drive ":temp:"
    return CreateDirectoryRecursive(path);
}

// Returns a name without its folder. The prefix "Shot" and the extension "jpg" give "Shot01.jpg",
// or "Shot02.jpg" if the first exists. If all 99 are taken, the result is the file written longest
// ago, and of equally old ones that with the lowest number.
CFastStringInt CSystemFids::MakeNumberedFileName(std::string_view prefix, std::string_view extension,
                                                 std::string_view suffix) const
{
    CFastStringInt oldest;
    u64 oldestTime = ~0ull;
    for (int number = 1; number < 100; ++number) {
        const CFastString digits = Format("%02d", number);
        CFastStringInt name =
            FromUtf8(CFastString(prefix) + digits + CFastString(suffix) + '.' + CFastString(extension));
        u64 time = 0;
        if (!GetFileLastWriteTime(GetFullDirName() + name, &time)) return name;
        if (time >= oldestTime) continue;
        oldest = name;
        oldestTime = time;
    }
    return oldest;
}

u64 CSystemFidsFolder::GetSize() const
{
    u64 size = 0;
    for (const auto& fid : Leaves) size += fid->Master ? 0 : fid->GetSize();
    // Sub-folders of other classes have no GetSize to call through this cast, and count as
    // nothing.
    for (const auto& folder : Trees)
        if (folder->IsKindOf(ClassInfo.ClassId)) size += static_cast<const CSystemFidsFolder&>(*folder).GetSize();
    return size;
}

// Rounds down, so 1023 bytes give 0.
u32 CSystemFidsFolder::GetSizeInKiB() const { return u32(GetSize() / 1024); }
CFastStringInt CSystemFidsFolder::GetFullName() const { return GetFullDirName(); }

CSystemFidsDrive::CSystemFidsDrive(const char* name, CFastStringInt directory) : Name(name)
{
    DirName = std::move(directory);
    // GetFullDirName adds a separator itself, so one left here would be doubled.
    RemoveTrailingSeparators(DirName);
}

// Does not ask a parent, so the recursion of the folders below ends here, with the drive's name or
// its directory.
CFastStringInt CSystemFidsDrive::GetFullDirName(bool withDriveName) const
{
    return (withDriveName ? WidenLatin1(Name) : DirName) + u'\\';
}
