#include "game/flow/run_result.h"

#include "game/application/local_game.h"
#include "game/application/profiles/local_scores.h"
#include "game/editors/editor.h"
#include "game/flow/quick_save.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/replays/replay_record.h"
#include "system/fids.h"

#include <algorithm>

std::optional<SPlaygroundResult> KeepRunResult(CGameCtnApp& app)
{
    const CGameCtnChallenge* const map = app.GetChallenge();
    const CMwNodRef<CGameCtnChallengeInfo> info = map ? MapInfoCache().FindByUid(map->Identifier.Id) : nullptr;
    const CMwNodRef<CGameCtnGhost> run = FindPlayerBestGhost(app, false);
    if (!IsPlayMode(app.LocalGameKind) || !info || !info->IsRaceMapType() || !run) return {};
    const u32 time = run->Result.RaceTime;
    if (time == SGameCtnGhostRaceResult::kUnknown) return {};

    SPlaygroundResult result{ info, info->BestTime, time, info->Medal, info->Medal };
    CGamePlayerProfileChunk_GameScores* const own = GetOwnScores();
    SGamePlayerMapScore* const record = own ? own->Maps.Get(map->Identifier) : nullptr;
    if (!record) return result;
    if (time < record->BestTime) {
        record->BestTime = time;
        record->Medal = std::max(record->Medal, u32(info->GetMedalForTime(time)));
        record->IsPending = true;
    }
    UpdateChallengeInfoLocalScores(app, *info);
    result.Medal = info->Medal;
    return result;
}

void KeepValidation(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnEditor> editor = app.Editor;
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const bool wasMeant = editor && editor->GetStatus() == EEditorStatus::TestWithParameter;
    const CMwNodRef<CGameCtnGhost> run = FindPlayerBestGhost(app, false);
    if (!wasMeant || !map || !map->IsRaceMapType() || !run) return;
    if (run->Result.RaceTime == SGameCtnGhostRaceResult::kUnknown) return;
    map->SetAuthorResult(run->Result.RaceTime, 0);
    map->ChallengeParameters->RaceValidateGhost = run;
    map->IsModified = true;
    map->IsModifiedSinceValidation = false;
    editor->OnValidationChanged();
}
