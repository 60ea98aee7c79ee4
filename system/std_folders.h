#pragma once

#include "system/fids.h"

#include <chrono>
#include <unordered_map>

// Folders of the kinds of files that an application works with: maps, replays, skins. Each kind may lie in the
// program's data, in the user's folder, or in both; what the user has comes first.
class SSystemStdFolders {
public:
    enum EPlace { kInData = 1, kOfUser = 2, kBoth = 3 };
    struct SDesc {
        const char16_t* Path; // the path below the data folder or the user's folder
        EPlace Place;
    };
    // kNone stands for no kind of folder, kRoots for the whole data folder and the whole folder of the user.
    static constexpr s32 kNone = -1, kRoots = -2;

    // Makes the user's folders on the disk.
    void Register(CSystemFids& dataRoot, CSystemFids& userRoot, std::span<const SDesc> kinds);
    CSystemFids* GetFolder(EPlace place, s32 kind) const; // returns null if the kind has no folder there

    std::u16string_view GetPath(s32 kind) const { return GetKind(kind) ? GetKind(kind)->Path : std::u16string_view(); }

    // Reads the folders of the kind from the disk: the one in the program's data at most once, and the user's at most
    // every 30 seconds, or at once if `isUrgent` is set.
    void Refresh(s32 kind, bool isUrgent = false);
    // Returns the files in the order of their names. For kRoots, only files in the user's folder are listed.
    std::vector<CSystemFid*> ListFids(s32 kind, u32 classId, std::span<const u32> furtherClassIds = {});
    // With `create`, returns a Fid in the user's folder for a file that does not exist, if the kind has a folder there.
    CSystemFid* FindFid(s32 kind, std::u16string_view path, bool create = false) const;
    // A path that lies neither in the user's folder nor in the data folder counts as one below the folders of
    // `fallbackKind`.
    CSystemFid* FindFidByAbsolutePath(std::u16string_view path, s32 fallbackKind, bool create = false) const;

    // Returns the kind whose folder matches most of the path, or kRoots if none does. With `exact`, returns kNone
    // unless the path is that folder itself.
    s32 FindKindOfPath(std::u16string_view path, bool exact = false) const;
    s32 FindKindOfFid(const CSystemFid& fid) const; // kNone unless the file is below the user's root
    // Returns whether a path leads into a standard folder, but not into Config. Names that come from other players may
    // lead to no other file of the user.
    bool CanBeNamedByOthers(std::u16string_view path) const;
    bool GetFidRelativePath(const CSystemFid& fid, s32 kind, CFastStringInt* path) const;

private:
    struct SKind {
        CFastStringInt Path;
        CMwNodRef<CSystemFids> Data, User;
    };
    const SKind* GetKind(s32 kind) const;

    SKind m_Roots;
    std::vector<SKind> m_Kinds;
    std::unordered_map<const CSystemFids*, std::chrono::steady_clock::time_point> m_ReadAt;
};
