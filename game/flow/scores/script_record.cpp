/*
 * Raises the medal that the profile keeps for the current map when a mode's script awards a better
 * one to the local player, then refreshes the map's entry in the lists.
 */
#include "game/flow/scores/script_record.h"

#include "game/application/ctn_app.h"
#include "game/application/maps/running_map.h"
#include "game/application/profiles/local_scores.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/profile.h"
#include "game/session/mode_script/score.h"
#include "system/fids.h"

void StoreScriptMedal(const CGameCtnApp& app, const CGamePlaygroundScript::SSoloRecord& record)
{
    const CGameCtnChallenge* const map = app.GetChallenge();
    CGamePlayerProfile* const player = app.Game.Profile.Get();
    CGamePlayerProfileChunk_GameScores* const own = player ? player->GameScores.Get() : nullptr;
    // A record without a user belongs to nobody and is ignored, even if there is no local player
    // either.
    const bool isOwn = record.Score->User && record.Score->User.Get() == app.Game.LocalPlayer.Get();
    if (!map || !own || !isOwn || !IsPlayMode(app.LocalGame.Kind) || app.GetRunningMap()->AreModelsMissing) return;
    SGamePlayerMapScore* const known = own->Maps.Get(map->Identifier);
    // Medals are compared as numbers. An equal one also returns here, so repeating a medal neither
    // marks it as unsent nor makes the profile need saving.
    if (!known || known->Medal >= u32(record.Medal)) return;
    known->Medal = u32(record.Medal);
    known->IsUnsent = true;
    player->NeedsSave = true;
    // The cache may not know the map. The profile has its medal by then, and only the list entry
    // is left out.
    if (CGameCtnChallengeInfo* const info = MapInfoCache().FindByUid(map->Identifier.Id))
        UpdateChallengeInfoLocalScores(app, *info);
}
