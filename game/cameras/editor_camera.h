#pragma once

#include "game/cameras/control_camera.h"
#include "game/map/cells.h"

struct SCameraUser;

// Looks at a point of the map or the object that is being edited. The user turns and drags the camera, and in the map
// editor also scrolls at the border of the view. StartAutoPan lets the camera glide to another point.
class CGameControlCameraEditorOrbital : public CGameControlCamera {
    MW_CLASS(CGameControlCameraEditorOrbital, CGameControlCamera)

    static constexpr float kUnlimited = std::numeric_limits<float>::max();
    struct SLimits {
        float MinDistance = 0, MaxDistance = kUnlimited, DefaultDistance = -1;
        float MinVAngle = -kPi / 2, MaxVAngle = kPi / 2;
        float DefaultHAngle = 0, DefaultVAngle = 0;
        float TargetMinX = -kUnlimited, TargetMinZ = -kUnlimited, TargetMaxX = kUnlimited, TargetMaxZ = kUnlimited;
    };
    // Returns the limits for editors of a single object, which is seen from below, too.
    static SLimits GetLimitsAroundObject(float maxDistance, float defaultDistance);

    CGameControlCameraEditorOrbital() { Fov = 60; }
    void Update(u32 timeMs, float period) override;
    bool OnInputEvent(const SInputValue& event) override;
    // Starts scrolling when the pointer comes to the border of the view. In the map editor's free look, the mouse moves
    // the camera instead: the editor then calls `OnInputEvent`.
    virtual void OnPointerMove(const SInputValue& event);

    void SetLimits(const SLimits& limits); // the first call also places the camera
    const SLimits& GetLimits() const { return m_Limits; }
    void SetTopViewMode();
    void SetPerspectiveMode();
    bool IsTopView() const { return m_IsTopView; } // the view in which the map editor makes icons
    void RaiseView() { StepViewHeight(1); }
    void LowerView() { StepViewHeight(-1); }
    void SetTargetedPosition(const GmVec3& position); // kept within the limits; the view follows in the next frame
    void SetTargetedPositionAndUpdate(const GmVec3& position);
    void SetTargetHeight(float y) { TargetedPosition.y = y; }
    void ResetHeight() { TargetedPosition.y = BaseHeight; }
    SCameraOrbitalKey GetOrbitKey() const;
    void SetFromOrbitKey(const SCameraOrbitalKey& key);
    void UpdateLocation();

    void StartAutoPan(const GmVec3& destination);
    bool IsAutoPanning() const { return m_IsAutoPanning; }
    void TurnLeft() { Turn(-1); }
    void TurnRight() { Turn(1); }
    u32 GetQuadrant(); // returns the ECardinalDir that is nearest to where the camera looks
    bool IsTurning() const { return m_IsTurning; }
    bool IsDragging() const { return m_IsPanning || m_IsRotating; }
    bool IsDraggingOrGliding() const { return IsDragging() || m_IsTurning || m_IsAutoPanning; }
    bool IsScrolling() const { return m_IsScrolling; } // true once the pointer has waited at the border
    void ZoomIn() { ZoomStep(-1); }
    void ZoomOut() { ZoomStep(1); }
    void ResetScroll();

    float BaseHeight = 0;
    float ExtraBackDistance = 0;
    bool UseSimpleScroll = false; // the map scrolls at one speed, and only while the pointer is at the very border
    u32 ParamScrollHoldTime = 40, ParamScrollRepeatTime = 30;
    // The band near the bottom of the view where editors have buttons, from its upper to its lower end; y is -1 at the
    // bottom. In this band, the pointer scrolls the map only at the very sides.
    float ParamScrollLowerLimitStart = -0.55f, ParamScrollLowerLimitEnd = -0.99f;

private:
    void FoldHAngle();
    void StepViewHeight(float way);
    void Turn(int way);
    void ZoomStep(float way);
    void MoveTarget(const GmVec3& way); // turns `way` by `CurrentHAngle` first
    GmVec2 GetScrollVelocity(GmVec2 pointer) const;
    void PanTo(GmVec2 pointer);
    void RotateTo(GmVec2 pointer);
    void ContinueTurn(float period);
    void ContinueAutoPan(float period);
    void ScrollAtBorder(const SCameraUser& user, float period);
    bool IsAtBorder(const SCameraUser& user) const;

    float CurrentVAngle = 0, CurrentHAngle = 0; // in radians: above the horizon, and round the target
    float CameraToTargetDistance = -1;          // -1 until the camera is placed
    GmVec3 TargetedPosition{ -1, -1, -1 };
    SLimits m_Limits;
    float DestinationHAngle = 0;
    GmVec3 m_PanDestination;
    float m_AutoPanSpeed = 0;
    bool m_IsTopView = false;
    bool m_IsTurning = false, m_IsAutoPanning = false, m_IsScrolling = false, m_IsPanning = false, m_IsRotating = false;

    static constexpr u32 kNotAtBorder = 0xFFFFFFFF;
    // The time when the pointer came to the border. While the map scrolls: the time up to which it has scrolled.
    u32 m_ScrollWaitStart = kNotAtBorder;
    GmVec2 m_PanPointer{ -1, -1 }, m_RotatePointer{ -1, -1 };
    float m_RotateStartHAngle = 0, m_RotateStartVAngle = 0;

    const float m_SquareSize = g_CellGeometry.SquareSize;
    float ParamTurnCameraDistance_X = 1.3f; // how far the pointer moves sideways for half a turn; the view is 2 wide
    float ParamTurnCameraDistance_Y = 0.5f; // how far the pointer moves upwards for a quarter turn; the view is 2 high
    float ParamScrollAreaStart = 0.7f, ParamScrollAreaMax = 0.98f;
    float ParamScrollSpeed0 = 4 * m_SquareSize, ParamScrollSpeed1 = 8 * m_SquareSize;
    float ParamPanDistance = 10 * m_SquareSize, ParamPanMinimum = 5;
    float ParamRotationSpeed = 3, ParamAutopanTime = 5;
    float ParamZoomPower = 0.57f, ParamZoomClosePower = 0.1f, ParamZoomDistanceClose = 10;
    u32 ParamCameraBaseRaiseTime = 50;
};
