#pragma once

#include "game/editors/edit_view_context.h"
#include "plug/physics/gm_surf_pick.h"

struct SGameControlStyle;
struct SInputValue;
struct SSceneHelperDrawSet;

// Selects objects of a view, one by a click or several by a rectangle: instead of what was selected, with Shift in
// addition to it, and with Alt they are taken out.
class CGameControlSelection {
public:
    explicit CGameControlSelection(const SGameEditViewContext& view) : m_View(view) {}

    void SetEnabled(bool isEnabled);
    bool IsDragging() const { return m_IsDragging; } // a rectangle
    bool OnInput(const SInputValue& event);          // true: it was meant for the selection
    u32 PickObject() const;                          // the id of what is under the pointer, or kNothingPicked
    bool IsSelected(u32 id) const;
    void ClearSelection();
    void DrawRect(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const;

    std::vector<SGmSurfPickItem> Selectables; // given by the owner, who keeps their surfaces
    float PickTolerance = 0.03f;              // on the screen
    CFastBuffer<u32> Selected;                // their ids
    bool UsedRightButton = false;             // the last time
    CMwNodCall<> OnSelectionChanged;

private:
    void Select(std::span<const u32> ids, const SInputValue& event);
    GmRect GetRect() const;

    const SGameEditViewContext& m_View;
    bool m_IsEnabled = false, m_IsDragging = false;
    GmVec2 m_RectStart, m_RectCurrent;
};
