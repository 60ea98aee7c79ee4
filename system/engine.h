#pragma once

#include "core/engine.h"
#include "system/config/settings.h"
#include "system/fids.h"

#include <array>

// The folders of one installation, absolute. Empty: there is none.
struct SSystemFolders {
    CFastStringInt Resource, Application, User, Shared;
};
// The program's data lies in the current directory. The mode "exe" keeps the user's beside it; any other text but
// "userdocs" and nothing is the folder to keep it in.
SSystemFolders ComputeUserFolders(const CSystemSettings& settings, std::string_view applicationName,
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

    // What the program says of itself: to servers, in documents and in menus.
    static constexpr const char *kProductName = "DrovaSphere", *kBuildDate = "2012-12-20-xx_xx",
                                *kBuildInfo = "Date=2012-12-20-xx_xx Svn=48009 GameVersion=3.3.0";
    static inline CFastString s_Version = "3.3.0";                        // tools may set another one
    const CFastString& GetDistribution() const { return m_Distribution; } // both come from the settings
    const CFastString& GetWindowTitle() const { return m_WindowTitle; }
    const CSystemSettings& GetSettings() const { return m_Settings; }

    // Once per frame: completes what was read and written beside the engine.
    void SynchUpdate();

    // Paths begin with a drive's name or its directory, or lie below the current directory. They lead where the host
    // says: none finds a file that only the tree, which knows names in any case, would take for the one meant.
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
    template <class Find> auto FindByPath(std::u16string_view path, Find find) const;

    std::array<CMwNodRef<CSystemFidsDrive>, kDriveCount> m_Drives;
    CMwNodRef<CSystemFids> m_DataFolder;
    std::vector<CMwNodRef<CSystemFid>> m_MediaFids;
    CMwNodRef<CSystemMemoryMonitor> m_MemoryMonitor;
    CMwNodRef<CSystemPackManager> m_PackManager;
    CMwNodRef<CMwCmdFastCall> m_SynchCmd;
    bool AnalyzerHasReadDuringPreviousFrame = false, AnalyzerHasWrittenDuringPreviousFrame = false;
    CSystemSettings m_Settings;
    CFastString m_Distribution, m_WindowTitle;
};
