/*
 * Makes list items for files and folders of a given kind, from the user's files and from the
 * game's data, and picks those that a file dialog shows. ListFids wraps each file with SetFid and
 * then adds the folders through AddFolderItemsOfKind, where CFolderItems walks the trees and drops
 * duplicates. FilterFids works on such a list without touching the disk: it relies on Path being
 * relative to the folder of the kind, and compares paths with their case folded.
 */
#include "game/files/game_fid.h"

#include "game/user_folders.h"
#include "platform/text.h"
#include "system/paths.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

// clang-format off
MW_CLASS_TABLE(CGameFid) = {
    .ClassId = 0x03037000,
    .Members = {
        FIELD(Name),
        FIELD(Path),
        // The C++ member is not called Fid, because every nod has a Fid: the file that it was loaded from.
        FIELD_AS(Fid, File),
        FIELD(Fids),
        FIELD(Selected, .Access = kRead),
    },
};
// clang-format on

using EPlace = SSystemStdFolders::EPlace;

void CGameFid::SetFid(CFastStringInt name, CSystemFid* fid, s32 folderKind)
{
    Name = std::move(name);
    File = fid;
    Path.clear();
    m_IsFolder = m_IsOutsideKindFolders = false;
    if (!fid) return;
    // The user's folder is tried first; the first one that holds the file gives Path.
    for (const EPlace place : { EPlace::kOfUser, EPlace::kInData }) {
        const CSystemFids* const root = UserFolders().GetFolder(place, folderKind);
        if (root && fid->Folder && fid->Folder->GetDirNameRelativeTo(*root, &Path)) return;
    }
    // Neither folder holds the file. FilterFids leaves such items out.
    m_IsOutsideKindFolders = true;
    Path.clear();
}

void CGameFid::SetNameAndPath(std::u16string_view folderName, std::u16string_view parentPath)
{
    // FilterFids looks folders up by a name that ends in a backslash, so Name must have that form
    // too.
    Name = PathCanonical(folderName, true);
    Path = PathCanonical(parentPath, true);
    Selected = false;
    m_IsFolder = true;
}

CMwNodRef<CGameFid> CGameFid::NewFolderItem(CSystemFids& folder, std::u16string_view parentPath, FFactory make)
{
    CMwNodRef<CGameFid> item = make ? make() : new CGameFid;
    item->SetNameAndPath(folder.DirName, parentPath);
    item->Fids = &folder;
    return item;
}

namespace {

// Adds folders to a list. A folder that exists both among the user's files and in the game's data is added once.
class CFolderItems {
public:
    CFolderItems(CGameFid::List& list, CGameFid::FFactory make) : m_List(list), m_Make(make)
    {
        // Folders already in the list are recorded as known, so that another call for the same
        // list does not add them again.
        for (const CMwNodRef<CGameFid>& item : list)
            if (item->IsFolder()) IsNew(item->GetFolder(), item->Path + item->Name);
    }

    void Add(CSystemFids& folder, const CSystemFids& root, const CSystemFids* excludedFolder,
             const CFastStringInt& parentPath)
    {
        // The folders below an excluded folder are left out with it.
        if (&folder == excludedFolder) return;
        CFastStringInt below;
        // The root gets no item of its own, but its children are still visited, with an empty
        // parent path.
        if (&folder != &root) {
            below = parentPath + folder.DirName + u'\\';
            if (IsNew(&folder, below)) m_List.push_back(CGameFid::NewFolderItem(folder, parentPath, m_Make));
        }
        for (const CMwNodRef<CSystemFids>& child : folder.Trees) Add(*child, root, excludedFolder, below);
    }

private:
    bool IsNew(const CSystemFids* folder, const CFastStringInt& path)
    {
        // Both sets must learn of the folder whatever the result, so neither insertion may be
        // skipped. The same path in the user's files and in the data has two folder objects, and
        // the path alone shows that they match.
        const bool isKnown = folder && !m_Folders.insert(folder).second;
        return m_Paths.insert(FoldCase(path)).second && !isKnown;
    }

    CGameFid::List& m_List;
    const CGameFid::FFactory m_Make;
    std::unordered_set<const CSystemFids*> m_Folders;
    std::unordered_set<std::u16string> m_Paths;
};

} // namespace

void CGameFid::AddFolderItemsOfKind(List& list, s32 folderKind, s32 pathRootKind, s32 excludedKind, FFactory make)
{
    UserFolders().Refresh(folderKind);
    CFolderItems items(list, make);
    // The data comes first, so for a folder in both places the item refers to the one in the data.
    for (const EPlace place : { EPlace::kInData, EPlace::kOfUser }) {
        if (place == EPlace::kInData && pathRootKind == SSystemStdFolders::kRoots) continue;
        CSystemFids *const folder = UserFolders().GetFolder(place, folderKind), *const root = UserFolders().GetFolder(
                                                                                    place, pathRootKind);
        CFastStringInt parentPath;
        if (!folder || !root) continue;
        // A folder below the root needs the path of its parent, so that its items have paths from
        // the root.
        if (folder != root && folder->Parent) folder->Parent->GetDirNameRelativeTo(*root, &parentPath);
        items.Add(*folder, *root, UserFolders().GetFolder(place, excludedKind), parentPath);
    }
}

CGameFid::List CGameFid::ListFids(s32 folderKind, u32 classId, std::span<const u32> furtherClassIds, bool recursive)
{
    List list;
    for (CSystemFid* fid : UserFolders().ListFids(folderKind, classId, furtherClassIds)) {
        const CMwNodRef<CGameFid> item = new CGameFid;
        item->SetFid(fid->FileName, fid, folderKind);
        // An empty Path means that the file is directly in the folder of the kind, unless it is
        // outside the kind's folders.
        if (recursive || item->Path.empty()) list.push_back(item);
    }
    // Folders are added at all depths, even if `recursive` is false.
    AddFolderItemsOfKind(list, folderKind, folderKind, SSystemStdFolders::kNone);
    return list;
}

bool CGameFid::CompareForList(const CGameFid& a, const CGameFid& b)
{
    // Folders come before files, and within each group the names are compared without case.
    return a.IsFolder() != b.IsFolder() ? a.IsFolder() : CompareNoCase(a.Name, b.Name) < 0;
}

CGameFid::List CGameFid::FilterFids(const List& all, const SFilter& filter)
{
    const std::u16string listedFolder =
        filter.ListedFolder.empty() ? u"" : FoldCase(PathCanonical(filter.ListedFolder, true));
    // Each folder in `ListedFolder` with accepted files below it, and whether one of these files is selected.
    std::unordered_map<std::u16string, bool> subFolders;
    List shown;
    for (const CMwNodRef<CGameFid>& item : all) {
        if (!item || item->m_IsOutsideKindFolders) continue;
        const bool isFolder = item->IsFolder();
        // A flat list has no folders. Accept is asked about files only.
        if (isFolder ? filter.IsFlat : filter.Accept.Function && !filter.Accept(*item)) continue;
        const std::u16string path = FoldCase(item->Path);
        if (!path.starts_with(listedFolder)) continue;
        // A deeper file is not shown itself but counts for the folder that leads to it: with "a\"
        // listed, a file in "a\b\c\" is noted under "b\" there. One selected file is enough to
        // mark it.
        if (!filter.IsFlat && path.size() > listedFolder.size()) {
            if (!isFolder)
                subFolders[path.substr(listedFolder.size(), path.find(u'\\', listedFolder.size()) + 1 -
                                                                listedFolder.size())] |= item->Selected;
            continue;
        }
        if (filter.Show != (isFolder ? EShow::Files : EShow::Folders)) shown.push_back(item);
    }
    // This waits until all files are seen, as a folder may come before its files in the list. The
    // items are shared with `all`, so the change of Selected shows there too.
    std::erase_if(shown, [&](const CMwNodRef<CGameFid>& item) {
        if (!item->IsFolder()) return false;
        const auto found = subFolders.find(FoldCase(item->Name));
        item->Selected = found != subFolders.end() && found->second;
        return filter.DropsEmptyFolders && found == subFolders.end();
    });
    const auto isBefore = [](const auto& a, const auto& b) { return CompareForList(*a, *b); };
    // most lists are in order already, and need no sorting
    if (!std::ranges::is_sorted(shown, isBefore)) std::ranges::sort(shown, isBefore);
    return shown;
}
