#pragma once

#include "game/cameras/target_camera.h"
#include "input/held_inputs.h"

struct SCameraUser;

// Circles its target. The user turns, moves and zooms the camera. With `OcclusionIsEnable`, it stays in front of what
// would hide the target.
class CGameControlCameraOrbital3d : public CGameControlCameraTarget {
    MW_CLASS(CGameControlCameraOrbital3d, CGameControlCameraTarget)

    // What the mouse does while these buttons are held. Null stands for an action without a button.
    struct SMouseActions {
        const SInputDesc *Rotate = Input("_MouseButRight"), *Zoom = Input("_MouseButMiddle"), *Fov = nullptr,
                         *Pan = Input("_MouseButLeft");
        bool IsWheelEnabled = true;
    };
    struct SKeyActions {
        struct SPair {
            const SInputDesc *Plus = nullptr, *Minus = nullptr;
        };
        SPair TargetX, TargetY, TargetZ; // keys that move the point around which the camera turns
        SPair Fov, Longitude, Latitude, Zoom;
    };

    CGameControlCameraOrbital3d() { Fov = 50; }
    bool OnInputEvent(const SInputValue& event) override;
    void Update(u32 timeMs, float period) override;
    void Reset() override;
    void UpdateTargetLocation() override;

    void SetCanCameraMove(bool canMove) { CanCameraMove = CanCameraPan = canMove; }
    void RotateLongitude(float x);
    void RotateLatitude(float x);
    void Zoom(float x);
    void ChangeFov(float x);
    void MoveRelativeTarget(const GmVec3& wayAlongMapAxes) { RelativeTargetLocation.Transl += wayAlongMapAxes; }
    SCameraOrbitalKey GetOrbitKey() const;

    SMouseActions MouseActions;
    SKeyActions KeyActions;
    bool OcclusionIsEnable = true;
    float OcclusionTargetRadius = 5, OcclusionDistFromHit = 5;
    float Radius = 7, DefaultRadius = 7, RadiusMin = 4, RadiusMax = 10;
    float Longitude = 0;                                   // from -1 to 1: half a turn to both sides
    float Latitude = 0, LatitudeMin = -1, LatitudeMax = 1; // -1 is straight below the target, 1 straight above
    float WheelSensitivity = 15.000001f, FovKeySensitivity = 1, ZoomKeySensitivity = 10, KeyMoveSpeed = 10;
    GmVec3 RadiusScale{ 1, 1, 1 };
    GmVec2 RotateSpeed{ 0.8f, 1 };
    bool UseAutoRadiusFromTargets = false; // `Radius` follows from the size of the target
    bool UsingBorderToRotate = false;
    float MouseBorderMoveSize = 0.05f;
    bool CanCameraMove = true, CanCameraPan = true, CanCameraZoom = true;
    bool FixedTargetLocation = false; // `TargetLocation` stays as it is, wherever the target goes
    bool UseNonLinearZoom = false;

private:
    void ArchiveHeader(CClassicArchive& archive);
    void ArchiveOrbit(CClassicArchive& archive);
    void ReadOldest(CClassicArchive& archive);

    void TurnAtBorder(const SCameraUser& user, float period);
    void Move(const SCameraUser& user, float period);
    void PlaceOnOrbit();
    void AvoidObstacles();

    CHeldInputs m_Held;
};
