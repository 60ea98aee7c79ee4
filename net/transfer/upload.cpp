/*
 * Sends one file to a peer that asked for it, as a state machine that Step advances. An upload
 * starts in OnQueue; once it has channels it passes through WaitingConnection, where an offer is
 * sent, and RequestingUpload, where the peer's answer is awaited, into Transfer. Without channels,
 * WaitingConnection serves to send a queue answer, after which the upload waits again. ReadStep
 * runs beside this and fills m_Blocks from the disk, and SendData empties them at the rate that
 * NbChannelsUsed allows. Failures lead back to WaitingConnection or set ForceCancel, which
 * ShouldRemove reports.
 */
#include "net/transfer/upload.h"

#include "core/commands/clock.h"
#include "net/transfer/file_transfer.h"

#include <algorithm>

// The names for UploadState stand in the order of EState, so a new state needs the same place in
// both lists. IPSource shows the member PeerRecord.
MW_CLASS_TABLE(CNetFileTransferUpload) = {
    .ClassId = 0x1201D000,
    .Members = {
        VALUE(u32, IdUpload, .Access = kRead, GET(GetIdUpload)),
        VALUE(u32, IdDownload, .Access = kRead, GET(GetIdDownload)),
        VALUE(u32, IdSource, .Access = kRead, GET(GetIdSource)),
        FIELD(UploadState, .Access = kRead, .Values = {"Upload_WaitingConnection", "Upload_OnQueue",
            "Upload_RequestingUpload", "Upload_Transfer", "Upload_Done"}),
        FIELD_AS(IPSource, PeerRecord, .Access = kRead),
        NODE(Connection, CNetConnection, .Access = kRead),
        FIELD(DownloadPriorityLevel, .Access = kRead),
        FIELD(PriorityLevel, .Access = kRead),
        FIELD(NbChannelsUsed, .Access = kRead),
        FIELD(NbChannelsUsedValidated, .Access = kRead),
        FIELD(TimeOut, .Access = kRead),
        FIELD(ValidityTimeOut, .Access = kRead),
        FIELD(IsActive, .Access = kRead),
        FIELD(MustBeActive, .Access = kRead),
        FIELD(LastActiveTime, .Access = kRead),
        FIELD(IsConnecting, .Access = kRead),
        FIELD(FirstToConnect, .Access = kRead),
        FIELD(MustSendReqAck, .Access = kRead),
        FIELD(ReqAckSent, .Access = kRead),
        FIELD(UploadAttempt, .Access = kRead),
        FIELD(MsgAttempt, .Access = kRead),
        FIELD(ForceCancel, .Access = kRead),
        FIELD(ReadOffset, .Access = kRead),
        FIELD(LastMessageTime, .Access = kRead),
        FIELD(LastReadTimeOut, .Access = kRead),
        FIELD(LastSentTime, .Access = kRead),
        FIELD(LastDataComplete, .Access = kRead),
        FIELD(InstantaneousEfficiency, .Access = kRead),
        FIELD(AverageEfficiency, .Access = kRead),
    },
};

using EState = CNetFileTransferUpload::EState;

// 512 KiB (524288 bytes). It is the size of a block read ahead, and also the amount of data after
// which AverageEfficiency is measured anew.
static constexpr u32 kBlockSize = 0x80000;
static constexpr u32 kBackground = 2000; // uploads with this PriorityLevel or a higher one run in the background

static u32 Now() { return CNetFileTransfer::GetNow(); }

// LastMessageTime starts at the time stamp of the request, so that a message which the peer sent
// earlier but which arrives later is dropped by NoteMessageAndCheckOrder.
CNetFileTransferUpload::CNetFileTransferUpload(CNetFileTransfer& manager, CNetIPSource& peer,
                                               const CNetFileTransferForm& request, const CNetConnection& connection,
                                               u16 id)
    : CNetFileTransferNod(manager), CNetPeerUser(peer), IdUpload(id), IdDownload(request.IdDownload),
      IdSource(request.IdSource), DownloadPriorityLevel(request.PriorityLevel),
      ValidityTimeOut(Now() + g_NetTransferParams.UploadValidity), LastActiveTime(Now()),
      LastMessageTime(request.TimeStamp)
{
    // Must be set before the next line, which looks up the urgency by Checksum.
    Checksum = request.Checksum;
    UrgencyRank = Manager.GetUrgencyRank(Checksum);
    PriorityLevel = ComputePriority();
    // The connection is kept if it is the one that the peer opened. Otherwise the upload starts
    // without one, and StepWaitingConnection finds a way to the peer.
    if (&connection == PeerRecord->ConnectionFrom.Get()) UseConnection(Incoming);
}

CNetFileTransferUpload::~CNetFileTransferUpload() = default;

// The claim of the peer decides first, and the way to reach it breaks ties. A claim of 5 gives 50
// for a server that is reachable directly, 51 for another peer reachable directly, 52 through the
// session and 53 otherwise. Since the way stays below 10, it cannot outweigh a step in the claim.
// A claim of 200 gives 2000 and is thus in the background.
u32 CNetFileTransferUpload::ComputePriority() const
{
    const u32 way = PeerRecord->IsReachableDirectly()         ? !PeerRecord->IsServer
                    : PeerRecord->IsReachableThroughSession() ? 2
                                                              : 3;
    return DownloadPriorityLevel * 10 + way;
}

void CNetFileTransferUpload::RefreshPriority()
{
    const u32 old = PriorityLevel, level = ComputePriority();
    if (UploadState == EState::Done || level == old) return;
    // An upload that falls into the background gives its channels back and must wait for new ones,
    // for example when its level goes from 1990 to 2000. One that was in the background already
    // keeps them.
    if (NbChannelsUsed > 0 && old < kBackground && level >= kBackground) StopTransfer();
    PriorityLevel = level;
}

// A connection that exists in either direction is enough, even if this machine could not open a
// new one.
bool CNetFileTransferUpload::CanReachPeer() const
{
    return Connection || PeerRecord->ConnectionFrom || PeerRecord->IsReachableDirectly() ||
           PeerRecord->IsReachableThroughSession();
}

bool CNetFileTransferUpload::IsReadyToStart()
{
    return UploadState == EState::OnQueue && File && !IsBeforeTimeOut() && CanReachPeer();
}

// Grants one channel for each ChannelBytesPerFileSize bytes of the file, within 1 and
// MaxChannelPerTransfer. With 100000 bytes per channel and a limit of 4, a file of 1000000 bytes
// yields 10 and gets 4, and one of 50000 bytes yields 0 and gets 1. The inner max prevents a
// division by zero.
u32 CNetFileTransferUpload::GetChannelCeiling() const
{
    const u32 bySize = TotalSize / std::max(g_NetTransferParams.ChannelBytesPerFileSize, 1u);
    return std::max(std::min(Manager.Limits.MaxChannelPerTransfer, bySize), 1u);
}

// ForceCancel is only ever added to here, so an upload that was once marked stays marked even if
// the peer becomes reachable again.
bool CNetFileTransferUpload::ShouldRemove(u32 index, bool* wantsRefusal)
{
    const SNetFileTransferParams& params = g_NetTransferParams;
    const bool isBehind = index > params.UploadDropIndex && DownloadPriorityLevel >= params.UploadDropPriority &&
                          !IsActive && LastActiveTime + params.UploadIdleDropDelay < Now();
    // The refusal has to be worked out before ForceCancel is updated below, which would hide
    // whether the upload was cancelled already. It is wanted if the peer has become unreachable
    // and has never been sent an answer.
    const bool isUnreachable = !PeerRecord->CanEitherSideConnect();
    *wantsRefusal = !ForceCancel && !isBehind && isUnreachable && !ReqAckSent;
    // ValidityTimeOut counts in the queue alone. Messages from the peer and data sent to it push
    // it back.
    ForceCancel |= isBehind || isUnreachable || (!ReqAckSent && !Connection && !PeerRecord->IsReachableDirectly()) ||
                   (UploadState == EState::OnQueue && IsTimeReached(Now(), ValidityTimeOut));
    return ForceCancel;
}

void CNetFileTransferUpload::Step()
{
    switch (UploadState) {
    case EState::WaitingConnection:
        return StepWaitingConnection();
    case EState::OnQueue:
        return StepOnQueue();
    case EState::RequestingUpload:
        return StepRequestingUpload();
    case EState::Transfer:
        return StepTransfer();
    default:
        return;
    }
}

void CNetFileTransferUpload::StepOnQueue()
{
    if (!MustBeActive && !MustSendReqAck) {
        IsActive = false;
        LastActiveTime = Now();
        return;
    }
    // TimeOut holds the upload back here after a failure, or after the peer has asked for a pause.
    if (IsBeforeTimeOut() || !CanReachPeer()) return;
    if (MustBeActive && File && Manager.CanStartUpload()) {
        if (!File->Exists()) {
            ForceCancel = true;
            return;
        }
        // Channels are taken before the peer is contacted, because NbChannelsUsed decides in
        // SendAnswer whether the message is an offer or a mere queue answer.
        Manager.AllocateSendChannels(*this);
        UploadState = EState::WaitingConnection;
    } else if (MustSendReqAck)
        UploadState = EState::WaitingConnection;
}

// Looks for a way to send the answer, in order of preference: a connection that exists, a new one
// to the peer, then a message relayed through the session. If none is possible, the channels go
// back to the manager so that they do not lie idle.
void CNetFileTransferUpload::StepWaitingConnection()
{
    if (NbChannelsUsed > 0 && !MustBeActive) {
        StopTransfer();
        // StopTransfer may have put the upload back in the queue. It stays in this state if the
        // peer still has to be answered.
        if (UploadState != EState::WaitingConnection) return;
    }
    if (IsBeforeTimeOut()) return;
    // Uses the connection that the player has opened, because a router may refuse others.
    if (!Connection && PeerRecord->ConnectionFrom) UseConnection(Incoming);
    // The time for connecting has run out. The reference is held because OnFailure drops
    // Connection, which is needed once more to tell PeerRecord.
    if (IsConnecting) {
        const CMwNodRef<CNetConnection> connection = Connection;
        OnFailure();
        if (connection) PeerRecord->OnConnectionClosed(*connection);
    } else if (Connection) {
        if (CanAnswer()) SendAnswer(false);
    } else if (PeerRecord->IsReachableDirectly() && !(NbChannelsUsed > 0 && PeerRecord->CanBeAskedToReconnect()))
        Connect(true, g_NetTransferParams.UploadConnectTimeout);
    else if (PeerRecord->CanBeConnectedBy) { // the other player may connect to this machine after hearing of the offer
        if (NbChannelsUsed > 0 && PeerRecord->IsReachableThroughSession()) {
            if (Manager.IsRelayDelayOver(true)) SendAnswer(true);
            return;
        }
        ReleaseChannels();
        WaitInQueue();
    }
}

// An offer may go out as soon as the connection has settled, so that the channels are not held for
// nothing. Queue answers are limited twice: by the manager for all peers, and by
// UploadMessageInterval for this peer. If the answer is no, the upload keeps its state and tries
// again at the next step.
bool CNetFileTransferUpload::CanAnswer() const
{
    if (!FirstToConnect && Now() < PeerRecord->LastConnectionTime + g_NetTransferParams.UploadSettleTime) return false;
    return NbChannelsUsed > 0 ||
           (Manager.CanSendQueueAnswer() &&
            Now() >= PeerRecord->LastQueueAnswerSentTime + g_NetTransferParams.UploadMessageInterval);
}

// Sends TransferStart if the upload holds channels, and otherwise Answer, which tells the peer
// that its request is known. After an offer the upload waits for OnSourceAnswer until TimeOut;
// after a queue answer it drops the connection and goes back to the queue.
void CNetFileTransferUpload::SendAnswer(bool isRelayed)
{
    const bool isOffer = NbChannelsUsed > 0;
    CNetFileTransferForm form(isOffer ? CNetFileTransferForm::TransferStart : CNetFileTransferForm::Answer);
    form.IdUpload = IdUpload;
    form.IdDownload = IdDownload;
    form.IdSource = IdSource;
    form.NbChannels = u16(NbChannelsUsed);
    form.Name = Name;
    form.TotalSize = TotalSize;
    form.Accepted = true;
    form.OwnsFile = bool(File);
    if (isRelayed) Manager.NoteRelayedMessage(*PeerRecord, true);
    if (!Manager.SendToPeer(*PeerRecord, form, isRelayed ? PeerRecord->GameConnection.Get() : Connection.Get()))
        return OnFailure();
    MustSendReqAck = false;
    // From now on ShouldRemove no longer asks for a refusal.
    ReqAckSent = true;
    if (isOffer) {
        UploadState = EState::RequestingUpload;
        TimeOut = Now() + g_NetTransferParams.TransferStartTimeout;
        return;
    }
    Manager.CountQueueAnswer();
    if (!isRelayed) PeerRecord->LastQueueAnswerSentTime = Now();
    WaitInQueue();
}

void CNetFileTransferUpload::StepRequestingUpload()
{
    if (!MustBeActive) return StopTransfer();
    if (!IsTimeReached(Now(), TimeOut)) return;
    // Counts the offers that were sent over a connection and remained unanswered. With
    // MaxMessageAttempts at 3 and the count at 0, the first two timeouts send the offer again and
    // the third is a failure. Relayed offers are not counted.
    if (Connection && ++MsgAttempt >= g_NetTransferParams.MaxMessageAttempts) return OnFailure();
    UploadState = EState::WaitingConnection;
    // With a connection, the offer can be repeated at the next step. A relayed offer that got no
    // answer is reported to PeerRecord and has to wait for the retry delay.
    TimeOut = 0;
    if (Connection) return;
    PeerRecord->OnRelayFailed();
    TimeOut = Now() + g_NetTransferParams.UploadRelayRetryDelay;
}

void CNetFileTransferUpload::OnConnected()
{
    IsConnecting = false;
    MsgAttempt = 0;
    TimeOut = 0;
}

// Drops the connection but keeps the channels and the blocks, so an interrupted transfer can be
// offered again and go on from the offset that the peer then names.
void CNetFileTransferUpload::OnFailure()
{
    // A connection that could not be opened does not count as an attempt. UploadAttempt is not
    // reset later, so the limit holds for the whole life of the upload.
    if (!IsConnecting && ++UploadAttempt >= g_NetTransferParams.MaxUploadAttempts) ForceCancel = true;
    // Must be worked out before the state changes below: a transfer that broke off may try again
    // at once, while a failure during the search for a connection has to wait.
    const bool mustWait = IsConnecting || UploadState == EState::WaitingConnection;
    DropConnection();
    TimeOut = mustWait ? Now() + g_NetTransferParams.UploadRetryDelay : 0;
    if (UploadState == EState::OnQueue) MustSendReqAck = false;
    if (UploadState == EState::RequestingUpload || UploadState == EState::Transfer)
        UploadState = EState::WaitingConnection;
    NbChannelsUsedValidated = 0;
}

// Also drops all that was read ahead. The blocks go first, so that reads under way are ended
// before m_File is closed.
void CNetFileTransferUpload::ReleaseChannels()
{
    if (NbChannelsUsed == 0) return;
    Manager.ReleaseSendChannels(*this);
    m_Blocks.clear();
    m_File.Close();
    m_Unpacked = nullptr;
}

// A duration of 0 means no delay: the upload may go on as soon as its turn comes.
void CNetFileTransferUpload::WaitInQueue(u32 duration)
{
    UploadState = EState::OnQueue;
    TimeOut = duration == 0 ? 0 : Now() + duration;
    MustSendReqAck = false;
    DropConnection();
}

// Takes the channels away without ending the upload. A peer in the middle of a transfer must be
// told, so the upload goes to WaitingConnection to send a queue answer. In the other states it
// returns to the queue, unless an answer is still owed.
void CNetFileTransferUpload::StopTransfer()
{
    ReleaseChannels();
    if (UploadState == EState::Transfer) { // the player who downloads is told to wait again
        UploadState = EState::WaitingConnection;
        TimeOut = MsgAttempt = 0;
        MustSendReqAck = true;
    } else if (UploadState == EState::RequestingUpload || (UploadState == EState::WaitingConnection && !MustSendReqAck))
        WaitInQueue();
}

void CNetFileTransferUpload::Shutdown()
{
    ReleaseChannels();
    DropConnection();
    UploadState = EState::Done;
    TimeOut = 0;
}

// Returns false for a message that is older than the latest one, or that comes after the end, and
// callers must then ignore it. An equal time stamp is accepted. PeerRecord hears of the message in
// each case, because even a late one shows that the connection works.
bool CNetFileTransferUpload::NoteMessageAndCheckOrder(const CNetFileTransferForm& form, CNetConnection& connection)
{
    PeerRecord->OnMessage(connection);
    if (form.TimeStamp < LastMessageTime || UploadState == EState::Done) return false;
    LastMessageTime = form.TimeStamp;
    // the urgency changes with time: what was needed for the next map may now be needed for the current one
    UrgencyRank = Manager.GetUrgencyRank(Checksum);
    ValidityTimeOut = Now() + g_NetTransferParams.UploadValidity;
    return true;
}

void CNetFileTransferUpload::OnRepeatedRequest(const CNetFileTransferForm& form, CNetConnection& connection)
{
    if (!NoteMessageAndCheckOrder(form, connection)) return;
    // Takes effect on PriorityLevel at the next RefreshPriority.
    DownloadPriorityLevel = form.PriorityLevel;
    if (UploadState == EState::Transfer) return StopTransfer(); // a player who asks again no longer receives
    // An offer is already on its way and serves as the answer.
    if (UploadState == EState::RequestingUpload) return;
    MustSendReqAck = IsActive = true;
    // The request may have come over a new connection from the peer. If so, it replaces the
    // current one, and the wait that was set for the old one is lifted.
    if (&connection != PeerRecord->ConnectionFrom.Get() || &connection == Connection.Get()) return;
    UseConnection(Incoming);
    TimeOut = 0;
}

// Handles the reply to an offer. Accepted channels start the transfer or adjust it, NotNow sends
// the upload back to the queue, and other refusals cancel it.
void CNetFileTransferUpload::OnSourceAnswer(const CNetFileTransferForm& form, CNetConnection& connection)
{
    if (!NoteMessageAndCheckOrder(form, connection)) return;
    DownloadPriorityLevel = form.PriorityLevel;
    if (form.NbChannelsAccepted > 0 && connection.IsUsable()) {
        if (&connection != Connection.Get() && &connection == PeerRecord->ConnectionFrom.Get()) UseConnection(Incoming);
        TimeOut = 0;
        // The channels were given back while the answer was on its way. The peer is told that it
        // has to wait after all.
        if (NbChannelsUsed == 0) {
            UploadState = EState::WaitingConnection;
            MustSendReqAck = IsActive = true;
            return;
        }
        MustSendReqAck = false;
        // DataOffset counts at the start alone. A later answer during the transfer changes the
        // number of channels, and must not move the position.
        if (UploadState != EState::Transfer) StartReading(form.DataOffset);
        UploadState = EState::Transfer;
        return Manager.OnChannelAnswer(*this, form.NbChannels, form.NbChannelsAccepted);
    }
    if (form.Reason == CNetFileTransferForm::NotNow) {
        if (NbChannelsUsed == 0) return;
        // ms until the file may be offered again: short, because the player may be ready for it at any moment
        constexpr u32 kPauseOfPlayer = 3000;
        ReleaseChannels();
        return WaitInQueue(PeerRecord->IsStranger ? g_NetTransferParams.PausedTimeout : kPauseOfPlayer);
    }
    if (form.Reason == CNetFileTransferForm::UnknownKey) PeerRecord->ForceCancel = true;
    if (form.Reason == CNetFileTransferForm::Unreachable) PeerRecord->CanBeConnectedBy = false;
    ForceCancel = true;
}

void CNetFileTransferUpload::OnCompletion(const CNetFileTransferForm& form, CNetConnection& connection)
{
    // A completion that arrives before all bytes were sent is ignored. If none arrives,
    // StepTransfer ends the upload after FinalAckTimeout.
    if (NoteMessageAndCheckOrder(form, connection) && UploadState == EState::Transfer && CurrentOffset == TotalSize)
        Shutdown();
}

// Sets the position from which the peer wants the file, and keeps blocks that are still of use.
// With blocks at 0 and 524288 and an offset of 600000, the first ends too early and is dropped,
// while the second stays. Setting LastSentTime to now keeps the time before the start out of the
// first allowance.
void CNetFileTransferUpload::StartReading(u32 offset)
{
    LastSentTime = LastDataComplete = Now();
    CurrentOffset = offset;
    InstantaneousEfficiency = AverageEfficiency = m_BytesSinceAverage = 0;
    const auto isBefore = [=](const SBlock& block) { return block.Offset + block.Data.size() <= offset; };
    while (!m_Blocks.empty() && isBefore(m_Blocks.front())) m_Blocks.pop_front();
    // Blocks that were sent are gone, so an offset before the first one left means reading anew
    // from there.
    if (m_Blocks.empty() || offset < m_Blocks.front().Offset) {
        m_Blocks.clear();
        ReadOffset = offset;
    }
    AddBlock();
}

// Reserves the next part of the file, which ReadStep fills later. A file of 600000 bytes gives
// blocks of 524288 and 75712 bytes. No block is ever empty, since IsRead would take an empty one
// for read.
void CNetFileTransferUpload::AddBlock()
{
    if (m_Blocks.size() >= std::max(g_NetTransferParams.MaxReadAheadBlocks, 1u) || ReadOffset >= TotalSize) return;
    const u32 size = std::min(TotalSize - ReadOffset, kBlockSize);
    m_Blocks.push_back({ std::vector<u8>(size), ReadOffset });
    ReadOffset += size;
}

// The whole block is read again, in smaller chunks, because ReadStep divides its budget by Try.
// Try starts at 1, so with MaxReadTries at 3 the third error cancels the upload.
void CNetFileTransferUpload::CountReadError(SBlock& block)
{
    block.RequestedSize = 0;
    if (++block.Try > g_NetTransferParams.MaxReadTries) ForceCancel = true;
}

// Reads a block of a file that is in an archive. Such a file is unpacked as a whole. It cannot be opened by its name,
// because another file may lie at that place on the disk.
void CNetFileTransferUpload::ReadFromContainer(SBlock& block)
{
    if (!m_Unpacked) m_Unpacked = File->OpenForReading();
    if (m_Unpacked) m_Unpacked->SetPosition(block.Offset);
    if (m_Unpacked && m_Unpacked->ReadAll(block.Data.data(), u32(block.Data.size())))
        block.RequestedSize = u32(block.Data.size());
    else
        ForceCancel = true;
}

// Does one thing per call: it starts a read, or looks whether the one under way has ended. Blocks
// are filled in the order of the file, because the first unread one is taken. The file stays open
// for a while after the last read, in case more blocks follow.
void CNetFileTransferUpload::ReadStep()
{
    using enum CSystemFile::AsyncIOData::EStatus;
    if (m_Blocks.empty()) {
        if (m_File.IsOpen() && IsTimeReached(Now(), LastReadTimeOut)) m_File.Close();
        return;
    }
    const auto found = std::ranges::find_if(m_Blocks, [](const SBlock& each) { return !each.IsRead(); });
    if (found == m_Blocks.end()) return;
    SBlock& block = *found;
    if (File && File->HasBytesElsewhere()) return ReadFromContainer(block);
    if (!m_File.IsOpen() && (!File || !m_File.Open(File->GetFullFileName(), CSystemFile::Reads))) {
        ForceCancel = true;
        return;
    }
    if (!block.Operation) {
        // After one error, a budget of 65536 bytes becomes 32768. The lower limit of 4096 applies
        // before the division.
        const u32 budget = std::max(g_NetTransferParams.ReadChunkBudget, 4096u) / block.Try;
        const u32 size = std::min(budget, u32(block.Data.size()) - block.RequestedSize);
        // The system writes into Data until the read ends, so Data must not be resized while
        // Operation is set. RequestedSize moves on at once, but IsRead stays false until Operation
        // is cleared.
        block.Operation =
            m_File.StartAsyncRead(&block.Data[block.RequestedSize], size, block.Offset + block.RequestedSize);
        if (block.Operation)
            block.RequestedSize += size;
        else
            CountReadError(block);
        return;
    }
    if (block.Operation->Status == Pending) return;
    const bool isRead = block.Operation->Status == CSystemFile::AsyncIOData::Done;
    block.Operation = nullptr;
    LastReadTimeOut = Now() + g_NetTransferParams.ReadIdleTimeout;
    if (!isRead) CountReadError(block);
}

void CNetFileTransferUpload::StepTransfer()
{
    if (!MustBeActive) return StopTransfer();
    AddBlock();
    if (CurrentOffset > TotalSize)
        ForceCancel = true;
    else if (CurrentOffset < TotalSize)
        SendData();
    else if (LastSentTime + g_NetTransferParams.FinalAckTimeout < Now())
        Shutdown();
}

// Sends one piece of the file if enough time has passed for its channels. With 20 channels and 100
// ms since the last piece, the allowance is 2000 bytes, unless SendBudget, which the uploads
// share, is smaller.
void CNetFileTransferUpload::SendData()
{
    static const u32 kHeader = CNetFileTransferForm(CNetFileTransferForm::Data).EstimateSize();
    constexpr u32 kLongest = 1000, kSmallBlock = 500;
    if (!Connection) return OnFailure();
    if (Connection->GetStateClass() != CNetConnection::Established || Connection->IsTCPSaturated ||
        Manager.IsEmissionSaturated)
        return;
    // The cap of one second prevents a burst after a long pause.
    const u32 time = std::min(Now() - LastSentTime, kLongest);
    const u32 allowance = std::min(time * NbChannelsUsed, Manager.SendBudget);
    // Waits until the piece is worth its header. With 20 channels the threshold is 10000 bytes or
    // MinSizeTransfer, whichever is smaller, plus the header. This also stops an upload without
    // channels, for which MeasureSendSpeed would divide by zero.
    if (allowance < std::min(NbChannelsUsed * kSmallBlock, Manager.Limits.MinSizeTransfer) + kHeader) return;
    CNetFileTransferForm form(CNetFileTransferForm::Data);
    form.Bytes = TakeData(std::min(allowance - kHeader, Manager.Limits.MaxSizeTransfer));
    if (form.Bytes.empty()) return;
    form.IdDownload = IdDownload;
    form.IdSource = IdSource;
    form.NbChannels = u16(NbChannelsUsed);
    form.DataOffset = CurrentOffset;
    const u32 size = u32(form.Bytes.size());
    if (!Manager.SendToPeer(*PeerRecord, form, Connection.Get())) return OnFailure();
    // Must come before the next two lines, because it needs the old LastSentTime and the old
    // CurrentOffset.
    MeasureSendSpeed(size);
    CurrentOffset += size;
    LastSentTime = PeerRecord->LastDataSentTime = Now();
    ValidityTimeOut = Now() + g_NetTransferParams.UploadValidity;
    // The estimate includes the header and may exceed what is left, so the min keeps the unsigned
    // budget from wrapping.
    Manager.SendBudget -= std::min(Manager.SendBudget, form.EstimateSize());
}

// Returns the next `size` bytes of the file, or fewer at its end, or if the next blocks have not been read from the
// disk yet.
CFastString CNetFileTransferUpload::TakeData(u32 size)
{
    CFastString data;
    while (data.size() < size && !m_Blocks.empty() && m_Blocks.front().IsRead()) {
        const SBlock& block = m_Blocks.front();
        // Position within the block. With CurrentOffset at 524000 and a size of 1000, the first
        // block gives its last 288 bytes from 524000 on, and the second gives 712 from its start.
        const u32 start = CurrentOffset + u32(data.size()) - block.Offset;
        const size_t count = std::min<size_t>(size - data.size(), block.Data.size() - start);
        data.append(reinterpret_cast<const char*>(&block.Data[start]), count);
        // A block that is used in part stays at the front for the next call.
        if (start + count < block.Data.size()) break;
        m_Blocks.pop_front();
    }
    return data;
}

// Gives the speed as a percentage of what the channels allow: 4000 bytes in 200 ms over 20
// channels are 4000 * 100 / 200 / 20 = 100. If no time has passed, 100 is assumed, which avoids a
// division by zero.
void CNetFileTransferUpload::MeasureSendSpeed(u32 size)
{
    const auto rate = [&](u32 bytes, u32 since) {
        return Now() > since ? u32(u64(bytes) * 100 / (Now() - since) / NbChannelsUsed) : 100;
    };
    InstantaneousEfficiency = rate(size, LastSentTime);
    m_BytesSinceAverage += size;
    // The average covers at least one kBlockSize, except at the end of the file, where the rest is
    // measured.
    if (m_BytesSinceAverage < kBlockSize && CurrentOffset + size < TotalSize) return;
    AverageEfficiency = rate(std::exchange(m_BytesSinceAverage, 0), std::exchange(LastDataComplete, Now()));
}
