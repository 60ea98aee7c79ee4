#include "control/label.h"
#include "core/commands/clock.h"
#include "game/application/ctn_app.h"
#include "game/application/replays.h"
#include "game/cameras/game_camera.h"
#include "game/clips/clip_viewer.h"
#include "game/clips/config_script.h"
#include "game/hud/hud3d.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/media_tracker/block_editor.h"
#include "game/media_tracker/cameras.h"
#include "game/media_tracker/edited_values.h"
#include "game/media_tracker/film_undo.h"
#include "game/media_tracker/map_modes.h"
#include "game/media_tracker/screen.h"
#include "game/menus/pop_up.h"
#include "game/menus/safe_frame.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/scene/game_scene.h"
#include "scene/scene3d.h"

#include <algorithm>

// Opening and closing the editor, which edits the clips of the map directly, not copies.

template <class T> static CMwNodRef<T> GetOrMake(CMwNodRef<T>& slot)
{
    if (!slot) slot = new T;
    return slot;
}

void CGameCtnZizuzUzeveda::OpenDocument()
{
    const CGameCtnZizuzUzevedaContext& context = *ZizuzUzevedaContext;
    CGameCtnChallenge* const map = context.Map.Get();
    const auto takeGhosts = [this](const CGameCtnReplayRecord* replay) {
        if (!replay) return;
        const auto ghosts = replay->GetGhosts();
        GhostList.insert(GhostList.end(), ghosts.begin(), ghosts.end());
    };
    const auto takeOwnGhost = [&] { // the race that the author has driven for the clips, or to validate the map
        CMwNodRef<CGameCtnGhost> ghost =
            map->ChallengeParameters ? map->ChallengeParameters->RaceValidateGhost : nullptr;
        for (const bool isForEditedMap : { true, false })
            if (!ghost) ghost = LoadDefaultGhost(*map, isForEditedMap);
        if (ghost) GhostList.push_back(ghost);
        return bool(ghost);
    };
    if (map && (context.GhostsForEndRaceClips || context.ClipGroup != EMapClipGroup::None)) {
        EditedClipGroup =
            GetOrMake(GetSlot(*map, context.GhostsForEndRaceClips ? EMapClipGroup::EndRace : context.ClipGroup));
        if (context.GhostsForEndRaceClips) return takeGhosts(context.GhostsForEndRaceClips.Get());
        takeOwnGhost();
        takeGhosts(LoadCreatedGhostsReplay(*map).Get());
    } else if (map && context.Clip != EMapClip::None) {
        const bool isPodium = context.Clip == EMapClip::Podium;
        if (isPodium || context.Clip == EMapClip::Intro)
            EditedClip = GetOrMake(GetSlot(*map, context.Clip));
        else
            EditedClip = new CGameCtnMediaClip;
        m_MustShowValidateMessage = !takeOwnGhost() && !isPodium && !map->IsValidated();
    } else if (context.ClipOutsideMap) {
        EditedClip = context.ClipOutsideMap;
        CGameCtnMediaClipConfigScriptContext(context.MediaContext.Get()).Run(EditedClip->ConfigScript);
    }
}

void CGameCtnZizuzUzeveda::Activate()
{
    if (!ZizuzUzevedaContext) ZizuzUzevedaContext = new CGameCtnZizuzUzevedaContext;
    CMwNodRef<CGameCtnMediaContext>& scene = ZizuzUzevedaContext->MediaContext;
    if (!scene) scene = new CGameCtnMediaContext;
    scene->IsEditing = true;
    CGameCtnEditor::Activate();
    m_OpenedAtMs = MwGetTime(EMwClock::Computer);
    MediaClipPlayer = new CGameCtnMediaClipPlayer;
    MediaClipPlayer->SetMediaContext(scene.Get());
    MediaClipPlayer->SetEndCallback(MwBind<&CGameCtnZizuzUzeveda::OnEndOfClip>(*this));
    ZizuzUzevedaGhostRefIndex = 0;
    ShowPlayerNames(false);
    OpenDocument();
    Cameras->Start(InitialCameraLocation);
    Screen = std::make_unique<CTrackerScreen>(*this);
    SetFrameRoot(Screen->GetRoot());
    StatusLabel = FindNamed<CControlLabel>(FrameRoot.Get(), "ToolTip");
    SetUiVisible(true);
    ApplyContextSelection();
    RunCommand(kTimeFirstFrame);
    Screen->ShowWholeTimeLine();
    if (EditedClipGroup && EditedClipGroup->Clips.empty()) {
        const bool wasModified = GetMap()->IsModified;
        RunCommand(kClipInsert);
        // The editor has added this clip by itself, so the map does not count as modified because of it.
        GetMap()->IsModified = wasModified;
    }
    if (!CurrentRecordingStart) Undo->Begin(); // after a drive for a clip, the earlier steps can still be undone
    const auto [width, height] = ZizuzUzevedaContext->SafeFrame;
    if (width == -1 && height == -1) return;
    SafeFrameCreate();
    SafeFrame->SafeFrameSizeX = u32(width), SafeFrame->SafeFrameSizeY = u32(height);
}

// Selects the clip, track, block and key that the context asks for, or the first clip if the track, block or key does
// not exist.
void CGameCtnZizuzUzeveda::ApplyContextSelection()
{
    if (!EditedClipGroup) ReloadClip();
    const SSelection& wanted = ZizuzUzevedaContext->InitialSelection;
    SetSelection(wanted);
    const bool isThere = m_Selection.Track == wanted.Track && m_Selection.Block == wanted.Block;
    if (!isThere || m_Selection.Key != wanted.Key) SetSelection({ 0 });
}

// Removes empty clips and groups from `map`, because the editor makes them even for users who only look.
static void DropEmptyFilms(CGameCtnChallenge& map)
{
    for (CMwNodRef<CGameCtnMediaClip>* const clip : { &map.ClipIntro, &map.ClipPodium })
        if (*clip && (*clip)->Tracks.empty()) *clip = {};
    const auto hasCells = [](const SGameCtnMediaClipTrigger& trigger) { return !trigger.Coords.empty(); };
    for (const EMapClipGroup kind : { EMapClipGroup::InGame, EMapClipGroup::EndRace, EMapClipGroup::GamePlay }) {
        CMwNodRef<CGameCtnMediaClipGroup>& group = GetSlot(map, kind);
        if (group && !group->HasTracks() && std::ranges::none_of(group->Triggers, hasCells)) group = {};
    }
}

void CGameCtnZizuzUzeveda::Deactivate()
{
    if (!IsActive()) return;
    StopGroupPreview();
    MapModes->Leave();
    SetSelection({ -1 });
    CGameCtnEditor::Deactivate();
    CGameCtnMediaContext* const scene = ZizuzUzevedaContext->MediaContext.Get();
    CGameCtnMediaClipConfigScriptContext(scene).Reset();
    scene->IsEditing = false;
    if (CGamePlayerProfile* const profile = App ? App->Game.Profile.Get() : nullptr; profile && profile->GameStats)
        profile->GameStats->TotalTimeInEditReplay += (MwGetTime(EMwClock::Computer) - m_OpenedAtMs) / 1000;

    m_HighQuality = m_Stereo = nullptr;
    m_PlayerNames = {};
    // Shows the names of the players in the game again, because the editor may have hidden them.
    if (GameScene && GameScene->Hud3d) GameScene->Hud3d->Settings.Players = true;
    PopupMenu = {};
    SafeFrame = {};
    SetFrameRoot(nullptr);
    StatusLabel = {};
    Screen = nullptr;
    m_Queue.clear();
    MediaClipPlayer->SetViewportRect({ -1, -1, 1, 1 });
    MediaClipPlayer->Stop();
    MediaClipPlayer = {}; // also releases the blocks of the clip
    EditedClip = {};
    EditedClipGroup = {};
    // While the user drives for a clip, even empty clips stay, because the editor comes back to them.
    if (GetMap() && !CurrentRecordingStart) DropEmptyFilms(*GetMap());
    GhostList.clear();
    m_GhostBlocks.clear();
    m_Selection = { -1 };
    if (GetMap() && GetMap()->Grid) GetMap()->Grid->SetBlockHelpers(false, false);
}

bool CGameCtnZizuzUzeveda::GetDriveStart(SDriveStart* driveStart) const
{
    if (!CurrentRecordingStart || !GameCamera) return false;
    *driveStart = { *CurrentRecordingStart, GameCamera->GetCameraState().Desc };
    return true;
}

// Hides the editor's screen, and the frame that shows how much a picture or a video would hold (CGameSafeFrame),
// because other code may show the scene, or take pictures of it, while the editor is suspended.
void CGameCtnZizuzUzeveda::Suspend()
{
    if (IsActive()) Undo->EndStep();
    CGameCtnEditor::Suspend();
    ShowScreen(false);
    if (!SafeFrame || !SafeFrame->IsEnabled()) return;
    SafeFrame->SetEnabled(false);
    m_MustRestoreSafeFrame = true;
    // Sets the camera's view anew, because the safe frame has changed it.
    if (GameCamera) GameCamera->SetCameraState(GameCamera->GetCameraState());
}

void CGameCtnZizuzUzeveda::Resume()
{
    CGameCtnEditor::Resume();
    ShowScreen(IsUiVisible);
    if (std::exchange(m_MustRestoreSafeFrame, false) && SafeFrame) SafeFrame->SetEnabled(true);
}

void CGameCtnZizuzUzeveda::SetUiVisible(bool isVisible)
{
    IsUiVisible = isVisible;
    ShowScreen(isVisible);
}

// Shows or hides the screen, and gives the view the space that is left free.
void CGameCtnZizuzUzeveda::ShowScreen(bool isVisible)
{
    if (Screen) Screen->SetShown(isVisible);
    const GmRect rect = isVisible ? GetViewRect() : GmRect{ -1, -1, 1, 1 };
    if (MediaClipPlayer) MediaClipPlayer->SetViewportRect(rect);
    if (ClipViewer) ClipViewer->SetViewportRect(rect);
}

bool CGameCtnZizuzUzeveda::HasInterfaceFocus() const { return Screen && Screen->HasFocus(); }
