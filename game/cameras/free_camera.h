#pragma once

#include "core/gm/gm_frustum.h"
#include "game/cameras/control_camera.h"
#include "input/held_inputs.h"

#include <optional>

struct SCameraUser;

// Flies where the user wants: keys move the camera, and the mouse turns and drags it. The camera can also orbit a
// point.
class CGameControlCameraFree : public CGameControlCamera {
    MW_CLASS(CGameControlCameraFree, CGameControlCamera)

    // The keys of the camera. Null stands for an action without a key.
    struct SActions {
        const SInputDesc *Forward = Input("_Up"), *Backward = Input("_Down"), *Left = Input("_Left"),
                         *Right = Input("_Right"), *Up = Input("_Prior"), *Down = Input("_Next");
        const SInputDesc* RollModifier = Input("_LControl"); // while held, the mouse rolls the camera
        const SInputDesc *YawPlus = nullptr, *YawMinus = nullptr, *PitchPlus = nullptr, *PitchMinus = nullptr,
                         *RollPlus = nullptr, *RollMinus = nullptr;
        const SInputDesc *FovPlus = nullptr, *FovMinus = nullptr;
        const SInputDesc* MouseLook = Input("_MouseButRight");
        const SInputDesc* Drag = nullptr; // while this key is held, the left button drags, and `MouseLook` orbits
        const SInputDesc *SpeedUp = nullptr, *SpeedDown = nullptr;
    };

    bool OnInputEvent(const SInputValue& event) override;
    void Update(u32 timeMs, float period) override;
    void GetDesc(SCameraDesc* desc) const override;

    void UseSmoothMotion(); // the camera starts slowly and gets faster, for flying by hand
    // To be called in each frame with the camera that shows this view. The user can then drag the view and, with
    // `Actions.Drag`, orbit what is in its middle.
    void SetDragView(const CHmsCamera& camera);

    void SetMoveSpeedCoef(s32 coef);
    s32 GetMoveSpeedCoef() const { return MoveSpeedCoef; }
    // Changes whether the camera looks at a target, but not where the camera is.
    void SetTargetEnabled(bool enable, const GmVec3& target);
    void SetFromCameraKey(const SCameraFree& key);
    SCameraFree GetCameraKey() const;

    SActions Actions;
    std::optional<GmFrustum> DragFrustum; // the frustum of the view; without it nothing can be dragged
    // the point that the user can orbit: where the middle of the view meets something, or else 100 m ahead
    GmVec3 PivotCandidate;
    bool IgnoreInputs = false;        // the user cannot move the camera, which only follows a mobil
    bool LookAtFollowedMobil = false; // with `IgnoreInputs`, the camera turns to the followed mobil
    bool IsRotationLocked = false;
    bool UseGlobalClock = false; // the camera moves by the program's time, because the scene's time may stand still
    bool ClampPitch = false;
    float ClampPitchMin = 0, ClampPitchMax = 0;
    bool UseForcedRoll = false;
    float ForcedRoll = 0;
    bool DisableMouseZ = false;
    float Acceleration = 0, StartMoveSpeed = 282, MoveSpeed = 0, MoveInertia = 0;
    float RotateSpeed = 1.5707964f, RotateInertia = 0;

private:
    struct SDrag {
        GmIso4 View;   // the camera's place when the drag began
        GmPlane Plane; // the plane on which the pointer drags
        GmVec3 Position, Point;
    };
    struct STurn {
        float Yaw = 0, Pitch = 0, Roll = 0;
    };

    float GetX() const { return m_Pose.Position.x; }
    float GetY() const { return m_Pose.Position.y; }
    float GetZ() const { return m_Pose.Position.z; }
    void SetX(float x) { m_Pose.Position.x = x; }
    void SetY(float y) { m_Pose.Position.y = y; }
    void SetZ(float z) { m_Pose.Position.z = z; }
    void SetYaw(float yaw) { Yaw = yaw, ApplyAngles(); }
    void SetPitch(float pitch) { Pitch = pitch, ApplyAngles(); }
    void SetRoll(float roll) { Roll = roll, ApplyAngles(); }
    void SetTargetIsEnabled(bool enable) { SetTargetEnabled(enable, TargetPos); }

    float GetSpeedFactor() const { return std::exp2(float(MoveSpeedCoef - 5)); }
    float ClampedPitch(float pitch) const;
    void ApplyAngles(const SCameraFreeKey& base = {});
    void Follow();
    void LookAtMobil();
    void StartOrEndDrag(const SCameraUser& user);
    std::optional<GmVec3> FindDraggedPoint(const SDrag& drag, GmVec2 pointer) const;
    void ApplyMouseAndKeys(const SCameraUser& user, float period);
    void ApplyMoveKeys(const SCameraUser& user, float period);

    // The view, unless the camera orbits `TargetPos`. The angles of the view are `Yaw`, `Pitch` and `Roll`, added to
    // those of a followed mobil. `ClampPitch` limits the pitch, and `UseForcedRoll` replaces the roll.
    SCameraFreeKey m_Pose;
    float Yaw = 0, Pitch = 0, Roll = 0;
    GmVec3 TargetPos;
    bool TargetIsEnabled = false;
    float Radius = 0; // the radius of the orbit
    s32 MoveSpeedCoef = 5;

    CHeldInputs m_Held;
    std::optional<SDrag> m_Drag;
    GmVec3 m_Move, m_MoveByInertia;
    STurn m_TurnRates;
    float m_RadiusSpeed = 0, m_WheelInput = 0;
};
