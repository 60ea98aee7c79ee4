/*
 * Swaps the editor between its orbital camera and a free one by making one active and the other
 * inactive. The caller holds the free camera, so the key bindings set at its creation serve later
 * flights too.
 */
#include "game/map_editor/decals/flying_camera.h"

#include "game/cameras/editor_camera.h"
#include "game/cameras/free_camera.h"
#include "game/map_editor/editor_common.h"

void StartFlying(const CGameCtnEditorCommon& editor, CMwNodRef<CGameControlCameraFree>& camera)
{
    if (!camera) {
        camera = new CGameControlCameraFree;
        camera->UseSmoothMotion();
        camera->Actions = { .Forward = GetInput(EMapAction::CursorUp),
                            .Backward = GetInput(EMapAction::CursorDown),
                            .Left = GetInput(EMapAction::CursorLeft),
                            .Right = GetInput(EMapAction::CursorRight),
                            .Up = GetInput(EMapAction::CursorRaise),
                            .Down = GetInput(EMapAction::CursorLower),
                            .MouseLook = GetInput(EMapAction::ToggleFreeLook) };
    }
    // Starts from the free camera's own state and replaces only Key, so its other settings
    // survive. Without an orbital camera, the flight resumes from the free camera's last view.
    if (editor.OrbitalCameraControl) {
        SCameraFree view = camera->GetCameraKey();
        view.Key = editor.OrbitalCameraControl->GetOrbitKey().GetFreeKey();
        camera->SetFromCameraKey(view);
        editor.OrbitalCameraControl->SetIsActive(false);
    }
    camera->SetIsActive(true);
}

void StopFlying(const CGameCtnEditorCommon& editor, const CMwNodRef<CGameControlCameraFree>& camera)
{
    // Nothing of the flown view is copied back to the orbital camera here.
    if (camera) camera->SetIsActive(false);
    if (editor.OrbitalCameraControl) editor.OrbitalCameraControl->SetIsActive(true);
}
