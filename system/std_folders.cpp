/*
 * Turns a kind of file, given as a number, into up to two folders and looks files up there, the
 * user's folder ahead of the program's data. Register comes first: it fills m_Kinds in the order
 * of its descriptions, and the position there is the number that other methods take. GetKind and
 * GetFolder do that step for the lookups, with m_Roots in place of an entry for kRoots. ListFids
 * calls Refresh before it looks, while FindFid leaves that to its caller.
 */
#include "system/std_folders.h"

#include "core/text/format.h"
#include "platform/files.h"
#include "platform/text.h"
#include "system/crypto/digest.h"
#include "system/engine.h"
#include "system/paths.h"

#include <algorithm>

void SSystemStdFolders::Register(CSystemFids& dataRoot, CSystemFids& userRoot, std::span<const SDesc> kinds)
{
    m_Roots = { u"", &dataRoot, &userRoot };
    m_Kinds.clear();
    // Without a time in m_ReadAt, a folder counts as unread, so the next Refresh reads it.
    m_ReadAt.clear();
    for (const auto& [path, place] : kinds) {
        SKind& kind = m_Kinds.emplace_back(SKind{ path, {}, {} });
        // kBoth is 3 and passes both tests; for other places one pointer stays null.
        if (place & kInData) kind.Data = &dataRoot.GetOrCreateFolderByPath(path);
        if (place & kOfUser) kind.User = &userRoot.GetOrCreateFolderByPath(path);
        // A folder that cannot be made on the disk counts as absent, so that FindFid creates no
        // Fid in it.
        if (kind.User && !kind.User->CreateOnDisk()) kind.User = nullptr;
    }
}

const SSystemStdFolders::SKind* SSystemStdFolders::GetKind(s32 kind) const
{
    // The cast makes negative numbers large: kNone becomes 4294967295, fails the comparison and
    // gives null. kRoots is negative too and must be tested before.
    return kind == kRoots ? &m_Roots : u32(kind) < m_Kinds.size() ? &m_Kinds[u32(kind)] : nullptr;
}

CSystemFids* SSystemStdFolders::GetFolder(EPlace place, s32 kind) const
{
    const SKind* found = GetKind(kind);
    return !found ? nullptr : place == kOfUser ? found->User.Get() : found->Data.Get();
}

void SSystemStdFolders::Refresh(s32 kind, bool isUrgent)
{
    using namespace std::chrono_literals;
    const auto now = std::chrono::steady_clock::now();
    const auto refresh = [&](CSystemFids* folder, auto isOld) {
        if (!folder) return;
        // The key is the folder, so kinds that share a folder share its time. A new entry is read
        // without asking isOld.
        const auto [readAt, isNew] = m_ReadAt.try_emplace(folder, now);
        if (!isNew && !isOld(readAt->second)) return;
        readAt->second = now;
        folder->Browse(true);
    };
    // After a read at 0 s, a call at 30 s does nothing and one at 31 s reads again.
    refresh(GetFolder(kOfUser, kind), [&](auto readAt) { return isUrgent || readAt + 30s < now; });
    if (kind != kRoots) refresh(GetFolder(kInData, kind), [](auto) { return false; });
}

std::vector<CSystemFid*> SSystemStdFolders::ListFids(s32 kind, u32 classId, std::span<const u32> furtherClassIds)
{
    Refresh(kind);
    CSystemFids* const user = GetFolder(kOfUser, kind);
    // For kRoots, only the user's files are listed, and not all that the program has.
    CSystemFids* const data = kind == kRoots ? nullptr : GetFolder(kInData, kind);
    std::vector<CSystemFid*> fids;
    if (user) fids = user->GetAllChildFidByClassId(classId, furtherClassIds);
    // If both places are one folder, its files would be listed twice.
    if (data && data != user)
        std::ranges::copy(data->GetAllChildFidByClassId(classId, furtherClassIds), std::back_inserter(fids));
    // A file of a closed pack does not exist any more, but stays in the tree while other objects hold its Fid.
    std::erase_if(fids, [](const CSystemFid* fid) { return fid->IsHeld() && !fid->Exists(); });
    // Of two files with equal names, the stable sort keeps the user's first; both stay in the
    // list.
    std::ranges::stable_sort(fids, [](auto* a, auto* b) { return CompareNoCase(a->FileName, b->FileName) < 0; });
    return fids;
}

// Shortens names, which come from players and their maps. No disk takes a name of more than kMaxBytes, and a path that
// is too long is never listed again. The end of such a name is replaced by a checksum of the whole name, which keeps it
// apart from others.
static CFastStringInt FitPath(const CSystemFids& folder, std::u16string_view path)
{
    constexpr size_t kMaxBytes = 255;
    // Without a backslash, rfind gives npos, and npos + 1 is 0: the name starts at once. The
    // minimum keeps the subtraction from wrapping round to a huge room.
    const size_t room = kMaxPath - std::min(kMaxPath, folder.GetFullDirName().size()), start = path.rfind(u'\\') + 1;
    const auto fits = [&](const CFastStringInt& text) {
        // The path counts in UTF-16 units, the name in UTF-8 bytes: 200 letters "ä" are 200 units
        // but 400 bytes.
        return text.size() <= room && ToUtf8(text.substr(start)).size() <= kMaxBytes;
    };
    CFastStringInt fitting(path);
    if (fits(fitting)) return fitting;
    const size_t type = PathSplit(path).TypeExtension.size(); // "Map" of ".Map.Kvz"
    // For "a.Map.Kvz", 9 - 4 - 4 puts `end` at 1, right behind "a", so both extensions survive.
    size_t end = path.size() - PathGetLastExtension(path).size() - (type == 0 ? 0 : type + 1);
    fitting.insert(end, Widen(Format("~%08x", u32(ComputeCrc64(ToUtf8(path.substr(start)))))));
    // Letters go from just before the checksum. With enough room for the path, 240 letters "ä" and
    // ".Map.Kvz" keep 119 letters: 238 + 9 + 8 = 255 bytes.
    while (end > start && !fits(fitting)) {
        // The first half must go as well, since half a pair is no valid text.
        const bool isHalf = fitting[--end] >= 0xDC00 && fitting[end] < 0xE000; // second half of a surrogate pair
        fitting.erase(end, 1);
        if (isHalf && end > start) fitting.erase(--end, 1);
    }
    return fitting;
}

CSystemFid* SSystemStdFolders::FindFid(s32 kind, std::u16string_view path, bool create) const
{
    if (IsFolderPath(path)) return nullptr;
    CSystemFids* const user = GetFolder(kOfUser, kind);
    for (CSystemFids* folder : { user, GetFolder(kInData, kind) })
        if (CSystemFid* fid = folder ? folder->GetFidByPath(path) : nullptr) return fid;
    if (!user) return nullptr;
    const CFastStringInt fitting = FitPath(*user, path);
    // A name that fits was already looked up by the loop. A shortened one is tried now, because
    // the file bears that name on the disk.
    return create ? user->GetOrCreateFidByPath(fitting) : fitting == path ? nullptr : user->GetFidByPath(fitting);
}

CSystemFid* SSystemStdFolders::FindFidByAbsolutePath(std::u16string_view path, s32 fallbackKind, bool create) const
{
    CSystemFids* root;
    CFastStringInt relative;
    if (!CSystemEngine::s_Instance->ResolveDrivePath(path, &root, &relative))
        return FindFid(fallbackKind, path, create);
    const CFastStringInt whole = root->GetFullDirName() + relative;
    for (CSystemFids* folder : { m_Roots.User.Get(), m_Roots.Data.Get() }) {
        const CFastStringInt directory = folder->GetFullDirName();
        if (!EqualsNoCase(whole.substr(0, directory.size()), directory)) continue;
        const CFastStringInt below = whole.substr(directory.size());
        if (CSystemFid* fid = folder->GetFidByPath(below)) return fid;
        // Below the user's root the search ends here, even without a result; `fallbackKind` is not
        // tried.
        if (folder == m_Roots.User.Get()) return create ? folder->GetOrCreateFidByPath(below) : nullptr;
    }
    return FindFid(fallbackKind, path, create);
}

s32 SSystemStdFolders::FindKindOfPath(std::u16string_view path, bool exact) const
{
    s32 best = kRoots;
    size_t named = 0;
    for (const SKind& kind : m_Kinds) {
        // The longest folder wins: "maps\downloaded\a" matches "Maps\" with 5 characters, then
        // "Maps\Downloaded\" with 16. Of equal ones, the first stays.
        if (kind.Path.size() <= named || !EqualsNoCase(path.substr(0, kind.Path.size()), kind.Path)) continue;
        best = s32(&kind - m_Kinds.data());
        named = kind.Path.size();
    }
    return exact && named != path.size() ? kNone : best;
}

s32 SSystemStdFolders::FindKindOfFid(const CSystemFid& fid) const
{
    CFastStringInt path;
    return m_Roots.User && fid.GetRelativePath(*m_Roots.User, &path) ? FindKindOfPath(path) : kNone;
}

bool SSystemStdFolders::CanBeNamedByOthers(std::u16string_view path) const
{
    const s32 kind = FindKindOfPath(path);
    // The kind's registered path is compared, not the given text, so "config\a" is refused too.
    return HasOnlyLegalChars(path) && LeadsDown(path) && kind != kRoots && GetPath(kind) != u"Config\\";
}

bool SSystemStdFolders::GetFidRelativePath(const CSystemFid& fid, s32 kind, CFastStringInt* path) const
{
    for (CSystemFids* folder : { GetFolder(kOfUser, kind), GetFolder(kInData, kind) })
        if (folder && fid.GetRelativePath(*folder, path)) return true;
    path->clear();
    return false;
}
