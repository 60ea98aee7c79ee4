/*
 * Carries one download's dealings with one other player, from the first request to the last byte.
 * TryStep moves SourceState on as time passes, while messages and connection events change it from
 * outside; both sides share TimeOut, MsgAttempt and the flags that ask for a message. The usual
 * path is request, queue, offer, transfer, with requests repeated from the queue. Received bytes
 * gather in m_Received and go to the download in blocks. Failures lead back to an earlier state,
 * until too many of them set ForceCancel.
 */
#include "net/transfer/source.h"

#include "core/commands/clock.h"
#include "core/log.h"
#include "core/text/format.h"
#include "net/transfer/file_transfer.h"

#include <algorithm>

// Several methods compare states with < and <=, so the order of the states matters: a new one has
// to go where those comparisons still hold.
MW_CLASS_TABLE(CNetSource) = {
    .ClassId = 0x1201E000,
    .Members = {
        VALUE(u32, IdSource, .Access = kRead, GET(GetIdSource)),
        VALUE(u32, IdUpload, .Access = kRead, GET(GetIdUpload)),
        FIELD(SourceState, .Access = kRead, .Values = {"Source_WaitingConnection", "Source_RequestingDownload",
            "Source_OnQueue", "Source_RefreshingDownload", "Source_ConnectingForTransfer", "Source_Transfer", "Source_Done"}),
        VALUE(CNetFileTransferDownload*, Download, .Access = kRead, GET(GetDownload)),
        FIELD_AS(SourceAddress, PeerRecord, .Access = kRead),
        NODE(Connection, CNetConnection, .Access = kRead),
        FIELD(LastMessageTime, .Access = kRead),
        FIELD(TimeOut, .Access = kRead),
        FIELD(NbChannelsUsed, .Access = kRead),
        FIELD(LastNbChannelsUsedProposition, .Access = kRead),
        FIELD(TestedAtLeastOnce, .Access = kRead),
        FIELD(OwnsFile, .Access = kRead),
        FIELD(IsConnecting, .Access = kRead),
        FIELD(FirstToConnect, .Access = kRead),
        FIELD(ReqSent, .Access = kRead),
        FIELD(MustSendRequest, .Access = kRead),
        FIELD(MustSendUploadAck, .Access = kRead),
        FIELD(ForceSending, .Access = kRead),
        FIELD(HasReceivedUrl, .Access = kRead),
        FIELD(InterruptTransfer, .Access = kRead),
        FIELD(ForceCancel, .Access = kRead),
        FIELD(SourceAttempt, .Access = kRead),
        FIELD(MsgAttempt, .Access = kRead),
    },
};

using EState = CNetSource::EState;
using EReason = CNetFileTransferForm::EReason;

static u32 Now() { return CNetFileTransfer::GetNow(); }

// The base class enters this source in the peer's list of users, through which it hears of
// connections that open or fail. Send puts IdSource into its messages, so that answers can name
// the source that asked.
CNetSource::CNetSource(CNetFileTransferDownload& download, CNetIPSource& peer)
    : CNetPeerUser(peer), Download(download), IdSource(download.NextSourceId())
{
}

CNetSource::~CNetSource() = default;

// A source is worth keeping while the player can be reached and can still give something: a web
// address not yet told, or the file itself. The result sticks, because ForceCancel is only ever
// added to here. A player who becomes reachable later does not revive the source.
bool CNetSource::IsUseless()
{
    const bool mayTellUrl = !HasReceivedUrl && Download.AcceptUrl;
    const bool mayUpload = PeerRecord->IsUploadEnabled && PeerRecord->CanEitherSideConnect() && Download.MayUsePeers();
    ForceCancel |=
        (!PeerRecord->IsReachableDirectly() && !PeerRecord->IsReachableThroughSession()) || (!mayTellUrl && !mayUpload);
    return ForceCancel;
}

// Returns whether a step was run. A finished source has none, nor has a waiting one whose download
// may not transfer.
bool CNetSource::TryStep()
{
    switch (SourceState) {
    case EState::WaitingConnection:
    case EState::OnQueue:
        // A request that AskAgain has ordered goes out even if the download may not transfer now.
        if (!Download.MayTransfer && !MustSendRequest) return false;
        StepWaiting();
        return true;
    case EState::RequestingDownload:
    case EState::RefreshingDownload:
        StepRequesting();
        return true;
    case EState::ConnectingForTransfer:
        StepConnectingForTransfer();
        return true;
    case EState::Transfer:
        StepTransfer();
        return true;
    default:
        return false;
    }
}

// The order matters. OnFailure clears Connection, so a reference is kept for the peer. It also
// takes this source off the connection first; otherwise OnConnectionClosed, which fails the
// remaining users of that connection, would fail this source a second time.
void CNetSource::OnConnectTimedOut()
{
    const CMwNodRef<CNetConnection> connection = Connection;
    OnFailure();
    if (connection) PeerRecord->OnConnectionClosed(*connection);
}

// Gets a request to the player by the best way there is: over a connection in use, else by opening
// one, else through the session. The session is used only once direct attempts are ruled out.
void CNetSource::StepWaiting()
{
    if (IsBeforeTimeOut()) return;
    // TimeOut was the limit for making the connection, and it has passed. This comes before the
    // check of WaitForDownload, so that a hanging attempt is ended in any case.
    if (IsConnecting) return OnConnectTimedOut();
    CNetFileTransfer& manager = PeerRecord->Manager;
    if (manager.WaitForDownload) return;
    if (Connection) {
        // All players ask each other for files. On lines that are too slow to send any, there is a pause that grows
        // with the number of players. Without it, players with a modem would lose their connection to the server.
        constexpr u64 kRoom = 2'000'000; // what a line can carry for each question, in thousandths of a byte
        const u32 rate = std::min(manager.UploadRate, PeerRecord->DownloadRate); // 0 if it is not known
        const bool isSlow = rate != 0 && rate < g_NetTransferParams.UploadRateThreshold && !PeerRecord->IsServer;
        // With 10 known players and a rate of 4000 bytes a second, this gives 2,000,000 * 10 /
        // 4000 = 5000 ms. An unknown rate of 0 never becomes the divisor, because isSlow is false
        // then.
        const u64 pause = isSlow ? kRoom * manager.IPSources.size() / rate : 0; // ms
        if (CanSendAck() && Now() - PeerRecord->LastSourceMessageSentTime >= pause) SendRequest(false);
    } else if (PeerRecord->IsReachableDirectly())
        Connect(false, g_NetTransferParams.SourceConnectTimeout);
    else if (PeerRecord->IsReachableThroughSession() && manager.IsRelayDelayOver(false))
        SendRequest(true);
}

// Decides whether a message may go out now. ForceSending overrules everything, even the limit for
// one update. An awaited download obeys that limit, but skips the times below.
bool CNetSource::CanSendAck() const
{
    if (ForceSending) return true;
    if (!PeerRecord->Manager.CanSendSourceMessage()) return false;
    if (Download.IsAwaited) return true;
    // If another transfer opened the connection at 50000, this source may write from 60000 on by
    // default. If the player was last sent a message at 59800, it has to wait until 60300.
    const bool isSettled =
        FirstToConnect || Now() >= PeerRecord->LastConnectionTime + g_NetTransferParams.SourceSettleTime;
    return isSettled && Now() >= PeerRecord->LastSourceMessageSentTime + g_NetTransferParams.SourceMessageInterval;
}

bool CNetSource::Send(CNetFileTransferForm& form, CNetConnection* connection)
{
    form.IdUpload = IdUpload;
    form.IdDownload = Download.IdDownload;
    form.IdSource = IdSource;
    form.PriorityLevel = Download.PriorityLevel;
    if (!PeerRecord->Manager.SendToPeer(*PeerRecord, form, connection)) return false;
    PeerRecord->Manager.CountSourceMessage();
    // A request through the session is sent while Connection is null, so it does not match here
    // and does not delay the next direct message.
    if (connection == Connection.Get()) PeerRecord->LastSourceMessageSentTime = Now();
    return true;
}

void CNetSource::SendRequest(bool isRelayed)
{
    const CNetFileTransfer& manager = PeerRecord->Manager;
    CNetFileTransferForm form(CNetFileTransferForm::Request);
    form.Checksum = Download.Checksum;
    form.Address = manager.Address;
    form.DownloadRate = manager.DownloadRate;
    form.UploadRate = manager.UploadRate;
    form.IsServer = manager.IsServer;
    form.UploadEnabled = manager.IsUploadEnabled();
    form.AcceptP2P = Download.MayUsePeers();
    // Once the player has named a web address, later requests no longer ask for one.
    form.AcceptUrl = Download.AcceptUrl && !HasReceivedUrl;
    if (isRelayed) PeerRecord->Manager.NoteRelayedMessage(*PeerRecord, false);
    MustSendRequest = false;
    if (!Send(form, isRelayed ? PeerRecord->GameConnection.Get() : Connection.Get())) return OnFailure();
    // A source that has not been queued yet makes a first request; one from the queue refreshes
    // its place. RestoreStateBeforeRequest relies on this difference to find the way back.
    const bool isFirst = SourceState <= EState::RequestingDownload;
    ReqSent |= isFirst;
    SourceState = isFirst ? EState::RequestingDownload : EState::RefreshingDownload;
    TimeOut = Now() + (isFirst ? g_NetTransferParams.RequestTimeout : g_NetTransferParams.RefreshTimeout);
}

// Ends the wait for the answer to a request for the file. The source is then in the state that it had before the
// request, and can send another one.
void CNetSource::RestoreStateBeforeRequest()
{
    SourceState = SourceState == EState::RequestingDownload ? EState::WaitingConnection : EState::OnQueue;
    // Without a time to wait for, StepWaiting can act in the next step.
    TimeOut = 0;
}

void CNetSource::StepRequesting()
{
    // The request is withdrawn on this side only, without a message. Dropping the connection lets
    // the peer close it when nobody else uses it.
    if (!Download.MayTransfer) {
        RestoreStateBeforeRequest();
        DropConnection();
    } else if (IsTimeReached(Now(), TimeOut))
        OnNoAnswer();
}

// Over a direct connection the request is simply repeated, until the tenth silence in a row by
// default counts as a failure. Without a connection the request went through the session, so the
// peer's count of relay failures grows instead.
void CNetSource::OnNoAnswer()
{
    if (Connection && ++MsgAttempt >= g_NetTransferParams.MaxMessageAttempts) return OnFailure();
    RestoreStateBeforeRequest();
    if (Connection) return;
    TestedAtLeastOnce = true;
    PeerRecord->OnRelayFailed();
    // Has to come after RestoreStateBeforeRequest, which clears TimeOut.
    TimeOut = Now() + g_NetTransferParams.SourceRelayRetryDelay;
}

// In the waiting states, the cleared TimeOut lets the next step send the request. If an offer was
// already accepted and only the connection was lacking, the transfer begins here.
void CNetSource::OnConnected()
{
    IsConnecting = false;
    MsgAttempt = 0;
    TimeOut = 0;
    if (SourceState == EState::ConnectingForTransfer) BeginTransfer();
}

void CNetSource::BeginTransfer()
{
    SourceState = EState::Transfer;
    MsgAttempt = 0;
    // StepTransfer sends the acceptance, once CanSendAck allows it. TimeOut is not looked at until
    // then.
    MustSendUploadAck = true;
    // A fresh measurement gives the player a full period before DoesHoldUpOthers can judge.
    m_MeasuredSince = Now();
    m_MeasuredBytes = 0;
}

// Called when the connection, an attempt to make one, or a direct message has failed. Falls back
// to the state from which the source can try again after SourceRetryDelay, or gives the source up.
void CNetSource::OnFailure()
{
    TestedAtLeastOnce = true;
    // A failed attempt to connect does not count here, because the peer counts those itself.
    // DropConnection clears IsConnecting, so this test has to come first. By default, the fifth
    // failure of another kind ends the source.
    if (!IsConnecting && ++SourceAttempt >= g_NetTransferParams.MaxSourceAttempts) {
        ForceCancel = true;
        return DropConnection();
    }
    DropConnection();
    if (SourceState == EState::Done) return;
    if (SourceState == EState::Transfer) EndTransfer();
    // A first request starts over, and a queued or running source returns to the queue.
    // ConnectingForTransfer is kept, so that StepConnectingForTransfer tries again or refuses the
    // offer.
    if (SourceState <= EState::RequestingDownload)
        SourceState = EState::WaitingConnection;
    else if (SourceState != EState::ConnectingForTransfer)
        SourceState = EState::OnQueue;
    TimeOut = Now() + g_NetTransferParams.SourceRetryDelay;
}

// When the time is over, StepWaiting refreshes the request. The connection is released meanwhile,
// so that it can be closed if it is idle.
void CNetSource::WaitInQueue(u32 duration)
{
    SourceState = EState::OnQueue;
    TimeOut = Now() + duration;
    DropConnection();
}

// Tells the player about changed values, such as the priority, without waiting for the usual time.
// A running transfer does so with its next SourceAnswer. A source in WaitingConnection needs
// nothing, because its first request is still to come.
void CNetSource::AskAgain()
{
    if (SourceState == EState::Transfer) MustSendUploadAck = true;
    if (SourceState < EState::RequestingDownload || SourceState > EState::RefreshingDownload) return;
    MustSendRequest = true;
    // While a connection is being made, TimeOut is the limit of that attempt. If it were cleared,
    // StepWaiting would take the attempt for timed out and end it.
    if (!IsConnecting) RestoreStateBeforeRequest();
}

void CNetSource::End()
{
    SourceState = EState::Done;
    TimeOut = 0;
    DropConnection();
}

// The next request counts as a first one again. SourceAttempt and HasReceivedUrl are kept, so
// earlier failures still count and the web address is not asked for twice.
void CNetSource::Restart()
{
    SourceState = EState::WaitingConnection;
    TimeOut = 0;
}

// Even a late message proves that the player is there, so the peer is told before the order is
// checked. After a message stamped 5000, one stamped 4990 is ignored, but another 5000 passes.
// OnMessage can replace the incoming connection and thereby fail this source, so callers must look
// at SourceState only afterwards.
bool CNetSource::NoteMessageAndCheckOrder(const CNetFileTransferForm& form, CNetConnection& connection)
{
    PeerRecord->OnMessage(connection);
    if (form.TimeStamp < LastMessageTime) return false;
    LastMessageTime = form.TimeStamp;
    TestedAtLeastOnce = true;
    return true;
}

void CNetSource::SetOwnsFile(bool ownsFile)
{
    // Only a change counts. Answers that repeat the same value would otherwise raise
    // NbOfEffectiveSources again and again.
    if (std::exchange(OwnsFile, ownsFile) == ownsFile) return;
    if (ownsFile)
        ++Download.NbOfEffectiveSources;
    else
        Download.OnSourceLost(true);
}

void CNetSource::OnAnswer(const CNetFileTransferForm& form, CNetConnection& connection)
{
    if (!NoteMessageAndCheckOrder(form, connection)) return;
    if (SourceState == EState::Done) return DropConnection();
    // The player may answer in the middle of a transfer; its channels are freed and the bytes so
    // far are kept.
    EndTransfer();
    if (form.Accepted) {
        IdUpload = form.IdUpload;
        SetOwnsFile(form.OwnsFile);
        return WaitInQueue(g_NetTransferParams.QueueTimeout);
    }
    // Some refusals reach beyond this source: they mark the peer, and so affect other transfers
    // with the same player. This source itself is given up whatever the reason.
    if (form.Reason == EReason::UnknownKey) PeerRecord->ForceCancel = true;
    if (form.Reason == EReason::UploadsDisabled) PeerRecord->IsUploadEnabled = false;
    if (form.Reason == EReason::Unreachable) PeerRecord->CanBeConnectedBy = false;
    Download.IsRefusedByServer |=
        PeerRecord->IsServer && (form.Reason == EReason::UploadsDisabled || form.Reason == EReason::UnknownPack);
    ForceCancel = true;
    DropConnection();
}

void CNetSource::OnTransferStart(const CNetFileTransferForm& offer, CNetConnection& connection)
{
    if (!NoteMessageAndCheckOrder(offer, connection)) return;
    // Stored before any check, because the refusals below have to name the upload.
    IdUpload = offer.IdUpload;
    const bool isRelayed = PeerRecord->Manager.IsSessionConnection(connection);
    if (isRelayed) PeerRecord->AssumeReachableIfUntried();
    // The other player has offered the file through the session, and now waits for a connection. The offer is refused,
    // because this side cannot connect to that player.
    if (isRelayed && !PeerRecord->IsReachableDirectly()) {
        PeerRecord->CanBeConnectedBy = false;
        ForceCancel = true;
        return SendRefusal(&connection, EReason::Unreachable, 0);
    }
    if (const u32 most = PeerRecord->Manager.GetMaxDownloadFileSize(); offer.TotalSize > most) {
        Log(Format("A file of %u MB is not downloaded, because the cache takes only files of up to %u MB.",
                   offer.TotalSize >> 20, most >> 20));
        ForceCancel = true;
        return SendRefusal(&connection, EReason::UnknownSource, 0);
    }
    // Comes after the refusals above, so that a source which is given up there is not newly
    // counted as effective.
    SetOwnsFile(true);
    Download.SetNameIfEmpty(offer.Name);
    // A repeated offer must not restart a transfer that is running or waiting for its connection.
    if (SourceState > EState::RefreshingDownload) return;
    MustSendRequest = false;
    // An offer without a size is never accepted. The source then stays in the queue, and the
    // refusal tells the current priority.
    if (offer.TotalSize != 0 && Download.ShouldAcceptOffer(*PeerRecord, offer.NbChannels))
        return AcceptOffer(offer, connection);
    WaitInQueue(g_NetTransferParams.QueueTimeout);
    SendRefusal(&connection, EReason::NotNow, Download.PriorityLevel);
}

void CNetSource::AcceptOffer(const CNetFileTransferForm& offer, CNetConnection& connection)
{
    Download.BeginTransfer(*this, offer);
    // A direct offer shows which connection works, so the transfer uses it, even if this side was
    // still making its own. An offer through the session needs a direct connection first, unless
    // this source already has one.
    if (!PeerRecord->Manager.IsSessionConnection(connection)) {
        if (!Connection)
            UseConnection(&connection == PeerRecord->ConnectionFrom.Get() ? Incoming : Outgoing);
        else if (IsConnecting)
            UseConnection(Incoming);
    } else if (!Connection || IsConnecting) {
        // Lets the next step connect at once. If an attempt is already running, its time limit
        // stays.
        if (!Connection) TimeOut = 0;
        SourceState = EState::ConnectingForTransfer;
        return;
    }
    BeginTransfer();
}

void CNetSource::StepConnectingForTransfer()
{
    CNetFileTransfer& manager = PeerRecord->Manager;
    if (!Download.MayTransfer) return StopTransfer(false);
    if (IsBeforeTimeOut()) return;
    // OnConnected would have changed the state, so a connection that is still here has not been
    // established in time. The failure keeps this state, and the next attempt follows after the
    // delay.
    if (Connection) return OnConnectTimedOut();
    if (PeerRecord->IsReachableDirectly()) return Connect(false, g_NetTransferParams.SourceConnectTimeout);
    if (!PeerRecord->IsReachableThroughSession() || !manager.IsRelayDelayOver(false)) return;
    // Direct attempts are used up. The player learns through the session that this side cannot
    // connect, and the source is given up.
    SendRefusal(PeerRecord->GameConnection.Get(), EReason::Unreachable, 0);
    ForceCancel = true;
}

// Returns true if this player has sent next to nothing for 20 s, while another player has agreed to send this file or
// another one. Never returns true for the server.
bool CNetSource::DoesHoldUpOthers()
{
    // kPeriod: in ms. Next to nothing is less than a twentieth (kLeastShare) of the bandwidth that is reserved for the
    // transfer.
    constexpr u32 kPeriod = 20'000, kLeastShare = 20;
    if (PeerRecord->IsServer || Now() - m_MeasuredSince < kPeriod) return false;
    m_MeasuredSince = Now();
    // With 40 channels, 20000 / 20 * 40 = 40000 bytes are enough, of the 800000 that the channels
    // could carry in 20 s. The exchange starts the next period at 0.
    if (std::exchange(m_MeasuredBytes, 0) >= kPeriod / kLeastShare * NbChannelsUsed) return false;
    // Being queued with an IdUpload shows that the other player has accepted a request and not
    // finished the upload.
    const auto wouldGive = [this](const CMwNodRef<CNetSource>& other) {
        return other && other->PeerRecord != PeerRecord && other->SourceState == EState::OnQueue &&
               other->IdUpload != 0;
    };
    return std::ranges::any_of(PeerRecord->Manager.Downloads,
                               [&](const auto& download) { return std::ranges::any_of(download->Sources, wouldGive); });
}

void CNetSource::StepTransfer()
{
    constexpr u32 kPause = 60'000;
    const bool doesHoldUpOthers = DoesHoldUpOthers();
    // Without this pause, the same player's next offer could take the channels again at once.
    if (doesHoldUpOthers) PeerRecord->OffersRefusedUntil = Now() + kPause;
    // If the download may go on, the source asks again after the short delay, by default 30 s
    // instead of 300 s.
    if (InterruptTransfer || doesHoldUpOthers || !Download.MayTransfer) return StopTransfer(Download.MayTransfer);
    if (MustSendUploadAck) {
        if (CanSendAck()) SendAck();
    } else if (IsTimeReached(Now(), TimeOut)) {
        // No data came in time, so the SourceAnswer is repeated. OnData resets the count, so only
        // silences in a row add up.
        if (++MsgAttempt >= g_NetTransferParams.MaxMessageAttempts) return OnFailure();
        MustSendUploadAck = true;
    }
}

void CNetSource::SendAck()
{
    CNetFileTransferForm form(CNetFileTransferForm::SourceAnswer);
    // The first number repeats what the player proposed last, the second tells what this side has
    // reserved, for example 20 proposed and 12 accepted.
    form.NbChannels = u16(LastNbChannelsUsedProposition);
    form.NbChannelsAccepted = u16(NbChannelsUsed);
    form.DataOffset = Download.CurrentOffset;
    // One message settles all pending wishes to send.
    MustSendRequest = MustSendUploadAck = ForceSending = false;
    if (!Send(form, Connection.Get())) return OnFailure();
    TimeOut = Now() + g_NetTransferParams.TransferTimeout;
}

// NbChannelsAccepted stays 0, which makes this a refusal. It bypasses Send, so it neither uses up
// the limit for one update nor delays the next request.
void CNetSource::SendRefusal(CNetConnection* connection, CNetFileTransferForm::EReason reason, u8 priority)
{
    CNetFileTransferForm form(CNetFileTransferForm::SourceAnswer);
    form.IdUpload = IdUpload;
    form.Reason = reason;
    form.PriorityLevel = priority;
    PeerRecord->Manager.SendToPeer(*PeerRecord, form, connection);
}

void CNetSource::StopTransfer(bool soon)
{
    const bool isConnected = SourceState == EState::Transfer;
    // Chosen before WaitInQueue, which changes the state and drops Connection. Before the transfer
    // has begun there is no working direct connection, so the session has to carry the refusal.
    const CMwNodRef<CNetConnection> connection = isConnected                               ? Connection
                                                 : PeerRecord->IsReachableThroughSession() ? PeerRecord->GameConnection
                                                                                           : nullptr;
    EndTransfer();
    WaitInQueue(soon ? g_NetTransferParams.SourceRetryDelay : g_NetTransferParams.QueueTimeout);
    SendRefusal(connection.Get(), EReason::NotNow, Download.PriorityLevel);
}

void CNetSource::EndTransfer()
{
    // Makes the call harmless for a source that is not the one transferring, so callers need not
    // check.
    if (Download.ActiveSource != this) return;
    // The buffered bytes are handed over while the transfer still counts as active, so that they
    // are not lost.
    FlushReceiveBuffer();
    PeerRecord->Manager.ReleaseReceiveChannels(*this);
    Download.EndTransfer();
    MustSendRequest = MustSendUploadAck = ForceSending = InterruptTransfer = false;
}

void CNetSource::FlushReceiveBuffer()
{
    // The buffer is left empty. OnData then relies on CurrentOffset to include the bytes handed
    // over.
    if (!m_Received.empty()) Download.QueueWrite(std::exchange(m_Received, {}));
}

void CNetSource::OnData(const CNetFileTransferForm& form, CNetConnection& connection)
{
    constexpr size_t kBufferSize = 0x80000;
    CNetFileTransfer& manager = PeerRecord->Manager;
    if (!NoteMessageAndCheckOrder(form, connection) || SourceState != EState::Transfer) return;
    MsgAttempt = 0;
    // The sender has changed its number of channels. Fewer are given back at once; more have to be
    // granted by the manager.
    if (form.NbChannels != NbChannelsUsed) {
        bool hasGrown = false;
        if (form.NbChannels < NbChannelsUsed)
            manager.ShrinkReceiveChannels(*this, NbChannelsUsed - form.NbChannels);
        else
            hasGrown = manager.GrowReceiveChannels(*this, form.NbChannels);
        // If 10 channels are in use and data names 15, an answer is due when the growth is granted
        // or when 15 is new. If 15 is refused, further messages with 15 cause no more answers.
        MustSendUploadAck |= hasGrown || form.NbChannels != LastNbChannelsUsedProposition;
    }
    LastNbChannelsUsedProposition = form.NbChannels;
    if (m_Received.size() + form.Bytes.size() > kBufferSize) {
        Download.MeasureAverageSpeed(u32(m_Received.size()));
        FlushReceiveBuffer();
    }
    // Computed after the flush above. With CurrentOffset at 1,000,000 and 24,000 bytes buffered,
    // the data has to begin at 1,024,000. After a gap or a repetition nothing more is stored, and
    // StepTransfer stops the transfer.
    const size_t offset = Download.CurrentOffset + m_Received.size();
    const size_t end = offset + form.Bytes.size();
    InterruptTransfer |= form.DataOffset != offset;
    if (InterruptTransfer) return;
    if (end > Download.TotalSize) { // more bytes than the other player has announced
        InterruptTransfer = ForceCancel = true;
        return;
    }
    m_MeasuredBytes += u32(form.Bytes.size());
    // Cannot wrap, because `end` has been checked against TotalSize.
    if (m_Received.empty()) m_Received.reserve(std::min<size_t>(kBufferSize, Download.TotalSize - offset));
    m_Received += form.Bytes;
    Download.MeasureBlockSpeed(u32(form.Bytes.size()), form.TimeStamp);
    // If this player has been sent nothing for KeepAliveInterval, a SourceAnswer goes out although
    // nothing has changed.
    const u32 lastMessage = std::max(PeerRecord->LastSourceMessageSentTime, PeerRecord->LastQueueAnswerSentTime);
    MustSendUploadAck |= lastMessage + g_NetTransferParams.KeepAliveInterval < Now();
    TimeOut = Now() + g_NetTransferParams.TransferTimeout;
    if (end != Download.TotalSize) return;
    Download.MeasureAverageSpeed(u32(m_Received.size()));
    SendCompletion();
}

void CNetSource::SendCompletion()
{
    CNetFileTransferForm form(CNetFileTransferForm::Completion);
    // The result does not matter, because all bytes have arrived. IdUpload is cleared only
    // afterwards, since the message has to name it.
    Send(form, Connection.Get());
    // Hands over the last buffered bytes, which has to happen before OnDataComplete.
    EndTransfer();
    IdUpload = 0;
    Download.OnDataComplete();
}

void CNetSource::OnLocator(const CNetFileTransferForm& form, CNetConnection& connection)
{
    if (!NoteMessageAndCheckOrder(form, connection) || SourceState == EState::Done) return;
    EndTransfer();
    Download.SetNameIfEmpty(form.Name);
    const bool isFirst = !std::exchange(HasReceivedUrl, true); // each player can only name one web address
    // An address that does not parse as a web address is dropped, but still counts as the one this
    // player could name.
    if (isFirst && !ParseHttpUrl(form.Url).Server.empty()) Download.AddUrlSource(form.Url, true);
    // If no web address is left to try, the player is asked for the file itself without a pause.
    WaitInQueue(Download.FindNextUrlSource() ? g_NetTransferParams.LocatorTimeout : 0);
}
