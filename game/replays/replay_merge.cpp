/*
 * Loads replays one after another and gathers their ghosts in the first usable one. That replay
 * supplies the map against which the later ones are compared. A single file takes a shorter way
 * and comes back as it was loaded, with its source noted.
 */
#include "game/replays/replay_merge.h"

#include "game/map/document/challenge.h"
#include "game/replays/replay_record.h"
#include "system/archive_nod.h"
#include "system/packs/author_files.h"
#include "system/packs/pack_manager.h"

// Loads a new copy of a replay, so that a copy that is loaded already stays unchanged.
static SMwNodResult<CGameCtnReplayRecord> LoadReplay(CSystemFid& fid)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const CAuthorFiles files(&fid, false, packs ? packs->FindFilesUsedBy(fid, false) : CAuthorFiles::FContents());
    const auto file = fid.OpenForReading();
    if (!file) return SResult{ u"The file is missing or cannot be read" };
    const SMwNodResult<CMwNod> nod = CSystemArchiveNod::LoadNodFromBuffer(*file);
    if (auto* const replay = NodAs<CGameCtnReplayRecord>(nod.Get())) return replay;
    // An object of another class was loaded without an error, so it needs a reason of its own.
    return SResult{ nod ? u"The file holds something else" : nod.Why };
}

static void AddGhosts(CGameCtnReplayRecord& merged, const CGameCtnReplayRecord& replay, CSystemFid& fid)
{
    for (const auto& ghost : replay.GetGhosts()) {
        merged.Ghosts.push_back(ghost);
        merged.SourceFiles.emplace_back(&fid);
    }
    // The first replay that has end-race clips supplies them for the whole merge, and the same
    // goes for the replay's own clip.
    CMwNodRef<CGameCtnMediaClipGroup>& clips = merged.GetChallenge()->ClipGroupEndRace;
    if (!clips) clips = replay.GetChallenge()->ClipGroupEndRace;
    if (!merged.Clip) merged.Clip = replay.Clip;
}

SMwNodResult<CGameCtnReplayRecord> MergeReplays(std::span<CSystemFid* const> files)
{
    if (files.size() == 1) {
        SMwNodResult<CGameCtnReplayRecord> replay = LoadReplay(*files[0]);
        if (replay) replay->SourceFiles.emplace_back(files[0]);
        return replay;
    }
    CMwNodRef<CGameCtnReplayRecord> merged;
    for (CSystemFid* const fid : files) {
        const CMwNodRef<CGameCtnReplayRecord> replay = LoadReplay(*fid);
        if (!replay || !replay->GetChallenge()) continue;
        // Unlike a file that cannot be loaded, this ends the whole merge, even if other files
        // would fit.
        if (replay->IsValidationReplay()) return SResult{ u"Cannot merge validation replays." };
        if (!merged) {
            merged = replay;
            // The ghosts may exist in the clip alone. GetGhosts looks there just while Ghosts is
            // empty, so without this copy they would drop out of sight as soon as another file
            // added its own.
            if (merged->Ghosts.empty()) {
                const auto ghosts = merged->GetGhosts();
                merged->Ghosts.assign(ghosts.begin(), ghosts.end());
            }
            merged->SourceFiles.emplace_back(fid);
        } else if (CGameCtnChallenge::HasSameLayout(*replay->GetChallenge(), *merged->GetChallenge()))
            AddGhosts(*merged, *replay, *fid);
        else
            return SResult{ u"Selected maps are incompatible." };
    }
    if (!merged) return SResult{ u"Could not load the replay." };
    // Ghosts that were merged from several files lose their inputs.
    if (merged->Ghosts.size() > 1)
        for (const auto& ghost : merged->Ghosts) ghost->Events.Clear();
    // Comes last, so that the clip receives the ghosts of each merged file. Without a clip it does
    // nothing.
    merged->AddGhostsToClip();
    return merged;
}
