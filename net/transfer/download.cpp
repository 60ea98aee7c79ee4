#include "net/transfer/download.h"

#include "core/commands/clock.h"
#include "core/gm/gm_random.h"
#include "net/transfer/file_transfer.h"
#include "system/crypto/digest.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CNetFileTransferDownload) = {
    .ClassId = 0x1201C000,
    .Members = {
        VALUE(u32, IdDownload, .Access = kRead, GET(GetIdDownload)),
        FIELD(DownloadState, .Access = kRead, .Values = {"Download_WaitingSources", "Download_ProcessingSources",
            "Download_ProcessingSources", "Download_OnTermination", "Download_Done"}),
        NODE(PackDesc, CSystemPackDesc, .Access = kRead),
        VALUE(u32, PriorityLevel, .Access = kRead, GET(GetPriorityLevel)),
        VALUE(u32, PriorityFlags, .Access = kRead, GET(GetPriorityFlags)),
        NODE(Sources, CNetSource, .Access = kRead),
        FIELD(NbOfEffectiveSources, .Access = kRead),
        NODE(ActiveSource, CNetSource, .Access = kRead),
        NODE(UrlSources, CNetURLSource, .Access = kRead),
        NODE(ActiveUrlSource, CNetURLSource, .Access = kRead),
        FIELD(Url, .Access = kRead),
        FIELD(LastUrlUsed, .Access = kRead),
        FIELD(AcceptP2P, .Access = kRead),
        FIELD(AcceptUrl, .Access = kRead),
        FIELD(SkipServerSource, .Access = kRead),
        FIELD(IsNearFinished, .Access = kRead),
        FIELD(TempFileName, .Access = kRead),
        FIELD(LastWriteTimeout, .Access = kRead),
        NODE(PackDescUpToDateCheck, CNetMasterServerUptoDateCheck, .Access = kRead),
        FIELD(PackDescUpToDateChecked, .Access = kRead),
        FIELD(LastDataMsgTime, .Access = kRead),
        FIELD(LastDataReception, .Access = kRead),
        FIELD(LastDataWrite, .Access = kRead),
        FIELD(SendEfficiency, .Access = kRead),
        FIELD(InstantaneousEfficiency, .Access = kRead),
        FIELD(AverageEfficiency, .Access = kRead),
    },
};

using EState = CNetFileTransferDownload::EState;

static u32 Now() { return CNetFileTransfer::GetNow(); }

CNetFileTransferDownload::CNetFileTransferDownload(CNetFileTransfer& manager, CSystemPackDesc& packDesc, u16 id)
    : CNetFileTransferNod(manager), IdDownload(id), PackDesc(&packDesc),
      SkipServerSource(g_NetTransferParams.DefaultSkipServerSource), m_SearchPauseStart(Now())
{
}

CNetFileTransferDownload::~CNetFileTransferDownload() { DiscardTempFile(); }

// Returns a random id, so that other players cannot guess it and answer instead of the one who is asked.
u16 CNetFileTransferDownload::NextSourceId() const
{
    u16 id = 0;
    RandomBytes({ reinterpret_cast<u8*>(&id), sizeof id });
    return CNetFileTransfer::NextId(&id, [this](u16 used) { return FindSource(used); });
}

CNetSource* CNetFileTransferDownload::FindSource(u16 id) const
{
    const auto found = std::ranges::find_if(Sources, [=](const auto& each) { return each && each->IdSource == id; });
    return found == Sources.end() ? nullptr : found->Get();
}

void CNetFileTransferDownload::AddSource(CNetIPSource& peer)
{
    if (DownloadState == EState::Done || m_CorruptPeers.contains(peer.P2PKey) || !m_Peers.insert(&peer).second) return;
    CNetSource& source = *Sources.emplace_back(new CNetSource(*this, peer));
    if (DownloadState >= EState::FinishingWrites) source.End();
    ++NbOfEffectiveSources;
    if (peer.IsServer) IsRefusedByServer = false; // this server may now give the file, even if one has refused before
    if (!IsAwaited && !peer.IsServer &&
        Manager.GetKindPriority(*PackDesc) > g_NetTransferParams.SkipServerPriorityThreshold)
        SkipServerSource = g_NetTransferParams.DefaultSkipServerSource;
    if (DownloadState == EState::WaitingSources) DownloadState = EState::ProcessingSources;
}

// Returns whether players may be asked for the file itself. Downloads can be switched off after this one was made; then
// players are only asked for web addresses.
bool CNetFileTransferDownload::MayUsePeers() const { return AcceptP2P && Manager.IsDownloadEnabled(); }

// Adds the players who can be asked, and shuffles all sources, so that not everybody asks the same player first.
void CNetFileTransferDownload::AddSourcesFromPeers(std::span<const CMwNodRef<CNetIPSource>> peers)
{
    for (const CMwNodRef<CNetIPSource>& peer : peers)
        if ((peer->IsReachableDirectly() || peer->IsReachableThroughSession()) &&
            (AcceptUrl || (peer->IsUploadEnabled && peer->CanEitherSideConnect())))
            AddSource(*peer);
    for (size_t left = Sources.size(); left > 1; --left)
        std::swap(Sources[size_t(GmRandInt(0, s32(left) - 1))], Sources[left - 1]);
}

// The pauses between searches grow, because a file that no player has will most likely never come.
bool CNetFileTransferDownload::RenewSearchPauseIfOver()
{
    const bool isWanted = DownloadState <= EState::ProcessingSources && Checksum != SSha256();
    if (!isWanted || ActiveSource || ActiveUrlSource || Now() - m_SearchPauseStart < m_SearchPause) return false;
    m_SearchPause *= 2;
    m_SearchPauseStart = Now();
    return AcceptP2P || AcceptUrl;
}

void CNetFileTransferDownload::AddUrlSource(const CFastString& url, bool isFromPeer)
{
    constexpr u32 kPause = 120'000;
    const auto known = std::ranges::find_if(UrlSources, [&](const auto& each) { return EqualsNoCase(each->Url, url); });
    if (DownloadState == EState::Done) return;
    // An address that has failed is tried again after a pause, unless it gave a wrong file. A player who names a known
    // address causes no new try.
    if (known != UrlSources.end()) {
        if (isFromPeer || (*known)->GivesWrongFile || (*known)->URLSourceState != CNetURLSource::EState::Done) return;
        UrlSources.erase(known);
        m_UrlRestartTime = Now() + kPause;
    }
    UrlSources.emplace_back(new CNetURLSource(*this, url, isFromPeer));
    ++NbOfEffectiveSources;
    if (DownloadState == EState::WaitingSources) DownloadState = EState::ProcessingSources;
}

void CNetFileTransferDownload::OnSourceLost(bool cancelWaitingUploadsIfLast)
{
    if (--NbOfEffectiveSources == 0 && cancelWaitingUploadsIfLast) Manager.ReleaseDownloadPackLink(*this);
}

void CNetFileTransferDownload::RemoveSource(CNetSource& source, bool cancelWaitingUploadsIfLast)
{
    if (ActiveSource == &source) source.StopTransfer(false); // otherwise the player would go on sending the file
    source.End();
    m_Peers.erase(source.PeerRecord.Get());
    if (std::exchange(source.OwnsFile, false)) OnSourceLost(cancelWaitingUploadsIfLast);
}

void CNetFileTransferDownload::RemovePeerSources()
{
    for (const CMwNodRef<CNetSource>& source : Sources) RemoveSource(*source, false);
    Sources.clear();
}

void CNetFileTransferDownload::RemoveUrlSources()
{
    for (const CMwNodRef<CNetURLSource>& source : UrlSources) source->End(false);
    UrlSources.clear();
}

void CNetFileTransferDownload::ProcessSources()
{
    constexpr u32 kRest = 1000; // ms between the steps of downloads that wait for their turn: very many may wait
    // In ms. After this time, the server is asked even if other players have not answered yet: they may be silent for
    // minutes.
    constexpr u32 kPatience = 10'000;
    if (!MayTransfer && !IsTimeReached(Now(), m_RestTime)) return;
    u32 untested = 0;
    bool hasSkipped = false, hasStepped = false;
    for (size_t i = 0; i < Sources.size(); ++i) {
        CNetSource& source = *Sources[i];
        if (source.IsUseless()) {
            RemoveSource(source, true);
            Sources[i] = nullptr;
            continue;
        }
        if (SkipServerSource && source.PeerRecord->IsServer) {
            hasSkipped = true;
            continue;
        }
        if (source.TestedAtLeastOnce || source.PeerRecord->IsServer ||
            untested++ < g_NetTransferParams.MaxUntestedSourcesPerUpdate)
            hasStepped |= source.TryStep();
    }
    std::erase(Sources, CMwNodRef<CNetSource>());
    const bool areOthersAsked = untested == 0 || IsTimeReached(Now(), EarliestActivationTime + kPatience);
    if (hasSkipped && areOthersAsked && !Manager.WaitForDownload) SkipServerSource = false;
    if (hasStepped || MayTransfer) return;
    IsActive = false;
    m_RestTime = Now() + kRest;
}

CNetURLSource* CNetFileTransferDownload::FindNextUrlSource() const
{
    const auto first = std::ranges::find_if(
        UrlSources, [](const auto& each) { return each->URLSourceState != CNetURLSource::EState::Done; });
    return first == UrlSources.end() ? nullptr : first->Get();
}

void CNetFileTransferDownload::UpdateUrlSources()
{
    const CMwNodRef<CNetURLSource> source = FindNextUrlSource();
    if (source && (MayTransfer || source->URLSourceState == CNetURLSource::EState::Transfer)) source->Step();
}

// Requests the file from the players who have named a web address, because they may have the file, too. Does nothing
// while a web address is left to try.
void CNetFileTransferDownload::AskPeersIfNoUrlIsLeft()
{
    if (FindNextUrlSource()) return;
    for (const CMwNodRef<CNetSource>& source : Sources)
        if (source->HasReceivedUrl) source->AskAgain();
}

bool CNetFileTransferDownload::CanStartUrlSource(const CNetURLSource& source) const
{
    if (!IsTimeReached(Now(), m_UrlRestartTime) || ActiveSource || ActiveUrlSource || Manager.Receive.Left == 0)
        return false;
    // Counts only the files that come from the same web server, so that a silent one does not hold up the others.
    const auto isAhead = [&](const auto& each) {
        return each->ActiveUrlSource && each->MayTransfer && each->PriorityLevel <= PriorityLevel &&
               EqualsNoCase(each->ActiveUrlSource->Server, source.Server);
    };
    return std::ranges::count_if(Manager.Downloads, isAhead) < g_NetTransferParams.UrlDownloadsAhead;
}

void CNetFileTransferDownload::GetProgress(u32* done, u32* total) const
{
    *done = CurrentOffset;
    *total = TotalSize;
    if (ActiveUrlSource && ActiveUrlSource->MasterServerDownload) {
        u32 received = 0, whole = 0;
        ActiveUrlSource->MasterServerDownload->GetProgress(&received, &whole);
        *done = std::max(*done, received);
        if (*total == 0) *total = whole;
    } else if (ActiveSource)
        *done += ActiveSource->GetBufferedSize();
    if (*total != 0) *done = std::min(*done, *total); // a web server need not tell the size
}

bool CNetFileTransferDownload::IsPromisedByServer() const
{
    // A server with the slowest line promises files, too, but never has anything left for them.
    const auto isPromise = [](const auto& source) {
        const CNetIPSource& peer = *source->PeerRecord;
        return peer.IsServer && peer.UploadRate >= g_NetTransferParams.UploadRateThreshold &&
               source->SourceState == CNetSource::EState::OnQueue && source->IdUpload != 0;
    };
    return IsActive && std::ranges::any_of(Sources, isPromise);
}

bool CNetFileTransferDownload::ShouldAcceptOffer(const CNetIPSource& giver, u32 channels) const
{
    // In ms. If the whole file has to come from one player, the offers of others are refused until the player who has
    // begun has been silent for this long. The time is long, because that player has to serve others, too.
    constexpr u32 kPatience = 600'000;
    const u32 left = Manager.Receive.Left;
    if (!IsActive || !MayTransfer || !MayUsePeers() || channels == 0 || left == 0) return false;
    if (Now() < giver.OffersRefusedUntil) return false;
    const bool wouldStartAnew = m_WantsOneGiver && CurrentOffset != 0 && m_LatestGiver.Get() != &giver;
    if (wouldStartAnew && m_Peers.contains(m_LatestGiver.Get()) && Now() - LastDataReception < kPatience) return false;
    u32 done, total;
    GetProgress(&done, &total);
    const CNetMasterServerDownload* const web = ActiveUrlSource ? ActiveUrlSource->MasterServerDownload.Get() : nullptr;
    if (web && Manager.MasterServer) {
        // in ms; a web download that has run for a shorter time is not judged by its speed yet
        constexpr u32 kTrial = 30'000;
        const u32 time = ActiveUrlSource->GetTransferTime();
        const s32 rank = Manager.MasterServer->GetWaitingRank(*web, 2000);
        const bool isNext = rank != -1 && u32(rank) < g_NetTransferParams.UrlQueuePositionLimit;
        if (web->IsRunning() ? time < kTrial : isNext) return false;
        u32 received = 0, size = 0;
        web->GetProgress(&received, &size);
        // If the web server does not tell the size of the file, nobody knows how long the rest will take. The speeds
        // are then compared: a channel carries one byte per ms.
        if (total == 0 && web->IsRunning() && received / time >= std::min(left, channels)) return false;
        const float webTime = float(total - done) / float(std::max(done, 1u)) * float(time);
        if (time > 0 && done > 0 && total != 0 &&
            float(total / std::min(left, channels)) > webTime * g_NetTransferParams.UrlTimeFactor)
            return false;
    }
    if (!ActiveSource) return Manager.CanStartDownload();
    // A running transfer that has channels is given up only for one that would end much earlier.
    const u64 held = ActiveSource->NbChannelsUsed, rest = total - done;
    if (channels <= held) return false;
    return held == 0 ||
           rest / std::min<u64>(left + held, channels) + g_NetTransferParams.NearFinishedTime < rest / held;
}

void CNetFileTransferDownload::BeginTransfer(CNetSource& source, const CNetFileTransferForm& offer)
{
    if (ActiveSource) ActiveSource->StopTransfer(false);
    if (ActiveUrlSource) ActiveUrlSource->CancelForNow();
    Manager.AllocateReceiveChannels(source, offer.NbChannels);
    ActiveSource = &source;
    IsNearFinished = source.InterruptTransfer = false;
    LastDataMsgTime = offer.TimeStamp;
    LastDataReception = LastDataWrite = Now();
    SendEfficiency = InstantaneousEfficiency = AverageEfficiency = 0;

    const bool isOtherFile = !LastUrlUsed.empty() || (TotalSize != 0 && TotalSize != offer.TotalSize);
    const bool isOtherGiver = CurrentOffset != 0 && m_LatestGiver != source.PeerRecord;
    if (isOtherFile || (isOtherGiver && m_WantsOneGiver))
        DiscardTempFile();
    else
        m_HasSeveralGivers |= isOtherGiver;
    m_LatestGiver = source.PeerRecord;
    TotalSize = offer.TotalSize;
    LastUrlUsed.clear();
}

void CNetFileTransferDownload::EndTransfer()
{
    ActiveSource = nullptr;
    IsNearFinished = false;
    m_UrlRestartTime = Now() + g_NetTransferParams.UrlRestartDelay;
}

// Gives the file the name that a peer tells, if it has no name yet. The name of a light map is refused, because the
// content of files with such names is not checked.
void CNetFileTransferDownload::SetNameIfEmpty(const CFastStringInt& name)
{
    if (Name.empty() && !IsLightMapName(name)) Name = PathSanitize(name, kPathSeparators | kPathQuestion);
}

bool CNetFileTransferDownload::IsNearlyFinished()
{
    if (DownloadState != EState::ProcessingSources) return DownloadState > EState::ProcessingSources;
    if (ActiveSource && ActiveSource->SourceState == CNetSource::EState::Transfer && ActiveSource->NbChannelsUsed > 0) {
        u32 done, total;
        GetProgress(&done, &total);
        IsNearFinished |= (total - done) / ActiveSource->NbChannelsUsed < g_NetTransferParams.NearFinishedTime;
    }
    return IsNearFinished;
}

void CNetFileTransferDownload::ApplyPriorityLevel(u8 level)
{
    PriorityLevel = level;
    m_RestTime = 0;
    if (ActiveUrlSource) ActiveUrlSource->UpdatePriority();
    for (const CMwNodRef<CNetSource>& source : Sources) source->AskAgain();
}

void CNetFileTransferDownload::CheckUpToDate()
{
    if (!PackDescUpToDateCheck) {
        CNetMasterServer* const master = Manager.MasterServer.Get();
        if (master &&
            master->CheckPackUpToDate(
                &PackDescUpToDateCheck, *PackDesc,
                { .Priority = GetUrlPriority(), .AllowRedirect = true, .Restrictions = GetUrlRestrictions(true) }))
            return;
    } else if (!PackDescUpToDateCheck->Finished)
        return;
    const CMwNodRef<CNetMasterServerUptoDateCheck> check = std::exchange(PackDescUpToDateCheck, nullptr);
    PackDescUpToDateChecked = true;
    if (check && check->ErrorCode == 0 && !check->UpToDate) return;
    PackDesc->IsValid = true; // the file on this computer is still the newest, or this cannot be found out
    DownloadState = EState::Done;
}

SWebRestrictions CNetFileTransferDownload::GetUrlRestrictions(bool isPackDescUrl) const
{
    return GetUntrustedUrlRestrictions((isPackDescUrl && PackDesc->MayUrlBeInPrivateNetwork) ||
                                       Manager.HasJoinedLanServer());
}

void CNetFileTransferDownload::QueueWrite(CFastString data)
{
    const u32 offset = CurrentOffset;
    CurrentOffset += u32(data.size());
    m_Digest.Add(data);
    m_Writes.push_back({ std::move(data), offset });
}

void CNetFileTransferDownload::StartOverAfterWriteError()
{
    ++Manager.WriteOnDiskError;
    // The download begins anew. A running web request is cancelled, because it would only bring the rest of the file.
    if (ActiveUrlSource) ActiveUrlSource->CancelForNow();
    // The source is stopped first, because it then hands over the bytes that it still holds. These must go, too.
    if (ActiveSource) ActiveSource->StopTransfer(false);
    DiscardTempFile();
    constexpr u32 kPause = 300'000; // ms; after this time, the disk may have room for the whole file
    IsActive = false;
    EarliestActivationTime = Now() + kPause;
}

bool CNetFileTransferDownload::OpenTempFile()
{
    if (m_File.IsOpen()) return true;
    if (TempFileName.empty() && Manager.DiskCacheDir)
        TempFileName = CreateTempFileName(Manager.DiskCacheDir->GetFullDirName(), "p2p");
    return !TempFileName.empty() && m_File.Open(TempFileName, CSystemFile::Appends);
}

void CNetFileTransferDownload::WriteStep()
{
    using enum CSystemFile::AsyncIOData::EStatus;
    if (m_Writes.empty()) {
        if (m_File.IsOpen() && IsTimeReached(Now(), LastWriteTimeout)) m_File.Close();
        return;
    }
    if (!OpenTempFile()) {
        ++Manager.WriteOnDiskError;
        return;
    }
    SWrite& write = m_Writes.front();
    if (!write.Operation) {
        const u32 budget = std::max(g_NetTransferParams.WriteChunkBudget, 4096u) / write.Try;
        const u32 size = std::min<u32>(budget, u32(write.Data.size()) - write.IssuedSize);
        write.Operation =
            m_File.StartAsyncWrite(write.Data.data() + write.IssuedSize, size, write.Offset + write.IssuedSize);
        if (write.Operation)
            write.IssuedSize += size;
        else if (++write.Try > g_NetTransferParams.MaxWriteTries)
            StartOverAfterWriteError();
        return;
    }
    if (write.Operation->Status == Pending) return;
    LastWriteTimeout = Now() + g_NetTransferParams.WriteIdleTimeout;
    if (write.Operation->Status != Done) return StartOverAfterWriteError();
    write.Operation = nullptr;
    Manager.WriteOnDiskError = 0;
    if (write.IssuedSize == write.Data.size()) m_Writes.pop_front();
}

void CNetFileTransferDownload::DiscardTempFile()
{
    m_Writes.clear();
    m_File.Close();
    if (!TempFileName.empty()) DeleteFileForced(std::exchange(TempFileName, {}), true);
    CurrentOffset = 0;
    m_Digest.Finish(); // begins anew
    m_LatestGiver = nullptr;
    m_HasSeveralGivers = false;
}

void CNetFileTransferDownload::OnDataComplete()
{
    for (const CMwNodRef<CNetSource>& source : Sources) source->End();
    DownloadState = EState::FinishingWrites;
}

void CNetFileTransferDownload::Restart()
{
    DiscardTempFile();
    for (const CMwNodRef<CNetSource>& source : Sources) source->Restart();
    DownloadState = EState::ProcessingSources;
    if (NbOfEffectiveSources == 0) Manager.ReleaseDownloadPackLink(*this);
}

void CNetFileTransferDownload::FinishWriting()
{
    if (!m_File.IsOpen()) return Restart();
    if (!m_Writes.empty()) return;
    const bool isWhole = m_File.GetSize() == TotalSize;
    if (!m_File.Close() || !isWhole) return Restart();
    DownloadState = EState::OnTermination;
    Manager.OnDownloadReady(*this);
}

bool CNetFileTransferDownload::VerifyTempFile()
{
    // the checksum of a light map is not computed from the bytes of its file
    if (IsLightMapName(PackDesc->Name)) return true;
    const SSha256 checksum = m_Digest.Finish();
    if (Checksum != SSha256()) return checksum == Checksum;
    Checksum = checksum; // without a checksum, any file is taken: the web address may have a newer one than `PackDesc`
    return true;
}

// Returns where to store the file, or null if there is no place for it.
CSystemFid* CNetFileTransferDownload::FindPlace()
{
    CSystemFids* const cache = Manager.DiskCacheDir.Get();
    CSystemFids* const own = PackDesc->Name.empty() ? nullptr : PackDesc->Folder.Get();
    if (own && own != cache) {
        CSystemFid* const fid = own->GetOrCreateFidByPath(PathGetFileName(PackDesc->Name));
        const bool isFree =
            fid && (!fid->Exists() || fid == PackDesc->GetFid() || ComputeFidChecksum(*fid) == Checksum);
        if (isFree) return fid; // otherwise the user has a different file of this name there
    }
    return cache ? cache->GetOrCreateFidByPath(CSystemPackManager::MakeCacheFileName(Name, Checksum)) : nullptr;
}

void CNetFileTransferDownload::VerifyAndStore()
{
    const bool isRight = VerifyTempFile();
    CSystemFid* const place = isRight ? FindPlace() : nullptr;
    if (place && MoveFileEnsuringFolder(TempFileName, place->GetFullFileName())) {
        TempFileName.clear();
        File = place;
        DownloadState = EState::Done;
        if (Manager.PackManager) Manager.PackManager->AddToCacheSize(*File);
        return;
    }
    if (isRight) return Cancel(); // the file is right, but cannot be stored: it would be downloaded again and again
    if (!m_HasSeveralGivers && m_LatestGiver) {
        m_CorruptPeers.insert(m_LatestGiver->P2PKey);
        for (const CMwNodRef<CNetSource>& source : Sources) source->ForceCancel |= source->PeerRecord == m_LatestGiver;
    }
    m_WantsOneGiver = true;
    for (const CMwNodRef<CNetURLSource>& source : UrlSources)
        source->GivesWrongFile |= EqualsNoCase(source->Url, LastUrlUsed);
    Restart();
}

void CNetFileTransferDownload::Finalise()
{
    RemoveUrlSources();
    RemovePeerSources();
    if (!File) return;
    if (PackDesc->Name.empty()) PackDesc->SetName(Name);
    // The download may have replaced the file that PackDesc had. What was loaded from that file is then out of date.
    if (PackDesc->GetFid() == File.Get()) {
        PackDesc->SetFid(nullptr);
        File->SetLoader(nullptr);
    }
    PackDesc->SetFid(File.Get());
    if (Checksum != SSha256() && PackDesc->Checksum != Checksum) {
        Manager.CancelUploadsOf(PackDesc->Checksum);
        PackDesc->SetChecksum(Checksum);
    }
    PackDesc->IsValid = true;
    if (!Url.empty() && !PackDesc->IsUrlForChecksum) {
        if (!PackDesc->LocatorFid) PackDesc->WriteLocator(Url);
        PackDesc->SetUrl(Url);
    }
    if (PriorityLevel < 200) PackDesc->MarkUsed();
}

void CNetFileTransferDownload::Cancel()
{
    RemoveUrlSources();
    RemovePeerSources();
    const CMwNodRef<CNetMasterServerUptoDateCheck> check = std::exchange(PackDescUpToDateCheck, nullptr);
    if (check && Manager.MasterServer) Manager.MasterServer->CancelCheck(*check);
    DiscardTempFile();
    PackDesc->IsValid = true; // the file that PackDesc already has, if any, stays in use
    DownloadState = EState::Done;
}

// Returns the speed in percent of what the channels allow.
static u32 EfficiencyOf(u32 size, u32 from, u32 to, u32 channels)
{
    return to > from ? u32(u64(size) * 100 / (to - from) / channels) : 100;
}

void CNetFileTransferDownload::MeasureBlockSpeed(u32 size, u32 timeStamp)
{
    const u32 channels = ActiveSource ? ActiveSource->NbChannelsUsed : 0;
    if (channels == 0) return;
    SendEfficiency = EfficiencyOf(size, std::exchange(LastDataMsgTime, timeStamp), timeStamp, channels);
    InstantaneousEfficiency = EfficiencyOf(size, std::exchange(LastDataReception, Now()), Now(), channels);
}

void CNetFileTransferDownload::MeasureAverageSpeed(u32 size)
{
    const u32 channels = ActiveSource ? ActiveSource->NbChannelsUsed : 0;
    if (channels != 0) AverageEfficiency = EfficiencyOf(size, std::exchange(LastDataWrite, Now()), Now(), channels);
}
