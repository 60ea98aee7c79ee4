// Lets the downloads and uploads go on. The game calls Update in each frame, but most of the work is done at most once
// in MinUpdateInterval ms.
#include "net/transfer/file_transfer.h"

#include "core/commands/clock.h"
#include "core/log.h"

#include <algorithm>

using EState = CNetFileTransferDownload::EState;

void CNetFileTransfer::Update()
{
    PumpAsyncIOCompletions();
    if (WriteOnDiskError > g_NetTransferParams.MaxWriteErrors) {
        constexpr u32 kPause = 300'000; // ms; after this time, the disk may have room again
        Log("Nothing can be written to the disk: no more files are fetched from others for some minutes.");
        SetDownloadEnabled(false);
        WriteOnDiskError = 0;
        m_PeerDownloadPauseEnd = GetNow() + kPause;
    } else if (m_PeerDownloadPauseEnd != 0 && IsTimeReached(GetNow(), m_PeerDownloadPauseEnd))
        SetDownloadEnabled(true);
    const u32 now = GetNow(), delta = now - LastUpdateTime;
    if (LastUpdateTime != 0 && delta < g_NetTransferParams.MinUpdateInterval) return;
    const bool isFirst = std::exchange(LastUpdateTime, now) == 0;
    if (isFirst) return;
    UpdateDelta = UpdateDelta == 0 ? delta : (delta + 3 * UpdateDelta) / 4;
    m_SourceMessages = m_QueueAnswers = 0;
    Send.Left += std::exchange(Send.ToRestore, 0);
    for (size_t i = 0; i < IPSources.size();) {
        if (IPSources[i]->IsExpired())
            RemovePeer(*IPSources[i]);
        else
            IPSources[i++]->UpdateConnections();
    }
    UpdateDownloads();
    UpdateUploads();
}

void CNetFileTransfer::UpdateDownloads()
{
    u32 activatedCount = 0, place = 0;
    for (u32 i = 0; i < Downloads.size();) { // callbacks may change the list
        const CMwNodRef<CNetFileTransferDownload> download = Downloads[i];
        if (StepDownload(*download, i, place, &activatedCount)) {
            // Files that nobody can give now take no place, so that others have their turn.
            place += download->HasSourceNow();
            ++i;
        } else
            RemoveDownload(*download);
    }
}

bool CNetFileTransfer::StepDownload(CNetFileTransferDownload& download, u32 index, u32 place, u32* activatedCount)
{
    const SNetFileTransferParams& params = g_NetTransferParams;
    const bool isHopeless = download.DownloadState == EState::WaitingSources &&
                            (IsTimeReached(GetNow(), download.ExpiryTime) || download.Checksum == SSha256());
    if (isHopeless || (index >= params.DownloadDropIndex && download.PriorityLevel >= params.DownloadDropPriority)) {
        download.Cancel();
        return false;
    }
    if (!download.PackDescUpToDateChecked) return download.CheckUpToDate(), true;
    download.WriteStep();
    if (download.DownloadState == EState::FinishingWrites)
        download.FinishWriting();
    else if (download.DownloadState == EState::Done) {
        download.Finalise();
        return false;
    } else if (download.DownloadState < EState::FinishingWrites)
        download.DownloadState =
            download.NbOfEffectiveSources == 0 ? EState::WaitingSources : EState::ProcessingSources;
    if (download.DownloadState != EState::ProcessingSources) return true;

    const bool mayBegin = place < params.DownloadActivationWindow &&
                          *activatedCount < params.DownloadActivationsPerUpdate &&
                          IsTimeReached(GetNow(), download.EarliestActivationTime);
    download.MayTransfer = download.IsActive ? place < params.DownloadActiveWindow : mayBegin;
    if (!download.IsActive && mayBegin) ++*activatedCount;
    download.IsActive |= mayBegin;
    if (download.AcceptUrl) download.UpdateUrlSources();
    if (download.DownloadState == EState::ProcessingSources) download.ProcessSources();
    return true;
}

static constexpr u32 kTurn = 30'000; // in ms: how long an upload keeps its channels while others of the same rank wait

// Returns the key by which uploads are sorted: the first ones are served first. Players of this session go before
// strangers, and what a map needs before skins, because without it nobody can play. Among equals, an upload keeps its
// channels for half a minute, and then gives them up if a player without channels waits. So neither slow lines, nor
// large files, nor players who want a lot at once hold up the others. The priority that a request claims counts last,
// because anybody may claim anything. But a player who takes nothing, perhaps because the program hangs, comes after
// all others for a while.
static auto GetTurn(const CMwNodRef<CNetFileTransferUpload>& upload)
{
    const u32 now = CNetFileTransfer::GetNow();
    const bool isServed = upload->NbChannelsUsed > 0, canBeServed = isServed || upload->IsReadyToStart();
    const bool isUndisturbed = isServed && now - upload->StartTime < kTurn;
    return std::tuple(!canBeServed, now < upload->PeerRecord->DeprioritizedUntil, upload->PeerRecord->IsStranger,
                      upload->UrgencyRank, !isUndisturbed, upload->PeerRecord->LastServedTime, !isServed,
                      upload->PriorityLevel);
}

// If the running uploads leave no room for the next one that waits, takes back the channels that small files use beyond
// their due. If there are none, stops the last of the running uploads in the list. An upload that stands before the
// waiting one is never stopped.
void CNetFileTransfer::PauseLastUploadForNext()
{
    constexpr u32 kChannel = 1000;
    if (CanStartUpload() || Send.BandwidthLimit < kChannel) return;
    const auto end = Uploads.begin() + std::min<size_t>(Uploads.size(), g_NetTransferParams.UploadActivationWindow);
    const auto next = std::find_if(Uploads.begin(), end, [](const auto& upload) { return upload->IsReadyToStart(); });
    if (next == end) return;
    if (NbOfCurrentUls < Limits.MaxUploads && ReclaimSendChannels((*next)->GetChannelCeiling()) != 0) return;
    const auto last = std::find_if(Uploads.rbegin(), std::reverse_iterator(next),
                                   [](const auto& upload) { return upload->NbChannelsUsed > 0; });
    if (last != std::reverse_iterator(next)) (*last)->StopTransfer();
}

void CNetFileTransfer::UpdateUploads()
{
    const SNetFileTransferParams& params = g_NetTransferParams;
    const u32 now = GetNow();
    for (const auto& upload : Uploads) {
        upload->RefreshPriority();
        if (upload->NbChannelsUsed == 0) continue;
        CNetIPSource& peer = *upload->PeerRecord;
        peer.LastServedTime = now;
        if (std::min(now - upload->StartTime, now - peer.LastDataSentTime) >= kTurn)
            peer.DeprioritizedUntil = now + params.PausedTimeout;
    }
    if (!std::ranges::is_sorted(Uploads, {}, GetTurn)) std::ranges::stable_sort(Uploads, {}, GetTurn);
    PauseLastUploadForNext();

    const u32 limit = Send.BandwidthLimit, sent = m_Sent->GetTotal();
    SendBudget = std::max(limit - std::min(limit, sent), u32(u64(limit) * UpdateDelta / 1000));
    u32 activatedCount = 0;
    for (u32 i = 0; i < Uploads.size(); ++i) {
        CNetFileTransferUpload& upload = *Uploads[i];
        bool wantsRefusal = false;
        if (upload.ShouldRemove(i, &wantsRefusal)) {
            if (wantsRefusal) RefuseThroughSession(upload);
            upload.Shutdown();
            continue;
        }
        const bool mayBegin = i < params.UploadActivationWindow && activatedCount < params.UploadActivationsPerUpdate;
        if (!upload.IsActive && !mayBegin) continue;
        activatedCount += !upload.IsActive;
        upload.MustBeActive = !upload.IsActive || i < params.UploadActiveWindow;
        upload.IsActive = true;
        upload.ReadStep();
        upload.Step();
    }
    for (const auto& upload : Uploads) // gives the channels that are left over to running uploads
        if (Send.Left > 0 && upload->UploadState == CNetFileTransferUpload::EState::Transfer) GrowSendChannels(*upload);
    std::erase_if(Uploads,
                  [](const auto& upload) { return upload->UploadState == CNetFileTransferUpload::EState::Done; });
}
