#pragma once

#include "plug/container/file_pack.h"

#include <functional>

inline constexpr s32 kPacksFolder = 24; // of the user: game/user_folders.h

// The packs that the game has installed: their files stand where those of the user do. Titles have a folder of their
// own each, and only one at a time has its content among the user's files, too.
class CGamePacks {
public:
    using FPack = CMwNodRef<CPlugFilePack>;

    CGamePacks() = default;
    CGamePacks(const CGamePacks&) = delete;
    ~CGamePacks() { UninstallAll(); }

    // In the place of all others, what lies in the folders for packs: of several packs of one title the newest, and one
    // that only tells of it where there is no other. Of a file that several hold the newest counts, too.
    void ScanAndInstall();
    static FPack Read(CSystemFid& file); // null for what is no pack, and for one of the game's own data
    CPlugFilePack* Install(CSystemFid& file, FPack pack); // that was read of it
    bool IsInstalled(const CSystemFid& file) const;
    bool Uninstall(const CSystemFid& file); // false: it was not
    void UninstallAll();
    const std::vector<FPack>& Get() const { return m_Packs; } // the last one installed comes last

    // Its own pack, then those of the titles that it is based on: of files of one name the first is taken. The content
    // of the former title goes. False when one of them cannot be read: nothing is open then. What the user has at the
    // same place is hidden meanwhile, but for files on the disk of the title's author, who is at work on them.
    using FIsUser = std::function<bool(const CFastString& login)>;
    bool OpenTitle(std::span<CSystemFid* const> files, const FIsUser& isUser = {});
    void CloseTitle() { m_OpenTitle.clear(); }
    std::vector<CSystemFid*> GetTitleFiles() const;
    std::vector<CSystemFid*> GetHiddenFiles() const;

private:
    CPlugFilePack* Add(FPack pack);
    const CPlugFilePack* FindPackOf(const CSystemFid& file) const;

    std::vector<FPack> m_Packs;
    std::vector<FPack> m_OpenTitle;
};
bool IsTitlePack(const CPlugFilePack& pack);
bool IsFromStorage(const CSystemFid& file, const CPlugFilePack& pack); // the online one: it is named after its content

// What the program has of a title besides: packs and archives, told by their names. As fine as the user wants it, and
// of several files of one name the latest.
class CGameTitleData {
public:
    CGameTitleData() = default;
    CGameTitleData(const CGameTitleData&) = delete;

    std::vector<CSystemFid*> Install(std::string_view title, std::span<CSystemFids* const> folders); // what has come
    void Uninstall() { m_Containers.clear(); }

private:
    std::vector<CMwNodRef<CPlugFileFidContainer>> m_Containers;
};
