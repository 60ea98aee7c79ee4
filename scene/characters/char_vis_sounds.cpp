// The sounds of what characters do, such as steps and breath, and the particles that come with them.
#include "core/commands/clock.h"
#include "core/gm/gm_real.h"
#include "plug/character/char_phy_model.h"
#include "plug/character/char_vis_model.h"
#include "plug/physics/surface_id.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/sound/sound_multi.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/objects/mobil.h"

using EState = ECharPhyState;

// The curves and the body sound that fit a way of moving. The members refer into the model, so a
// value is good only while the model's curves stay in place; UpdateSteps builds one anew each
// time.
struct CSceneMgrCharVis::SStepCurves {
    const CCurveRef &Distance, &BodyVolume, &BodyPitch, &ImpactVolume, &ImpactPitch;
    CPlugSound* Body;
    bool IsSwimming = false;

    static SStepCurves Of(const CPlugCharVisModel& model, u32 state, u32 ground)
    {
        // The return type is spelled out so that the result refers to the model's own curve and
        // not to a copy. Snow has an effect only if the model has a curve for it.
        const auto on = [&](const CCurveRef& plain, const CCurveRef& onSnow) -> const CCurveRef& {
            return ground == u32(ESurfaceId::Snow) && onSnow ? onSnow : plain;
        };
        if (EState(state) == EState::Swim)
            return { model.SwimStepDistFromVel,
                     model.SwimStepBodyVolumeFromVel,
                     model.SwimStepBodyPitchFromVel,
                     model.SwimStepImpactVolumeFromVel,
                     model.SwimStepImpactPitchFromVel,
                     model.Sound_SwimBody.Get(),
                     true };
        if (EState(state) == EState::Walk)
            return { on(model.WalkStepDistFromVel, model.WalkStepDistFromVel_Snow),
                     model.WalkStepBodyVolumeFromVel,
                     model.WalkStepBodyPitchFromVel,
                     model.WalkStepImpactVolumeFromVel,
                     model.WalkStepImpactPitchFromVel,
                     model.Sound_WalkBody.Get() };
        return { on(model.RunStepDistFromVel, model.RunStepDistFromVel_Snow),
                 model.RunStepBodyVolumeFromVel,
                 model.RunStepBodyPitchFromVel,
                 model.RunStepImpactVolumeFromVel,
                 model.RunStepImpactPitchFromVel,
                 model.Sound_RunBody.Get() };
    }
};

static bool MakesSteps(u32 state)
{
    return state == u32(EState::Walk) || state == u32(EState::Swim) || state == u32(EState::Run) ||
           state == u32(EState::RunStop);
}

// Tries the surface itself, then the default material. An entry that is out of range, empty or
// without a sound is passed over, so surface 7 in a set of 5 models gets the sound of the default.
static CPlugSound* FindImpactSound(const CPlugParticleMaterialImpactModel& set, u32 surface)
{
    for (const u32 i : { surface, set.DefaultMaterial })
        if (i < set.ImpactModels.size() && set.ImpactModels[i] && set.ImpactModels[i]->Sound)
            return set.ImpactModels[i]->Sound.Get();
    return nullptr;
}

// Chooses a variant of a sound that has several. The settings of the sound decide whether the same variant may come
// twice in a row.
static u32 PickVariant(CPlugSound* sound, u32& last)
{
    const auto* const multi = NodAs<CPlugSoundMulti>(sound);
    if (!multi) return CHmsSoundSource::kNone;
    return last = multi->PickIndex(last, 0);
}

// Moves StepPhase on by the distance covered, plays the steps whose marks it passes, and returns
// the progress of the current single step from 0 to 1.
float CSceneMgrCharVis::UpdateSteps(SCharVisInstance& instance, u32 now, float dt)
{
    const SSceneCharVisState& state = instance.State;
    if (!MakesSteps(state.State)) {
        // Clearing both makes the next walk start with a left step and drops a body sound that was
        // still due.
        instance.StepPhase = 0;
        instance.BodySoundDueTime = 0;
        return 0;
    }
    const auto curves =
        SStepCurves::Of(*instance.ModelHandle->Model, state.State, SCharVisFlags(state).GetGroundSurfaceId());
    const float speed = instance.SmoothedSpeed;
    // The curves take km/h. The small addition keeps the distance above zero where the curve
    // yields 0.
    const float distance = curves.Distance ? curves.Distance->Evaluate(speed * 3.6f) + 0.001f : 1;
    // A phase spans two steps, hence the factor 2. At 2 m/s and 1 m a step, 50 ms add 0.05 * 2 / 2
    // = 0.05, so a pair of steps takes 20 updates, or one second.
    const float before = instance.StepPhase, after = before + (distance > 0 ? dt * speed / (2 * distance) : 0);
    if (before < 0.5f && after >= 0.5f) PlayStep(instance, curves, true, now);
    if (after >= 1) PlayStep(instance, curves, false, now);
    // A long frame can reach the next left mark: from 0.9 to 1.55 it plays the right foot, then
    // the left. If the phase began below 0.5, the left foot has been played above, so a foot
    // sounds at most once in an update.
    if (after >= 1.5f && before >= 0.5f) PlayStep(instance, curves, true, now);
    instance.StepPhase = WrapRealToRange(after, 0, 1);
    // The negated test also catches NaN, which would otherwise stay in the phase.
    if (!(instance.StepPhase >= 0)) instance.StepPhase = 0;
    if (instance.BodySoundDueTime && IsTimeReached(now, instance.BodySoundDueTime)) PlayBodySound(instance, curves);
    // A phase of 0.75 gives 2 * 0.25 = 0.5, halfway through the second step of the pair.
    return 2 * WrapRealToRange(instance.StepPhase, 0, 0.5f);
}

void CSceneMgrCharVis::PlayStep(SCharVisInstance& instance, const SStepCurves& curves, bool isLeft, u32 now)
{
    const SSceneCharVisState& state = instance.State;
    const CPlugCharVisModel& model = *instance.ModelHandle->Model;
    // 0 means that no sound is due, so a sum that wraps to 0 becomes 1. There is one due time
    // only: a further step before it is reached postpones the sound instead of adding another.
    instance.BodySoundDueTime = std::max(now + model.WalkImpactBodyDelay, 1u);
    CSceneMgrParticle* const particles = GetParticles();
    const CPlugParticleMaterialImpactModel* const impacts = model.WalkStepMaterialImpact.Get();
    if (curves.IsSwimming || !particles || !impacts) return;

    const GmVec3& offset = model.WalkStepSoundOffset;
    const float side = (isLeft ? -0.1f : 0.1f) * offset.x, kmh = instance.SmoothedSpeed * 3.6f;
    const u32 surface =
        instance.ImmersionDepth > 0 ? u32(ESurfaceId::Water) : SCharVisFlags(state).GetGroundSurfaceId();
    SSceneParticleImpact impact;
    // The vector (Vel.z, 0, -Vel.x) is at right angles to the motion, so the shifts to the side
    // and forward both grow with speed. With Vel (0, 0, 3) and an offset x of 1, the side shift is
    // -0.3 along x for the left foot and 0.3 for the right.
    impact.Point = state.Pos + state.Vel * (offset.z / 2) + GmVec3{ state.Vel.z, 0, -state.Vel.x } * side +
                   GmVec3{ 0, offset.y, 0 };
    impact.DirectionBeforeImpact = { 0, -1, 0 };
    impact.Normal = { 0, 1, 0 };
    impact.Surface = surface;
    impact.SoundSettings.Category = EAudioBalanceGroup::Player;
    impact.SoundSettings.AudioGroupId = instance.AudioGroupId;
    impact.SoundSettings.Variant = PickVariant(FindImpactSound(*impacts, surface), instance.LastImpactVariant);
    impact.SoundSettings.Volume = EvaluateCurve(curves.ImpactVolume, kmh);
    impact.SoundSettings.Pitch = EvaluateCurve(curves.ImpactPitch, kmh);
    particles->SpawnMaterialImpact(*impacts, now, impact);
}

void CSceneMgrCharVis::PlayBodySound(SCharVisInstance& instance, const SStepCurves& curves)
{
    // This comes before the early return, or a missing sound would stay due in every update.
    instance.BodySoundDueTime = 0;
    CSceneSoundManager* const sounds = GetSounds();
    if (!sounds || !curves.Body) return;
    const float eyes = instance.PhyModel ? instance.PhyModel->EyesHeight : 2, kmh = instance.SmoothedSpeed * 3.6f;
    sounds->PlaySound({ .Sound = curves.Body,
                        .Category = EAudioBalanceGroup::Player,
                        .AudioGroupId = instance.AudioGroupId,
                        .Variant = PickVariant(curves.Body, instance.LastBodyVariant),
                        .Volume = EvaluateCurve(curves.BodyVolume, kmh),
                        .Pitch = EvaluateCurve(curves.BodyPitch, kmh),
                        .Location = { {}, { 0, 0.5f * eyes, 0.25f } },
                        .Mobil = instance.Mobil.Get(),
                        .IsAttached = true });
}

// Each row of the table tells whether a lasting sound is wanted now. Its source is created when it
// is first wanted, kept while that holds, and removed as soon as it does not.
void CSceneMgrCharVis::UpdateLoops(SCharVisInstance& instance)
{
    const CPlugCharVisModel& model = *instance.ModelHandle->Model;
    const SCharVisFlags flags(instance.State);
    const EState state = EState(instance.State.State);
    const float eyes = instance.PhyModel ? instance.PhyModel->EyesHeight : 0, kmh = Length(instance.State.Vel) * 3.6f;
    const GmVec3 body = { 0, instance.PhyModel ? 0.2f * eyes : 1, 0 };
    const bool isGliding =
        state == EState::Gliding || state == EState::BackFlipGliding || state == EState::FrontFlipGliding;
    const struct {
        SCharVisInstance::ESound Slot;
        bool IsWanted;
        const CMwNodRef<CPlugSound>& Sound;
        GmVec3 Position;
        const CCurveRef *Volume = nullptr, *Pitch = nullptr;
    } loops[] = {
        { SCharVisInstance::EvolutionInProgress,
          flags.IsEvolving(),
          model.Sound_EvolutionInProgress,
          { 0, 0.5f * eyes, 0 } },
        { SCharVisInstance::Gliding, isGliding, model.Sound_Gliding, body },
        { SCharVisInstance::Swimming, state == EState::Swim, model.Sound_Swimming, body, &model.SwimmingVolumeFromVel,
          &model.SwimmingPitchFromVel },
        { SCharVisInstance::Attractor, flags.IsPulledByAttractor(), model.Sound_Attractor, body },
        { SCharVisInstance::SlideSurf, state == EState::SlideSurf, model.Sound_Slide, body,
          &model.SlideSurfgVolumeFromVel, &model.SlideSurfPitchFromVel },
    };
    for (const auto& [slot, isWanted, sound, position, volume, pitch] : loops) {
        if (!isWanted) {
            instance.Sounds[slot].RemoveSource();
            continue;
        }
        CSceneSoundSource* const source = instance.Sounds[slot].GetOrCreateSource(
            GetSounds(), { sound.Get(), *instance.Mobil, instance.AudioGroupId, position });
        // The rows give Volume and Pitch together or not at all, so testing one is enough.
        if (!source || !volume) continue;
        source->GetHmsSource().Volume = EvaluateCurve(*volume, kmh);
        source->GetHmsSource().Pitch = EvaluateCurve(*pitch, kmh);
    }
}

// Stops the sounds of a character, and its particles except those of the weapon.
void CSceneMgrCharVis::StopEffects(SCharVisInstance& instance)
{
    for (u32 slot = 0; slot < SCharVisInstance::kSoundCount; ++slot)
        if (slot != SCharVisInstance::Breathe) instance.Sounds[slot].RemoveSource();
    // The breath is stopped but keeps its source, because UpdateBreath only uses a source that
    // exists and never creates one.
    if (CSceneSoundSource* breath = instance.Sounds[SCharVisInstance::Breathe].Get()) breath->Stop();
    for (u32 slot = 0; slot < SCharVisInstance::kEmitterCount; ++slot)
        if (slot != SCharVisInstance::Weapon) instance.Emitters[slot].RemoveEmitter();
    instance.AttractorVisual = nullptr;
}

// Starts single breaths, with a pause that shrinks with stamina: 0.5 gives (1.35 + 0.3) * 1000 =
// 1650 ms from one start to the next, 0 gives 300 ms. Above 0.5 no new breath starts.
void CSceneMgrCharVis::UpdateBreath(SCharVisInstance& instance, u32 now)
{
    CSceneSoundSource* const source = instance.Sounds[SCharVisInstance::Breathe].Get();
    if (!source) return;
    const float stamina = instance.State.StaminaRatio;
    // Above 9, even a breath under way is cut off; between 0.5 and 9 it may finish.
    if (stamina > 9) return source->Stop();
    const float pause = (2.7f * stamina + 0.3f) * 1000;
    // The negated comparison also returns when stamina is NaN. If the clock jumps back, the
    // unsigned difference becomes huge, so the next breath need not wait for the old time to come
    // round again.
    if (stamina > 0.5f || source->IsBusy() || !(float(now - instance.LastBreathTime) > pause)) return;
    const bool isExhausted = stamina <= 0.01f;
    // Short of exhaustion the volume stays within 0.5 and 0.8: stamina 0.2 gives 0.6, while 0.05
    // would give 0.9 and is cut to 0.8. At 0.01 and below it leaps to 1.
    source->GetHmsSource().Volume = isExhausted ? 1 : ClampReal(1 - 2 * stamina, 0.5f, 0.8f);
    source->GetHmsSource().Pitch = isExhausted ? 1.075f : 1 - 0.1f * stamina;
    source->Play();
    instance.LastBreathTime = now;
}

// Turns each condition into a model or null and leaves the rest to the slot, which ends its
// emitter on null. The emitters follow State.Pos but do not turn with the character.
void CSceneMgrCharVis::UpdateEmitters(SCharVisInstance& instance, u32 now)
{
    const CPlugCharVisModel& model = *instance.ModelHandle->Model;
    const EState state = EState(instance.State.State);
    const GmIso4 place = { {}, instance.State.Pos };
    const auto update = [&](SCharVisInstance::EEmitter slot, bool isWanted, CPlugParticleEmitterModel* emitter) {
        instance.Emitters[slot].UpdateEmitter(GetParticles(), isWanted ? emitter : nullptr, place, now);
    };
    update(SCharVisInstance::Evolution, SCharVisFlags(instance.State).IsEvolving(),
           model.Particle_EvolutionInProgress.Get());
    update(SCharVisInstance::DeactivatedShot, instance.IsShown && state == EState::DeactivatedShot,
           model.Particle_DeactivatedShot.Get());
    update(SCharVisInstance::Deactivated, instance.IsShown && state == EState::Deactivated,
           model.Particle_Deactivated.Get());
}
