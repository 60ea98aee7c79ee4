// Shows what happens to characters, such as jumps, landings, hits and shots, by sounds, particles and movements.
#include "audio/engine.h"
#include "core/gm/gm_real.h"
#include "plug/character/char_vis_model.h"
#include "plug/physics/surface_id.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/sound/sound.h"
#include "scene/characters/animation/anim_char.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/objects/mobil.h"
#include "scene/scene.h"

#include <algorithm>

using CModel = CPlugCharVisModel;

namespace {

// `SSceneEvent::Type` holds these numbers. Moving an entry would show recorded events as other
// ones, so a new event belongs directly before kCharEventCount, which is also the size of the
// table of notices.
enum ECharEvent : u32 {
    kJump,
    kJumpChain1,
    kJumpChain2,
    kWallJump,
    kDoubleJump,
    kLand,
    kSpawn,
    kInjuredLight,
    kInjuredEliminatedShot,
    kInjuredEliminated,
    kFire,
    kJumpPadSmall,
    kAttractor,
    kTaunt,
    kTurbo,
    kSpeedUp,
    kFreeWheeling,
    kEvolution,
    kHit,
    kBackFlip,
    kFrontFlip,
    kZoomIn,
    kZoomOut,
    kMissingStamina,
    kPointTo,
    kJumpPadMed,
    kJumpPadBig,
    kCharEventCount
};

// The sound and the particles that an event causes, and the member of SCharVisTimes that gets the event's time.
struct SNotice {
    // These are pointers to members and not to sounds or particles, so one table serves whichever
    // model a character has. A null pointer means that the event does not have that effect.
    CMwNodRef<CPlugSound> CModel::*Sound = nullptr;
    u32 SCharVisTimes::*Time = nullptr;
    CMwNodRef<CPlugParticleMaterialImpactModel> CModel::*Impact = nullptr;
    CMwNodRef<CPlugParticleEmitterModel> CModel::*Particles = nullptr;
    CCurveRef CModel::*Volume = nullptr, CModel::*Pitch = nullptr; // curves over the speed in km/h
    u32 Variant = CHmsSoundSource::kNone;                          // which file of the sound to play; kNone: any
    bool IsPlaced = true; // the sound is at the character; else it is heard everywhere
};

// The table is built on the first call and shared from then on. `event` must be below
// kCharEventCount; ApplyEvent checks this before it calls. kFreeWheeling and kEvolution get no
// entry of their own and keep the defaults, so they cause no sound, time or particles here.
const SNotice& GetNotice(u32 event)
{
    using T = SCharVisTimes;
    static const std::array<SNotice, kCharEventCount> s_Notices = [] {
        std::array<SNotice, kCharEventCount> notices;
        notices[kJump] = { &CModel::Sound_Notice_Jump,  &T::Jump,
                           &CModel::JumpMaterialImpact, nullptr,
                           &CModel::JumpVolumeFromVel,  &CModel::JumpPitchFromVel };
        notices[kJumpChain1] = { &CModel::Sound_Notice_JumpChain1, &T::Jump, &CModel::JumpMaterialImpact };
        notices[kJumpChain2] = { &CModel::Sound_Notice_JumpChain2, &T::Jump, &CModel::JumpMaterialImpact };
        notices[kWallJump] = { &CModel::Sound_Notice_WallJump, &T::Jump,
                               &CModel::JumpMaterialImpact,    nullptr,
                               &CModel::WallJumpVolumeFromVel, &CModel::WallJumpPitchFromVel };
        notices[kDoubleJump] = { &CModel::Sound_Notice_DoubleJump, &T::Jump };
        notices[kLand] = { &CModel::Sound_Notice_Land, &T::Land, &CModel::LandMaterialImpact, nullptr,
                           &CModel::LandVolumeFromVel };
        notices[kSpawn] = { &CModel::Sound_Notice_Spawn, nullptr, nullptr, &CModel::Particle_Spawn };
        notices[kInjuredLight] = { &CModel::Sound_Notice_InjuredLight, &T::Hurt };
        notices[kInjuredEliminatedShot] = { &CModel::Sound_Notice_InjuredEliminatedShot, &T::Hurt };
        notices[kInjuredEliminated] = { &CModel::Sound_Notice_InjuredEliminated, &T::Hurt };
        notices[kFire] = { nullptr, &T::Fire };
        notices[kJumpPadSmall] = { &CModel::Sound_Notice_JumpPadSmall, nullptr, nullptr, &CModel::Particle_JumpPad };
        notices[kJumpPadMed] = { &CModel::Sound_Notice_JumpPadMed, nullptr, nullptr, &CModel::Particle_JumpPad };
        notices[kJumpPadBig] = { &CModel::Sound_Notice_JumpPadBig, nullptr, nullptr, &CModel::Particle_JumpPad };
        notices[kAttractor] = { &CModel::Sound_Notice_Attractor };
        notices[kTaunt] = { &CModel::Sound_Notice_GestureTaunt, &T::Taunt };
        notices[kTurbo] = { &CModel::Sound_Notice_Turbo, nullptr, nullptr, &CModel::Particle_Turbo };
        notices[kSpeedUp] = { &CModel::Sound_Notice_SpeedUp, nullptr, nullptr, &CModel::Particle_SpeedUp };
        notices[kHit] = { &CModel::Sound_Notice_BulletHit };
        notices[kBackFlip] = { &CModel::Sound_Notice_BackFlipJump, &T::Jump, &CModel::JumpMaterialImpact };
        notices[kFrontFlip] = { &CModel::Sound_Notice_FrontFlipJump, &T::Jump, &CModel::JumpMaterialImpact };
        notices[kZoomIn] = { .Sound = &CModel::Sound_Notice_ZoomIn, .IsPlaced = false };
        notices[kZoomOut] = { .Sound = &CModel::Sound_Notice_ZoomOut, .IsPlaced = false };
        notices[kMissingStamina] = { .Sound = &CModel::Sound_Notice_MissingStamina, .IsPlaced = false };
        notices[kPointTo] = { nullptr, &T::PointTo };
        // The variants are set afterwards because the lists above stop before that member. Events
        // that get a number play one fixed file of their sound. 0 is such a choice too and differs
        // from kNone, with which any file may play.
        notices[kJumpChain1].Variant = notices[kInjuredEliminatedShot].Variant = 1;
        notices[kJumpChain2].Variant = notices[kInjuredEliminated].Variant = 2;
        notices[kDoubleJump].Variant = 3;
        notices[kInjuredLight].Variant = 0;
        return notices;
    }();
    return s_Notices[event];
}

// Returns the neutral factor 1 in two cases: the notice names no curve, or it names one that this
// model does not have.
float EvaluateAt(const CModel& model, CCurveRef CModel::*curve, float kmh)
{
    return curve && model.*curve ? (model.*curve)->Evaluate(kmh) : 1;
}

// The squared length tests three components at once. It also turns away finite vectors that are
// too long to compute with: a component of 1e20 has the square 1e40, which a float cannot hold.
bool IsFinite(const SSceneEvent& event)
{
    return IsRealValid(event.Speed) && IsRealValid(SquaredLength(event.Vectors[0])) &&
           IsRealValid(SquaredLength(event.Vectors[1]));
}

// A hit at time 0 is stored with time 1. With 0 its entry would look free, and the next hit would
// overwrite it.
void AddHit(SCharVisInstance& instance, const SSceneEvent& event)
{
    // The new hit replaces the oldest one. Free entries have time 0, so they are filled first.
    const auto oldest = std::ranges::min_element(instance.HurtRing, {}, &SCharVisInstance::SHit::Time);
    *oldest = { std::max(event.Time, 1u), event.Vectors[0] };
}

} // namespace

// Names exist just for the landing and some of the jumps. Other events, kDoubleJump among them,
// give null, so a caller has to check the result.
const char* FindCharNoticeName(u32 event)
{
    switch (event) {
    case kJump:
        return "Jump";
    case kJumpChain1:
        return "JumpChain1";
    case kJumpChain2:
        return "JumpChain2";
    case kWallJump:
        return "WallJump";
    case kLand:
        return "Land";
    case kBackFlip:
        return "BackFlipJump";
    case kFrontFlip:
        return "FrontFlipJump";
    default:
        return nullptr;
    }
}

// Shows one event on a character. The notice from GetNotice drives the part that events have in
// common, in the order time, sound, particles; the switch then adds what single events need. An
// event that is turned away at the top leaves the character unchanged.
void CSceneMgrCharVis::ApplyEvent(SCharVisInstance& instance, const SSceneEvent& event)
{
    constexpr u32 kTauntPause = 5000;
    // The type must be checked before GetNotice uses it as an index. Values that are not finite
    // would otherwise spread into the yaw, the hits and the places of particles.
    if (event.Type >= kCharEventCount || !IsFinite(event)) return;
    const SNotice& notice = GetNotice(event.Type);
    const CModel& model = *instance.ModelHandle->Model;
    // Time 0 stands for "not yet", as the check of the last taunt below shows, so an event at 0
    // counts as one at 1.
    const u32 time = std::max(event.Time, 1u);
    // After a taunt at 10000, one at 14000 is ignored and one at 15000 is shown. An ignored taunt
    // does not renew the pause, since its time is not stored. The subtraction is unsigned: a taunt
    // at 9000, before the stored one, wraps to a huge difference and is shown.
    if (event.Type == kTaunt && instance.Times.Taunt && time - instance.Times.Taunt < kTauntPause) return;

    // From m/s to km/h, the unit of the curves: 10 becomes 36. The sign is dropped, so falling and
    // rising at the same speed sound alike.
    const float kmh = std::fabs(event.Speed) * 3.6f;
    if (notice.Time) instance.Times.*notice.Time = time;
    if (notice.Sound) {
        CPlugSound* const sound = (model.*notice.Sound).Get();
        // The port is fetched only for sounds without a place. These play with no volume or pitch
        // from the curves; PlayNotice handles the others and checks for a missing sound itself.
        CAudioPort* const port = notice.IsPlaced ? nullptr : CAudioEngine::GetPort();
        if (notice.IsPlaced)
            PlayNotice(instance, sound, EvaluateAt(model, notice.Volume, kmh), EvaluateAt(model, notice.Pitch, kmh),
                       notice.Variant);
        else if (port && sound)
            port->PlayOneShot2d(sound, EAudioBalanceGroup::Player, instance.AudioGroupId);
    }

    CSceneMgrParticle* const particles = GetParticles();
    // These particles start at the character's position, while the impact below uses the point and
    // the normal that the event carries.
    if (notice.Particles && particles && model.*notice.Particles)
        particles->EmitModelAt(*(model.*notice.Particles), event.Time, instance.State.Pos);
    if (notice.Impact && particles && model.*notice.Impact) {
        SSceneParticleImpact impact;
        impact.Point = event.Vectors[0];
        impact.Normal = event.Vectors[1];
        // A normal without a direction, such as a zero vector, is replaced by straight up, so the
        // direction before the impact becomes straight down.
        if (!impact.Normal.Normalize()) impact.Normal = { 0, 1, 0 };
        impact.DirectionBeforeImpact = -impact.Normal;
        // `SurfaceOrWeapon` is read as a surface here and as a kind of weapon for kFire. A
        // character that is in water at all makes a water impact, whatever surface the event
        // names.
        impact.Surface = instance.ImmersionDepth > 0 ? u32(ESurfaceId::Water) : event.SurfaceOrWeapon;
        impact.SoundSettings.Category = EAudioBalanceGroup::Player;
        impact.SoundSettings.AudioGroupId = instance.AudioGroupId;
        particles->SpawnMaterialImpact(*(model.*notice.Impact), event.Time, impact);
    }

    SAnimChar* const link = instance.GetAnimLink();
    switch (event.Type) {
    case kWallJump:
        if (link) {
            link->Inputs.WallPushTime = event.Time;
            // The yaw is 0 along z and grows towards x, as in GetLookDirection: the normal { 1, 0,
            // 0 } gives a quarter turn.
            link->Inputs.WallNormalYaw = std::atan2(event.Vectors[1].x, event.Vectors[1].z);
        }
        break;
    case kLand:
        instance.StepPhase = 0;
        break;
    case kFire:
        instance.FireKind = event.SurfaceOrWeapon;
        if (SSceneParticleEmitter* emitter = instance.Emitters[SCharVisInstance::Weapon].Get()) {
            // The flash begins now, and not at event.Time: if that lies in an earlier frame, no flash would be seen.
            const u32 now = GetScene()->GetTime();
            // Off and then on, so that a shot fired while the emitter is still active also begins
            // a new flash.
            emitter->SetActive(false, now);
            emitter->SetActive(true, now);
        }
        break;
    case kHit:
        AddHit(instance, event);
        if (event.DestroysShield && particles && model.Particle_ShieldDestroyed) {
            SSceneParticleEmitterState state;
            state.Loc.SetFromDir(event.Vectors[0]);
            // `Vectors[1].y` is a height above the character's position and is kept within its
            // visible body: with a range from 0 to 1.8, a hit at 2.5 is shown at 1.8. The other
            // two components are not used, so the effect sits on the character's axis.
            const float height = ClampReal(event.Vectors[1].y, instance.VisMinY, instance.VisMaxY);
            state.Loc.Transl = instance.State.Pos + GmVec3{ 0, height, 0 };
            particles->EmitModel(*model.Particle_ShieldDestroyed, event.Time, state);
        }
        break;
    default:
        break;
    }
}

// Plays a sound that is attached to the character's Mobil, which is why `Location` stays empty.
// Does nothing if the scene has no sound manager or the model has no such sound.
void CSceneMgrCharVis::PlayNotice(const SCharVisInstance& instance, CPlugSound* sound, float volume, float pitch,
                                  u32 variant) const
{
    if (CSceneSoundManager* sounds = GetSounds(); sounds && sound)
        sounds->PlaySound({ .Sound = sound,
                            .Category = EAudioBalanceGroup::Player,
                            .AudioGroupId = instance.AudioGroupId,
                            .Variant = variant,
                            .Volume = volume,
                            .Pitch = pitch,
                            .Location = {},
                            .Mobil = instance.Mobil.Get(),
                            .IsAttached = true });
}
