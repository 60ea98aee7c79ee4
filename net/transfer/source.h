#pragma once

#include "net/transfer/form.h"
#include "net/transfer/peer.h"

class CNetFileTransferDownload;

// A player who may have the file of a download. The player is asked for it, lets this side wait in a queue, and then
// sends it.
class CNetSource : public CMwNod, public CNetPeerUser {
    MW_CLASS(CNetSource, CMwNod)

    enum class EState : u32 {
        WaitingConnection,
        RequestingDownload,
        OnQueue,
        RefreshingDownload,
        ConnectingForTransfer,
        Transfer,
        Done,
    };

    CNetSource(CNetFileTransferDownload& download, CNetIPSource& peer);
    ~CNetSource() override;

    bool IsUseless(); // returns true if the source must be removed
    bool TryStep();   // false if there was nothing to do
    void StopTransfer(bool soon);
    void EndTransfer();
    void AskAgain(); // lets the player know soon that something in the request has changed
    void End();      // stops using this source, for example because the file is complete
    void Restart();

    void OnAnswer(const CNetFileTransferForm& form, CNetConnection& connection);
    void OnTransferStart(const CNetFileTransferForm& offer, CNetConnection& connection);
    void OnData(const CNetFileTransferForm& form, CNetConnection& connection);
    void OnLocator(const CNetFileTransferForm& form, CNetConnection& connection);
    void OnConnected() override;
    void OnFailure() override;
    CMwNod& GetNod() override { return *this; }
    u32 GetBufferedSize() const { return u32(m_Received.size()); }

    CNetFileTransferDownload& Download;
    u16 IdSource, IdUpload = 0;
    EState SourceState = EState::WaitingConnection;
    u32 NbChannelsUsed = 0, LastNbChannelsUsedProposition = 0;
    bool TestedAtLeastOnce = false, HasReceivedUrl = false;
    bool OwnsFile = true; // whether the player has the whole file, as far as is known
    bool MustSendUploadAck = false, ForceSending = false;
    bool InterruptTransfer = false;

private:
    // Notes that the player has sent a message. Returns false if a later one has already come.
    bool NoteMessageAndCheckOrder(const CNetFileTransferForm& form, CNetConnection& connection);
    void SetOwnsFile(bool ownsFile);
    void StepWaiting();
    void StepRequesting();
    void StepConnectingForTransfer();
    void StepTransfer();
    bool DoesHoldUpOthers();
    bool CanSendAck() const;
    void SendRequest(bool isRelayed);
    void RestoreStateBeforeRequest();
    void SendAck();
    void SendCompletion();
    void SendRefusal(CNetConnection* connection, CNetFileTransferForm::EReason reason, u8 priority);
    bool Send(CNetFileTransferForm& form, CNetConnection* connection);
    void OnConnectTimedOut();
    void BeginTransfer();
    void OnNoAnswer();
    void AcceptOffer(const CNetFileTransferForm& offer, CNetConnection& connection);
    void WaitInQueue(u32 duration);
    void FlushReceiveBuffer();
    u32 GetIdSource() const { return IdSource; }
    u32 GetIdUpload() const { return IdUpload; }
    CNetFileTransferDownload* GetDownload() const { return &Download; }

    u32 LastMessageTime = 0; // when the peer sent its latest message, by the peer's clock
    bool ReqSent = false, MustSendRequest = false;
    u32 SourceAttempt = 0;
    CFastString m_Received; // bytes that are not yet given to the disk
    u32 m_MeasuredSince = 0, m_MeasuredBytes = 0;
};
