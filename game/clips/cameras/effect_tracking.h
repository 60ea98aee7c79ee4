#pragma once

#include "core/camera_keys.h"
#include "game/clips/block_bases.h"
#include "game/clips/cameras/tracking.h"

// Can turn, zoom and focus the camera of another block, so that it follows the local player.
class CGameCtnMediaBlockCameraEffectInertialTracking : public CGameCtnMediaBlockRange<CGameCtnMediaBlockCameraEffect> {
    MW_CLASS(CGameCtnMediaBlockCameraEffectInertialTracking, CGameCtnMediaBlockCameraEffect)

    void OnCreate() override;
    void Apply(const SMediaBlockTime& time) override;
    auto GetSettings() const // what the user can change, besides the start and the end
    {
        return std::tuple(TrackingEnabled, AutoFocusEnabled, AutoZoomEnabled, Zoom.MinDist, Zoom.MaxDist, Zoom.MinFov,
                          Zoom.MaxFov);
    }

    bool TrackingEnabled = false, AutoFocusEnabled = false, AutoZoomEnabled = false;
    STrackingParams Tracking;
    SAutoZoomParams Zoom;
    SSpringParams FocusSpring;

protected:
    void OnSwitchOn() override { m_LastTime = kNever; }

private:
    // If m_LastTime has this value, the next Apply begins with the view of the camera block, and follows the player
    // from there.
    static constexpr float kNever = std::numeric_limits<float>::infinity();

    void RestartFromCameraView(float now, const SCameraDesc& camera, const GmVec3& player);
    void Step(float now, float seconds, const SCameraDesc& camera, const GmVec3& player);

    CTrackingState m_Tracking;
    SSpringState m_Zoom, m_Focus;
    float m_LastTime = kNever;
    // The camera block of the last Apply, to notice a cut to another one.
    const CGameCtnMediaBlock* m_CameraShotBlock = nullptr;
};
