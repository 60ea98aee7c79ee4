#pragma once

#include "core/buffer.h"
#include "core/commands/routine.h"
#include "core/nod_link.h"
#include "game/session/downloads/data_download.h"

#include <functional>
#include <unordered_map>

class CGameCtnApp;
class CGameMasterServer;
class CShownDialog;

// How a download ended. If `IsOk` is false and `Error` is 0, the download was cancelled or paused.
struct SGameDownloadResult {
    bool IsOk = false, IsCancelled = false;
    bool IsStuck = false; // no more data came, so the wait was given up
    // this address has no such file, or a wrong one; another address may have the right one
    bool IsSourceUnusable = false;
    s32 Error = 0;
    CFastStringInt Why = {}; // what `Error` means, for the user
};

// The downloads of files from the web, and how the player waits for them. CGameCtnNetwork owns this object.
class CGameDownloads : public CMwNod {
public:
    CGameDownloads(CGameCtnApp& app, CGameMasterServer& server);
    ~CGameDownloads() override;

    struct SOptions {
        u32 PriorityTag = 0;
        bool CheckUpToDate = false, PauseOnError = false;
        CGameNetDataDownload::FPauseOrEndObserver Observer = {};
        // In bytes: the largest content that may be downloaded. The pack manager may set a lower limit. Downloads of
        // files ignore this value, and obey SGameWebFile::MaxSize.
        u32 MaxSize = 0xFFFFFFFF;
    };
    using FDownload = CMwNodRef<CGameNetDataDownload>;
    // Return the running download of the file from the same address, or start a new one. The returned download may have
    // ended already.
    FDownload CreatePackDescDataDownload(CSystemPackDesc& desc, const SOptions& options);
    FDownload CreateFileDataDownload(CSystemFid& file, const SGameWebFile& source, const SOptions& options);
    void PauseByTag(u32 first, u32 end);
    void CancelByTag(u32 first, u32 end);
    void CancelAll() { CancelByTag(0, 0xFFFFFFFF); }

    // Downloads content for a page. Pages ask again and again for their pictures and sounds until the file is here.
    void OnBrowserPackDescNeeded(CSystemPackDesc& desc, u32 priorityTag);

    // How to wait for a download: usually with a progress dialog that the player can cancel, and with a message if it
    // fails.
    struct SWaitOptions {
        bool IsUpdate = false;             // messages speak of an update, because the file is here already
        bool IsSilent = false;             // without progress dialog and error messages
        bool OffersCancelIfSilent = false; // a quiet download still shows a message by which the player can cancel it
        // The caller lets the player cancel the download, so a web server may take its time.
        bool CallerOffersCancel = false;
        bool TellsErrors = true;
    };
    CMwRoutineOf<SGameDownloadResult> CompleteDataDownloadOrUpdate(FDownload download, CFastStringInt name,
                                                                   SWaitOptions manner);
    CMwRoutineOf<SGameDownloadResult> DownloadOrUpdatePackDesc(CMwNodRef<CSystemPackDesc> desc, CFastStringInt name,
                                                               u32 priorityTag, SWaitOptions manner);
    CMwRoutineOf<SGameDownloadResult> DownloadOrUpdateFile(CMwNodRef<CSystemFid> file, SGameWebFile source,
                                                           CFastStringInt name, u32 priorityTag, SWaitOptions manner);
    // Downloads a file. Asks the player before a file outside of the cache is replaced, unless `isSilent`.
    CMwRoutineOf<SGameDownloadResult> DownloadFile(CMwNodRef<CSystemFid> file, SGameWebFile source, CFastStringInt name,
                                                   u32 priorityTag, bool isSilent);
    // Downloads the files that the master server has for this player.
    CMwRoutine CheckCustomFilesToDownload(bool isSilent);

    CGameCtnApp& App;
    CGameMasterServer& Server;
    // Lets the game use the files of a new pack. Returns false if the file is no pack. The code of titles sets this
    // function.
    std::function<bool(CSystemFid&)> MountPack;

private:
    FDownload Begin(FDownload download, const SOptions& options);
    FDownload Join(CGameNetDataDownload& running, const SOptions& options);
    void OnDownloadPausedOrEnded(CGameNetDataDownload& download);
    void OnPageDownloadPausedOrEnded(CGameNetDataDownload& download);

    std::vector<FDownload> m_Downloads;
    // The downloads of content. They can be looked up by the content, because pages may ask for thousands of pictures
    // at once.
    std::unordered_map<const CSystemPackDesc*, CGameNetDataDownload*> m_DownloadsByContent;
    struct SFailure {
        // Null when the content is gone. Other content may then lie at the same place in memory, and so have the same
        // key in m_PageFailures.
        CMwNodLink<CSystemPackDesc> Desc;
        u32 TimeMs = 0, Count = 0;
    };
    std::unordered_map<const CSystemPackDesc*, SFailure> m_PageFailures;
};

// Shows a message such as "Updating data...\n$<Rock$> (3.20 MB)...", and how much is done.
void ShowDownloadProgress(const CShownDialog& wait, u32 done, u32 total, const CFastStringInt& title,
                          const CFastStringInt& name);

// A size as users read it, for example "314.57 " and "MB".
struct SDataSize {
    CFastStringInt Number, Unit;
};
SDataSize FormatDataSize(u64 size, bool isUnknownWhenZero = false);

CFastStringInt TranslateMessage(std::u16string_view message, std::initializer_list<std::u16string_view> args = {});
