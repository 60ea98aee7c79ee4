// How a player's bandwidth is shared out among transfers, in channels of one byte per millisecond.
#include "net/transfer/file_transfer.h"

#include "core/commands/clock.h"

#include <algorithm>

u32 CNetFileTransfer::SChannels::SetLimitAndGetExcess(u32 limit, u32 tolerance, u32 grace)
{
    constexpr u32 kChannel = 1000;
    const u32 now = GetNow(), available = limit / kChannel;
    BandwidthLimit = limit;
    if (available >= Used) {
        FirstShortage = 0;
        ToRestore = std::min(ToRestore, available - Used);
        Left = available - Used - ToRestore;
        return 0;
    }
    Left = ToRestore = 0;
    if (available + tolerance >= Used)
        FirstShortage = 0;
    else if (FirstShortage == 0)
        FirstShortage = std::max(now, 1u);
    else if (now - FirstShortage > grace) {
        FirstShortage = 0;
        return Used - available;
    }
    return 0;
}

void CNetFileTransfer::SetSendBandwidthLimit(u32 limit)
{
    const SNetFileTransferParams& params = g_NetTransferParams;
    if (params.CapBandwidthByRates) limit = std::min(limit, Limits.MaxUploadRateLeft);
    u32 excess = Send.SetLimitAndGetExcess(limit, params.SendChannelTolerance, params.SendShortageGrace);
    if (excess == 0) return;
    excess -= ReclaimSendChannels(excess);
    // Takes channels from the upload whose turn comes last, then from the one before it.
    for (size_t i = Uploads.size(); i-- != 0 && excess != 0;) {
        const u32 taken = std::min(Uploads[i]->NbChannelsUsed, excess);
        if (taken == 0) continue;
        if (taken < Uploads[i]->NbChannelsUsed)
            ReduceSendChannels(*Uploads[i], taken);
        else
            Uploads[i]->StopTransfer();
        excess -= taken;
    }
    Send.Left = Send.ToRestore = 0;
}

void CNetFileTransfer::SetReceiveBandwidthLimit(u32 limit)
{
    const SNetFileTransferParams& params = g_NetTransferParams;
    if (params.CapBandwidthByRates) limit = std::min(limit, Limits.MaxDownloadRateLeft);
    // What the game waits for also comes on the slowest line, which has nothing left for other files.
    constexpr u32 kLeast = 2000; // bytes a second
    const auto isNeeded = [](const auto& each) {
        return each->IsAwaited && each->PriorityLevel < 100 &&
               each->DownloadState == CNetFileTransferDownload::EState::ProcessingSources;
    };
    if (limit < kLeast && std::ranges::any_of(Downloads, isNeeded)) limit = kLeast;
    u32 excess = Receive.SetLimitAndGetExcess(limit, params.ReceiveChannelTolerance, params.ReceiveShortageGrace);
    if (excess == 0) return;
    for (size_t i = Downloads.size(); i-- != 0 && excess != 0;) {
        CNetSource* const source = Downloads[i]->ActiveSource;
        const u32 taken = source ? std::min(source->NbChannelsUsed, excess) : 0;
        if (taken == 0) continue;
        if (taken < source->NbChannelsUsed) {
            ShrinkReceiveChannels(*source, taken);
            source->MustSendUploadAck = source->ForceSending = source->SourceState == CNetSource::EState::Transfer;
        } else
            source->StopTransfer(false);
        excess -= taken;
    }
    Receive.Left = 0;
}

void CNetFileTransfer::AllocateReceiveChannels(CNetSource& source, u32 wanted)
{
    ++NbOfCurrentDls;
    GrowReceiveChannels(source, wanted);
    source.LastNbChannelsUsedProposition = wanted;
}

bool CNetFileTransfer::GrowReceiveChannels(CNetSource& source, u32 wanted)
{
    const u32 held = source.NbChannelsUsed, most = std::min(wanted, Receive.Left + held);
    if (most <= held) return false;
    source.NbChannelsUsed = most;
    Receive.Used += most - held;
    Receive.Left -= most - held;
    source.Download.IsNearFinished = false;
    return true;
}

void CNetFileTransfer::ShrinkReceiveChannels(CNetSource& source, u32 removedCount)
{
    source.NbChannelsUsed -= removedCount;
    Receive.Used -= removedCount;
    Receive.Left += removedCount;
    source.Download.IsNearFinished = false;
}

void CNetFileTransfer::ReleaseReceiveChannels(CNetSource& source)
{
    --NbOfCurrentDls;
    ShrinkReceiveChannels(source, source.NbChannelsUsed);
    source.LastNbChannelsUsedProposition = 0;
}

void CNetFileTransfer::AllocateSendChannels(CNetFileTransferUpload& upload)
{
    ++NbOfCurrentUls;
    upload.StartTime = GetNow();
    upload.NbChannelsUsedValidated = 0;
    GrowSendChannels(upload);
}

void CNetFileTransfer::GrowSendChannels(CNetFileTransferUpload& upload)
{
    // With the channels that are due to a small file, it would take 10 s. What players need for the current map may
    // also use those that nobody else needs, once it runs. Skins may not, because they would fill the lines of players
    // who are racing. Nor may a file whose player has taken fewer channels than were offered: then TimeOut is set.
    const bool mayBorrow = upload.UploadState == CNetFileTransferUpload::EState::Transfer && upload.UrgencyRank == 0 &&
                           upload.TimeOut == 0;
    const u32 ceiling = mayBorrow ? std::max(Limits.MaxChannelPerTransfer, 1u) : upload.GetChannelCeiling();
    const u32 held = upload.NbChannelsUsed, most = std::min(ceiling, held + Send.Left);
    if (most <= held || !IsTimeReached(GetNow(), upload.TimeOut)) return;
    upload.NbChannelsUsed = most;
    Send.Used += most - held;
    Send.Left -= most - held;
}

// Takes back up to `count` channels from uploads that use more than are due to their files, and returns how many. They
// can be used in the next update.
u32 CNetFileTransfer::ReclaimSendChannels(u32 count)
{
    u32 missing = count;
    for (size_t i = Uploads.size(); i-- != 0 && missing != 0;) {
        const u32 held = Uploads[i]->NbChannelsUsed, due = std::min(held, Uploads[i]->GetChannelCeiling());
        const u32 taken = std::min(held - due, missing);
        if (taken != 0) ReduceSendChannels(*Uploads[i], taken);
        missing -= taken;
    }
    return count - missing;
}

void CNetFileTransfer::ReduceSendChannels(CNetFileTransferUpload& upload, u32 removedCount)
{
    upload.NbChannelsUsed -= removedCount;
    upload.NbChannelsUsedValidated = std::min(upload.NbChannelsUsedValidated, upload.NbChannelsUsed);
    Send.Used -= removedCount;
    Send.ToRestore += removedCount;
}

void CNetFileTransfer::ReleaseSendChannels(CNetFileTransferUpload& upload)
{
    --NbOfCurrentUls;
    ReduceSendChannels(upload, upload.NbChannelsUsed);
}

void CNetFileTransfer::OnChannelAnswer(CNetFileTransferUpload& upload, u32 proposed, u32 accepted)
{
    upload.NbChannelsUsedValidated = std::min(accepted, upload.NbChannelsUsed);
    if (accepted >= proposed) return;
    if (proposed == upload.NbChannelsUsed) ReduceSendChannels(upload, upload.NbChannelsUsed - accepted);
    upload.TimeOut = GetNow() + g_NetTransferParams.ChannelCutHold;
}
