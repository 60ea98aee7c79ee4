/*
 * Plays one map of a local game by a mode script: finds the script's name, has the caller's
 * CModeRules load it if needed, then resumes the local menu and runs the script in every frame
 * until one of them ends the map. The returned SPlayed tells which game state follows. The
 * CModeRules outlives the call, so one script can run on over several maps.
 */
#include "game/flow/mode_play.h"

#include "game/application/ctn_app.h"
#include "game/flow/local_menu.h"
#include "game/flow/main_loop.h"
#include "game/flow/scores/script_record.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map_editor/editor_common.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/mode_rules.h"
#include "game/session/play/round_start.h"

#include <algorithm>

CFastStringInt GetModeScriptName(const CGameCtnApp& app)
{
    const CGameFlow& flow = *app.Flow;
    // While a map editor is open, its mode counts and the kind of local game is not looked at.
    if (dynamic_cast<const CGameCtnEditorCommon*>(app.Editor.Nod())) return flow.EditorModeScriptName;
    const auto& [map, campaign, kind] = app.LocalGame;
    if (kind == kLocalServerMode) return flow.NetworkModeScriptName;
    if (kind == kLocalSplitScreen) return flow.SplitScreen.GetScriptName();
    if (!IsPlayMode(kind)) return {};
    return campaign && !campaign->ModeScriptName.empty() ? campaign->ModeScriptName : app.SoloModeScriptName;
}

// Returns whether the map is to be played by a mode script. A race map can also be played without one.
static bool IsForMode(const CGameCtnApp& app)
{
    return !app.GetChallenge()->IsRaceMapType() || !GetModeScriptName(app).empty();
}

CMwRoutineOf<CGameFlow::SPlayed> PlayMapByMode(CGameCtnApp& app, CModeRules& rules, u32 nextMap)
{
    using enum CModeRules::ENext;
    // A script that is already loaded is kept, so its variables survive from map to map.
    const bool isRuled = IsForMode(app) && (rules.HasScript() || co_await rules.LoadScript(GetModeScriptName(app)));
    if (!isRuled) co_return co_await app.Flow->LocalLoopAfterPlay();
    CGameCtnNetwork* const session = GetSession(app);
    if (session && !co_await NetLoop_Synchronize(*session)) co_return {};
    const u32 mapCount = std::max(u32(app.Flow->Playlist.size()), 1u); // a map that was chosen alone is in no playlist
    CGamePlaygroundScript& script = rules.GetScript();
    // The place wraps around: with three maps, a nextMap of 3 becomes 0.
    script.NextMap = { nextMap % mapCount };
    rules.BeginMap();
    for (auto menu = ShowLocalMenuOnRequest(app); IsPlaygroundRunning(app); co_await NextFrame()) {
        // The menu routine ends only when the player's choice is made, and its result then becomes
        // the result of the map.
        if (!menu.Resume()) {
            rules.EndMatch();
            co_return co_await std::move(menu);
        }
        const CModeRules::ENext next = rules.Run();
        // Emptying the record stores each medal once. This comes before the exits below, so a
        // record from the script's last step still counts.
        if (script.SoloRecord.Score) StoreScriptMedal(app, std::exchange(script.SoloRecord, {}));
        const CFastStringInt error = script.GetRuntimeError();
        if (next == NoRules || !error.empty()) menu = {};
        if (!error.empty()) co_await Tell(app, u"%1", error);
        if (next == NoRules) co_return co_await app.Flow->LocalLoopAfterPlay();
        // A single map only comes again if the mode has chosen it as the next one.
        if (next == Over || (rules.IsMapOver() && mapCount == 1 && !script.NextMap.IsChosen)) break;
        if (next != NextMap) continue;
        CGameFlow::SPlayed played{ .Next = kStateLocalInit };
        if (script.NextMap.IsChosen) played.NextMap = script.NextMap.PlaylistIndex % mapCount;
        co_return played;
    }
    co_return {};
}
