/*
 * Turns the shots of a frame into particle trails, beams, impact effects and sounds. The public
 * lists are filled after BeginFrame has emptied them; UpdateVis then fetches the particle manager
 * and calls Update. Update links the gun states first, because bullets and events look up their
 * gun, then creates, moves or releases bullets, fades beams and at last shows the events. Guns and
 * bullets persist between frames in maps keyed by id, while their State pointers point into the
 * frame's lists and are reset before Update returns. Trails belong to m_Particles, so bullets are
 * released before that manager changes.
 */
#include "scene/bullets/mgr_bullet_vis.h"

#include "core/commands/clock.h"
#include "plug/sound/sound.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene.h"

#include <algorithm>

MW_CLASS_TABLE(CSceneMgrBulletVis) = { .ClassId = 0x0A088000, .Factory = MwNew<CSceneMgrBulletVis> };

namespace {

// The unsigned difference read as signed stays right when the clock wraps: from 0xFFFFFFF0 to 0x10
// is 32 ms, so 0.032. A time before `start` gives 0.
float SecondsFrom(u32 start, u32 time) { return std::max(float(s32(time - start)) / 1000, 0.f); }

GmVec4 BeamColor(u8 hue, float strength) { return { ParticleGetHueCode(float(hue) / 255).r, 0, 0, strength }; }

// Returns the time from which a bullet is shown. A bullet that has just been fired is hidden until it has flown
// HiddenDist.
u32 GetShownFrom(const SSceneBulletState& state, const CPlugBulletModel& model)
{
    const float speed = Length(state.StartVelocity);
    // After an impact StartTime differs from FireTime, so a new path is not hidden again. The test
    // of the speed also guards the division below: a HiddenDist of 2 at speed 10 hides the bullet
    // for 0.2 s.
    const bool isHidden = !state.IsResting && state.FireTime == state.StartTime && model.HiddenDist > 0 && speed > 0;
    return state.StartTime + (isHidden ? ParticleToMs(model.HiddenDist / speed) : 0);
}

} // namespace

void CSceneMgrBulletVis::SetModels(std::vector<CMwNodRef<CPlugBulletModel>> models)
{
    // Must come before m_Models changes, because SetParticles walks the old models to unregister
    // them.
    SetParticles(nullptr);
    m_Models = std::move(models);
    // An id has four bits for the model, so an index above 15 could not be named by GetModel.
    if (m_Models.size() > kMaxModels) m_Models.resize(kMaxModels);
    m_ModelIds.clear();
    // A null model still gets an entry, so that an index means the same in both lists.
    for (const auto& model : m_Models) m_ModelIds.push_back(model ? model->Id : CMwId());
    if (GetScene()) SetParticles(GetScene()->GetManager<CSceneMgrParticle>());
}

// Registers the particles of the bullet models with `particles`, so that they exist before the first shot. If the
// manager changes, removes all bullets and beams that are shown, because the old manager draws them.
void CSceneMgrBulletVis::SetParticles(CSceneMgrParticle* particles)
{
    // UpdateVis calls this every frame; with an unchanged manager nothing is registered twice.
    if (particles == m_Particles.Get()) return;
    // Must precede the exchange: ReleaseBullet destroys trails through m_Particles, which still
    // has to be the manager that made them.
    Clear();
    const CMwNodRef<CSceneMgrParticle> former = std::exchange(m_Particles, particles);
    for (const CMwNodRef<CPlugBulletModel>& model : m_Models) {
        if (!model) continue;
        // Adding and removing walk the same models, so an effect that two models share is added
        // twice and removed twice.
        for (const auto& impacts : { model->ImpactBounce, model->ExplosionBullet, model->ExplosionSurface }) {
            if (impacts && former) former->RemoveImpactModels(*impacts);
            if (impacts && particles) particles->AddImpactModels(*impacts);
        }
        for (const auto& emitter : { model->ParticleModelFire, model->ParticleModelAlive }) {
            if (emitter && former) former->ReleaseModelGroups(*emitter);
            if (emitter && particles) particles->AcquireModelGroups(*emitter);
        }
        if (model->BeamVisualModel && former) former->ReleaseBeamModel(*model->BeamVisualModel);
        if (model->BeamVisualModel && particles) particles->AddBeamModel(*model->BeamVisualModel);
    }
}

void CSceneMgrBulletVis::Clear()
{
    for (auto& [id, bullet] : m_Bullets) ReleaseBullet(bullet);
    m_Bullets.clear();
    m_Beams.clear();
}

void CSceneMgrBulletVis::Detach()
{
    // SetParticles returns early if there is no particle manager, so bullets that have only a
    // sound need this call. It comes before the base class detaches, because GetSounds finds the
    // sound manager through the scene.
    Clear();
    SetParticles(nullptr);
    m_Guns.clear();
    m_Models.clear();
    m_ModelIds.clear();
    CSceneManager::Detach();
}

CSceneSoundManager* CSceneMgrBulletVis::GetSounds() const
{
    return GetScene() ? GetScene()->GetManager<CSceneSoundManager>() : nullptr;
}

void CSceneMgrBulletVis::BeginFrame()
{
    Guns.clear();
    Bullets.clear();
    Events.clear();
    WeaponOffsets.clear();
}

void CSceneMgrBulletVis::UpdateVis()
{
    if (const auto* characters = GetScene()->GetManager<CSceneMgrCharVis>()) {
        // Offsets that were filled in from elsewhere are kept only if the scene has no
        // CSceneMgrCharVis.
        WeaponOffsets.clear();
        for (const auto& body : characters->GetInstances())
            WeaponOffsets.push_back(
                { u8(body->State.Id >> 20), body->JointOffset,
                  GmQuat().SetFromMat3(GmMat3().RotateX(body->State.Pitch).RotateY(body->State.Yaw)) });
    }
    // Done before Update, so that new bullets create their trails in the current manager.
    SetParticles(GetScene()->GetManager<CSceneMgrParticle>());
    Update(GetScene()->GetTime(), GetScene()->FirstPersonOwners);
}

void CSceneMgrBulletVis::Update(u32 time, std::span<const u8> firstPersonOwners)
{
    LinkGuns();
    // From here on each bullet in m_Bullets has a State, since LinkBullets drops those without
    // one.
    LinkBullets(time, firstPersonOwners);
    for (auto& [id, bullet] : m_Bullets) {
        // For an ended bullet StartTime is the time of the end. The trail is first drawn up to
        // that moment and only then stopped: a bullet that ended at 1025 and is updated at 1030
        // gets its trail up to 1025, not just up to the frame before.
        if (bullet.State->HasEnded && !bullet.IsStopped) {
            PlaceBullet(bullet, bullet.State->StartTime);
            if (bullet.Trail) m_Particles->UpdateEmitterChains(*bullet.Trail, bullet.State->StartTime);
            bullet.IsStopped = true;
        }
        PlaceBullet(bullet, time);
    }
    // Runs before the events, so a beam fired in this frame keeps its full strength until the next
    // Update.
    UpdateBeams(time);
    for (const SSceneShotEvent& event : Events) Show(event, firstPersonOwners);
    // The pointers would dangle once the lists are emptied. Null also marks what LinkGuns and
    // LinkBullets don't find in the next frame.
    for (auto& [id, gun] : m_Guns) gun.State = nullptr;
    for (auto& [id, bullet] : m_Bullets) bullet.State = nullptr;
}

const CSceneMgrBulletVis::SGunVis* CSceneMgrBulletVis::FindGun(const SSceneWeaponId& id) const
{
    // A bullet or an event finds its gun because GetGunId masks out the lower bits: 0x00301001
    // gives 0x00301000.
    const auto found = m_Guns.find(id.GetGunId());
    return found == m_Guns.end() ? nullptr : &found->second;
}

GmVec3 CSceneMgrBulletVis::GetOffset(const SSceneWeaponId& id, const CPlugBulletModel& model,
                                     std::span<const u8> firstPersonOwners) const
{
    const auto offset = std::ranges::find(WeaponOffsets, id.GetOwner(), &SSceneWeaponOffset::Owner);
    if (offset == WeaponOffsets.end()) return {};
    if (std::ranges::count(firstPersonOwners, offset->Owner) == 0) return offset->EyesToWeapon;
    // In first person the offset is given along the axes of the view, so it is turned into the
    // world. EyesToWeapon already is in world axes.
    return GmVec3(model.VisualOffsetFirstPerson).RotateByQuat(offset->ViewOrientation);
}

// If Guns holds several states of one gun, the last one with a location counts, or else the first one.
void CSceneMgrBulletVis::LinkGuns()
{
    for (const SSceneGunState& state : Guns) {
        SGunVis& gun = m_Guns[state.GetGunId()];
        if (!gun.State || state.Location != GmIso4()) gun.State = &state;
    }
    std::erase_if(m_Guns, [](const auto& each) { return !each.second.State; });
    // Writes into the shared matrix instead of replacing the pointer, because sounds that were
    // started earlier use it as their anchor.
    for (auto& [key, gun] : m_Guns) *gun.Location = gun.State->Location;
}

void CSceneMgrBulletVis::LinkBullets(u32 time, std::span<const u8> firstPersonOwners)
{
    for (const SSceneBulletState& state : Bullets) {
        const CPlugBulletModel* const model = FindModel(state.GetModel());
        // PlaceBullet dereferences the flight model unchecked, so both models must exist. A bullet
        // skipped here gets no State, and the loop below releases it if it was shown before.
        if (!model || !FindModel(state.FlightModelIndex)) continue;
        const auto [place, isNew] = m_Bullets.try_emplace(state.Id);
        // Points into Bullets, which must not be resized until Update ends. If an id occurs twice,
        // the later state counts.
        place->second.State = &state;
        if (!isNew) continue;
        // The offset is taken once, at creation, so later moves of the character don't shift a
        // bullet in flight.
        place->second.Offset = GetOffset(state, *model, firstPersonOwners);
        CreateBullet(place->second, *model, time);
    }
    for (auto each = m_Bullets.begin(); each != m_Bullets.end();)
        if (each->second.State)
            ++each;
        else {
            ReleaseBullet(each->second);
            each = m_Bullets.erase(each);
        }
}

void CSceneMgrBulletVis::CreateBullet(SBulletVis& bullet, const CPlugBulletModel& model, u32 time)
{
    const SSceneBulletState& state = *bullet.State;
    GmIso4 location = { {}, state.Start };
    if (state.IsResting) location.SetFromDir({});
    const SGunVis* const gun = FindGun(state);
    if (CSceneSoundManager* sounds = GetSounds(); sounds && model.SoundAlive)
        bullet.Sound = sounds->CreateSoundSource(model.SoundAlive.Get(), EAudioBalanceGroup::Ambiance,
                                                 gun ? gun->State->AudioGroupId : CHmsSoundSource::kNone, location,
                                                 state.IsResting ? GmVec3() : state.StartVelocity, true);
    if (!m_Particles || !model.ParticleModelAlive) return;
    bullet.Trail = &m_Particles->CreateEmitterInstance(*model.ParticleModelAlive);
    // If the bullet is yet to be fired, the unsigned age below would wrap to a huge value.
    if (!model.WarmUp || !IsTimeReached(time, state.FireTime)) return;

    // Creates the trail that the bullet has left in the last `oldest` ms.
    constexpr u32 kStep = 50, kLongest = 60'000;
    const u32 age = time - state.FireTime, oldest = std::min(ParticleToMs(model.LifeTime), kLongest);
    // With a LifeTime of 5 and an age of 3'600'000 ms, `after` runs from 3'595'000 in 100 steps.
    // The test for 0 lets a bullet of age 0 spawn once.
    for (u32 after = age > oldest ? age - oldest : 0; after == 0 || after < age; after += kStep) {
        // Moves the trail first, so that the particles spawn where the bullet was at that time.
        PlaceBullet(bullet, state.FireTime + after);
        m_Particles->SpawnEmitter(*bullet.Trail, state.FireTime + after);
    }
}

void CSceneMgrBulletVis::ReleaseBullet(SBulletVis& bullet)
{
    if (bullet.Trail) m_Particles->DestroyEmitterInstance(*bullet.Trail);
    if (CSceneSoundManager* sounds = GetSounds(); sounds && bullet.Sound) sounds->DestroySoundSource(*bullet.Sound);
}

void CSceneMgrBulletVis::PlaceBullet(SBulletVis& bullet, u32 time)
{
    // Stays ahead of the placing code, so that a stopped bullet keeps its last place.
    if (bullet.IsStopped) {
        if (bullet.Trail) bullet.Trail->SetActive(false, time);
        if (bullet.Sound) bullet.Sound->Deactivate();
        return;
    }
    const SSceneBulletState& state = *bullet.State;
    const CPlugBulletModel& model = *FindModel(state.FlightModelIndex);
    auto [location, velocity] = model.GetLocationAtTime(state.IsResting, state.Start, state.StartVelocity,
                                                        SecondsFrom(state.StartTime, time), state.TimeFactor);
    const float age = SecondsFrom(state.FireTime, time);
    // The offset fades from FireTime, not StartTime, so an impact doesn't bring it back. With a
    // duration of 1 s, a bullet of age 0.25 s keeps 75% of it. A duration of 0 fails the test,
    // which avoids dividing by 0.
    if (age < model.VisualOffsetDuration) location.Transl += bullet.Offset * (1 - age / model.VisualOffsetDuration);

    if (bullet.Trail) {
        bullet.Trail->Loc = location;
        bullet.Trail->Vel = velocity;
        if (const SGunVis* gun = FindGun(state)) bullet.Trail->Hue = float(gun->State->Hue) / 255;
        const u32 shownFrom = GetShownFrom(state, model);
        bullet.Trail->SetActive(IsTimeReached(time, shownFrom), shownFrom);
    }
    if (!bullet.Sound) return;
    bullet.Sound->SetLocation(location);
    bullet.Sound->SetVelocity(velocity);
    SetSoundVolumeAndPitch(bullet, model, time);
}

// Sets the volume and the pitch of a bullet's sound by the lifetime that is left.
void CSceneMgrBulletVis::SetSoundVolumeAndPitch(const SBulletVis& bullet, const CPlugBulletModel& model, u32 time)
{
    const SSceneBulletState& state = *bullet.State;
    CHmsSoundSource& source = bullet.Sound->GetHmsSource();
    // The source keeps its values between frames, and either curve may be missing.
    source.Volume = source.Pitch = 1;
    if (!IsTimeReached(time, state.FireTime)) return;
    float left = model.LifeTime - SecondsFrom(state.FireTime, time);
    // True once the bullet is on a later path, which has its own limit. With LifeTime 5 and
    // LifeTimeAfterFirstImpact 1, fired at 1000 and on a new path since 3000, at 3500 the smaller
    // of 2.5 and 0.5 is left.
    if (!IsTimeReached(state.FireTime, state.StartTime))
        left = std::min(left, model.LifeTimeAfterFirstImpact - SecondsFrom(state.StartTime, time));
    left = std::max(left, 0.f);
    if (const auto& curve = model.SoundAliveVolumeFromRemainingLifeTime) source.Volume = curve->Evaluate(left);
    if (const auto& curve = model.SoundAlivePitchFromRemainingLifeTime) source.Pitch = curve->Evaluate(left);
}

void CSceneMgrBulletVis::UpdateBeams(u32 time)
{
    std::erase_if(m_Beams, [time](const SBeamVis& beam) {
        // Signed and 64 bits wide, so that a beam from the future has a negative age and compares
        // correctly with the unsigned duration.
        const s64 age = s32(time - beam.Beam->StartTime);
        if (age > s64(beam.Duration)) return true;
        // At age 25 of 100 the strength is 0.75. A beam of duration 0 has full strength at its own
        // millisecond and is removed after it.
        beam.Beam->ColorOrHueCode.w = age < 0 ? 0 : beam.Duration ? 1 - float(age) / float(beam.Duration) : 1;
        return false;
    });
}

void CSceneMgrBulletVis::Show(const SSceneShotEvent& event, std::span<const u8> firstPersonOwners)
{
    const CPlugBulletModel* const model = FindModel(event.GetModel());
    const SGunVis* const gun = FindGun(event);
    // Hue and audio group come from the gun's state, so an event whose gun is not in this frame's
    // Guns shows nothing.
    if (!model || !gun) return;
    switch (event.Type) {
    case SSceneShotEvent::Fire:
        if (CSceneSoundManager* sounds = GetSounds(); sounds && model->SoundFire)
            sounds->PlaySound({ .Sound = model->SoundFire.Get(),
                                .Category = EAudioBalanceGroup::Guns,
                                .AudioGroupId = gun->State->AudioGroupId,
                                .Location = { {}, model->SoundFireOffset },
                                .Anchor = gun->Location });
        break;
    case SSceneShotEvent::Beam:
        if (const auto beam =
                m_Particles && model->BeamVisualModel ? m_Particles->NewBeam(*model->BeamVisualModel) : nullptr) {
            *beam = { true, event.Time, event.Point + GetOffset(event, *model, firstPersonOwners), event.End,
                      BeamColor(gun->State->Hue, 1) };
            m_Beams.push_back({ beam, model->BeamVisualModel->Duration });
        }
        break;
    case SSceneShotEvent::Hit:
    case SSceneShotEvent::Bounce:
        if (m_Particles) ShowHit(event, *model, *gun->State);
    }
}

void CSceneMgrBulletVis::ShowHit(const SSceneShotEvent& event, const CPlugBulletModel& model, const SSceneGunState& gun)
{
    SSceneParticleImpact impact;
    impact.Point = event.Point;
    impact.DirectionBeforeImpact = event.DirectionBeforeImpact;
    impact.Normal = event.Normal;
    impact.Surface = u32(event.SurfaceId);
    impact.SoundSettings.Category = EAudioBalanceGroup::Bengs;
    impact.SoundSettings.AudioGroupId = gun.AudioGroupId;
    // Captures `impact` by reference, so the changes made between the calls below apply to the
    // later effects only.
    const auto spawn = [&](const CMwNodRef<CPlugParticleMaterialImpactModel>& effect) {
        if (effect) m_Particles->SpawnMaterialImpact(*effect, event.Time, impact);
    };
    if (event.Type == SSceneShotEvent::Bounce) return spawn(model.ImpactBounce);
    impact.Hue = float(gun.Hue) / 255;
    if (event.SurfaceId != ESurfaceId::Player && event.SurfaceId != ESurfaceId::Bullet) spawn(model.ExplosionSurface);
    // Moves the point out by the radius along the normal, after the surface effect has used the
    // contact point itself. With a normal of (0, 1, 0) and a radius of 0.5, the bullet's effect
    // appears 0.5 higher.
    impact.Point += event.Normal * model.BulletRadius;
    spawn(model.ExplosionBullet);
}
