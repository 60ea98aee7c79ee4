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
    SSha256 Checksum = {};  // zeros: whatever comes
    SWebLimits Limits = {}; // of whoever names it
    u32 MaxSize = 0xFFFFFFFF;
};

// A file on its way from the web to its place: content that players share, or any other one. It may first ask whether
// the file that is here has changed. That one stays until the new one is complete.
class CGameNetDataDownload : public CMwNod {
    MW_CLASS(CGameNetDataDownload, CMwNod)

    using FObserver = CMwNodCall<CGameNetDataDownload&>; // told when it pauses or ends

    CGameNetDataDownload();
    CGameNetDataDownload(CNetMasterServer& server, CSystemPackDesc& desc, SGameWebFile source);
    CGameNetDataDownload(CNetMasterServer& server, CSystemFid& file, SGameWebFile source);
    ~CGameNetDataDownload() override;

    void Start();
    void Pause();
    void Resume();
    void Cancel();
    void GiveUpAfter(s32 ms);            // on the way: servers may send for ever
    bool SetUrl(const CFastString& url); // from which the rest comes, once it is resumed

    const CFastString& GetUrl() const;
    CSystemFid* GetFile() const; // null while the content is not here
    void GetProgress(u32* done, u32* total) const;
    bool CanResume() const; // else it begins anew
    bool IsShared() const;  // more than one wants it

    CMwNodRef<CSystemPackDesc> PackDesc;
    CMwNodRef<CSystemFid> FidFile;
    u32 Tag = 0; // smaller ones come first; also tells whose it is
    std::vector<FObserver> Observers;
    FObserver List; // of all downloads: told first

    enum EError : s32 { kNotStored = 2, kNoContent = -6 }; // beside those of the master server
    s32 ReturnedError = 0;
    bool CheckUpToDate = true, PauseOnError = false;
    bool IsPaused = false, IsFinished = false;
    bool IsSourceUnusable = false; // another address may have the file

    // Of whoever waits for it. When the last one lets go and nobody observes it, it ends.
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
    bool Store(CNetMasterServerDownload& transfer);
    CSystemFid* GetTarget() const;
    bool Install();
    void TellPause();
    void End(s32 error);
    void Tell();
    u32 CountInterested() const;

    CMwNodLink<CNetMasterServer> m_Server;
    SGameWebFile m_Source; // a content has an address and a checksum of its own
    u32 m_WaiterCount = 0;
    CMwNodRef<CNetMasterServerUptoDateCheck> m_Check;
    CMwNodRef<CNetMasterServerDownload> m_Transfer;
    std::unique_ptr<CGameIncomingFile> m_Incoming;
};
