#pragma once

#include "plug/container/file_pack.h"

#include <functional>

// The packs that the game has installed. Their files appear among those of the user. The files of a title appear in a
// folder of the title instead, and among those of the user only while the title is open.
class CGamePacks {
public:
    using FPack = CMwNodRef<CPlugFilePack>;

    CGamePacks() = default;
    CGamePacks(const CGamePacks&) = delete;
    ~CGamePacks() { UninstallAll(); }

    // Replaces all installed packs by those in the folders for packs. If a title has several packs, only the newest is
    // installed. A stub, which holds only the title's description and pictures (kIsTitleStub), is installed only if the
    // title has no other pack. If several packs hold the same file, the file of the newest pack counts.
    void ScanAndInstall();
    static FPack Read(CSystemFid& file); // returns null if the file is no pack, or a pack of the game's own data
    CPlugFilePack* Install(CSystemFid& file, FPack pack); // `pack`: what `Read` has returned for `file`
    bool IsInstalled(const CSystemFid& file) const;
    bool Uninstall(const CSystemFid& file); // returns false if the pack was not installed
    void UninstallAll();
    const std::vector<FPack>& Get() const { return m_InstalledPacks; } // in the order of installation

    using FIsOwnLogin = std::function<bool(const CFastString& login)>;
    // Opens a title and closes the former one. `files` are the title's own pack, then those of the titles that it is
    // based on: if several hold a file of one name, the first pack counts. Returns false if one of them cannot be read,
    // and then no title is open. Files of the user at the same places, except for settings, are hidden meanwhile,
    // unless `isOwnLogin` tells that the user is the title's author, who is at work on them.
    bool OpenTitle(std::span<CSystemFid* const> files, const FIsOwnLogin& isOwnLogin = {});
    void CloseTitle() { m_OpenTitlePacks.clear(); }
    std::vector<CSystemFid*> GetFilesInOpenTitle() const;
    std::vector<CSystemFid*> GetFilesHiddenByTitle() const;

private:
    CPlugFilePack* InstallFiles(FPack pack);
    const CPlugFilePack* FindInstalledPackHolding(const CSystemFid& file) const;

    std::vector<FPack> m_InstalledPacks;
    std::vector<FPack> m_OpenTitlePacks;
};
bool IsTitlePack(const CPlugFilePack& pack);
// Returns whether a pack comes from the online storage. Packs from there are named after their content.
bool IsFromOnlineStorage(const CSystemFid& file, const CPlugFilePack& pack);

// Further data of a title: packs and archives that are found by their names. Files for another level of detail than the
// user has chosen are left out. If several files have the same name, only the newest is installed.
class CGameTitleData {
public:
    CGameTitleData() = default;
    CGameTitleData(const CGameTitleData&) = delete;

    // Returns the files that this call has installed. Files that were there before stay, and are not returned.
    std::vector<CSystemFid*> Install(std::string_view title, std::span<CSystemFids* const> folders);
    void Uninstall() { m_Containers.clear(); }

private:
    std::vector<CMwNodRef<CPlugFileFidContainer>> m_Containers;
};
