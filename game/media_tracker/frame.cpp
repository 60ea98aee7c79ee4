/*
 * Runs one frame of the editor from DrawHelpers. Queued commands come first, then the screen, the
 * map modes and the cameras are updated, edited values go into the selected key, the clip is
 * played, and the paths are drawn. Values are stored before PlayFrame, so that an edit already
 * shows in the picture of the same frame. Undo->Update comes last, because it must see the changes
 * that the earlier steps made. Commands and playback can close the editor, so the status and
 * MediaClipPlayer are tested again after them.
 */
#include "audio/port.h"
#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/clip_viewer.h"
#include "game/map/document/challenge.h"
#include "game/media_tracker/block_editor.h"
#include "game/media_tracker/cameras.h"
#include "game/media_tracker/edited_values.h"
#include "game/media_tracker/film_undo.h"
#include "game/media_tracker/map_modes.h"
#include "game/media_tracker/screen.h"
#include "game/menus/safe_frame.h"
#include "game/replays/race_ghost.h"
#include "game/scene/game_scene.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/scene3d.h"

#include <algorithm>

void CGameCtnZizuzUzeveda::RunQueue()
{
    // The queue is emptied before the loop, so a command that is queued while another runs waits
    // for the next frame and cannot disturb the iteration. If a command ends the Running status,
    // the rest of this batch is dropped.
    for (const u32 command : std::exchange(m_Queue, {})) {
        if (GetStatus() != EEditorStatus::Running) return;
        Undo->EndStep(); // the user may still be flying the camera, which is a step of its own
        RunCommand(command);
    }
}

void CGameCtnZizuzUzeveda::DrawHelpers(const SEditorHelperDrawContext& context)
{
    if (GetStatus() == EEditorStatus::Running) RunQueue();
    // Tested again, because a command from the queue may have started a task or closed the editor,
    // and the code below uses Screen and MediaClipPlayer.
    if (GetStatus() != EEditorStatus::Running || !MediaClipPlayer) return;
    Screen->Update();
    FitSafeFrameToView();
    if (std::exchange(m_MustShowValidateMessage, false))
        ShowMessage(u"You must validate your map to use the ZizuzUzeveda.");
    MapModes->Update();
    if (BlockEditor) BlockEditor->AppendHelpText(&StatusText);
    if (EditionMode != kGroupPreview) {
        Cameras->Update(context);
        if (m_Selection.Key < 0 && MediaClipPlayer->IsPlaying()) LoadValues(); // shows the values of the present time
        StoreValues();
        PlayFrame(context);
        if (!MediaClipPlayer) return;
    }
    if (context.Scene) DrawPaths(*context.Scene);
    if (BlockEditor) BlockEditor->DrawHelpers(context);
    if (IsSimpleMode) SelectShownBlock();
    Undo->Update();
}

void CGameCtnZizuzUzeveda::FitSafeFrameToView()
{
    if (!SafeFrame) return;
    // The rectangle goes from -1 to 1 on both axes, so a hidden interface gives the safe frame the
    // whole screen.
    SafeFrame->ViewRect = IsUiVisible ? GetViewRect() : GmRect{ -1, -1, 1, 1 };
    SafeFrame->Update();
    SafeFrame->ApplyToCamera();
}

void CGameCtnZizuzUzeveda::StoreValues()
{
    CGameCtnMediaBlock* const block = GetSelectedBlock();
    // StoreKey is the last operand, so nothing is written while a modal state is on or no key is
    // selected. The cast to u32 relies on the test for a negative key before it.
    if (block && m_Selection.Key >= 0 && !IsModal() && Values->StoreKey(*block, u32(m_Selection.Key)))
        MarkMapAsModified();
}

void CGameCtnZizuzUzeveda::PlayFrame(const SEditorHelperDrawContext& context)
{
    // These local references keep the player and the scene alive to the end of the function, even
    // if the clip's end callback closes the editor and clears the members.
    const CMwNodRef<CGameCtnMediaClipPlayer> player = MediaClipPlayer;
    const CMwNodRef<CGameScene> scene = GameScene.Get();
    player->Update(context.StepSeconds);
    if (!player->AreBlocksInstalled()) return Cameras->ShowView();
    const auto [gameTimeMs, period] = player->GetTimeMsAndStep();
    // The scene gets the clip's time before the ghosts are updated, and its managers run after
    // them, so that they work with the ghosts of this frame.
    if (scene) scene->BeginFrame(u32(gameTimeMs), period);
    player->UpdateGhosts();
    if (scene) scene->UpdateManagers();
    player->ApplyRest();
    if (App->AudioPort) App->AudioPort->IsSceneMuted = !player->IsPlaying(); // UninstallAll resets it
    Cameras->ShowView();
    const CGameCamera* const camera = GameCamera.Get();
    if (scene)
        scene->UpdateVisuals(std::array{ MakeScreenView(camera ? camera->GetCameraState() : SGameCameraState()) });
}

// In simple mode the user cannot select, so the first track's block at the present time is selected.
void CGameCtnZizuzUzeveda::SelectShownBlock()
{
    if (!EditedClip || EditedClip->Tracks.empty()) return;
    const auto& blocks = EditedClip->Tracks[0]->Blocks;
    const auto isShown = [time = GetTime()](const auto& block) { return time < block->GetEnd(); };
    // Takes the first block that ends after the present time. With ends at 2 and 5, time 3 gives
    // block 1; at time 9 the search gives 2, which is limited to the last block, 1. A track
    // without blocks gives -1, and nothing is selected.
    const s32 shown = std::min(s32(std::ranges::find_if(blocks, isShown) - blocks.begin()), s32(blocks.size()) - 1);
    if (shown >= 0 && (m_Selection.Track != 0 || m_Selection.Block != shown)) Select(0, shown);
}

// Drawing the paths of ghosts and cameras.

static void AddPoint(const SSceneHelperDrawSet& visuals, const GmVec3& position, float size)
{
    visuals.Sprites0->AddSprite({ .Position = position, .Size = size, .Color = { 1, 0, 0, 1 } });
}

void CGameCtnZizuzUzeveda::DrawPaths(const SSceneHelperDrawSet& visuals) const
{
    constexpr GmVec4 kPathColor{ 1, 1, 0, 1 };
    if (DrawGhostPaths)
        for (const auto& block : m_GhostBlocks) {
            const CGameCtnGhost* const ghost = static_cast<const CGameCtnMediaBlockGhost&>(*block).GetRaceGhost();
            if (!ghost) continue;
            const SGhostSamples& samples = ghost->GetSamples();
            // Starts at 1, because each line needs the sample before it. Ghosts with no sample or
            // one sample draw nothing.
            for (u32 i = 1; i < samples.GetCount(); ++i) {
                if (samples.IsRepeated(i)) continue;
                AddPoint(visuals, samples.GetPosition(i), 3);
                visuals.Lines0->AddLine(samples.GetPosition(i - 1), samples.GetPosition(i), kPathColor);
            }
        }
    const auto* const path = GetSelectedBlockOfKind<CGameCtnMediaBlockCameraPath>();
    if (!path) return;
    if (DrawCameraPaths)
        for (const SMediaPathKey& key : path->Keys.Keys) AddPoint(visuals, key.Value.Pos, 3);
    // the path is drawn from 1 s before the present time to 1 s after it, with this many lines for each second
    constexpr s32 kSteps = 200;
    const float now = GetTime();
    GmVec3 last = path->GetKeyAt(now - 1).Value.Pos;
    // `i` runs from -199 to 200, so the first line ends at 0.995 s before the present time and the
    // last at 1 s after it, which makes 400 lines.
    for (s32 i = 1 - kSteps; i <= kSteps; ++i) {
        const GmVec3 next = path->GetKeyAt(now + float(i) / kSteps).Value.Pos;
        visuals.Lines0->AddLine(last, next, kPathColor);
        last = next;
    }
}
