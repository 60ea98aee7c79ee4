#pragma once

#include "core/engine.h"
#include "system/fids.h"

#include <array>

// The folders of one installation, absolute. Empty: there is none.
struct SSystemFolders {
    CFastStringInt Resource, Application, User, Shared;
};
// From the settings file in the current directory, which is made when it is missing. The mode "exe" keeps all beside
// the program; any other text but "userdocs" and nothing is the folder to keep it in.
SSystemFolders ComputeUserFolders(std::string_view applicationName, std::u16string_view settingsFileName = {},
                                  std::u16string_view userDataMode = {});

// Owns the file tree: the drives that engine paths begin with, and the folder of the program's data.
class CSystemEngine : public CMwEngine {
    MW_CLASS(CSystemEngine, CMwEngine)

    CSystemEngine();
    ~CSystemEngine() override;
    void OnRegistered() override; // makes the pack manager and the memory monitor
    void Shutdown() override;

    void SetupFileSystem(std::string_view applicationName, std::u16string_view settingsFileName = {},
                         std::u16string_view userDataMode = {}, std::string_view dataDirDefault = "GameData\\");
    void CreateDrives(const SSystemFolders& folders); // an empty folder leaves its drive as it was

    CSystemFids* GetDataFolder() const { return m_DataFolder.Get(); }
    CSystemFids* GetUserFolder() const;   // else the data folder
    CSystemFids* GetSharedFolder() const; // else the user folder
    void SetDataFolder(std::u16string_view relativePath);
    bool IsUserContent(const CSystemFid& fid) const; // the user may change it

    // Paths begin with a drive's name or its directory, or lie below the current directory.
    bool ResolveDrivePath(std::u16string_view path, CSystemFids** root, CFastStringInt* relativePath) const;
    CSystemFid* GetFidByPath(std::u16string_view path) const;
    CSystemFids* GetFolderByPath(std::u16string_view path) const;
    // Made in the tree, not on the disk; null outside the drives.
    CSystemFid* CreateFidByPath(std::u16string_view path) const;
    CSystemFids* CreateFolderByPath(std::u16string_view path) const;

    // An object that exists in memory alone gets a file's name, for messages and look-ups.
    void AttachNodToFakeFid(CMwNod& nod, std::u16string_view name) const;

    // A file of the user's configuration, or a newer one that came with the program.
    CSystemFid* FindConfigFile(std::u16string_view fileName) const;
    CSystemFid* CreateConfigFile(std::u16string_view fileName) const;

    // Files that others name by a number; null where the number stands for none.
    CSystemFid* GetMediaFid(u32 index) const;

    static inline CSystemEngine* s_Instance = nullptr;

private:
    enum EDrive { Resource, User, Data, Shared, Temp, kDriveCount };
    void LoadMediaFids();

    std::array<CMwNodRef<CSystemFidsDrive>, kDriveCount> m_Drives;
    CMwNodRef<CSystemFids> m_DataFolder;
    std::vector<CMwNodRef<CSystemFid>> m_MediaFids;
    CMwNodRef<CSystemMemoryMonitor> m_MemoryMonitor;
    CMwNodRef<CSystemPackManager> m_PackManager;
};
