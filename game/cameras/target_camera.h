#pragma once

#include "core/nod_link.h"
#include "game/cameras/control_camera.h"

struct GmBoxAligned;

// Stands at the object that it follows, and looks at a target, which can be another object.
class CGameControlCameraTarget : public CGameControlCamera {
    MW_CLASS(CGameControlCameraTarget, CGameControlCamera)

    void Update(u32 timeMs, float period) override;
    void SetIsActive(bool isActive) override;
    void Reset() override;
    void SetFollowedMobilId(u32 id) override;

    virtual void ResetRelativeTargetLocation() { RelativeTargetLocation = {}; }
    virtual void SetPosition(const GmVec3& position) { m_Desc.Location.Transl = position; }
    virtual GmVec3 GetPosition() const { return m_Desc.Location.Transl; }
    virtual void SetTargetGameMobilId(u32 id) { TargetGameMobilId = id; }
    // Moves `TargetLocation` to the middle of `box`, and turns it the way the camera looks. Returns the distance at
    // which the view is as high as the diagonal of the box.
    virtual float FrameBox(const GmBoxAligned& box);
    virtual void LookAtTarget();
    virtual void UpdateTargetLocation();

    float LookAtFactor = 0.5f;
    u32 TargetGameMobilId = kNoMobil;
    CMwNodLink<CSceneMobil> TargetMobil; // used if there is no mobil with `TargetGameMobilId`
    GmIso4 TargetLocation;
    bool CanUseRelativeTargetLocation = true;
    // the point to look at, from the target along its own axes; CGameControlCameraOrbital3d takes the axes of the map
    GmIso4 RelativeTargetLocation;
    bool IsUpLinked = false;  // the camera's upward axis follows that of the target
    bool Interpolate = false; // after it is activated or reset, the camera glides to its place, at most at MaxSpeed

protected:
    CSceneMobil* FindTarget() const; // null if the target is not in a scene
    void RestartSmoothing(const GmIso4& from);

private:
    void SmoothPosition(u32 timeMs);
    void SetPositionMember(GmVec3 position) { SetPosition(position); }

    struct SSmoothing {
        bool IsRunning = false, IsFirstFrame = false;
        u32 LastTime = 0;
        GmIso4 Location = {};
        GmVec3 LastUnsmoothedPosition = {}; // where the camera would have been in the last frame without smoothing
    };
    SSmoothing m_Smoothing;
};
