#pragma once

#include "core/bound.h"
#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"

// An entry in a list of files: a file or a folder, which it does not hold. What is gone reads null.
class CGameFid : public CMwNod {
    MW_CLASS(CGameFid, CMwNod)

    using List = CFastBuffer<CMwNodRef<CGameFid>>;
    using FFactory = CGameFid* (*)(); // null: plain items

    // Kinds are those of the user's folders. A file elsewhere is never shown.
    void SetFid(CFastStringInt name, CSystemFid* fid, s32 kind);
    virtual void SetNameAndPath(std::u16string_view name, std::u16string_view path); // of a folder
    CSystemFid* GetFid() const { return File.Get(); }
    CSystemFids* GetFolder() const { return Fids.Get(); }
    bool IsFolder() const { return m_IsFolder; } // also when that is gone
    static CMwNodRef<CGameFid> NewFolderItem(CSystemFids& folder, std::u16string_view path, FFactory make);

    // All files of these classes, by name, then all folders: the user's and those of the data, as one.
    static List ListFids(s32 kind, u32 classId, std::span<const u32> furtherClassIds = {}, bool recursive = true);
    // Their paths begin in the folder of the root kind. What lies in that of the stop kind is left out.
    static void AddFolderItemsOfKind(List& list, s32 kind, s32 rootKind, s32 stopKind, FFactory make = nullptr);

    // What one folder shows of such a list. Folders are selected when a file somewhere below them is.
    enum class EShow { Folders, Files, Both };
    struct SFilter {
        std::u16string_view BasePath = {};
        EShow Show = EShow::Both;
        bool IsFlat = false; // all files below, and no folders
        bool DropsEmptyFolders = false;
        SMwBound<bool, const CGameFid&> Accept = {}; // asked for files alone
    };
    static List FilterFids(const List& all, const SFilter& filter);
    static bool CompareForList(const CGameFid& a, const CGameFid& b); // folders first

    CFastStringInt Name; // a folder's ends with a separator
    CFastStringInt Path; // from the root folder on, ended likewise; empty there
    bool Selected = false;

private:
    CMwNodLink<CSystemFid> File;
    CMwNodLink<CSystemFids> Fids;
    bool m_IsFolder = false, m_IsOutside = false;
};
