#include "game/application/ctn_app.h"
#include "game/asset_editors/painter/session.h"
#include "game/cameras/orbital_camera.h"
#include "game/menus/ctn_menus.h"
#include "hms/view/viewport.h"
#include "input/clicks.h"
#include "input/held_inputs.h"

bool CGameCtnPainter::IsPointerOverInterface() const
{
    const CGameCtnApp* const app = m_Menus ? m_Menus->App.Get() : nullptr;
    return (app && app->ActiveMenus.size() > 1) || !m_Session->Strokes.IsPointerOnScene();
}

// Notices keys and buttons that were released while a dialog got the events.
void CGameCtnPainter::DropReleasedKeys()
{
    const bool isShiftNotHeld = IsInputNotHeld(Input("_LShift")), isCtrlNotHeld = IsInputNotHeld(Input("_LControl"));
    if (m_Wheel == EWheel::Turns ? isShiftNotHeld : isCtrlNotHeld) m_Wheel = EWheel::Zooms;
    if (isCtrlNotHeld) m_IsCtrlHeld = false;
    if (IsInputNotHeld(Input("_MouseButLeft"))) m_IsStroking = false;
}

// Handles the keys and buttons that work everywhere. Returns false, so that a control for which the event is meant gets
// it as well.
bool CGameCtnPainter::OnInputBefore(const SInputValue& event)
{
    const bool isPressed = event.Value != 0;
    DropReleasedKeys();
    const auto setWheel = [&](EWheel wheel) {
        if (isPressed)
            m_Wheel = wheel;
        else if (m_Wheel == wheel)
            m_Wheel = EWheel::Zooms;
    };
    if (event.Input == Input("_LShift")) setWheel(EWheel::Turns);
    if (event.Input == Input("_LControl")) setWheel(EWheel::Scales), m_IsCtrlHeld = isPressed;
    if (event.Input == Input("_MouseButLeft") && !isPressed) m_IsStroking = false;
    // The player may press Alt to switch from or to another window. The graphics device may have lost the painted
    // pictures then, and Restore brings them back.
    if (event.Input == Input("_LMenu") && isPressed && !m_Menus->App->Viewport->Device.IsFullScreen) Restore();
    return false;
}

bool CGameCtnPainter::OnInputAfter(const SInputValue& event)
{
    CGameControlCameraOrbital3d& camera = *m_Session->Scene->Orbit;
    const bool isPressed = event.Value != 0;
    const bool isClick = isPressed && AsSingleClick(event).Input == Input("_MouseButLeft");
    if (m_IsPickingColor) {
        if (isClick) PickColor(), SetColorPickerMode(false);
        return camera.OnInputEvent(event);
    }
    if (event.Input == Input("_TextChar") && OnKey(event.Value)) return true;
    if (isClick && !IsPointerOverInterface()) return UseToolAtPointer(), true;
    if (isPressed && event.Input == Input("_MouseButRight")) OnRightClick();
    if (event.Input == Input("_MouseZ") && m_Wheel != EWheel::Zooms)
        return TurnOrScaleToolByWheel(event.BitsAsReal()), true;
    return camera.OnInputEvent(event);
}

bool CGameCtnPainter::OnKey(u32 character)
{
    switch (character) {
    case 'c':
    case 'x':
        return HasToAlignSticker(), true;
    case 'd':
        return m_Tool.ChangeScale(*m_Setting, -0.05f), true;
    case 'e':
        return m_Tool.ChangeScale(*m_Setting, 0.05f), true;
    case 'f':
        return m_Tool.RotateAngle(0.3f), true;
    case 's':
        return m_Tool.RotateAngle(-0.3f), true;
    case 'r':
        return ImageQuarterRotRight(), true;
    case 'z':
        return ImageQuarterRotLeft(), true;
    case 'h':
        return WantHelpDialog(), true;
    default:
        return false;
    }
}

void CGameCtnPainter::TurnOrScaleToolByWheel(float delta)
{
    const float vote = delta < -0.1f ? -1.f : delta > 0.1f ? 1.f : 0.f;
    if (m_Wheel == EWheel::Turns)
        m_Tool.RotateAngle(vote * m_Setting->MouseZDeltaRot);
    else
        m_Tool.ChangeScale(*m_Setting, vote * m_Setting->MouseZDeltaScale);
}

void CGameCtnPainter::UseToolAtPointer()
{
    CPaintStrokes& strokes = m_Session->Strokes;
    const std::optional<CPaintStrokes::SHit> hit = strokes.FindHit();
    if (m_Tool.HasImage() && !HasImage()) return;
    if (m_Tool.Mode == EPaintMode::Brush) {
        PushUndo();
        m_IsStroking = true;
        strokes.PaintBrush(true);
    } else if (strokes.IsStickerPickedUp()) {
        PushUndo();
        strokes.PaintPickedUpSticker(true);
        LetGoOfSticker();
    } else if (!hit) {
        return;
    } else if (m_Tool.Mode == EPaintMode::Sticker && m_ClickPicksUpSticker) {
        strokes.PickUpSticker(*hit);
        m_Session->Scene->Orbit->SetCanCameraMove(false); // the pointer moves the sticker now, not the camera
    } else if (m_Tool.Mode == EPaintMode::Sticker) {
        PushUndo();
        strokes.PaintSticker(*hit, true);
    } else if (m_Tool.Mode == EPaintMode::Fill) {
        PushUndo();
        FillWithoutUndoStep(m_Tool.Color);
    } else if (m_Tool.Mode == EPaintMode::Layer) {
        ApplySelectedLayer();
    }
}

// Lets go of the sticker. While Shift is held, this also aligns the sticker; while Ctrl is held, it resets the scale.
// The camera gets the event, too, because it turns with the right button.
void CGameCtnPainter::OnRightClick()
{
    LetGoOfSticker();
    if (m_Wheel == EWheel::Turns) HasToAlignSticker();
    if (m_Wheel == EWheel::Scales) m_Tool.ResetScale();
}
