#pragma once

#include "game/editors/gizmos/control_move.h"
#include "game/editors/gizmos/control_rotate.h"
#include "game/editors/gizmos/control_selection.h"

// The gizmos that an editor embeds to select objects of a view and to move or turn them. The keys 1 to 3 choose one of
// these modes. The editor sets what can be selected, and where the edited object is. It passes its inputs to OnInput,
// and changes its objects when Selection.OnSelectionChanged, Move.OnDrag or Rotate.OnDrag calls it.
class CGameControlEdit : public CMwNod {
public:
    explicit CGameControlEdit(const SGameEditViewContext& view) : View(view) {}
    ~CGameControlEdit() override { SetEnabled(false); }

    enum class EMode : u32 { Select, Move, Rotate };
    void SetEnabled(bool isEnabled); // disabled at first
    void SetMode(EMode mode);
    EMode GetMode() const { return m_Mode; }
    bool IsBusy() const { return Selection.IsDraggingRect() || Move.IsDragging() || Rotate.IsDragging(); }
    bool OnInput(const SInputValue& event); // returns true for events that begin, end or cancel a drag or a selection
    // Returns the id of the object under the pointer. Returns kNothingPicked over a handle, during a drag, and in the
    // mode Rotate.
    u32 GetHoveredIndex() const;
    // Draws the gizmos. `visuals` must cover the view from -1 to 1.
    void Draw(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const;

    const SGameEditViewContext View;
    // While fewer than two objects are selected, a click chooses an object even if it also hits a handle.
    bool SelectFirst = false;
    CGameControlSelection Selection{ View };
    CGameControlMove Move{ View, Selection };
    CGameControlRotate Rotate{ View };

private:
    void UpdateEnabled();

    bool m_IsEnabled = false;
    EMode m_Mode = EMode::Move;
};
