#pragma once

#include "game/session/downloads/downloads.h"
#include "game/session/downloads/updater_list.h"

// The page on which the menus show an update. Without a page there is a wait dialog.
class CGameUpdatePage {
public:
    // `drovalinkUrl` is the address of a Drovalink page to look at during the update.
    virtual void Show(const CFastStringInt& title, const CFastStringInt& drovalinkUrl) = 0;
    virtual void SetOverall(float ratio, const CFastStringInt& caption) = 0;
    virtual void SetCurrent(float ratio, const CFastStringInt& caption) = 0;
    virtual bool TakeAbort() = 0; // true if the player has pressed the button to cancel since the last call
    virtual void Leave() = 0;

protected:
    ~CGameUpdatePage() = default;
};
inline CGameUpdatePage* g_UpdatePage = nullptr;

// Files to download and to install. The master server knows each file by its checksum, and tells where to download it.
// The checksum also becomes the name of a file that has none.
struct SGamePackages {
    std::vector<SUpdaterFileStatus> Files;
    CMwNodRef<CSystemFids> DefaultFolder; // null: the packs cache
    bool IsSilent = false;                // nobody is asked, errors go to the log
    bool MayBeWithdrawn = false;          // nobody is asked about files that the master server has no more
    CFastStringInt DrovalinkUrl = {};
};
struct SGamePackagesResult {
    bool IsOk = false, NeedsRestart = false;
    bool IsCancelled = false; // the player has cancelled
};
CMwRoutineOf<SGamePackagesResult> DownloadOrUpdateTitlePackages(CMwNodRef<CGameDownloads> downloads,
                                                                SGamePackages packages);

// Shows an error and asks whether to try again. Returns false if the player gives up or is not asked.
CMwRoutineOf<bool> ReportUpdaterError(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message, bool isSilent);

// Which groups of an updater list DownloadOrUpdateFileGroup brings up to date, and how.
struct SGameUpdate {
    // `Silent` asks nobody. `Local` leaves out files that are Optional, DontInstall or UserData.
    enum EMode { Silent, Local, Full };
    std::shared_ptr<const CGameUpdaterList> List;
    std::vector<CFastString> Groups;
    CFastString RunningVersion; // the version that is running
    EMode Mode = Full;
    // the files are those of the program itself. After the update, their list is saved for the next start if it came
    // from the master server.
    bool IsOfProgram = false;
};
struct SGameUpdateResult {
    bool CanContinue = false;  // the game can go on
    bool IsNotRefused = false; // true unless the player has refused the update, now or earlier
};
CMwRoutineOf<SGameUpdateResult> DownloadOrUpdateFileGroup(CMwNodRef<CGameDownloads> downloads, SGameUpdate update);

// The player's refusal of an update counts until the program ends.
enum class EUpdateRefusal { None, Later, Quits };
inline EUpdateRefusal g_UpdateRefusalByPlayer = EUpdateRefusal::None;
