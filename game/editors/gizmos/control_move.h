#pragma once

#include "game/editors/gizmos/control_drag.h"

class CGameControlSelection;
struct SGameControlStyle;
struct SSceneHelperDrawSet;

// Moves what is edited: along an axis by an arrow, or within a plane by a square. The gizmo looks equally large at any
// distance.
class CGameControlMove : public CGameControlDrag {
public:
    CGameControlMove(const SGameEditViewContext& view, const CGameControlSelection& selection)
        : CGameControlDrag(view), m_Selection(selection)
    {
    }

    // Sets the place of the edited object. During a drag, the gizmo follows the pointer instead.
    void SetLocation(const GmIso4& location);
    // Returns the handle under the pointer: 1 to 3 for the axes, 4 to 6 for the planes across them, 0 for none. With
    // FacingCamera, returns the plane that the camera sees best.
    u32 PickHandle(GmVec2 pointer) const;
    void Draw(const SSceneHelperDrawSet& visuals, const SGameControlStyle& style) const;

    // FacingCamera has no handles: the user drags a selected object itself, in the plane that the camera sees best.
    enum class EKind : u32 { OneSided, Centred, FacingCamera } Kind = EKind::Centred;
    float Size = 0.15f; // distance from the centre to the tip of an arrow, in the view, whose edges are at -1 and 1
    float PlaneScale = 0.5f;

private:
    bool Begin(GmVec2 pointer) override;
    GmVec3 GetChange(GmVec2 pointer) override;
    void OnDropped() override;

    bool ProjectPointer(GmVec2 pointer, GmVec3* point) const; // projects onto the axis or the plane of the handle
    u32 PickAxisHandle(GmVec2 pointer, const GmMat4& matrix) const;
    u32 PickPlaneHandle(GmVec2 pointer, float worldSize) const;
    std::array<GmVec3, 4> GetSquare(u32 axis) const;
    struct SDrawing;
    void DrawArrow(u32 axis, bool isHighlighted, const SDrawing& drawing) const;
    void DrawPlane(u32 axis, bool isHighlighted, const SDrawing& drawing) const;

    const CGameControlSelection& m_Selection;
    GmIso4 m_Location, m_GizmoLocationBeforeDrag;
    u32 m_Handle = 0;
    GmVec3 m_DragStart;
};
