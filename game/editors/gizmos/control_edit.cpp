/*
 * Shares one stream of inputs among selecting, moving and turning. A drag under way gets its
 * events alone; otherwise the mode decides which handles are enabled, and the first gizmo that
 * returns true ends the search. Selection stays enabled in all three modes.
 */
#include "game/editors/gizmos/control_edit.h"

#include "input/desc.h"

void CGameControlEdit::SetEnabled(bool isEnabled)
{
    m_IsEnabled = isEnabled;
    Selection.SetEnabled(isEnabled);
    UpdateEnabled();
}

void CGameControlEdit::SetMode(EMode mode)
{
    m_Mode = mode;
    UpdateEnabled();
}

void CGameControlEdit::UpdateEnabled()
{
    Move.SetEnabled(m_IsEnabled && m_Mode == EMode::Move);
    Rotate.SetEnabled(m_IsEnabled && m_Mode == EMode::Rotate);
}

bool CGameControlEdit::OnInput(const SInputValue& event)
{
    const auto held = Hold(this); // the owner may drop the gizmos in OnDrag
    // Returns before the mode keys are read, since SetMode could disable the dragged gizmo and so
    // cancel its drag.
    if (Move.IsDragging()) return Move.OnInput(event);
    if (Rotate.IsDragging()) return Rotate.OnInput(event);
    if (Selection.IsDraggingRect()) return Selection.OnInput(event);

    if (event.Value && event.Input == Input("_1")) SetMode(EMode::Select);
    if (event.Value && event.Input == Input("_2")) SetMode(EMode::Move);
    if (event.Value && event.Input == Input("_3")) SetMode(EMode::Rotate);
    // With `SelectFirst`, the selection gets the input before the handles if nothing is selected, or if one object is
    // selected and the pointer is over an object.
    const size_t count = Selection.Selected.size();
    // With one object selected, a press on a handle over empty space still goes to the handle;
    // over an object, the selection is asked first.
    const bool isForSelection = count == 0 || (count == 1 && Selection.PickObject() != kNothingPicked);
    if (SelectFirst && isForSelection && Selection.OnInput(event)) return true;
    return Move.OnInput(event) || Rotate.OnInput(event) || Selection.OnInput(event);
}

u32 CGameControlEdit::GetHoveredIndex() const
{
    GmVec2 pointer;
    if (IsBusy() || Rotate.IsEnabled() || !View.IsCursorInView(&pointer)) return kNothingPicked;
    // Handles of the kind FacingCamera don't block the object behind them.
    const bool hasHandles = Move.IsEnabled() && Move.Kind != CGameControlMove::EKind::FacingCamera;
    return hasHandles && Move.PickHandle(pointer) ? kNothingPicked : Selection.PickObject();
}

void CGameControlEdit::Draw(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const
{
    Selection.DrawRect(visuals, style);
    if (Move.IsEnabled()) Move.Draw(visuals, style);
    if (Rotate.IsEnabled()) Rotate.Draw(visuals, style);
}
