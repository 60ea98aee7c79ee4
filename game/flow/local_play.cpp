#include "game/flow/local_play.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_random.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/choices.h"
#include "game/application/maps/load.h"
#include "game/application/maps/map_start.h"
#include "game/application/menu_sounds.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/switcher.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/map_choices.h"
#include "game/flow/hot_seat.h"
#include "game/flow/local_menu.h"
#include "game/flow/local_players.h"
#include "game/flow/main_loop.h"
#include "game/flow/mode_play.h"
#include "game/flow/replays.h"
#include "game/flow/run_result.h"
#include "game/local_game.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialog_answers.h"
#include "game/online/official_record.h"
#include "game/players/player_info.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/mode_rules.h"
#include "game/titles/title.h"
#include "system/fid.h"

#include <algorithm>
#include <map>

using FMap = CMwNodRef<CGameCtnChallenge>;

// The steps of a local game. Titles can override some of them.

CMwRoutineOf<CMwNodRef<CGameCtnChallengeInfo>> CGameFlow::ChooseNextPlaylistChallenge(SPlaylistPlace& place)
{
    const s32 count = s32(Playlist.size());
    if (count == 0) co_return nullptr;
    const bool isFirst = place.Index >= Playlist.size();
    if (isFirst)
        place.Index = IsPlaylistOrdered ? 0 : u32(GmRandInt(0, count - 1));
    else if (!place.RepeatsMap && IsPlaylistOrdered)
        place.Index = (place.Index + 1) % u32(count);
    else if (!place.RepeatsMap && count > 1)
        // Draws the next map at random from all others, so that no map is played twice in a row.
        place.Index = (place.Index + u32(GmRandInt(1, count - 1))) % u32(count);
    co_return Playlist[place.Index];
}

CMwRoutineOf<bool> CGameFlow::LocalLoopPlay()
{
    if (CGameSwitcher* const switcher = App.Switcher.Get()) {
        using enum CGameSwitcher::EMode;
        if (switcher->GetMode() == Playground) switcher->SwitchModule(None); // ends the run before this one
        switcher->SwitchModule(Playground);
    }
    if (!App.CurrentPlayground) co_return true;
    // Plays the music of the race, also in games with a mode script.
    PlayChallengeMusic(App, CGameMenuSounds::Race, true);
    co_return false;
}

CMwRoutineOf<CGameFlow::SPlayed> CGameFlow::LocalLoopAfterPlay()
{
    for (auto menu = ShowLocalMenuOnRequest(App); IsPlaygroundRunning(App); co_await NextFrame())
        if (!menu.Resume()) co_return co_await std::move(menu);
    // After a game at a split screen, the next map follows if one of the players has reached the finish. If players
    // take turns, CHotSeat decides what comes next.
    const bool isFinished = HasAnyLocalPlayerFinished(App);
    const bool goesOn = isFinished && HasSeveralPlayers(App.LocalGame.Kind) && Playlist.size() > 1;
    co_return SPlayed{ .Next = goesOn ? kStateLocalInit : kStateLocalEnd, .HasGivenUp = !isFinished };
}

void CGameFlow::LocalLoopClose() { App.UnloadChallenge(); }

// Loading the map.

CMwRoutineOf<FMap> GameState_LoadChallenge(CGameCtnApp& app, CMwNodRef<CGameCtnChallengeInfo> info)
{
    if (!info) co_return nullptr;
    const FMap map = co_await LoadChallenge(app, info->GetFid());
    if (!map || !IsEditMode(app.LocalGame.Kind)) co_return map;
    if (map->Fid && map->Fid->HasBytesElsewhere()) {
        co_await Tell(app, u"You cannot edit a packed map.");
        co_return nullptr;
    }
    if (map->HashedPassword != SMd5() && !co_await AskChallengePassword(app, map)) co_return nullptr;
    co_return map;
}

namespace {

// Cleans up after a session and saves its statistics whenever it ends, also when the player quits the game during it.
class CLocalSession {
public:
    explicit CLocalSession(CGameCtnApp& app) : m_App(app) {}
    CLocalSession(const CLocalSession&) = delete;
    ~CLocalSession()
    {
        KeepStatistics();
        m_App.Flow->LocalLoopClose();
        m_App.BasicDialogs->CloseAllDialogs();
        m_App.CloseMenus();
        if (CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance) core->SetGamePaused(false);
    }
    void Enter(EGameState state)
    {
        CountTime();
        m_State = state;
        m_App.Flow->SetGameState(state);
    }
    void SeatPlayers()
    {
        m_Players.emplace(m_App);
        m_HotSeat.emplace(m_App);
    }
    CHotSeat& GetHotSeat() { return *m_HotSeat; }
    void BeginMap()
    {
        m_Players->EnterSession();
        CountTime(); // starts the clock anew: the time until now does not count for this map
        m_PlayTime = m_EditTime = m_ResetCount = 0;
        m_FinishCounts.clear();
        m_IsKept = false;
    }
    void KeepStatistics(); // adds the figures of the current map to the profiles of its players
    void CountRun(const CGameFlow::SPlayed& played)
    {
        m_ResetCount += played.ResetCount;
        for (const auto& player : m_App.Flow->GetLocalPlayers())
            m_FinishCounts[player.User.Get()] += HasFinished(m_App, player.User);
    }

private:
    void CountTime()
    {
        const u32 now = MwGetTime(EMwClock::Computer), ms = now - std::exchange(m_Start, now);
        if (m_State == kStateLocalEditor) m_EditTime += ms;
        if (m_State == kStateLocalPlaying) m_PlayTime += ms;
    }

    CGameCtnApp& m_App;
    std::optional<CLocalPlayers> m_Players;
    std::optional<CHotSeat> m_HotSeat;
    EGameState m_State = kStateNone;
    u32 m_Start = 0;                    // in ms: when CountTime was last called
    u64 m_PlayTime = 0, m_EditTime = 0; // in ms: how long the map was played, and edited, since BeginMap
    u32 m_ResetCount = 0;
    std::map<const CGamePlayerInfo*, u32> m_FinishCounts;
    bool m_IsKept = true;
};

void CLocalSession::KeepStatistics()
{
    CountTime();
    const CGameCtnChallenge* const map = m_App.GetChallenge();
    if (std::exchange(m_IsKept, true) || !map || !map->Identifier.Id.IsAssigned()) return;
    StoreRunResult(m_App);
    CGameCtnChallengeInfo* const info = MapInfoCache().FindByUid(map->Identifier.Id);
    if (info && !IsEditMode(m_App.LocalGame.Kind) && !m_App.Flow->Opponent)
        UpdateChallengeInfoLocalScores(m_App, *info);
    for (const auto& player : m_App.Flow->GetLocalPlayers()) {
        if (!player.Profile) continue;
        player.Profile->AddPlayStatistics({ .Map = map->Identifier,
                                            .Name = map->MapName,
                                            .PlayTime = u32(m_PlayTime / 1000),
                                            .EditTime = u32(m_EditTime / 1000),
                                            .Resets = m_ResetCount,
                                            .Finishes = m_FinishCounts[player.User.Get()],
                                            .LocalGameKind = m_App.LocalGame.Kind,
                                            .IsRaceMapType = map->IsRaceMapType() });
        player.Profile->NeedsSave = true;
    }
    m_App.SaveCurrentProfile(); // the profile is saved after each map, because many more may follow
}

// Makes a new map from a template of the title, for the simple editor. If there are several templates, the player
// chooses one by its map type.
CMwRoutineOf<FMap> MakeMapFromTemplate(CGameCtnApp& app, CFastBuffer<CGameDrovaTitle::FileRef> templates)
{
    std::optional<u32> index = 0;
    if (templates.size() > 1) index = co_await CNewMapDialogs::DialogChooseMapTypeForEditorSimple(app.Menus);
    if (!index) co_return nullptr;
    const FMap map = co_await LoadChallenge(app, *index < templates.size() ? templates[*index].Fid : nullptr);
    if (map) TurnIntoNewChallenge(app, *map);
    co_return map;
}

// Returns the map to play or to edit, or null if the session ends.
CMwRoutineOf<FMap> PrepareMap(CGameCtnApp& app, CGameFlow::SPlaylistPlace& place)
{
    CGameFlow& flow = *app.Flow;
    SMapChoice& game = app.LocalGame;
    const ELocalGame kind = game.Kind;
    app.UpdatePacksAvailabilityAndUse(true);
    if (kind == kLocalReplay) co_return app.GetChallenge();
    if (kind == kLocalReplayOpponent && flow.Opponent) co_return flow.Opponent->GetChallenge();
    if (kind == kLocalTestEditor) {
        app.IsEditorSimple = false;
        co_return co_await flow.LocalLoopGetTestChallenge();
    }
    if (HasSeveralPlayers(kind) || place.Index < flow.Playlist.size()) {
        const CMwNodRef<CGameCtnChallengeInfo> former = game.Map;
        game.Map = co_await flow.ChooseNextPlaylistChallenge(place);
        if (game.Map != former) flow.OpponentResult = {}; // the result to beat belongs to the former map
        place.RepeatsMap = false;
    }
    // cards of the menus that are bound to `SelectedChallengeInfo` now show this map
    app.Menus->SelectedChallengeInfo = game.Map;
    if (game.Map) co_return co_await GameState_LoadChallenge(app, game.Map);
    if (!flow.NewMapChapter) co_return nullptr;
    const CGameDrovaTitle* const title = app.Game.Title.Get();
    if (app.IsEditorSimple && IsEditMode(kind)) // the simple editor offers only the blocks that a template allows
        co_return co_await MakeMapFromTemplate(app, title ? title->EditorSimpleChallengeFids
                                                          : CFastBuffer<CGameDrovaTitle::FileRef>());
    const FMap map = CreateNewChallenge(app, flow.NewMapChapter->CollectionId);
    co_return !IsEditMode(kind) || co_await ChooseChallengeMood(app, map) ? map : nullptr;
}

// Returns the place in the playlist where the game begins, if it is fixed already. If one player plays and a mode
// script is available, the maps of the chosen map's campaign become the playlist, so that the next maps of the campaign
// follow. Without a campaign the playlist is emptied.
CGameFlow::SPlaylistPlace FindStart(CGameCtnApp& app)
{
    const auto& [chosen, campaign, kind] = app.LocalGame;
    if (!IsPlayMode(kind) || !app.IsModeScriptAvailable()) return {};
    app.Flow->Playlist.clear();
    const s32 index = campaign && chosen ? campaign->GetMapGlobalIndex(chosen.Get()) : -1;
    for (u32 i = 0; index >= 0 && i < campaign->GetMapCount(); ++i)
        app.Flow->Playlist.push_back(campaign->GetMapByGlobalIndex(i));
    return index < 0 ? CGameFlow::SPlaylistPlace() : CGameFlow::SPlaylistPlace{ u32(index), true };
}

bool NeedsSave(const CGameFlow::SLocalPlayer& player) { return player.Profile && player.Profile->NeedsSave; }

} // namespace

CMwRoutine GameState_LocalLoop(CGameCtnApp& app)
{
    CGameFlow& flow = *app.Flow;
    CLocalSession session(app);
    if (co_await flow.LocalLoopPrepare()) co_return;
    const bool isEdited = IsEditMode(app.LocalGame.Kind);
    if (app.IsModeScriptAvailable()) flow.SetGameState(kStateModeScript);
    session.SeatPlayers();
    CHotSeat& hotSeat = session.GetHotSeat();
    std::optional<CModeRules> rules(std::in_place, app);
    CGameFlow::SPlaylistPlace place = FindStart(app);
    for (EGameState state = kStateLocalInit; state != kStateLocalEnd; co_await NextFrame()) {
        session.Enter(state);
        if (state == kStateLocalInit) {
            session.KeepStatistics();
            const FMap map = co_await PrepareMap(app, place);
            if (map && map.Get() != app.GetChallenge()) co_await StartChallengeToPlay(app, map, isEdited);
            if (map && !app.GetChallenge()) co_await Tell(app, u"Could not load map!");
            if (!map || !app.GetChallenge()) break;
            session.BeginMap();
            state = isEdited ? kStateLocalEditor : kStateLocalPlaying;
        } else if (state == kStateLocalEditor) {
            state = co_await GameState_LocalLoopEditor(app);
            // Creates the rules anew, because the user may have chosen another mode in the editor.
            rules.emplace(app);
        } else {
            if (co_await hotSeat.BeginTurnIfDue()) {
                // Ends the run of the former player, whose view is not for the next one.
                if (app.Switcher) app.Switcher->SwitchModule(CGameSwitcher::EMode::None);
                flow.ChosenCameraTypes.clear();
                session.BeginMap();
            }
            const CGameFlow::SPlayed played =
                co_await flow.LocalLoopPlay() ? CGameFlow::SPlayed()
                                              : co_await hotSeat.PlayRun(PlayMapByMode(app, *rules, place.Index + 1));
            session.CountRun(played);
            if (CGameCtnNetwork* const network = GetSession(app); network && !isEdited) network->KeepRaceReplay();
            const auto result = StoreRunResult(app);
            // Saves new records before the players are told of them.
            if (std::ranges::any_of(flow.GetLocalPlayers(), NeedsSave)) app.SaveCurrentProfile();
            co_await StoreCreatedGhost(app);
            if (result) co_await ShowPlaygroundResult(app, *result);
            // What follows a race by a mode is up to the mode.
            const bool isPlainRace = IsPlayMode(app.LocalGame.Kind) && !rules->HasScript();
            if (isPlainRace && !played.ResetCount && HasAnyLocalPlayerFinished(app)) co_await ShowEndOfRace(app);
            if (hotSeat.IsTurnOver()) session.KeepStatistics();
            place.RepeatsMap = played.RepeatsMap;
            if (played.NextMap) place = { *played.NextMap, true };
            if (isEdited) StoreValidationRun(app), StoreRunForCutScenes(app);
            state = isEdited ? kStateLocalEditor : played.Next; // an edited map stays loaded, with its undo steps
        }
    }
    session.Enter(kStateLocalEnd);
}

CMwRoutine PlayOrEditLocally(CGameCtnApp& app)
{
    app.Flow->SetGameState(kStateLocalInit);
    app.SaveCurrentProfile();
    co_await app.Flow->WaitForDiskWarning();
    co_await RunGuarded(GameState_LocalLoop(app));
    app.Menus->SelectedChallengeInfo = {};
    app.Flow->Playlist.clear();
    app.Flow->Opponent = {};
    app.Flow->NewMapChapter = {};
    if (app.CurrentOfficialRecord) app.CurrentOfficialRecord->Reset();
    app.SaveCurrentProfile();
}
