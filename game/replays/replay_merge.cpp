#include "game/replays/replay_merge.h"

#include "game/map/cut_scene.h"
#include "game/map/document/challenge.h"
#include "game/replays/replay_record.h"
#include "system/archive_nod.h"
#include "system/packs/author_files.h"
#include "system/packs/pack_manager.h"

// Loads a new copy of a replay, so that a copy that is loaded already stays unchanged.
static CMwNodRef<CGameCtnReplayRecord> LoadReplay(CSystemFid& fid)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const CAuthorFiles files(&fid, false, packs ? packs->FindFilesUsedBy(fid, false) : CAuthorFiles::FContents());
    const auto file = fid.OpenForReading();
    const CMwNodRef<CMwNod> nod = file ? CSystemArchiveNod::LoadNodFromBuffer(*file) : nullptr;
    return NodAs<CGameCtnReplayRecord>(nod.Get());
}

static void AddGhosts(CGameCtnReplayRecord& merged, const CGameCtnReplayRecord& replay, CSystemFid& fid)
{
    for (const auto& ghost : replay.GetGhosts()) {
        merged.Ghosts.push_back(ghost);
        merged.SourceFiles.emplace_back(&fid);
    }
    CMwNodRef<CGameCtnMediaClipGroup>& clips = merged.GetChallenge()->ClipGroupEndRace;
    if (!clips) clips = replay.GetChallenge()->ClipGroupEndRace;
    if (!merged.Clip) merged.Clip = replay.Clip;
}

CMwNodRef<CGameCtnReplayRecord> MergeReplays(std::span<CSystemFid* const> files, CFastStringInt* error)
{
    error->clear();
    const auto fail = [error](std::u16string_view text) {
        *error = text;
        return nullptr;
    };
    CMwNodRef<CGameCtnReplayRecord> merged;
    for (CSystemFid* const fid : files) {
        const CMwNodRef<CGameCtnReplayRecord> replay = LoadReplay(*fid);
        if (!replay || (files.size() > 1 && !replay->GetChallenge())) continue;
        if (files.size() > 1 && replay->IsValidationReplay()) return fail(u"Cannot merge validation replays.");
        if (!merged) {
            merged = replay;
            if (files.size() > 1 && merged->Ghosts.empty()) {
                const auto ghosts = merged->GetGhosts();
                merged->Ghosts.assign(ghosts.begin(), ghosts.end());
            }
            merged->SourceFiles.emplace_back(fid);
        } else if (CGameCtnChallenge::HasSameLayout(*replay->GetChallenge(), *merged->GetChallenge()))
            AddGhosts(*merged, *replay, *fid);
        else
            return fail(u"Selected maps are incompatible.");
    }
    if (!merged) return files.size() > 1 ? fail(u"Could not load the replay.") : nullptr;
    // Ghosts that were merged from several files lose their inputs.
    if (merged->Ghosts.size() > 1 && files.size() > 1)
        for (const auto& ghost : merged->Ghosts) ghost->Events.Clear();
    if (merged->Clip && files.size() > 1) static_cast<CGameMapCutScene*>(merged->Clip.Nod())->AddGhosts(merged->Ghosts);
    return merged;
}
