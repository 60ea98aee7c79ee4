#pragma once

#include "net/session/client.h"
#include "net/session/server.h"
#include "net/transfer/download.h"
#include "net/transfer/params.h"
#include "net/transfer/upload.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"

// Fetches files that this player lacks, such as those that a map needs, from the other players or from the web. Also
// gives the others what they lack. Transfers between players only use what the game leaves of this player's rates.
//
// Bandwidth is divided into channels of one byte per millisecond. In each frame the game tells how much it leaves,
// hands over the messages for transfers, and calls Update.
class CNetFileTransfer : public CMwNod {
    MW_CLASS(CNetFileTransfer, CMwNod)

    explicit CNetFileTransfer(CNetMasterServer* masterServer);
    ~CNetFileTransfer() override;

    // Functions for the session that uses the transfers.
    void SetServerAndClient(CNetServer* server, CNetClient* client);
    void AttachPackManager(CSystemPackManager& packManager, CSystemFids* diskCacheDir, u32 bandwidth);
    void SetNetworkRates(u32 downloadRate, u32 uploadRate);
    void SetDownloadEnabled(bool enableFromPeers);
    void SetUploadEnabled(bool enable);
    void SetLocatorsEnabled(bool enable);
    void SetKindSwitches(const CSystemConfig* config);
    struct SPeer {
        SSockAddr Address;
        u32 Key = 0;
        u32 DownloadRate = 0, UploadRate = 0;
        bool IsUploadEnabled = true, IsServer = false;
        u8 PlayerId = CNetFileTransferForm::kNoPlayer;
        CNetConnection* GameConnection = nullptr; // the connection by which the session passes messages on
    };
    // Returns null if no other player can have this address, or if there are too many players.
    CNetIPSource* AddIPSource(const SPeer& peer);
    bool SetIPSourcePlayer(const SPeer& peer);
    void OnConnectionEstablished(CNetConnection& connection);
    void OnConnectionClosed(CNetConnection& connection);
    void OnFormReceived(const CNetFileTransferForm& form, CNetConnection& connection);
    // Whether the files that come cannot be written to the disk, because it is full, for example.
    bool IsDiskFailing() const;
    u32 GetSendingSize() const { return m_Sent->GetTotal(); } // bytes sent in the last second
    u32 GetReceivingSize() const { return m_Received.GetTotal(); }
    void AccountReceived(u32 size, ENetChannel channel) { m_Received.Push(size, channel, GetNow()); }
    void SetReceiveBandwidthLimit(u32 limit);
    void SetSendBandwidthLimit(u32 limit);
    void Update();
    void StoreTerminatedDownloads(); // checks the files that have come, which takes time, and stores them
    void ClearAll();                 // removes all transfers, but keeps the peers

    // `priority`: 0 if the file is needed now, 100 if it is needed later, 200 in the background. Returns null if the
    // file cannot be fetched, or if it is for the background and there are too many downloads already.
    CNetFileTransferDownload* RequestDownload(CSystemPackDesc& desc, u32 priority);
    void CancelDownloadOfPack(CSystemPackDesc& desc);
    void SetDownloadPriority(CNetFileTransferDownload& download, u32 priority);
    void SetDownloadPriorityFromSession(const CSystemPackDesc& desc);
    void SetBackgroundPriority(const CSystemPackDesc& desc);
    // Lets a download begin at once, and also asks the server for the file, because the game waits for it. Returns
    // false if there is no such download, or if the server has refused the file and no other source is known.
    bool MarkDownloadAwaited(const CSystemPackDesc& desc);
    void ResetDownloadPriorities();
    void ClearPriorityFlags();
    void RevalidateDownloads();
    CNetFileTransferDownload* FindDownload(const CSystemPackDesc& desc) const;
    bool IsFileTransferred(const CSystemFid& file) const;

    bool IsDownloadEnabled() const { return DownloadEnabled && g_NetTransferParams.DownloadSwitch; }
    bool IsUploadEnabled() const { return UploadEnabled && g_NetTransferParams.UploadSwitch; }
    bool IsLocatorsEnabled() const { return LocatorsEnabled && g_NetTransferParams.LocatorSwitch; }

    // Functions that the game can override.
    virtual void OnDownloadTerminated(CNetFileTransferDownload&) {} // a file has come, and is still to be stored
    virtual bool IsSessionConnection(const CNetConnection&) const { return false; }
    virtual bool HasJoinedLanServer() const { return false; }

    // Returns how urgently the game on this machine needs the file with this checksum. Smaller numbers are more urgent.
    // Uploads are sorted by this number.
    std::function<u32(const SSha256& checksum)> GetUrgencyRank = [](const SSha256&) { return 0; };

    // Functions that the transfers use.
    static u32 GetNow();
    template <class F> static u16 NextId(u16* last, F isUsed) // never returns 0, which stands for no id
    {
        while (++*last == 0 || isUsed(*last)) {
        }
        return *last;
    }
    bool SendToPeer(const CNetIPSource& peer, CNetFileTransferForm& form, CNetConnection* connection);
    bool CanStartDownload() const { return NbOfCurrentDls < Limits.MaxDownloads && Receive.Left > 0; }
    bool CanStartUpload() const { return NbOfCurrentUls < Limits.MaxUploads && Send.Left > 0; }
    void AllocateReceiveChannels(CNetSource& source, u32 wanted);
    bool GrowReceiveChannels(CNetSource& source, u32 wanted);
    void ShrinkReceiveChannels(CNetSource& source, u32 removedCount);
    void ReleaseReceiveChannels(CNetSource& source);
    void AllocateSendChannels(CNetFileTransferUpload& upload);
    void GrowSendChannels(CNetFileTransferUpload& upload);
    u32 ReclaimSendChannels(u32 count);
    void ReduceSendChannels(CNetFileTransferUpload& upload, u32 removedCount);
    void ReleaseSendChannels(CNetFileTransferUpload& upload);
    void OnChannelAnswer(CNetFileTransferUpload& upload, u32 proposed, u32 accepted);
    bool CanSendSourceMessage() const { return m_SourceMessages < Limits.MaxSourceMessagesPerUpdate; }
    bool CanSendQueueAnswer() const { return m_QueueAnswers < Limits.MaxQueueAnswersPerUpdate; }
    void CountSourceMessage() { ++m_SourceMessages; }
    void CountQueueAnswer() { ++m_QueueAnswers; }
    bool IsRelayDelayOver(bool isUpload) const;
    void NoteRelayedMessage(CNetIPSource& peer, bool isUpload);
    bool CanOpenConnection(const CNetIPSource& peer, bool isUpload) const;
    bool OpenPeerConnection(CNetIPSource& peer, bool isUpload);
    u8 GetKindPriority(const CSystemPackDesc& desc) const;
    u32 GetMaxDownloadFileSize() const;
    void OnDownloadReady(CNetFileTransferDownload& download);
    void ReleaseDownloadPackLink(const CNetFileTransferDownload& download);
    void CancelUploadsOf(const SSha256& checksum);

    struct SChannels {
        // ToRestore: the channels that uploads have given back; the next update adds them to Left
        u32 Left = 0, ToRestore = 0, Used = 0;
        u32 BandwidthLimit = 0; // bytes a second
        u32 FirstShortage = 0;  // since when there are too few channels; 0: there are enough

        // Sets `limit`, in bytes a second. Returns how many channels must be taken from transfers: 0 until more than
        // `tolerance` channels have been missing for `grace` ms.
        u32 SetLimitAndGetExcess(u32 limit, u32 tolerance, u32 grace);
    };
    SChannels Send, Receive;
    u32 SendBudget = 0; // how many bytes of files may still be sent in this update, to all players together
    SNetTransferLimits Limits;
    SSockAddr Address; // the address at which this machine takes connections from other players
    u32 P2PKey;
    u8 PlayerUId = CNetFileTransferForm::kNoPlayer;
    bool IsServer = false, WaitForDownload = false;
    bool IsEmissionSaturated = false; // this machine has more to send than gets through, so no file data is sent
    u32 DownloadRate = 0, UploadRate = 0;
    u32 WriteOnDiskError = 0; // how many attempts to write to the disk have failed in a row
    CMwNodLink<CNetMasterServer> MasterServer;
    CMwNodLink<CSystemPackManager> PackManager;
    CMwNodRef<CSystemFids> DiskCacheDir;
    CFastBuffer<CMwNodRef<CNetIPSource>> IPSources;
    CFastBuffer<CMwNodRef<CNetFileTransferUpload>> Uploads;     // sorted by their turns
    CFastBuffer<CMwNodRef<CNetFileTransferDownload>> Downloads; // sorted by priority

private:
    using EKind = CNetFileTransferForm::EKind;
    using EReason = CNetFileTransferForm::EReason;

    const CSystemConfig::STransfer& GetSwitches(const CSystemPackDesc& desc) const;
    CNetFileTransferDownload* CreateDownload(CSystemPackDesc& desc, u32 priority);
    void AddKnownSources(CNetFileTransferDownload& download);
    // gives all downloads their players and web addresses again, after one of these kinds of sources was switched on
    void AddKnownSourcesToAll();
    void InsertDownload(CMwNodRef<CNetFileTransferDownload> download);
    void RemoveDownload(CNetFileTransferDownload& download);
    void GiveFileToOtherDownloads(const CNetFileTransferDownload& stored);
    // `place`: how many downloads before this one can get their file now. Returns false if the download must be
    // removed.
    bool StepDownload(CNetFileTransferDownload& download, u32 index, u32 place, u32* activatedCount);
    void UpdateDownloads();
    void PauseLastUploadForNext();
    void UpdateUploads();
    void RemovePeer(CNetIPSource& peer);
    CNetIPSource* FindPeer(const SPeer& info) const;
    CNetIPSource* AddPeer(const SSockAddr& address, u32 key);
    CNetIPSource* FindOrAddSender(const CNetFileTransferForm& request, CNetConnection& connection);
    CNetFileTransferUpload* FindUpload(const CNetFileTransferForm& form, const CNetConnection& connection) const;
    void OnDownloadRequest(const CNetFileTransferForm& form, CNetConnection& connection);
    void Refuse(CNetConnection& connection, const CNetFileTransferForm& to, EReason reason);
    void RefuseThroughSession(const CNetFileTransferUpload& upload);
    void Answer(CNetFileTransferForm& answer, const CNetFileTransferForm& to, CNetConnection& connection);
    bool SendForm(CNetFileTransferForm& form, CNetConnection& connection);
    void TrimWindows();

    CFastString GetIPAddress() const;
    u32 GetPlayerUId() const { return PlayerUId; }

    std::unordered_map<const CSystemPackDesc*, CNetFileTransferDownload*> m_DownloadsOfPacks;
    CFastBuffer<CMwNodRef<CNetFileTransferDownload>> TerminatedDownloads;
    bool DownloadEnabled = true, UploadEnabled = true, LocatorsEnabled = true;
    CSystemConfig::STransfer m_Switches[CSystemConfig::kTransferCount];
    u32 NbOfCurrentUls = 0, NbOfCurrentDls = 0;
    // Times before which no download, and no upload, may open another connection to a player.
    u32 NewConnectionTimeoutForDownload = 0, NewConnectionTimeoutForUpload = 0;
    // Times before which no download may send another request through the session, and no upload another offer.
    u32 SendMsgThroughServerTimeoutForDownload = 0, SendMsgThroughServerTimeoutForUpload = 0;
    u32 LastUpdateTime = 0, UpdateDelta = 0;
    // after too many errors of the disk, no files are fetched from players until this time
    u32 m_PeerDownloadPauseEnd = 0;
    u32 m_SourceMessages = 0, m_QueueAnswers = 0; // sent in this update: messages to sources, answers about queues
    CMwNodLink<CNetServer> Server;
    CMwNodLink<CNetClient> Client;
    // What was sent in the last second. Shared with the callbacks that count each message.
    std::shared_ptr<CNetTransferInfoQueue> m_Sent = std::make_shared<CNetTransferInfoQueue>();
    CNetTransferInfoQueue m_Received;
    CMwNodRef<CMwCmdFastCall> m_TrimCommand;
};
