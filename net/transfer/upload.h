#pragma once

#include "net/transfer/form.h"
#include "net/transfer/peer.h"
#include "net/transfer/transfer_nod.h"

#include <deque>

// A file that another player has asked for. It waits for its turn, and is then sent. The bandwidth that it may use is
// counted in channels of one byte per millisecond.
class CNetFileTransferUpload : public CNetFileTransferNod, public CNetPeerUser {
    MW_CLASS(CNetFileTransferUpload, CNetFileTransferNod)

    enum class EState : u32 { WaitingConnection, OnQueue, RequestingUpload, Transfer, Done };

    CNetFileTransferUpload(CNetFileTransfer& manager, CNetIPSource& peer, const CNetFileTransferForm& request,
                           const CNetConnection& connection, u16 id);
    ~CNetFileTransferUpload() override;

    bool ShouldRemove(u32 index, bool* wantsRefusal);
    void RefreshPriority();
    bool IsReadyToStart();
    void ReadStep();
    void Step();
    void StopTransfer();
    void Shutdown(); // ends the upload, and frees its channels
    u32 GetChannelCeiling() const;

    void OnRepeatedRequest(const CNetFileTransferForm& form, CNetConnection& connection);
    void OnSourceAnswer(const CNetFileTransferForm& form, CNetConnection& connection);
    void OnCompletion(const CNetFileTransferForm& form, CNetConnection& connection);
    void OnConnected() override;
    void OnFailure() override;
    CMwNod& GetNod() override { return *this; }

    const u16 IdUpload, IdDownload, IdSource;
    EState UploadState = EState::OnQueue;
    // How urgent the file is, as the other player claims. Among uploads that are equal otherwise, smaller values go
    // first. PriorityLevel is made from this claim, and is a little larger if the player is harder to reach.
    u32 DownloadPriorityLevel, PriorityLevel = 0;
    u32 UrgencyRank = 0; // how urgent the file is for the game on this machine; smaller values go first
    u32 StartTime = 0;   // when the upload got its channels
    u32 NbChannelsUsed = 0, NbChannelsUsedValidated = 0;
    bool IsActive = true, MustBeActive = true;

private:
    struct SBlock {
        std::vector<u8> Data;
        u32 Offset;
        u32 RequestedSize = 0, Try = 1;
        std::unique_ptr<CSystemFile::AsyncIOData> Operation = nullptr;
        bool IsRead() const { return !Operation && RequestedSize == Data.size(); }
    };
    bool CanReachPeer() const;
    bool NoteMessageAndCheckOrder(const CNetFileTransferForm& form, CNetConnection& connection);
    u32 ComputePriority() const;
    void StepWaitingConnection();
    void StepOnQueue();
    void StepRequestingUpload();
    void StepTransfer();
    bool CanAnswer() const;
    void SendAnswer(bool isRelayed);
    void SendData();
    CFastString TakeData(u32 size);
    void MeasureSendSpeed(u32 size);
    void ReleaseChannels();
    void WaitInQueue(u32 duration = 0);
    void StartReading(u32 offset);
    void AddBlock();
    void CountReadError(SBlock& block);
    void ReadFromContainer(SBlock& block);
    u32 GetIdUpload() const { return IdUpload; }
    u32 GetIdDownload() const { return IdDownload; }
    u32 GetIdSource() const { return IdSource; }

    u32 ValidityTimeOut, LastActiveTime;
    bool MustSendReqAck = true, ReqAckSent = false;
    u32 UploadAttempt = 0;
    u32 ReadOffset = 0;
    u32 LastMessageTime; // when the peer sent its latest message, by the peer's clock
    u32 LastReadTimeOut = 0, LastSentTime = 0, LastDataComplete = 0;
    u32 InstantaneousEfficiency = 0, AverageEfficiency = 0;
    u32 m_BytesSinceAverage = 0;
    std::deque<SBlock> m_Blocks; // blocks that were read ahead, in the order of the file
    std::unique_ptr<CClassicBuffer> m_Unpacked;
};
