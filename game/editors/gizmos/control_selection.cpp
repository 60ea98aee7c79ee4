/*
 * Turns button events into a list of selected ids. A press on an object selects it at once; a
 * press beside the objects starts a rectangle, and the release that ends it selects what lies in
 * the volume behind it. Both ways lead to `Select`, which reads the held keys, changes the list
 * and reports it.
 */
#include "game/editors/gizmos/control_selection.h"

#include "core/gm/gm_mat4.h"
#include "game/editors/gizmos/drawing.h"
#include "input/port.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/helpers/helper_drawer.h"

void CGameControlSelection::SetEnabled(bool isEnabled)
{
    m_IsEnabled = isEnabled;
    // Disabling drops a rectangle that is being drawn, and enabling again does not bring it back.
    m_IsDraggingRect &= isEnabled;
}

u32 CGameControlSelection::PickObject() const
{
    GmVec2 pointer;
    if (!m_IsEnabled || !m_View.IsCursorInView(&pointer)) return kNothingPicked;
    const auto [origin, direction] = m_View.GetPickRay(pointer);
    return GmSurfPickItems({ origin, direction }, Selectables, m_View.GetViewProjectionMatrix(), PickTolerance);
}

bool CGameControlSelection::IsSelected(u32 id) const { return std::ranges::find(Selected, id) != Selected.end(); }

void CGameControlSelection::ClearSelection()
{
    Selected.clear();
    OnSelectionChanged();
}

void CGameControlSelection::Select(std::span<const u32> ids, const SInputValue& event)
{
    const auto isHeld = [&](SInputName key) { return m_View.InputPort->GetInputState(Input(key)).Value != 0; };
    UsedRightButton = event.Input == Input("_MouseButRight");
    // Shift wins when both keys are held.
    const bool isAdding = isHeld("_LShift"), isRemoving = !isAdding && isHeld("_LMenu");
    if (!isAdding && !isRemoving) Selected.clear();
    for (u32 id : ids) {
        const auto place = std::ranges::find(Selected, id);
        if (!isRemoving && place == Selected.end()) Selected.push_back(id);
        // Fills the gap with the last id, which avoids shifting the others but changes the order:
        // removing 2 from { 2, 1, 3 } leaves { 3, 1 }.
        if (!isRemoving || place == Selected.end()) continue;
        *place = Selected.back();
        Selected.pop_back();
    }
    OnSelectionChanged();
}

GmRect CGameControlSelection::GetRect() const
{
    const auto [xMin, xMax] = std::minmax({ m_RectStart.x, m_RectCurrent.x });
    const auto [yMin, yMax] = std::minmax({ m_RectStart.y, m_RectCurrent.y });
    return { xMin, yMin, xMax, yMax };
}

bool CGameControlSelection::OnInput(const SInputValue& event)
{
    if (!m_IsEnabled || !m_View.InputPort) return false;
    const bool isButton = (event.Input == Input("_MouseButLeft") || event.Input == Input("_MouseButRight")) &&
                          !m_View.InputPort->GetInputState(Input("_Capital")).Value;
    GmVec2 pointer;
    const bool isInView = m_View.IsCursorInView(&pointer);
    if (m_IsDraggingRect) {
        m_RectCurrent = pointer;
        if (!isButton || event.Value) return false;
        // Cleared before `Select`, so that a listener of `OnSelectionChanged` already sees the
        // rectangle as finished.
        m_IsDraggingRect = false;
        const GmFrustum view = m_View.GetFrustum();
        // Carries the rectangle from view coordinates into the window of the frustum, which is
        // then narrowed to it. An empty result still reaches `Select` and clears the selection
        // unless Shift or Alt is held.
        const GmRect window = GmRect().SetFromUnit({ view.XMin, view.YMin, view.XMax, view.YMax }, GetRect());
        Select(GmSurfSelectInVolume(GmFrustum(view).SetRect(window), m_View.GetViewIso().Invert(), Selectables), event);
        return true;
    }
    if (!isButton || !event.Value || !isInView) return false;
    if (const u32 picked = PickObject(); picked != kNothingPicked) {
        Select({ &picked, 1 }, event);
    } else {
        m_RectStart = m_RectCurrent = pointer;
        m_IsDraggingRect = true;
    }
    return true;
}

void CGameControlSelection::DrawRect(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const
{
    if (!m_IsDraggingRect) return;
    const auto [xMin, yMin, xMax, yMax] = GetRect();
    const GmVec3 corners[] = { { xMin, yMin, 0 }, { xMax, yMin, 0 }, { xMax, yMax, 0 }, { xMin, yMax, 0 } };
    visuals.Lines0->AddPolygon(corners, style.Rectangle);
}
