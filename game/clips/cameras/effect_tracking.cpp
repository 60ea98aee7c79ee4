/*
 * Changes the shot that a camera block has already put into the context, so that block has to be
 * applied first. Three states run on from frame to frame: the tracked direction, the zoom and the
 * focus. Apply either restarts them from the current shot or advances them in small steps, then
 * writes those that are enabled back into a copy of the shot and sets it.
 */
#include "game/clips/cameras/effect_tracking.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_finite.h"
#include "game/clips/block_context.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCameraEffectInertialTracking) = {
    .ClassId = 0x03166000,
    .Factory = MwNew<CGameCtnMediaBlockCameraEffectInertialTracking>,
    .Members = {
        FIELD(TrackingEnabled),
        FIELD(AutoFocusEnabled),
        FIELD(AutoZoomEnabled),
        FIELD_AS(AutoZoomMinDist, Zoom.MinDist),
        FIELD_AS(AutoZoomMaxDist, Zoom.MaxDist),
        FIELD_AS(AutoZoomMinFov, Zoom.MinFov),
        FIELD_AS(AutoZoomMaxFov, Zoom.MaxFov),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(0,
            DoFields(archive, it.StartTime, it.EndTime, it.TrackingEnabled, it.AutoZoomEnabled, it.AutoFocusEnabled))},
        {0x001, kSaved | kSkippable, STORES(it.Zoom.MinDist, it.Zoom.MaxDist, it.Zoom.MinFov, it.Zoom.MaxFov)},
    },
};
// clang-format on

void CGameCtnMediaBlockCameraEffectInertialTracking::OnCreate()
{
    EndTime = 3;
    TrackingEnabled = AutoFocusEnabled = AutoZoomEnabled = true;
}

void CGameCtnMediaBlockCameraEffectInertialTracking::RestartFromCameraView(float now, const SCameraDesc& camera,
                                                                           const GmVec3& player)
{
    // All three states restart, even those switched off, from the values the camera has now, so
    // the picture does not jump at a cut.
    m_Tracking.RestartFromCameraView(now, camera.Location, player);
    m_Zoom = { camera.Lens.Fov };
    m_Focus = { camera.Lens.DofFocusZ };
}

void CGameCtnMediaBlockCameraEffectInertialTracking::Step(float now, float seconds, const SCameraDesc& camera,
                                                          const GmVec3& player)
{
    const GmVec3& place = camera.Location.Transl;
    const float distance = Length(player - place);
    if (TrackingEnabled) m_Tracking.Step(Tracking, now, seconds, place, player, camera.Lens.Fov);
    if (AutoFocusEnabled) m_Focus.Step(FocusSpring, distance, seconds);
    if (AutoZoomEnabled) m_Zoom.Step(Zoom.Spring, Zoom.GetFov(distance), seconds);
}

void CGameCtnMediaBlockCameraEffectInertialTracking::Apply(const SMediaBlockTime& time)
{
    SMediaBlockContext* const context = GetContext();
    GmIso4 player;
    if (time.ScaledDelta == 0 || !context || !context->HasCameraShot || !context->GetPlayerLocation(0, &player)) return;
    SGameCameraState shot = context->CameraShot;
    SCameraDesc& camera = shot.Desc;
    if (!AreFinite(player.Transl)) return;

    // On the first Apply after switching on, m_LastTime is infinite and `passed` is minus
    // infinity, which leads to the restart below. Both exchanges have to run on each pass, so they
    // stand outside the condition.
    const float now = time.Time, passed = now - std::exchange(m_LastTime, now);
    const bool isCut = std::exchange(m_CameraShotBlock, context->CameraShotBlock) != context->CameraShotBlock;
    if (isCut || !(passed >= 0)) // another camera, or this block has just started, or the clip has jumped back
        RestartFromCameraView(now, camera, player.Transl);
    else {
        constexpr float kLongestStep = 0.05f, kAllAtRest = 5;
        // The springs are integrated in steps of at most 0.05 s, as long ones would make them
        // inaccurate or unstable. For 0.12 s there are 3 steps of 0.04 s, ending at now - 0.08,
        // now - 0.04 and now. Longer gaps count as 5 s, which limits the work to 100 steps. If no
        // time has passed, `count` is 0 and the loop, with its division, is skipped.
        const u32 count = u32(std::ceil(std::min(passed, kAllAtRest) / kLongestStep));
        for (u32 i = 1; i <= count; ++i) {
            const float seconds = std::min(passed, kAllAtRest) / float(count);
            Step(now - seconds * float(count - i), seconds, camera, player.Transl);
        }
    }
    // Assigns just the rotation part of the location; the position stays that of the camera block.
    if (TrackingEnabled) static_cast<GmMat3&>(camera.Location) = m_Tracking.GetRotation();
    if (AutoFocusEnabled) camera.Lens.DofFocusZ = m_Focus.Value;
    if (AutoZoomEnabled) camera.Lens.Fov = m_Zoom.Value;
    context->SetCameraShot(shot);
}
