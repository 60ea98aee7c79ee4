#pragma once

#include "net/transfer/source.h"
#include "net/transfer/transfer_nod.h"
#include "net/transfer/url_source.h"
#include "system/crypto/sha256.h"
#include "system/packs/pack_desc.h"

#include <deque>
#include <unordered_set>

// The download of a shared file. It comes from one player or one web address at a time, into a temporary file, which
// moves to its place once it has been checked.
class CNetFileTransferDownload : public CNetFileTransferNod {
    MW_CLASS(CNetFileTransferDownload, CNetFileTransferNod)

    enum class EState : u32 {
        WaitingSources,
        ProcessingSources,
        FinishingWrites,
        OnTermination, // complete; StoreTerminatedDownloads is still to check the file
        Done,
    };

    CNetFileTransferDownload(CNetFileTransfer& manager, CSystemPackDesc& packDesc, u16 id);
    ~CNetFileTransferDownload() override;

    void AddSource(CNetIPSource& peer);
    void AddSourcesFromPeers(std::span<const CMwNodRef<CNetIPSource>> peers);
    // Returns true if it is time to ask players again who did not have the file, because they may have it by now. If
    // so, the next pause begins, which is twice as long.
    bool RenewSearchPauseIfOver();
    void AddUrlSource(const CFastString& url, bool isFromPeer = false);
    void RemovePeerSources();
    void RemoveUrlSources();
    // Returns whether players can be asked for the file, or a web address sends it.
    bool HasSourceNow() const
    {
        return DownloadState != EState::WaitingSources && (!Sources.empty() || ActiveUrlSource);
    }
    CNetSource* FindSource(u16 id) const;
    u16 NextSourceId() const;

    void CheckUpToDate();
    void WriteStep();
    void ProcessSources();
    CNetURLSource* FindNextUrlSource() const;
    void UpdateUrlSources();
    // Requests the file from the players who have named a web address, if no such address is left to try.
    void AskPeersIfNoUrlIsLeft();
    void FinishWriting();
    void VerifyAndStore();
    void Finalise();
    void Cancel();

    bool IsNearlyFinished();
    void ApplyPriorityLevel(u8 level);
    u32 GetUrlPriority() const { return PriorityLevel + 2000; } // most other web requests of the game go first
    // `isPackDescUrl`: whether the address is PackDesc->Url, not one that another player has named
    SWebRestrictions GetUrlRestrictions(bool isPackDescUrl) const;
    void GetProgress(u32* done, u32* total) const;
    bool IsPromisedByServer() const; // the server has the file, and lets this player wait for a turn

    // Functions that the sources call:
    bool CanStartUrlSource(const CNetURLSource& source) const;
    bool MayUsePeers() const;
    bool ShouldAcceptOffer(const CNetIPSource& giver, u32 channels) const;
    void BeginTransfer(CNetSource& source, const CNetFileTransferForm& offer);
    void EndTransfer();
    // Gives the file the name that a peer tells, if it has no name yet. Refuses names of light maps.
    void SetNameIfEmpty(const CFastStringInt& name);
    void OnSourceLost(bool cancelWaitingUploadsIfLast);
    void QueueWrite(CFastString data);
    void DiscardTempFile();
    void OnDataComplete();
    void MeasureBlockSpeed(u32 size, u32 timeStamp);
    void MeasureAverageSpeed(u32 size);

    const u16 IdDownload;
    EState DownloadState = EState::WaitingSources;
    CMwNodRef<CSystemPackDesc> PackDesc; // never null
    u8 PriorityLevel = 0;                // downloads with a smaller level go first
    enum EPriorityFlag : u8 { kWasUrgent = 2, kWasNormal = 4 };
    u8 PriorityFlags = 0;
    CFastBuffer<CMwNodRef<CNetSource>> Sources;
    u32 NbOfEffectiveSources = 0; // how many sources may still have the whole file
    CNetSource* ActiveSource = nullptr;
    CFastBuffer<CMwNodRef<CNetURLSource>> UrlSources;
    CNetURLSource* ActiveUrlSource = nullptr;
    CFastString Url;         // the web address that has given a whole file, unless another player named it
    CFastString LastUrlUsed; // web address whose bytes the temporary file holds
    bool AcceptP2P = true, AcceptUrl = true;
    bool SkipServerSource;  // while true, the server is not asked for the file, because the other players come first
    bool IsAwaited = false; // the game cannot go on without the file, so the server is asked at once
    bool IsRefusedByServer = false; // the server has refused to give the file
    bool IsNearFinished = false;
    bool PackDescUpToDateChecked = true;
    bool IsActive = false, MayTransfer = false;
    u32 ExpiryTime = 0, EarliestActivationTime = 0;

private:
    struct SWrite {
        CFastString Data;
        u32 Offset;
        u32 IssuedSize = 0, Try = 1;
        std::unique_ptr<CSystemFile::AsyncIOData> Operation = nullptr;
    };
    bool OpenTempFile();
    void StartOverAfterWriteError();
    void RemoveSource(CNetSource& source, bool cancelWaitingUploadsIfLast);
    bool VerifyTempFile();
    CSystemFid* FindPlace();
    void Restart();
    u32 GetIdDownload() const { return IdDownload; }
    u32 GetPriorityLevel() const { return PriorityLevel; }
    u32 GetPriorityFlags() const { return PriorityFlags; }

    CFastStringInt TempFileName;
    u32 LastWriteTimeout = 0;
    CMwNodRef<CNetMasterServerUptoDateCheck> PackDescUpToDateCheck;
    u32 LastDataMsgTime = 0, LastDataReception = 0, LastDataWrite = 0;
    u32 SendEfficiency = 0, InstantaneousEfficiency = 0, AverageEfficiency = 0;
    std::deque<SWrite> m_Writes;
    CSha256 m_Digest; // of the bytes up to CurrentOffset: reading a whole file again would stop the picture
    std::unordered_set<const CNetIPSource*> m_Peers; // the players who have an entry in `Sources`
    u32 m_UrlRestartTime = 0, m_RestTime = 0;
    // The pause in ms until players who did not have the file may be asked again, and when it began. Each pause is
    // twice as long as the one before.
    u32 m_SearchPause = 30'000, m_SearchPauseStart;

    // The player who has sent the latest bytes of the temporary file. After a wrong file, one player must give a whole
    // one, because otherwise nobody knows whose part was bad.
    CMwNodRef<CNetIPSource> m_LatestGiver;
    bool m_HasSeveralGivers = false, m_WantsOneGiver = false;
    std::unordered_set<u32> m_CorruptPeers; // keys of the players who have given a wrong file
};
