/*
 * Turns the state of two mouse buttons into the phases of a drag, while the derived gizmo decides
 * where it begins and measures the change. OnInput reads the buttons from the port on each event,
 * so even an event of another kind can begin or end a drag. OnDrag hears Begin, then updates, then
 * End or Cancel.
 */
#include "game/editors/gizmos/control_drag.h"

#include "input/keys.h"
#include "input/port.h"

void CGameControlDrag::SetEnabled(bool isEnabled)
{
    m_IsEnabled = isEnabled;
    if (!isEnabled && m_IsDragging) Cancel();
}

void CGameControlDrag::Cancel()
{
    m_IsDragging = false;
    m_NeedsPress = true;
    OnDrag(EGameControlDragPhase::Cancel, {});
}

bool CGameControlDrag::OnInput(const SInputValue& event)
{
    if (!m_View.InputPort) return false;
    if (event.Input == Input("_Escape") && std::exchange(m_IsEscapeUsed, false)) return true;
    const SInputDesc *const left = Input("_MouseButLeft"), *const right = Input("_MouseButRight");
    const bool isHeld = m_View.InputPort->GetInputState(left).Value || m_View.InputPort->GetInputState(right).Value;
    // Comes before the test of m_IsEnabled, so that a release seen while the gizmo is disabled
    // counts, too.
    m_NeedsPress &= isHeld;
    if (!m_IsEnabled) return false;
    GmVec2 pointer;
    const bool isInView = m_View.IsCursorInView(&pointer);
    if (!m_IsDragging) {
        const bool isPress = event.Value && (event.Input == left || event.Input == right);
        if (!isHeld || !isInView || (m_NeedsPress && !isPress) || !Begin(pointer)) return false;
        m_IsDragging = true;
        m_NeedsPress = false;
        m_Change = {};
        OnDrag(EGameControlDragPhase::Begin, m_Change);
        return true;
    }
    if (event.Input == Input("_TextChar") && event.Value == SInputKey("ESCAPE") << 16) {
        Cancel();
        return m_IsEscapeUsed = true;
    }
    // Outside the view, m_Change keeps its last value, which End then reports.
    if (isInView) {
        m_Change = GetChange(pointer);
        OnDrag(EGameControlDragPhase::Update, m_Change);
    }
    // in OnDrag, the owner may have disabled the gizmo, which has cancelled the drag
    if (isHeld || !m_IsDragging) return false;
    m_IsDragging = false;
    OnDropped();
    OnDrag(EGameControlDragPhase::End, m_Change);
    return true;
}
