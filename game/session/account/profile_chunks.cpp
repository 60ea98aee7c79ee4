#include "game/session/account/profile_chunks.h"

#include "core/text/encode.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"
#include "game/online/requests/profile.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/stations.h"
#include "game/session/wait.h"
#include "net/master/download.h"

#include <algorithm>
#include <optional>

namespace {

using FProfile = CMwNodRef<CGamePlayerProfile>;
using FChunk = CMwNodRef<CGamePlayerProfileChunk>;
using FBytes = std::vector<u8>;

// Cancels the download if the routine that waits for it ends first.
struct SRunningDownload {
    ~SRunningDownload()
    {
        if (Server && Download && !Download->Finished) Server->CancelDownload(*Download);
    }
    CMwNodLink<CGameMasterServer> Server;
    CGameMasterServer::FDownload Download;
};

// Returns the content of a download, or nothing if it is damaged. Two 32-bit words stand before the content: 0, and its
// size. The checksum is that of the content alone.
std::optional<FBytes> TakeContent(const CFastString& data, const SProfileChunkInfo& info)
{
    constexpr size_t kFrame = 8;
    if (data.size() < kFrame) return {};
    const std::string_view content = std::string_view(data).substr(kFrame);
    u32 frame[2];
    std::copy_n(data.data(), kFrame, reinterpret_cast<char*>(frame));
    const SSha256 digest = ComputeSha256(content);
    const CFastString checksum = BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() });
    if (frame[0] != 0 || frame[1] != content.size() || !EqualsNoCase(checksum, info.Checksum)) return {};
    return FBytes(content.begin(), content.end());
}

// Keeps the results in `chunk` that were not uploaded yet, because the online copy is about to replace them. The next
// refresh of the profile's stats and scores adds them to that copy.
void KeepUnsent(CGamePlayerProfile& profile, CGamePlayerProfileChunk& chunk)
{
    if (auto* const stats = NodAs<CGamePlayerProfileChunk_ChallengesStats>(&chunk))
        profile.Get<CGamePlayerProfileChunk_GameStats>({}, chunk.GameName)->TakeUnsentStatsFrom(*stats);
    const auto* const scores = NodAs<CGamePlayerProfileChunk_ChallengesScores>(&chunk);
    if (!scores) return;
    std::vector<SGamePlayerMapScore> pending;
    std::ranges::copy_if(scores->Records, std::back_inserter(pending), &SGamePlayerMapScore::IsUnsent);
    profile.Get<CGamePlayerProfileChunk_GameScores>({}, chunk.GameName)->AddPendingRecords(pending);
}

bool ReplaceContent(CGamePlayerProfile& profile, CGamePlayerProfileChunk& chunk, const SProfileChunkInfo& info,
                    const FBytes& bytes)
{
    const FChunk copy(static_cast<CGamePlayerProfileChunk*>(chunk.GetClassInfo().Factory()));
    copy->Buffer = bytes;
    copy->IsOnlineSave = true;
    if (!copy->LoadFromBuffer(false)) return false;
    chunk.LoadIfNeeded();
    // The online copy was uploaded from here, but the answer was lost, and the player may have gone on since.
    if (chunk.IsLoaded && chunk.HasUnansweredUpload(info.Checksum)) {
        chunk.IsSynchronizedFromMS = true;
        NoteChunkStored(chunk, bytes, info.Checksum, info.TimeStamp);
        return true;
    }
    KeepUnsent(profile, chunk);
    chunk.Buffer = bytes;
    chunk.IsOnlineSave = true;
    if (!chunk.LoadFromBuffer(false)) return false;
    chunk.SetFromMasterServer(info.Checksum, info.TimeStamp);
    return true;
}

enum class EFetched { Yes, No, GivenUp }; // GivenUp: no more data came, or the download was cancelled

CMwRoutineOf<EFetched> DownloadProfileChunk(FProfile profile, FChunk chunk, SProfileChunkInfo info,
                                            std::function<bool()> isCancelled)
{
    constexpr u32 kLargest = 16 << 20;
    SRunningDownload running{ CurrentGame().MasterServer.Get(), {} };
    if (running.Server) running.Server->StartGet(&running.Download, info.Url, { .MaxSize = kLargest });
    CStallTimer standstill;
    while (running.Server && running.Download && !running.Download->Finished) {
        u32 done, total;
        running.Download->GetProgress(&done, &total);
        if (standstill.IsOver(done) || (isCancelled && isCancelled())) {
            chunk->IsSynchronizedFromMS = false;
            co_return EFetched::GivenUp;
        }
        co_await NextFrame();
    }
    const bool hasCome = running.Download && running.Download->Finished && running.Download->ErrorCode == 0;
    const std::optional<FBytes> bytes = hasCome ? TakeContent(running.Download->Data, info) : std::nullopt;
    const bool isDone = bytes && ReplaceContent(*profile, *chunk, info, *bytes);
    if (!isDone) chunk->IsSynchronizedFromMS = false; // the online copy is downloaded again next time
    co_return isDone ? EFetched::Yes : EFetched::No;
}

// Returns whether the copy on the master server has to be downloaded. If not, marks the chunk for an upload where that
// is needed.
bool IsOnlineCopyWanted(CGamePlayerProfileChunk& chunk, const SProfileChunkInfo& info)
{
    if (!chunk.IsSynchronizedFromMS) return true;
    if (chunk.TimeStamp < info.TimeStamp) {
        chunk.LoadIfNeeded();
        // Older programs uploaded chunks without NoteUnansweredUpload. If the online copy has the last known checksum
        // of this chunk, it was uploaded from this computer.
        if (EqualsNoCase(chunk.Checksum, info.Checksum)) chunk.NoteUnansweredUpload();
        const bool isOwn = chunk.UpdateChecksum() && EqualsNoCase(chunk.Checksum, info.Checksum);
        // the online copy was uploaded from here, but the server's answer was lost
        if (isOwn) NoteChunkStored(chunk, {}, info.Checksum, info.TimeStamp);
        return !isOwn;
    }
    chunk.IsModified = chunk.TimeStamp > info.TimeStamp || !EqualsNoCase(chunk.Checksum, info.Checksum);
    return false;
}

} // namespace

CMwRoutine SynchronizeProfileChunks(CMwNodRef<CGamePlayerProfile> profile, CFastString gameName,
                                    std::vector<SProfileChunkInfo> online, std::function<bool()> isCancelled)
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    // Without the feature "OnlineProfileChunks" of the master server, nothing is synchronized. Changes stay marked, to
    // be uploaded later.
    if (!server || !server->HasFeature("OnlineProfileChunks")) co_return;
    const auto isInUse = [&] { return profile->GameScores && IsSameGame(profile->GameScores->GameName, gameName); };
    const bool wasInUse = isInUse();
    std::vector<FChunk> onlyHere = profile->CollectChunks(gameName);
    bool isComplete = true, isGivenUp = false;
    for (const SProfileChunkInfo& info : online) {
        const FChunk known(profile->FindChunk(info.ClassId, info.ChunkName, info.GameName));
        if (known) std::erase(onlyHere, known);
        if (info.IsDeleted) {
            if (known) profile->RemoveChunk(*known);
            continue;
        }
        const FChunk chunk(profile->GetChunk(info.ClassId, info.ChunkName, info.GameName));
        if (!chunk) continue;
        // A chunk that was just created does not have the server's values yet.
        if (!known) chunk->IsSynchronizedFromMS = false;
        if (!IsOnlineCopyWanted(*chunk, info)) continue;
        EFetched fetched = EFetched::GivenUp;
        if (isGivenUp)
            chunk->IsSynchronizedFromMS = false; // not fetched now, so the online copy is downloaded next time
        else
            fetched = co_await DownloadProfileChunk(profile, chunk, info, isCancelled);
        isGivenUp |= fetched == EFetched::GivenUp;
        isComplete &= fetched == EFetched::Yes;
    }
    // The master server has no copy of these chunks, so they are marked for an upload.
    for (const FChunk& chunk : onlyHere) chunk->IsSynchronizedFromMS = chunk->IsModified = true;
    // Synchronizing may have replaced, added or removed parts of the profile that belong to the title.
    if (isInUse() || (wasInUse && !profile->GameScores)) profile->BindTitle(gameName);

    CGameDialogs* const dialogs = CurrentGame().IsDedicatedServer ? nullptr : CurrentGame().Dialogs.Get();
    if (!isComplete && dialogs)
        co_await ShowMessage(dialogs,
                             Translated(u"Error: unable to synchronize your profile with the master server.\nYour "
                                        u"profile is not completely up to date.\nFurther modifications of your profile "
                                        u"may not be taken\ninto account for the next launch."));
}

void CleanTitleProfileChunks(CGamePlayerProfile& profile)
{
    constexpr u32 kReplaced = 2;
    using FStations = CGamePlayerProfileChunk_DrovaSphereStations;
    auto* const stations = static_cast<FStations*>(profile.FindChunk(ClassIdOf<FStations>, {}, {}));
    if (!stations) return;
    const auto isGone = [&](CGamePlayerProfileChunk& chunk) {
        if (IsSameGame(chunk.GameName, {})) return false;
        const s32 place = stations->FindStationByTitle(CMwId(chunk.GameName));
        // A title without a station keeps its chunks, because its pack may be installed again.
        if (place == -1) return false;
        const SGameStationDesc& station = *stations->GetStations()[u32(place)];
        if (station.State != kReplaced) return false;
        if (chunk.TitleStationValue == 0) chunk.TitleStationValue = station.Value;
        return chunk.TitleStationValue < station.Value;
    };
    for (const FChunk& chunk : std::vector(profile.GetChunks().begin(), profile.GetChunks().end()))
        if (isGone(*chunk)) profile.RemoveChunk(*chunk);
}
