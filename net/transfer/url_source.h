#pragma once

#include "net/master/server.h"

class CNetFileTransferDownload;

// A web address from which a download can get its file.
class CNetURLSource : public CMwNod {
    MW_CLASS(CNetURLSource, CMwNod)

    enum class EState : u32 { WaitingConnection, Transfer, Done };

    CNetURLSource(CNetFileTransferDownload& download, CFastString url, bool isFromPeer);
    ~CNetURLSource() override;

    void Step();
    void CancelForNow(); // cancels the transfer, which may start again later
    void End(bool tellOthersIfLast = true);
    void UpdatePriority();
    u32 GetTransferTime() const;

    const CFastString Url, Server; // `Server`: the name and port of the web server
    const bool IsFromPeer; // whether another player named this address, which is then used for this download only
    bool GivesWrongFile = false;
    EState URLSourceState = EState::WaitingConnection;
    CMwNodRef<CNetMasterServerDownload> MasterServerDownload;

private:
    void Start(CNetMasterServer& master);
    void CancelWebDownload();
    void OnDownload(CNetMasterServerDownload& download);
    CNetFileTransferDownload* GetDownload() const { return &m_Download; }
    const CFastString& GetUrl() const { return Url; }

    CNetFileTransferDownload& m_Download;
    u32 m_EarlierTime = 0; // in ms: how long earlier transfers from `Url` took until they were interrupted
};
