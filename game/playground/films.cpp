#include "game/playground/films.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/media_context.h"
#include "game/clips/clip_player.h"
#include "game/clips/replay_clip.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/players/terminal.h"
#include "game/playground/playground.h"
#include "game/replays/replay_record.h"
#include "hms/view/camera.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"

#include <algorithm>

bool CPlaygroundFilms::SFilm::IsOver() const
{
    return Player->GetBlockContext().HasStoppedForGood() || Player->GetTime() >= Clip->GetDuration();
}

CPlaygroundFilms::CPlaygroundFilms(CGamePlayground& playground) : m_Playground(playground), m_Traffic(*playground.App)
{
}

CPlaygroundFilms::~CPlaygroundFilms()
{
    while (!m_Films.empty()) Stop(m_Films[0].Kind, m_Films[0].Screen);
}

void CPlaygroundFilms::Play(EKind kind, CGameTerminal* screen, const CMwNodRef<CGameCtnMediaClip>& clip)
{
    Stop(kind, screen);
    if (!clip) return; // CopyClip could not copy it
    const CMwNodRef<CGameCtnMediaClipPlayer> player = new CGameCtnMediaClipPlayer;
    const CMwNodRef<CGameCtnMediaContext> context = CreateMediaContext(*m_Playground.App);
    player->SetMediaContext(context.Get());
    if (screen) {
        context->Camera = screen->GameCamera;
        context->CameraSet = screen->CameraSet;
        player->SetViewportRect(screen->GameCamera->SceneCamera->GetHmsCamera().DrawRect);
    }
    if (kind == kTriggered) screen->MediaClipPlayer = player;
    m_Films.insert(std::ranges::upper_bound(m_Films, kind, {}, &SFilm::Kind), { kind, screen, clip, player });
    const CGameMobil* const shown = GetShownMobil(screen ? *screen : *m_Playground.GameTerminals[0]);
    player->Show(clip.Get(), 1, shown ? shown->GameMobilId : kNoMobil);
}

void CPlaygroundFilms::Stop(EKind kind, const CGameTerminal* screen)
{
    const auto film =
        std::ranges::find_if(m_Films, [=](const SFilm& each) { return each.Kind == kind && each.Screen == screen; });
    if (film == m_Films.end()) return;
    if (kind == kTriggered) film->Screen->MediaClipPlayer = nullptr;
    const CMwNodRef<CGameCtnMediaClipPlayer> player = film->Player;
    m_Films.erase(film);
    player->Stop();
    player->UninstallAll();
}

const CGameMobil* CPlaygroundFilms::GetShownMobil(const CGameTerminal& screen) const
{
    const CGamePlayer* const player = m_Playground.GetTarget(screen).ShownPlayer;
    return player && player->Mobil && player->Mobil->SceneMobil ? player->Mobil.Get() : nullptr;
}

void CPlaygroundFilms::Update(u32 gameTimeMs)
{
    // The clock of a guest may be set back.
    const float step = float(std::max(s32(gameTimeMs - m_LastTime.value_or(gameTimeMs)), 0)) / 1000;
    m_LastTime = gameTimeMs;
    // On a server, the players first wait for each other. All that goes on beside them begins when they may drive.
    const CGamePlayerInfo* const user = m_Playground.GetLocalPlayerInfo();
    if (user && user->ForcedSpectator) return;
    if (!std::exchange(m_HasBegun, true)) {
        m_Traffic.Start();
        PlayOpponent();
    }
    m_RaceTime += double(step);
    m_Ways.resize(m_Playground.GameTerminals.size(), { kNoMobil });
    const bool isPodium = !m_Films.empty() && m_Films.back().Kind == kPodium;
    for (size_t i = 0; i < m_Ways.size() && !isPodium; ++i) PlayInGameClips(*m_Playground.GameTerminals[i], m_Ways[i]);
    const float speed = CMwCmdBufferCore::s_Instance->IsGamePaused() ? 0 : 1;
    for (const SFilm& film : m_Films) {
        film.Player->SetPlaySpeedRaw(speed); // at speed 0, the sounds of the film pause, too
        film.Player->Update(step);
        film.Player->UpdateGhosts();
    }
    // The film of the podium stays until the mode goes on, because it may end with a picture that stands still.
    for (size_t i = m_Films.size(); i-- > 0;)
        if (const SFilm& film = m_Films[i]; film.Kind != kPodium && film.IsOver() && !film.Clip->HasKeepPlayingTrack())
            Stop(film.Kind, film.Screen);
}

void CPlaygroundFilms::Apply()
{
    for (const SFilm& film : m_Films) film.Player->ApplyRest();
}

bool CPlaygroundFilms::ChangeView(const CGameTerminal& screen, SGameCameraState* view) const
{
    bool hasCamera = false;
    for (const SFilm& film : m_Films)
        if (!film.Screen || film.Screen == &screen) hasCamera |= film.Player->ChangeView(view);
    return hasCamera;
}

void CPlaygroundFilms::PlayPodium()
{
    const CGameCtnChallenge* const map = m_Playground.App->GetChallenge();
    if (!map || !map->ClipPodium) return;
    for (const auto& screen : m_Playground.GameTerminals)
        for (const EKind kind : { kWholeRace, kTriggered }) Stop(kind, screen.Get());
    m_Ways.clear(); // after the podium, the in-game clips begin anew
    Play(kPodium, nullptr, CopyClip(*map->ClipPodium));
}

void CPlaygroundFilms::StopPodium() { Stop(kPodium, nullptr); }

bool CPlaygroundFilms::IsPodiumOver() const
{
    return m_Films.empty() || m_Films.back().Kind != kPodium || m_Films.back().IsOver();
}

// Returns the clip whose trigger holds the position. A clip that shows nothing does not count.
static u32 FindTriggeredClip(const CGameCtnMediaClipGroup& group, const GmVec3& position, const CMapGrid& grid)
{
    const u32 clip =
        group.FindTriggeredClip(grid.GetCellGeometry().WorldToCell(position + kAboveGround, grid.GetSize()));
    return clip == group.kNone || group.Clips[clip]->Tracks.empty() ? kNoTriggeredClip : clip;
}

void CPlaygroundFilms::PlayInGameClips(CGameTerminal& screen, SWay& way)
{
    const CGameCtnChallenge* const map = m_Playground.App->GetChallenge();
    const CGameCtnMediaClipGroup* const group = map ? map->ClipGroupInGame.Get() : nullptr;
    if (!group || !map->Grid || !screen.GameCamera) return;
    const CGameMobil* const shown = GetShownMobil(screen);
    if (const u32 id = shown ? shown->GameMobilId : kNoMobil; id != way.MobilId) {
        way = { id };
        for (const EKind kind : { kWholeRace, kTriggered }) Stop(kind, &screen);
        if (shown && group->ExcludedClipIndex < group->Clips.size())
            Play(kWholeRace, &screen, CopyClip(*group->Clips[group->ExcludedClipIndex]));
    }
    if (!shown) return;

    // A player who moves farther than this between two frames, in metres, has jumped, for example back to a checkpoint.
    // Then the clip stops, and every trigger can start its clip again.
    constexpr float kJump = 100;
    const GmVec3 position = shown->SceneMobil->GetLocation().Transl;
    if (Length(position - std::exchange(way.Position, position)) > kJump) {
        way.HasStarted = false;
        Stop(kTriggered, &screen);
    }
    const u32 clip = FindTriggeredClip(*group, position, *map->Grid);
    if (clip != way.Inside) {
        way.Left.insert(std::exchange(way.Inside, clip));
        way.HasStarted = false;
    }
    if (clip == kNoTriggeredClip || way.HasStarted) return;
    const float speed = 3.6f * Length(shown->SceneMobil->GetVisVelocity());
    if (!group->Triggers[clip].IsConditionMet(float(m_RaceTime), speed, way.Left.contains(clip))) return;
    way.HasStarted = true;
    // A clip that still plays goes on when the player comes back into its trigger.
    if (std::exchange(way.Latest, clip) == clip && screen.MediaClipPlayer) return;
    Play(kTriggered, &screen, CopyClip(*group->Clips[clip]));
}

// Plays the run whose time the player wants to beat. If nobody has reached the finish in the replay, plays the longest
// run.
void CPlaygroundFilms::PlayOpponent()
{
    const CGameCtnApp& app = *m_Playground.App;
    if (app.LocalGame.Kind != kLocalReplayOpponent || !app.Flow->Opponent) return;
    const auto runs = app.Flow->Opponent->GetGhosts();
    if (runs.empty()) return;
    CGameCtnGhost* const best = app.Flow->Opponent->GetBestGhost();
    SMediaRun run = MakeMediaRun(best ? *best : **std::ranges::max_element(runs, {}, &CGameGhost::GetDuration));
    // The run begins when the replay of this race does, just before or after this frame.
    const CGameCtnReplayRecord* const replay = m_Playground.ReplayRecord.Get();
    const bool isRecording = replay && replay->GetRecordStartTime() != replay->kNone;
    run.StartInRace = isRecording ? float(s32(replay->GetRecordStartTime() - *m_LastTime)) / 1000 : 0;
    const CMwNodRef<CGameCtnMediaClip> clip = CreateClipFromGhosts({ &run, 1 }, {});
    if (!clip) return;
    clip->LocalPlayerGhostId = clip->kNone;
    Play(kOpponent, nullptr, clip);
}
