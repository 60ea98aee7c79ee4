#pragma once

#include "game/editors/gizmos/control_drag.h"

struct SGameControlStyle;
struct SSceneHelperDrawSet;

// Turns what is edited by a drag anywhere in the view: across the whole view is one turn. The owner is told the angles
// for the way to the side and the way up. Three rings show the axes of what is edited.
class CGameControlRotate : public CGameControlDrag {
public:
    explicit CGameControlRotate(const SGameEditViewContext& view) : CGameControlDrag(view) {}

    void Draw(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const;

    GmIso4 Location;         // of what is edited
    bool IsInCorner = false; // drawn in a corner of the view
    float Size = 0.1f;       // on the screen

private:
    bool Begin(GmVec2 pointer) override;
    GmVec3 GetChange(GmVec2 pointer) override;

    GmVec2 m_DragStart;
};
