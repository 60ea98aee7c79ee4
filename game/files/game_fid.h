#pragma once

#include "core/bound.h"
#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"

// An entry in a list of files: a file or a folder. The entry does not keep the file or folder alive: GetFid and
// GetFolder return null when the file or folder is gone.
class CGameFid : public CMwNod {
    MW_CLASS(CGameFid, CMwNod)

    using List = CFastBuffer<CMwNodRef<CGameFid>>;
    using FFactory = CGameFid* (*)(); // makes the items; if null, they are plain CGameFid objects

    // `folderKind` is a kind of user folder. FilterFids leaves out a file that lies in no folder of this kind.
    void SetFid(CFastStringInt name, CSystemFid* fid, s32 folderKind);
    virtual void SetNameAndPath(std::u16string_view folderName, std::u16string_view parentPath); // makes this a folder
    CSystemFid* GetFid() const { return File.Get(); }
    CSystemFids* GetFolder() const { return Fids.Get(); }
    bool IsFolder() const { return m_IsFolder; } // true also when the folder is gone
    static CMwNodRef<CGameFid> NewFolderItem(CSystemFids& folder, std::u16string_view parentPath, FFactory make);

    // Lists the files of these classes by name, then the folders. Without `recursive`, the files in these folders are
    // left out. A folder that exists both among the user's files and in the game's data is listed once.
    static List ListFids(s32 folderKind, u32 classId, std::span<const u32> furtherClassIds = {}, bool recursive = true);
    // Adds the folder of `folderKind` and all folders below it. The paths of the added items begin in the folder of
    // `pathRootKind`, which is not added itself. The folder of `excludedKind` is left out, with all that lies in it.
    static void AddFolderItemsOfKind(List& list, s32 folderKind, s32 pathRootKind, s32 excludedKind,
                                     FFactory make = nullptr);

    // The items that FilterFids returns. A folder becomes selected if one of the accepted files below it is selected.
    enum class EShow { Folders, Files, Both };
    struct SFilter {
        std::u16string_view ListedFolder = {};
        EShow Show = EShow::Both;
        bool IsFlat = false; // also lists the files in subfolders, but no folders
        bool DropsEmptyFolders = false;
        SMwBoundMethod<bool, const CGameFid&> Accept = {}; // is asked about files, not about folders
    };
    static List FilterFids(const List& all, const SFilter& filter);
    static bool CompareForList(const CGameFid& a, const CGameFid& b); // folders first

    CFastStringInt Name; // the name of a folder ends with a separator
    CFastStringInt Path; // path of the parent folder from the root folder; ends with a separator, or is empty
    bool Selected = false;

private:
    CMwNodLink<CSystemFid> File;
    CMwNodLink<CSystemFids> Fids;
    bool m_IsFolder = false, m_IsOutsideKindFolders = false;
};
