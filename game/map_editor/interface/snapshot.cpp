/*
 * Gives the editor a free camera for as long as the dialog exists. The constructor starts it at
 * the map's thumbnail view and stores it in the editor's FreeCameraControl, and the destructor
 * hands control back to the orbital camera. The map itself changes only when StoreCameraInMap is
 * called.
 */
#include "game/map_editor/interface/snapshot.h"

#include "control/lookup.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/free_camera.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"

static SGameCtnThumbnailCamera FindFirstPlace(const CGameCtnChallenge& map)
{
    const SGameCtnThumbnailCamera& camera = map.ThumbnailCamera;
    // A stored camera that equals the grid's default counts as not chosen, and the view is then
    // worked out from the blocks. Without a grid the stored camera is returned even if unset, so
    // the caller tests IsSet again.
    const bool isChosen = camera.IsSet() && !(map.Grid && map.Grid->IsDefaultThumbnailCamera(camera));
    return isChosen || !map.Grid ? camera : map.Grid->GetThumbnailCameraOnBlocks(camera);
}

CThumbnailCameraDialog::CThumbnailCameraDialog(CGameCtnEditorCommon& editor, CControlBase* frame)
    : m_Editor(editor), m_Frame(frame), m_Camera(new CGameControlCameraFree)
{
    m_Camera->UseSmoothMotion();
    SCameraFree view = m_Camera->GetCameraKey();
    view.Lens.Fov = editor.Challenge->ThumbnailCamera.Lens.Fov;
    if (const auto place = FindFirstPlace(*editor.Challenge); place.IsSet())
        view.Key = { place.Position, place.Pitch, place.Yaw, place.Roll };
    m_Camera->SetFromCameraKey(view);
    m_Camera->SetIsActive(true);
    if (editor.OrbitalCameraControl) editor.OrbitalCameraControl->SetIsActive(false);
    editor.FreeCameraControl = m_Camera;
    SetControlVisible(frame, true);
}

CThumbnailCameraDialog::~CThumbnailCameraDialog()
{
    SetControlVisible(m_Frame.Get(), false);
    m_Camera->SetIsActive(false);
    // Clears the slot only if it still holds this camera, so that a camera set there since then
    // stays.
    if (m_Editor.FreeCameraControl == m_Camera) m_Editor.FreeCameraControl = {};
    if (m_Editor.OrbitalCameraControl) m_Editor.OrbitalCameraControl->SetIsActive(true);
}

void CThumbnailCameraDialog::OnInputEvent(const SInputValue& event) const
{
    // Keeps the camera alive, because a button may close the dialog.
    const CMwNodRef<CGameControlCameraFree> camera = m_Camera;
    // The frame gets each event first, and the camera only those that the frame did not take.
    if (!m_Frame || !m_Frame->OnInputEvent(event)) camera->OnInputEvent(event);
}

void CThumbnailCameraDialog::StoreCameraInMap() const
{
    SGameCtnThumbnailCamera& camera = m_Editor.Challenge->ThumbnailCamera;
    const auto [place, lens] = m_Camera->GetCameraKey();
    camera.Position = place.Position;
    camera.Pitch = place.Pitch;
    camera.Yaw = place.Yaw;
    camera.Roll = place.Roll;
    camera.Lens.Fov = lens.Fov;
    m_Editor.Challenge->IsModified = true;
}
