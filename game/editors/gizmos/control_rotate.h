#pragma once

#include "game/editors/gizmos/control_drag.h"

struct SGameControlStyle;
struct SSceneHelperDrawSet;

// Turns the edited object by a drag anywhere in the view. A drag across the whole view is one turn. The owner gets two
// angles in radians: one for the way to the side, and one for the way up. Three rings show the axes of the edited
// object.
class CGameControlRotate : public CGameControlDrag {
public:
    explicit CGameControlRotate(const SGameEditViewContext& view) : CGameControlDrag(view) {}

    void Draw(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const;

    GmIso4 Location;         // the place of the edited object
    bool IsInCorner = false; // drawn in a corner of the view
    float Size = 0.1f;       // radius of the rings in the view, whose edges are at -1 and 1

private:
    bool Begin(GmVec2 pointer) override;
    GmVec3 GetChange(GmVec2 pointer) override;

    GmVec2 m_DragStart;
};
