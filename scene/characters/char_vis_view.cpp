// The view through a character's eyes: it sways with the steps, and jumps, hits and shots kick it.
#include "core/gm/gm_motion.h"
#include "plug/character/char_phy_model.h"
#include "plug/character/char_phy_recoil_model.h"
#include "plug/character/char_vis_model.h"
#include "scene/characters/mgr_char_vis.h"

#include <algorithm>

using EState = ECharPhyState;

// Returns a value that rises fast from 0 to 1, and falls slowly back to 0 at the end of `duration`.
static float GetPulse(u32 age, u32 duration)
{
    // The peak comes at 15% of the duration. With a duration of 1000, an age of 75 gives
    // SmoothStep 0.5, an age of 150 gives 1, and an age of 575 gives 1 - 0.425 / 0.85 = 0.5 again.
    constexpr float kTop = 0.15f;
    const float x = float(age) / float(duration);
    return SmoothStep(x < kTop ? x / kTop : 1 - (x - kTop) / (1 - kTop));
}

// A start of 0 means that the event has not happened. Testing start < now first keeps the unsigned
// subtraction from wrapping, and a duration of 0 never matches, so GetPulse does not divide by
// zero behind this test.
static bool IsWithin(u32 now, u32 start, u32 duration) { return start && start < now && now - start < duration; }

static float GetKick(u32 now, u32 start, u32 rise, u32 fall)
{
    // With a rise of 100 and a fall of 300, the kick is 0.5 at age 50, 1 at age 100 and 0.5 at age
    // 250. A rise or fall of 0 skips its own branch, so neither division sees a zero.
    if (!IsWithin(now, start, rise + fall)) return 0;
    const u32 age = now - start;
    return age < rise ? float(age) / float(rise) : 1 - float(age - rise) / float(fall);
}

static float GetFov(const CPlugCharPhyModel* model, float speed)
{
    // The curve is keyed by km/h, while speed comes in m/s. A missing model, a missing curve or
    // one without keys gives the default Fov.
    const CFuncKeysReal* const curve = model ? model->CamFpsFovFromHSpeed.Get() : nullptr;
    return curve && curve->GetKeyCount() ? curve->Evaluate(speed * 3.6f) : SCharVisViewOffset().Fov;
}

// Builds the view for this moment from the instance alone and changes nothing in it.
// UpdateViewOffset does the smoothing afterwards.
SCharVisViewOffset CSceneMgrCharVis::ComputeViewOffset(const SCharVisInstance& instance, float stepProgress,
                                                       u32 now) const
{
    const CPlugCharVisModel& model = *instance.ModelHandle->Model;
    const CPlugCharPhyModel* const phyModel = instance.PhyModel.Get();
    const SCharVisTimes& times = instance.Times;
    const EState state = EState(instance.State.State);
    SCharVisViewOffset view;

    const bool isWalking = state == EState::Walk, isRunning = state == EState::Run || state == EState::RunStop;
    if (isWalking || isRunning) {
        const float kmh = Length(instance.State.Vel) * 3.6f;
        const float amount =
            EvaluateCurve(isWalking ? model.WalkViewBobAmountFromVel : model.RunViewBobAmountFromVel, kmh);
        const float position = isWalking ? model.WalkViewBobOffsetPos : model.RunViewBobOffsetPos;
        const float roll = isWalking ? model.WalkViewBobOffsetRoll : model.RunViewBobOffsetRoll;
        const float pitch = isWalking ? model.WalkViewBobOffsetPitch : model.RunViewBobOffsetPitch;
        // Height follows half a sine wave: 0 at a stepProgress of 0 or 1, highest at 0.5. Pitch
        // runs through a whole wave in the same span, and roll follows StepPhase instead.
        view.Pos.y = std::sin(stepProgress * kPi) * amount * position;
        // The lean from strafing is not scaled by amount, so it stays even where the bob curve
        // gives 0.
        view.Roll = std::sin((instance.StepPhase + model.ViewBobRollWalkCyclePhase) * 2 * kPi) * amount * roll -
                    instance.SmoothedStrafe * model.StrafeMaxRollAngle;
        view.Pitch = std::sin((stepProgress + model.ViewBobPitchStepPhase) * 2 * kPi) * amount * pitch;
    }

    const float jump = GetKick(now, times.Jump, model.JumpViewOffsetDuration1, model.JumpViewOffsetDuration2);
    const float land = GetKick(now, times.Land, model.LandViewOffsetDuration1, model.LandViewOffsetDuration2);
    // These add to the bob, and a landing can overlap the end of a jump, so both kicks are summed.
    view.Pos.y += model.JumpViewOffsetPos * jump + model.LandViewOffsetPos * land;
    view.Pitch += model.JumpViewOffsetAngle * jump + model.LandViewOffsetAngle * land;
    // Hits that follow each other closely add up, each with its own pulse and direction.
    for (const auto& [time, direction] : instance.HurtRing)
        if (IsWithin(now, time, model.HurtViewOffsetDuration))
            view.Pos += direction * (GetPulse(now - time, model.HurtViewOffsetDuration) * model.HurtViewOffsetPos);

    // Set before the early return, so a view without a physics model has a Fov too.
    // UpdateViewOffset replaces this standing value.
    view.Fov = GetFov(phyModel, 0);
    if (!phyModel) return view;
    const SWeapon* const weapon = FindWeapon(instance.FireKind);
    // Without a weapon the test fails for each entry, and the default recoil model is used.
    const auto recoil = std::ranges::find_if(
        phyModel->RecoilModels, [&](const auto& each) { return weapon && each && each->WeaponId == weapon->WeaponId; });
    const CPlugCharPhyRecoilModel* const kick =
        recoil != phyModel->RecoilModels.end() ? recoil->Get() : phyModel->DefaultRecoilModel.Get();
    if (kick && IsWithin(now, times.Fire, kick->ViewOffsetDuration)) {
        const float strength = GetPulse(now - times.Fire, kick->ViewOffsetDuration);
        // Strength fades the zoom in and out around 1: a zoom of 0.9 at strength 0.5 scales by
        // 0.95.
        view.Scale *= (kick->ViewOffsetZoom - 1) * strength + 1;
        view.Pitch -= strength * kick->ViewOffsetAngle;
    }
    view.Pos.y += state == EState::Swim     ? phyModel->SwimEyesHeight
                  : state == EState::Crouch ? phyModel->CrouchEyesHeight
                                            : phyModel->EyesHeight;
    // Depends on the coefficient and not on the state, so the eyes follow it while it changes
    // gradually.
    view.Pos.y -= phyModel->CamCrouchOffsetY * instance.State.CrouchCoef;
    return view;
}

void CSceneMgrCharVis::UpdateViewOffset(SCharVisInstance& instance, float stepProgress, u32 now, float dt) const
{
    // The blend falls from 1 to 0 in 1 / 5 = 0.2 seconds; with a dt of 0.05 it loses 0.25 per
    // call.
    constexpr float kBlendSpeed = 5;
    SCharVisViewOffset target = ComputeViewOffset(instance, stepProgress, now);
    // Starts from the view last shown, even in the middle of another blend, so a change of state
    // causes no jump. Previous must still hold the earlier state here.
    if (instance.State.State != instance.Previous.State) {
        instance.ViewBlend = 1;
        instance.PrevView = instance.View;
    }
    const SCharVisViewOffset& before = instance.PrevView;
    const float blend = instance.ViewBlend;
    target.Pos += (before.Pos - target.Pos) * blend;
    // Fov is left out because it moves by its own rates below.
    for (const auto value : { &SCharVisViewOffset::Pitch, &SCharVisViewOffset::Yaw, &SCharVisViewOffset::Roll,
                              &SCharVisViewOffset::Scale })
        target.*value += (before.*value - target.*value) * blend;

    // The Fov continues from the one last shown. Without a physics model it stays there.
    target.Fov = instance.View.Fov;
    if (const CPlugCharPhyModel* model = instance.PhyModel.Get()) {
        const GmVec3& velocity = instance.State.Vel;
        // Only horizontal speed counts, so falling does not change the Fov. Growing and shrinking
        // have separate rates.
        GmApproachProportional(
            &target.Fov, GetFov(model, std::hypot(velocity.x, velocity.z)),
            { model->CamFpsFovInc_SpeedCoef, model->CamFpsFovInc_MinSpeed, model->CamFpsFovInc_MaxSpeed },
            { model->CamFpsFovDec_SpeedCoef, model->CamFpsFovDec_MinSpeed, model->CamFpsFovDec_MaxSpeed }, dt);
    }
    // Written last, because the steps above still read the old view.
    instance.View = target;
    instance.ViewBlend = std::max(blend - kBlendSpeed * dt, 0.f);
}
