/*
 * Takes replays that were chosen in the menus, or named for a batch of videos, and lets the player
 * race against them, watch, validate, export, edit or film them. The two Offer routines load the
 * choice as one replay, ask for an action and return the next step of the menus; a race is only
 * prepared here, while the other actions run to their end inside the routine. Watching, filming
 * and the film after a race put a CSceneClipPlayback on a map that is already up, and its
 * destructor clears the viewer, the keys and, unless told otherwise, the map.
 */
#include "game/flow/replays.h"

#include "game/application/ctn_app.h"
#include "game/application/input_routing.h"
#include "game/application/maps/choices.h"
#include "game/application/maps/default_ghosts.h"
#include "game/application/maps/map_facts.h"
#include "game/application/maps/map_start.h"
#include "game/application/media_context.h"
#include "game/application/menu_sounds.h"
#include "game/application/replays.h"
#include "game/application/skip_request.h"
#include "game/application/switcher.h"
#include "game/application/translated.h"
#include "game/cameras/game_camera.h"
#include "game/clips/clip.h"
#include "game/clips/media_context.h"
#include "game/clips/replay_clip.h"
#include "game/flow/bench/bench.h"
#include "game/flow/editing/next_editor.h"
#include "game/hud/name_labels.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/media_tracker/clip_edits.h"
#include "game/media_tracker/editor.h"
#include "game/media_tracker/shoot_dialog.h"
#include "game/media_tracker/video_shooter.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialog_answers.h"
#include "game/playground/playground.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/user_folders.h"
#include "hms/view/viewport.h"
#include "input/keys.h"
#include "input/port.h"
#include "platform/text.h"
#include "plug/font/font.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

using FReplay = CMwNodRef<CGameCtnReplayRecord>;
using FNext = CMwRoutineOf<EMenuNext>;

CSceneClipPlayback::CSceneClipPlayback(CGameCtnApp& app, CGameCtnReplayRecord& replay, bool keepsMap)
    : Clip(GetReplayClip(replay, { .WithCamera = true })), m_App(app), m_KeepsMap(keepsMap)
{
    app.ClipViewer = m_Viewer;
    UseMenuKeys();
}

CSceneClipPlayback::~CSceneClipPlayback()
{
    if (IsPlaying()) m_Viewer->Listener = nullptr; // otherwise a benchmark would report on the unfinished clip
    m_Viewer->Release();
    m_App.ClipViewer = {};
    // The keys of the menus stay in force if a dialog over the clip, or a slide show, still needs them.
    const bool areKeysNeeded = m_App.InputRouting->IsRouting();
    if (m_App.InputPort && !areKeysNeeded) m_App.InputPort->SetActionMap(nullptr, EInputsMode::NotTimed);
    if (!m_KeepsMap) m_App.UnloadChallenge();
}

// Can be called in each frame of a clip: it sets the action map only if another one is in force,
// and so brings the menu keys back after something has replaced them.
void CSceneClipPlayback::UseMenuKeys() const
{
    CInputPort* const port = m_App.InputPort.Get();
    if (port && port->CurrentActionMap != port->MenuInputsMap)
        port->SetActionMap(port->MenuInputsMap, EInputsMode::NotTimed);
}

// Without a clip this does nothing. A clip that is played once gives way at its end, while one
// with Restart begins again until something stops the viewer. Passing a listener also marks the
// context as a benchmark, so pass one only to measure.
void CSceneClipPlayback::Play(bool isOnce, SMediaViewerListener* listener)
{
    if (!Clip) return;
    using enum CGameCtnMediaClipViewer::EEndMode;
    const CMwNodRef<CGameCtnMediaContext> context = CreateMediaContext(m_App);
    context->IsBenchmark = listener;
    m_Viewer->Listener = listener;
    m_Viewer->InputMode = CGameCtnMediaClipViewer::EInputMode::None;
    m_Viewer->EndMode = isOnce ? Next : Restart;
    m_Viewer->Init(context.Get(), Clip.Get(), nullptr, true);
    m_Viewer->Start(1);
}

// Names the drivers for as long as the caller keeps the labels, unless the player has hidden all names.
static CMwNodRef<CGameHud3d> NameDrivers(CGameCtnApp& app)
{
    if (!app.GameScene || !app.GameCamera) return {};
    CPlugFont* const font = app.Resources ? app.Resources->InterfaceFont.Get() : nullptr;
    const CMwNodRef<CGameHud3d> names = new CNameLabels(*app.GameScene, *app.GameCamera, font);
    names->Settings.Players = !CNameLabels::s_AreHidden;
    app.GameScene->Hud3d = names.Get();
    return names;
}

// A measured clip runs once, without names and without a way out by Escape, and its result is
// shown at the end. Otherwise the clip repeats until the player leaves. The replay comes by value,
// so that the routine holds its own reference while it waits.
static CMwRoutine Watch(CGameCtnApp& app, FReplay replay, bool isMeasured)
{
    using enum CGameCtnMediaClipViewer::EInputMode;
    co_await StartChallengeMinimal(app, replay->GetChallenge(), true);
    if (!app.GetChallenge()) co_return;
    // Must stay above `stage`: locals go in reverse order, so the stage can take this plain
    // pointer out of the viewer while the bench still exists.
    const CMwNodRef<CGameCtnBench> bench = isMeasured ? new CGameCtnBench(app) : nullptr;
    CSceneClipPlayback stage(app, *replay);
    // A film that its author has made is shown without the names, as in a video of it.
    const CMwNodRef<CGameHud3d> names = isMeasured || replay->Clip ? nullptr : NameDrivers(app);
    PlayChallengeMusic(app, CGameMenuSounds::Replay, false);
    stage.Play(isMeasured, bench.Get());
    for (; stage.IsPlaying(); co_await NextFrame()) {
        stage.UseMenuKeys();
        // Escape ends the clip, unless a dialog or a web page lies over it.
        app.ClipViewer->InputMode = isMeasured || app.InputRouting->IsRouting() ? None : EscapeExits;
    }
    if (bench && !bench->Result.empty()) co_await ShowMessage(app.BasicDialogs, bench->Result);
}

CMwRoutine ShowEndOfRace(CGameCtnApp& app)
{
    const CGameCtnChallenge* const map = app.GetChallenge();
    const auto* const playground = dynamic_cast<CGamePlayground*>(app.CurrentPlayground.Nod());
    const FReplay replay = playground ? playground->ReplayRecord : nullptr;
    // The clip group of the map decides whether there is a film at all. The clip itself is then
    // made from the replay of the race.
    if (!replay || !map || !map->ClipGroupEndRace || !map->ClipGroupEndRace->HasTracks()) co_return;
    app.Switcher->SwitchModule(CGameSwitcher::EMode::None);
    // Keeps the map, because it belongs to the race and was not started for this film.
    CSceneClipPlayback film(app, *replay, true);
    film.Play(true);
    // The key that has closed the message about the result is still pressed in this frame, and must not skip the film.
    // A key for a dialog or a web page over the film does not skip the film either.
    const auto isSkipped = [&] { return !app.InputRouting->IsRouting() && IsSkipKeyPressed(app); };
    for (co_await NextFrame(); film.IsPlaying() && !isSkipped(); co_await NextFrame()) film.UseMenuKeys();
}

SMapChoice MakeRaceAgainstReplay(const CGameCtnApp& app, const CGameCtnReplayRecord& replay)
{
    return { .Campaign = FindCampaignWithMap(app, replay.Map.GetSummary().Identifier), .Kind = kLocalReplayOpponent };
}

// Only sets up the race, which begins when the caller passes LocalPlay on. The result is cleared
// first, so that a replay without a best ghost does not leave the opponent of an earlier race in
// place.
static EMenuNext RaceAgainst(CGameCtnApp& app, FReplay replay)
{
    const CGameCtnGhost* const ghost = replay->GetBestGhost();
    app.Flow->OpponentResult = {};
    if (ghost) app.Flow->OpponentResult = { ghost->Driver.Nickname, ghost->Result.RaceTime };
    app.Flow->Opponent = replay;
    app.LocalGame = MakeRaceAgainstReplay(app, *replay);
    return EMenuNext::LocalPlay;
}

static CMwRoutine Export(CGameCtnApp& app, FReplay replay)
{
    // A replay that yields no copy is passed over without a message, and the player is back at the
    // choice of actions.
    const FReplay copy = replay->CreateValidationCopy();
    if (copy) co_await SaveReplay(app, copy, u"Export replay to validate");
}

static CMwRoutine Validate(CGameCtnApp& app, FReplay replay)
{
    app.CloseMenus();
    // Stays up until this routine ends. The frame after it lets the message appear before the
    // validation starts.
    const CShownDialog waiting(*app.BasicDialogs, app.BasicDialogs->DoMessage(u"Please wait...", {}));
    co_await NextFrame();
    co_await app.Flow->ValidateReplay(replay);
}

// Reads App.CurrentReplay, so callers set it first. The length is in seconds: a clip of 42 s with
// a PlayStartTime of 2 gives 40, a replay of 42500 ms without a clip gives 42.5, and no replay
// gives 0. ShootClip fetches the same params of the profile again, so the answers given here apply
// there.
CMwRoutineOf<bool> CGameFlow::AskShootParams()
{
    const auto params = CGameCtnMediaShootParams::GetVideoParamsOfProfile(App.Game.Profile.Get());
    const FReplay& replay = App.CurrentReplay;
    const CGameCtnMediaClip* const clip = replay ? replay->Clip.Get() : nullptr;
    const float duration = clip     ? clip->GetDuration() - clip->PlayStartTime
                           : replay ? float(replay->GetDuration()) * 0.001f
                                    : 0;
    return CGameDialogShootParams::Ask(App, params, CGameDialogShootParams::EKind::Video, duration);
}

CMwRoutine CGameFlow::ShootClip(CMwNodRef<CGameCtnMediaClip> clip)
{
    if (!clip) co_return;
    const CMwNodRef<CGameCtnMediaContext> context = CreateMediaContext(App);
    const auto params = CGameCtnMediaShootParams::GetVideoParamsOfProfile(App.Game.Profile.Get());
    // The leading colons reach the free function. Without them, the name would mean this method
    // itself.
    co_await ::ShootClip({ .Clip = clip, .Context = context, .Params = params, .Ranges = GetShootRanges(*clip) });
}

static CMwRoutine Shoot(CGameCtnApp& app, FReplay replay)
{
    if (app.Viewport) app.Viewport->SetFullScreen(false);
    co_await StartChallengeMinimal(app, replay->GetChallenge(), true);
    if (!app.GetChallenge()) co_return;
    app.Sounds->StopMenuMusic();
    // Never played: it supplies the clip and unloads the map when the video is done or given up.
    const CSceneClipPlayback stage(app, *replay);
    co_await app.Flow->ShootClip(stage.Clip);
}

// Lets the player edit the clip of the replay, which then holds the ghosts as well. Once the replay is saved, everybody
// who watches it sees this clip.
static CMwRoutine Edit(CGameCtnApp& app, FReplay replay, bool isSimple)
{
    DeleteInternalDefaultGhosts();
    app.Flow->SetGameState(isSimple ? kStateReplayClipEditor : kStateReplayEditor);
    // Holding the right Ctrl key while opening the full editor lets the player pick another mood.
    // This has to happen before the map starts. Giving up the choice leaves before there is
    // anything to clean up.
    const bool asksForMood = !isSimple && app.InputPort && app.InputPort->IsKeyDown(SInputKey("RCONTROL"));
    if (asksForMood && !co_await ChooseChallengeMood(app, replay->GetChallenge())) co_return;
    co_await StartChallengeMinimal(app, replay->GetChallenge(), true);
    if (!app.GetChallenge() || !app.Switcher) co_return;
    // Takes down the modules and the map on each way out from here, also when there is no clip. It
    // is created only after the check above, because its destructor uses the switcher without
    // testing it. The clip, the context and the editor are declared later, so their references go
    // first.
    const struct SStage {
        ~SStage()
        {
            App.Switcher->LeaveModules();
            App.UnloadChallenge();
        }
        CGameCtnApp& App;
    } stage{ app };
    app.Sounds->StopMenuMusic();
    std::vector<SMediaRun> runs;
    for (const auto& ghost : replay->GetGhosts()) runs.push_back(MakeMediaRun(*ghost));
    // The full editor always goes on with the replay's clip. The simple one does so only if
    // CanBeginNewCamera accepts that clip, and otherwise builds a new one from the ghosts.
    const bool beginsAnew = isSimple && !(replay->Clip && CanBeginNewCamera(*replay->Clip));
    const CMwNodRef<CGameCtnMediaClip> clip = beginsAnew ? CreateClipFromGhosts(runs, { .WithCamera = true })
                                                         : GetReplayClip(*replay, { .WithCamera = true });
    if (!clip) co_return;
    // Forgets the file of the old film, so that the game does not propose to save the new film over it.
    if (beginsAnew && replay->Clip) replay->SourceFiles.clear();
    replay->Clip = clip;
    // Has to come after the clip is made, since both ways of making it need the ghosts. From here
    // on the clip carries them.
    replay->Ghosts.clear();
    const auto context = CreateZizuzUzevedaContext(app);
    context->ClipOutsideMap = clip;
    const CMwNodRef<CGameCtnZizuzUzeveda> editor = MakeMediaTracker(app, *context);
    editor->IsSimpleMode = isSimple;
    app.Switcher->SetEditor(editor.Get());
    app.Switcher->SwitchModule(CGameSwitcher::EMode::Editor);
    // RunEditor returns whenever the editor wants something. Saving in simple mode goes on with
    // the editing afterwards, Quit leaves without a question, and LeaveCutScene leaves only if the
    // player agrees.
    for (;; co_await NextFrame()) {
        const EEditorStatus status = co_await editor->RunEditor();
        if (status == EEditorStatus::SaveSimple) co_await SaveReplay(app, replay, u"Save replay");
        if (status == EEditorStatus::Quit) break;
        if (status == EEditorStatus::LeaveCutScene &&
            co_await AskConsent(app.BasicDialogs, { Translated(u"Return to menu?\n") }))
            break;
    }
}

FNext OfferReplayActions(CGameCtnApp& app)
{
    using enum CGameFlow::EReplayAction;
    const FReplay replay =
        co_await LoadMergedReplay(app, { app.Menus->ChosenReplays.begin(), app.Menus->ChosenReplays.end() });
    if (!replay) co_return EMenuNext::MainMenu;
    app.CurrentReplay = replay;
    // Only an export, or a no to the question about a new film, leads back to the dialog. A race
    // goes on to LocalPlay. Everything else ends in the main menu, including a closed dialog and a
    // video whose settings were declined.
    for (;; co_await NextFrame()) {
        const u32 action = co_await app.Flow->DialogViewReplay();
        if (action == kExport) {
            co_await Export(app, replay);
            continue;
        }
        // The same condition makes Edit replace the film, so the player is asked before that
        // happens. A replay without a clip has no film to lose and goes straight to the editor.
        if (action == kSimpleEdit && replay->Clip && !CanBeginNewCamera(*replay->Clip)) {
            const CFastStringInt question =
                Translated(u"This film can only be edited in the full editor.\nBegin a new one?");
            if (!co_await AskConsent(app.BasicDialogs, { question })) continue;
        }
        if (action == kRace) co_return RaceAgainst(app, replay);
        if (action == kWatch || action == kWatchAsBench) co_await Watch(app, replay, action == kWatchAsBench);
        if (action == kValidate) co_await Validate(app, replay);
        if (action == kVideo && co_await app.Flow->AskShootParams()) co_await Shoot(app, replay);
        if (action == kEdit || action == kSimpleEdit) co_await Edit(app, replay, action == kSimpleEdit);
        co_return EMenuNext::MainMenu;
    }
}

FNext OfferToRaceOrWatchReplay(CGameCtnApp& app)
{
    const FReplay replay =
        co_await LoadMergedReplay(app, { app.Menus->ChosenReplays.begin(), app.Menus->ChosenReplays.end() });
    if (!replay) co_return EMenuNext::MainMenu;
    const u32 action = co_await app.Flow->DialogReplayLoaded();
    if (action == CGameFlow::kRace) co_return RaceAgainst(app, replay);
    if (action == CGameFlow::kWatch) {
        // Set only for watching. A race gets its replay through Flow->Opponent instead.
        app.CurrentReplay = replay;
        co_await Watch(app, replay, false);
    }
    co_return EMenuNext::MainMenu;
}

// Finds a replay by its file name, wherever it lies below the folder of replays.
static SMwNodResult<CGameCtnReplayRecord> LoadReplayByName(const CFastStringInt& name)
{
    // Upper and lower case count as equal here, and if several folders hold a file of this name,
    // the first in the list is taken. A name that the list does not have is looked up directly,
    // and the result is null if that fails too.
    for (CSystemFid* const file : UserFolders().ListFids(kReplaysFolder, ClassIdOf<CGameCtnReplayRecord>))
        if (EqualsNoCase(file->FileName, name)) return LoadNodRefFromFid<CGameCtnReplayRecord>(*file);
    CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, name);
    return file ? LoadNodRefFromFid<CGameCtnReplayRecord>(*file) : nullptr;
}

CMwRoutine ShootReplaysAndQuit(CGameCtnApp& app)
{
    app.Flow->SetGameState(kStateReplay);
    bool isAgreed = false;
    // The names are separated by semicolons, so "Bay.Replay.kvz;Hill.Replay.kvz" makes two videos.
    // The first replay that cannot be loaded, or has no map, ends the whole batch after a message,
    // and the game still quits.
    for (const CFastStringInt& name : Split(app.Flow->ReplaysForVideos, u";", true)) {
        const SMwNodResult<CGameCtnReplayRecord> replay = LoadReplayByName(name);
        if (!replay || !replay->GetChallenge()) {
            co_await ShowMessage(app.BasicDialogs, Translated(u"Could not load replay!", replay.Why));
            break;
        }
        co_await app.OnCmdLineReplay(replay->GetChallenge());
        app.CurrentReplay = replay;
        // One yes holds for all the videos that follow, with the same settings. After a no, this
        // replay is skipped and the question comes again for the next one.
        if (!isAgreed) isAgreed = co_await app.Flow->AskShootParams();
        if (isAgreed) co_await Shoot(app, replay);
    }
    app.CurrentReplay = {};
    co_await QuitGame(app);
}
