#pragma once

#include "core/engine.h"
#include "system/config/settings.h"
#include "system/fids.h"

#include <array>

// The folders of one installation, as absolute paths. An empty path means that there is none.
struct SSystemFolders {
    CFastStringInt Resource, Application, User, Shared;
};
// Returns the folders of the program. `Application` is the current directory. `userDataMode` tells where `User` and
// `Shared` lie: if it is empty or "userdocs", where the settings tell; if it is "exe", in the current directory;
// otherwise, in the folder whose path it is. If the settings have an empty "UserDir", both are empty.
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
    void CreateDrives(const SSystemFolders& folders); // if a folder is empty in `folders`, its drive stays as it was

    CSystemFids* GetDataFolder() const { return m_DataFolder.Get(); }
    CSystemFids* GetUserFolder() const;   // returns the data folder if there is no user folder
    CSystemFids* GetSharedFolder() const; // returns GetUserFolder() if there is no shared folder
    void SetDataFolder(std::u16string_view relativePath);
    // whether the file lies in the user's folder or the shared one; if there is neither, in that of the program
    bool IsInUserFolders(const CSystemFid& fid) const;
    // Returns true for a file in these folders that lies in no pack. Strangers must not read such files, because the
    // files may contain passwords.
    bool IsOwnFileOfUser(const CSystemFid& fid) const { return !fid.HasBytesElsewhere() && IsInUserFolders(fid); }

    // What the program says of itself: to servers, in documents and in menus.
    static constexpr const char *kProductName = "DrovaSphere", *kBuildDate = "2012-12-20-xx_xx",
                                *kBuildInfo = "Date=2012-12-20-xx_xx Svn=48009 GameVersion=3.3.0";
    static inline CFastString s_Version = "3.3.0"; // tools may set another version
    // who publishes the game, as the settings tell
    const CFastString& GetDistribution() const { return m_Distribution; }
    const CFastString& GetWindowTitle() const { return m_WindowTitle; }
    const CSystemSettings& GetSettings() const { return m_Settings; }

    // Is called once per frame. Completes the reads and writes that have run in the background.
    void SynchUpdate();

    // A path begins with the name of a drive, such as ":user:", or is a path of the disk, absolute or relative to the
    // current directory. These functions return false or null if a path of the disk leads to another file in the tree
    // than on the disk. This can happen because the tree ignores case.
    bool ResolveDrivePath(std::u16string_view path, CSystemFids** root, CFastStringInt* relativePath) const;
    CSystemFid* GetFidByPath(std::u16string_view path) const;
    CSystemFids* GetFolderByPath(std::u16string_view path) const;
    // CreateFidByPath and CreateFolderByPath create entries in the tree, not on the disk. They return null for a path
    // outside all drives.
    CSystemFid* CreateFidByPath(std::u16string_view path) const;
    CSystemFids* CreateFolderByPath(std::u16string_view path) const;

    // Gives the name of a file to an object that exists only in memory.
    void AttachNodToFakeFid(CMwNod& nod, std::u16string_view name) const;

    // Returns a file of the configuration: the user's own, or the one that came with the program if that is newer or
    // the user has none.
    CSystemFid* FindConfigFile(std::u16string_view fileName) const;
    CSystemFid* CreateConfigFile(std::u16string_view fileName) const;

    // Returns one of the engine's own files, which resource files name by a number. Returns null if there is none of
    // that number.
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
