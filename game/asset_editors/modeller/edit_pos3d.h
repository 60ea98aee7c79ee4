#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

#include <optional>

class CPlugTreeVisualPlane;
struct SInputDesc;
struct SInputValue;

// The cursor of the modeller: a point in the space of the edited object, drawn as three axes on a grid. Keys and the
// mouse wheel move it by steps of a size that the user chooses. When the user moves the camera, the cursor goes along.
// While the cursor is bound to an edge, it stays on this edge.
class CGameEditPos3D : public CMwNod {
    MW_CLASS(CGameEditPos3D, CMwNod)

    struct SHost {
        CMwNodLink<CScene> Scene;
        CMwNodLink<CGameControlCameraEditorOrbital> Camera;
        GmIso4 Placement;          // the place of the edited object
        GmVec3 Size{ 32, 32, 32 }; // keys can move the cursor from 0 to here
        float MinStep = 0.01f, MaxStep = 32;
    };
    ~CGameEditPos3D() override;
    void Start(const SHost& host);

    void SetGridOrigin(const GmVec3& point); // `Snap` then moves points onto a grid that goes through `point`
    GmVec3 Snap(const GmVec3& point, bool useGridOrigin = true) const;
    void SetPosition(const GmVec3& point, bool moveCameraAlsoSideways); // does nothing while the user drags the camera
    void PlaceOnPoint(const GmVec3& point);
    void PlaceAndGlideCamera(const GmVec3& point); // moves the cursor at once; the camera comes after it
    void AimCamera(bool onlyHeight);               // moves the camera's target to the cursor, or only to its height
    void FollowCamera();                           // moves the cursor if the user has moved the camera's target
    GmVec3 GetPosition() const; // the cursor's place, or in a camera drag, that of the camera's target
    void BindToEdge(const GmVec3& from, const GmVec3& to);
    void LeaveEdge() { m_Edge.reset(); }

    bool OnInputEvent(const SInputValue& event); // returns true if no other code should get the event
    void ReleaseKeys() { m_HeldKeys = 0; }
    void Update(); // once a frame

    void Show();
    void Hide();
    void SetCursorVisible(bool isVisible);
    void SetStateColour(const GmVec4& colour);
    GmVec3 GetGridNormal() const;

    GmVec3 Pos3D;
    bool CursorAutoSnap = true;
    GmVec3 CursorStepSize{ 1, 1, 1 };
    u32 ActiveAxis = 1; // the grid is perpendicular to this axis
    enum class EGridDisplay : u32 { Classic, Plane, SmallPlane } GridDisplayType = EGridDisplay::SmallPlane;
    GmVec4 CursorColorBase{ 0.75f, 0.75f, 0.75f, 1 }, CursorColorMove{ 1, 0.5f, 0, 1 }, CursorColorRotate{ 1, 0, 1, 1 };
    GmVec4 CursorColorDraw{ 1, 1, 1, 1 }, CursorColorSplit{ 1, 0, 0, 1 }, CursorColorMerge{ 0, 0, 1, 1 };
    GmVec4 CursorColorUVMapping{ 0, 0, 0, 1 };

private:
    bool ChangeStep(const SInputValue& event);
    GmVec3 GetWay(u32 direction) const;
    void Move(u32 direction);
    std::optional<GmVec3> FindStep(const GmVec3& way) const;
    std::optional<GmVec3> FindStepOnEdge(const GmVec3& way) const;
    GmVec3 KeepOnEdge(const GmVec3& point) const;

    void SetAlphaGridPlane(float alpha);
    void SetAlphaGroundLines(float alpha);
    void SetAlphaGroundPlane(float alpha);
    void Rebuild();
    void BuildAxes(float lift);
    void BuildGridPlane(float lift);

    SHost m_Host;
    GmVec3 m_ShiftBeforeSnap;
    GmVec3 m_LastCameraTarget; // the camera's target when the cursor was last matched with it
    u32 m_FinenessLevel = 5;   // index into kCursorLevels: the size of the cursor's steps
    std::optional<std::array<GmVec3, 2>> m_Edge;
    u32 m_HeldKeys = 0, m_PressTime = 0;

    GmVec3 CursorOffset;
    GmVec4 ColorGridPlane{ 0.6f, 0.6f, 0.7f, 0.01f }, ColorGridLines = CursorColorBase;
    GmVec4 ColorGroundPlane{ 0.2f, 0.2f, 0.2f, 0.5f }, ColorGroundLines{ 0.4f, 0.4f, 0.4f, 0.5f };
    GmVec4 ColorAxisX = CursorColorBase, ColorAxisY = CursorColorBase, ColorAxisZ = CursorColorBase;
    GmVec4 ColorGradationX = CursorColorBase, ColorGradationY = CursorColorBase, ColorGradationZ = CursorColorBase;
    bool ShowAxisGradations = true, m_IsCursorVisible = true;
    float GradationLength = 0.01f;     // the length of the marks on an axis, as a share of the length of the axis
    bool m_IsCameraBelowCursor = true; // along the active axis, the camera has a smaller coordinate than the cursor
    float m_CameraDistance = 0;

    CMwNodRef<CPlugVisualLines> VisualCursorAxes;
    CMwNodRef<CPlugTree> VisualCursorGrid, VisualCursor, VisualGround;
    // `m_GridPlane` is the same object as VisualCursorGrid, and `m_GroundPlane` is a child of VisualGround.
    CPlugTreeVisualPlane *m_GridPlane = nullptr, *m_GroundPlane = nullptr;
    CMwNodRef<CSceneToy> ToyCursor, ToyPlane;
};
template <>
inline constexpr SMwEnum EnumOf<CGameEditPos3D::EGridDisplay> = { "EGridDisplayType",
                                                                  { "GridClassic", "GridPlane", "GridSmallPlane" } };
