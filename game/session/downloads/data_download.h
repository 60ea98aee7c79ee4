#pragma once

#include "core/nod_link.h"
#include "core/text/text.h"
#include "platform/web.h"
#include "system/crypto/digest.h"

class CGameIncomingFile;
class CNetMasterServer;
class CNetMasterServerDownload;
class CNetMasterServerUptoDateCheck;

struct SGameWebFile {
    CFastString Url;
    SSha256 Checksum = {};              // all zeros: any content is accepted
    SWebRestrictions Restrictions = {}; // stricter if strangers have named the address
    u32 MaxSize = 0xFFFFFFFF;
};

// A download from the web to a file: to content that players share, or to any other file. With `CheckUpToDate` it first
// asks whether the file that is here is outdated. The old file stays until the new one is complete.
class CGameNetDataDownload : public CMwNod {
    MW_CLASS(CGameNetDataDownload, CMwNod)

    using FPauseOrEndObserver = CMwNodCall<CGameNetDataDownload&>;

    CGameNetDataDownload();
    CGameNetDataDownload(CNetMasterServer& server, CSystemPackDesc& desc, SGameWebFile source);
    CGameNetDataDownload(CNetMasterServer& server, CSystemFid& file, SGameWebFile source);
    ~CGameNetDataDownload() override;

    void Start();
    void Pause();
    void Resume();
    void Cancel();
    // Ends the download if it has run for `maxDurationMs` already. To be called again and again, because servers may
    // send for ever.
    void EndIfOverdue(s32 maxDurationMs);
    // Changes the address of a paused download: Resume then gets the rest of the file from there. Returns false if
    // `url` is no web address.
    bool SetUrl(const CFastString& url);

    const CFastString& GetUrl() const;
    CSystemFid* GetFile() const; // if `PackDesc` is set, null until the file is here
    void GetProgress(u32* done, u32* total) const;
    bool CanResume() const; // false: a resumed download begins anew
    bool HasSeveralCallers() const;

    CMwNodRef<CSystemPackDesc> PackDesc;
    CMwNodRef<CSystemFid> FidFile;
    // The priority: smaller numbers come first. The number also tells which part of the game wants the file.
    u32 PriorityTag = 0;
    std::vector<FPauseOrEndObserver> Observers;
    // CGameDownloads, which lists all downloads. It is told before all `Observers`.
    FPauseOrEndObserver FirstObserver;

    enum EError : s32 { kNotStored = 2, kNoContent = -6 }; // further errors, beside ENetMasterError
    static constexpr const char16_t* kOtherFileSent = u"The server has sent another file";
    s32 ReturnedError = 0;
    SResult Stored; // says why the file could not be stored, if `ReturnedError` is kNotStored
    bool CheckUpToDate = true, PauseOnError = false;
    bool IsPaused = false, IsFinished = false;
    bool IsSourceUnusable = false; // this address does not give the file, but another one may

    // Code that waits for the download holds a CWaiter. When the last one is gone and there is no observer, the
    // download is cancelled.
    class CWaiter {
    public:
        explicit CWaiter(CGameNetDataDownload& download) : m_Download(&download) { ++download.m_WaiterCount; }
        CWaiter(const CWaiter&) = delete;
        ~CWaiter();

    private:
        const CMwNodRef<CGameNetDataDownload> m_Download;
    };

private:
    void StartTransfer();
    void StopAll();
    void OnChecked(CNetMasterServerUptoDateCheck& check);
    void OnTransferred(CNetMasterServerDownload& transfer);
    SResult Store(CNetMasterServerDownload& transfer);
    CSystemFid* GetTarget() const;
    SResult Install();
    void SetPausedAndTell();
    void End(s32 error);
    void Tell();
    u32 CountCallers() const;

    CMwNodLink<CNetMasterServer> m_Server;
    SGameWebFile m_Source; // where the file comes from; if there is a `PackDesc`, that has the address and the checksum
    u32 m_WaiterCount = 0;
    CMwNodRef<CNetMasterServerUptoDateCheck> m_WebDateCheck;
    CMwNodRef<CNetMasterServerDownload> m_Transfer;
    std::unique_ptr<CGameIncomingFile> m_Incoming;
};
