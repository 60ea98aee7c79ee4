#pragma once

#include "game/editors/edit_view_context.h"
#include "plug/physics/gm_surf_pick.h"

struct SGameControlStyle;
struct SInputValue;
struct SSceneHelperDrawSet;

// Selects objects of a view, one by a click or several by a rectangle. The new selection replaces the former one. While
// the left Shift key is held, the objects are added to the former selection instead; while the left Alt key is held,
// they are removed from it.
class CGameControlSelection {
public:
    explicit CGameControlSelection(const SGameEditViewContext& view) : m_View(view) {}

    void SetEnabled(bool isEnabled);
    bool IsDraggingRect() const { return m_IsDraggingRect; } // whether a rectangle is drawn
    bool OnInput(const SInputValue& event);                  // true: the event began or ended a selection
    u32 PickObject() const; // the id of the object under the pointer, or kNothingPicked
    bool IsSelected(u32 id) const;
    void ClearSelection();
    void DrawRect(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const;

    std::vector<SGmSurfPickItem> Selectables; // set by the owner, which keeps the surfaces of these items alive
    float PickTolerance = 0.03f;              // in the view, whose edges are at -1 and 1
    CFastBuffer<u32> Selected;                // the ids of the selected objects
    bool UsedRightButton = false;             // whether the last selection was made with the right button
    CMwNodCall<> OnSelectionChanged;

private:
    void Select(std::span<const u32> ids, const SInputValue& event);
    GmRect GetRect() const;

    const SGameEditViewContext& m_View;
    bool m_IsEnabled = false, m_IsDraggingRect = false;
    GmVec2 m_RectStart, m_RectCurrent;
};
