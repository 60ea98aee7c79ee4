/*
 * Simulates the flocks of a scene and moves one mobil for each bird. Emitters, added directly or
 * through motions, bring the shared flock model and spawn birds, which get their start position
 * only in the next Update. Update moves the birds step by step; after each step Decide picks those
 * that are due, and Steer turns the forces from neighbours, emitters and the ground into speeds
 * that hold until the bird's next decision. Birds point to their emitter, so they have to be
 * removed before it is.
 */
#include "scene/environment/mgr_flock.h"

#include "core/gm/gm_finite.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "motion/emitters/emitter_flock.h"
#include "plug/ambience/flock_model.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/sound/sound.h"
#include "scene/objects/link.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene.h"
#include "system/archive_nod.h"

#include <algorithm>

MW_CLASS_TABLE(CSceneMgrFlock) = {
    .ClassId = 0x0A033000,
    .Factory = MwNew<CSceneMgrFlock>,
    .Members = {
        ACTION(Restart),
        FIELD(IsPlaying),
        NODE(FlockModel, CPlugFlockModel, .Access = kRead),
        FIELD(PitchSpeed),
        FIELD(PitchMax),
        FIELD(YawSpeed),
        FIELD(YawMax),
        FIELD(RollSpeed),
        FIELD(RollMax),
        FIELD(PitchUpSpeed),
        FIELD(RollUpSpeed),
        FIELD(OtherEmitterBirdsInfluence),
        FIELD(DistanceToSpeed),
    },
};

struct CSceneMgrFlock::SBird {
    // Not owned. It stays valid while m_Emitters grows, because each emitter is allocated on its
    // own.
    const SSceneFlockEmitter* Emitter;
    CMwNodRef<CSceneMobil> Mobil;
    // Set until the first Update after spawning, which calls Reset to place the bird.
    bool IsNew = true;
    u32 Random = 0;
    s64 NextDecision = 0;
    // As found at the last decision. Update compares it with the height after each step, without
    // computing forces again.
    float GroundHeight = 0;
    EState State = EState::Standing;
    GmQuat Orientation = {};
    GmIso4 Location = {};
    // Speeds along and around the bird's own axes. Velocity: to the side, up, ahead. AngularVelocity: pitch, yaw, roll.
    GmVec3 Velocity = {}, AngularVelocity = {};
    // The state that the bird's model shows, and when its animation began. `Shown` may change later than `State`,
    // because an animation is first played to its end.
    EState Shown = EState::Standing;
    s64 ShownSince = 0;

    // Moves the bird along its present axes, then turns it. The orientation gets the usual
    // first-order change, half the angular velocity times the orientation: a yaw of 1 rad/s over
    // 0.05 s adds 0.025 times the quaternion.
    void Integrate(float seconds)
    {
        Location.Transl += GmVec3(Velocity).MultMat3(Location) * seconds;
        const GmVec3 turn = GmVec3(AngularVelocity).MultMat3(Location) * (0.5f * seconds);
        const GmQuat change = GmQuat{ 0, turn.x, turn.y, turn.z } * Orientation;
        Orientation.w += change.w;
        Orientation.x += change.x;
        Orientation.y += change.y;
        Orientation.z += change.z;
        // The addition makes the quaternion slightly longer than 1, which would build up from step
        // to step and distort the axes in Location.
        SetOrientation(Orientation.Normalize());
    }
    void SetOrientation(const GmQuat& orientation)
    {
        Orientation = orientation;
        Location.SetFromQuat(orientation);
    }
    // Keeps the heading and drops pitch and roll.
    void Level() { SetOrientation(GmQuat().SetFromEuler(Orientation.GetEuler().x, 0, 0)); }
    GmVec3 InFrame(const GmVec3& inWorld) const { return GmVec3(inWorld).MultMat3Transposed(Location); }
};

// Constructor and destructor are defined here because the vector of birds needs the complete
// SBird, which the header only declares.
CSceneMgrFlock::CSceneMgrFlock() = default;
CSceneMgrFlock::~CSceneMgrFlock() = default;

void CSceneMgrFlock::Attach(CScene& scene)
{
    // The base class comes first, because Spawn does nothing without a scene. Emitters that were
    // added before get their birds now.
    CSceneManager::Attach(scene);
    SpawnAll();
}

void CSceneMgrFlock::Detach()
{
    // Only the birds go. The emitters stay, so that attaching to a scene again spawns new birds.
    RemoveAll();
    CSceneManager::Detach();
}

// The bounding box is in the owner's own coordinates, so its centre has to be taken into the
// world.
static GmVec3 FindCenter(const CSceneObject* owner)
{
    GmBoxAligned box{ {}, {} };
    if (owner) owner->GetBBox(&box);
    return owner ? GmVec3(box.Center).MultIso4(owner->GetLocation()) : GmVec3();
}

// The first model given becomes that of all birds, and it must be loaded before Spawn needs it.
// The returned reference is valid until RemoveEmitter is called for this emitter.
SSceneFlockEmitter& CSceneMgrFlock::NewEmitter(SSceneFlockEmitter emitter, CPlugFlockModel* model)
{
    if (model && !FlockModel) {
        FlockModel = model;
        LoadBird();
    }
    m_Emitters.push_back(std::make_unique<SSceneFlockEmitter>(std::move(emitter)));
    Spawn(*m_Emitters.back());
    return *m_Emitters.back();
}

void CSceneMgrFlock::RemoveEmitter(const SSceneFlockEmitter* emitter)
{
    const auto found = std::ranges::find(m_Emitters, emitter, &std::unique_ptr<SSceneFlockEmitter>::get);
    if (found == m_Emitters.end()) return;
    RemoveBirdsOf(*emitter);
    m_Emitters.erase(found);
    // Once only repulsors are left, the model is dropped, so that the next emitter may bring other
    // birds.
    if (std::ranges::any_of(m_Emitters, [](const auto& each) { return !each->IsRepulsor; })) return;
    FlockModel = nullptr;
    m_BirdModel = nullptr;
}

static void SetParams(SSceneFlockEmitter& emitter, const CMotionEmitterFlock& motion)
{
    emitter.SpawnCount = motion.SpawnCount;
    emitter.Radius = motion.Radius;
    emitter.Power = motion.Power;
    emitter.IsRepulsor = motion.IsRepulsor;
    emitter.IsLandingArea = motion.IsLandingArea;
}

// Refuses an emitter with other birds than those that are there, because all birds of a scene share one model.
void CSceneMgrFlock::AddEmitter(CMotionEmitterFlock& motion)
{
    // An emitter without a model is accepted, as a repulsor needs none.
    if (FlockModel && motion.FlockModel && motion.FlockModel != FlockModel) return;
    SSceneFlockEmitter emitter;
    SetParams(emitter, motion);
    if (SMotionSceneObject* const owner = motion.GetSceneObject())
        emitter.Owner = NodAs<CSceneObject>(&owner->GetNod());
    m_Motions.emplace_back(&motion, &NewEmitter(std::move(emitter), motion.FlockModel.Get()));
}

// Changes the settings in place. A new SpawnCount does not add or remove birds now; it counts when
// the birds are spawned again, as in Restart.
void CSceneMgrFlock::UpdateEmitter(CMotionEmitterFlock& motion)
{
    for (const auto& [known, emitter] : m_Motions)
        if (known == &motion) SetParams(*emitter, motion);
}

void CSceneMgrFlock::RemoveEmitter(CMotionEmitterFlock& motion)
{
    const auto found = std::ranges::find(m_Motions, &motion, [](const auto& each) { return each.first; });
    if (found == m_Motions.end()) return;
    // Erasing the pair invalidates `found`, so the pointer is taken out before.
    const SSceneFlockEmitter* const emitter = found->second;
    m_Motions.erase(found);
    RemoveEmitter(emitter);
}

void CSceneMgrFlock::LoadBird()
{
    // Without a file, or with a node that is neither a solid nor a mobil, the model stays null and
    // Spawn makes no birds.
    m_BirdModel = FlockModel->BirdModelFid ? CSystemArchiveNod::LoadNodFromFid(*FlockModel->BirdModelFid) : nullptr;
    if (m_BirdModel && !m_BirdModel->IsKindOf(ClassIdOf<CPlugSolid>) && !m_BirdModel->IsKindOf(ClassIdOf<CSceneMobil>))
        m_BirdModel = nullptr;
}

// A mobil is duplicated for each bird, while a solid gets a new mobil around it.
static CMwNodRef<CSceneMobil> MakeBird(CMwNod& model)
{
    if (auto* const bird = NodAs<CSceneMobil>(&model)) return bird->Duplicate();
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetSolid(CPlugSolid::CreateFromModel(&model).Get());
    return mobil;
}

void CSceneMgrFlock::Spawn(SSceneFlockEmitter& emitter)
{
    if (!GetScene() || !IsPlaying || emitter.IsRepulsor || !FlockModel || !m_BirdModel) return;
    constexpr u32 kMaxBirds = 10000;
    const GmIso4 location = emitter.Owner ? emitter.Owner->GetLocation() : GmIso4();
    // All birds of an emitter first appear at its owner's location and spread out when Reset
    // places them. The cap bounds the work for a huge SpawnCount.
    for (u32 i = 0; i < std::min(emitter.SpawnCount, kMaxBirds); ++i) {
        const CMwNodRef<CSceneMobil> mobil = MakeBird(*m_BirdModel);
        if (!mobil) return;
        mobil->IsSavedWithScene = false;
        m_Birds.push_back({ .Emitter = &emitter, .Mobil = mobil });
        GetScene()->AddObject(*mobil, { location });
        // One sound for each emitter is enough, and it moves with the first bird.
        if (i == 0 && FlockModel->Sound) AddSound(*mobil, location);
    }
}

void CSceneMgrFlock::AddSound(CSceneMobil& mobil, const GmIso4& location)
{
    const CMwNodRef<CSceneSoundSource> source = new CSceneSoundSource;
    source->SetSound(FlockModel->Sound.Get(), EAudioBalanceGroup::Ambiance, CHmsSoundSource::kNone);
    source->IsSavedWithScene = false;
    if (!mobil.AttachLinkedObject(*source)) return;
    source->SetLocation(location);
    source->Activate();
}

void CSceneMgrFlock::RemoveBirdsOf(const SSceneFlockEmitter& emitter)
{
    for (size_t i = 0; i < m_Birds.size();) {
        if (m_Birds[i].Emitter != &emitter) {
            ++i;
            continue;
        }
        // This reference keeps the mobil alive after its entry is gone, so that it leaves the
        // scene when the list is already in order.
        const CMwNodRef<CSceneMobil> mobil = m_Birds[i].Mobil;
        // The last bird fills the gap, and i stays so that this bird is examined too. If A and C
        // of A, B, C belong to the emitter, C moves to the front, is removed in the next round,
        // and B remains.
        if (i + 1 < m_Birds.size()) m_Birds[i] = std::move(m_Birds.back());
        m_Birds.pop_back();
        mobil->RemoveFromScene();
    }
}

void CSceneMgrFlock::SpawnAll()
{
    // Has to be set before the loop, because Spawn checks it.
    IsPlaying = true;
    m_LastStep = 0;
    for (const auto& emitter : m_Emitters) Spawn(*emitter);
}

void CSceneMgrFlock::RemoveAll()
{
    for (const auto& emitter : m_Emitters) RemoveBirdsOf(*emitter);
    IsPlaying = false;
}

void CSceneMgrFlock::Restart()
{
    if (!GetScene()) return;
    RemoveAll();
    SpawnAll();
}

void CSceneMgrFlock::UpdateSim() { Update(GetScene()->GetTime()); }

void CSceneMgrFlock::Update(u32 now)
{
    constexpr s64 kStepMs = 50, kMaxToCatchUpMs = 10000, kMaxBackMs = 1000;
    if (!IsPlaying || !FlockModel) return;
    // After a long pause, or after SpawnAll has set the last step to 0, at most 10 s are made up
    // for. At 60000 ms the flight starts at 50000 and makes 200 steps.
    m_LastStep = std::max(m_LastStep, now - kMaxToCatchUpMs);
    // A clock set back by up to 1 s keeps the birds as they are. If it goes back further, all of
    // them start anew from their seeds.
    const bool isRewound = now + kMaxBackMs < m_LastStep;
    if (isRewound) m_LastStep = now;
    // Reset, IsRepelled and GetForces read these centres, so they are brought up to date before
    // any of them runs.
    for (const auto& emitter : m_Emitters) emitter->OwnerCenter = FindCenter(emitter->Owner.Get());
    for (u32 i = 0; i < m_Birds.size(); ++i)
        if (isRewound || m_Birds[i].IsNew) Reset(m_Birds[i], i, m_LastStep);

    // Only whole steps are made. With the last step at 0 and now at 130, two steps follow and 30
    // ms remain.
    for (; now >= m_LastStep + kStepMs; m_LastStep += kStepMs) {
        for (SBird& bird : m_Birds) {
            bird.Integrate(kStepMs * 0.001f);
            // A bird that has reached the ground decides in this very step, to land or to be
            // lifted out.
            if (bird.GroundHeight >= bird.Location.Transl.y) bird.NextDecision = m_LastStep;
        }
        Decide(m_LastStep);
    }
    for (SBird& bird : m_Birds) {
        // The rest of the time is flown by a copy. If it went into the bird itself, the flight
        // would depend on the frame rate. After a small step back in time the rest is negative and
        // the copy flies backwards.
        SBird shown = bird;
        shown.Integrate(float(now - m_LastStep) * 0.001f);
        bird.Mobil->SetLocation(shown.Location, nullptr);
        Animate(bird, now);
    }
}

void CSceneMgrFlock::Reset(SBird& bird, u32 index, s64 time) const
{
    // Fields not named here return to their defaults. The seed depends only on the index, so the
    // same bird starts in the same way each time.
    bird = { .Emitter = bird.Emitter, .Mobil = bird.Mobil, .IsNew = false, .Random = index * 432173 };
    bird.NextDecision = time;
    bird.GroundHeight = FlockModel->GroundAltitude;
    constexpr float kRound = 6.283184f;
    // The square root spreads the birds evenly over the area instead of crowding them near the
    // centre. They start at 0.39 to 0.92 of the radius, for a radius of 10 between 3.9 and 9.2.
    const float distance = std::sqrt(GmRandRealSeeded(&bird.Random, 0.15f, 0.85f)) * bird.Emitter->Radius;
    const float angle = GmRandRealSeeded(&bird.Random, 0, kRound);
    // A quaternion takes half the angle of its rotation, here around the vertical axis.
    const float turn = GmRandRealSeeded(&bird.Random, 0, kRound) * 0.5f;
    bird.SetOrientation({ std::cos(turn), 0, std::sin(turn), 0 });
    bird.Location.Transl = bird.Emitter->OwnerCenter + GmVec3{ std::sin(angle), 0, std::cos(angle) } * distance;
}

bool CSceneMgrFlock::IsRepelled(const SBird& bird) const
{
    return std::ranges::any_of(m_Emitters, [&](const auto& emitter) {
        return emitter->IsRepulsor &&
               SquaredLength(emitter->OwnerCenter - bird.Location.Transl) <= emitter->Radius * emitter->Radius;
    });
}

void CSceneMgrFlock::Decide(s64 time)
{
    std::vector<SBird*> deciding;
    // A standing bird leaves as soon as a repulsor reaches it. A flying one waits for its next
    // decision, which comes sooner in danger.
    for (SBird& bird : m_Birds)
        if (time >= bird.NextDecision || (bird.State == EState::Standing && IsRepelled(bird)))
            deciding.push_back(&bird);
    if (deciding.empty()) return;
    GmPointCells cells(FlockModel->Range, m_Birds.size());
    // Birds are added in the order of m_Birds, so the indices that the cells return are also
    // indices into m_Birds.
    for (const SBird& bird : m_Birds) cells.Add(bird.Location.Transl);
    for (SBird* bird : deciding) Steer(time, *bird, FindNeighbours(cells, *bird));
}

std::vector<CSceneMgrFlock::SBird*> CSceneMgrFlock::FindNeighbours(GmPointCells& cells, const SBird& bird)
{
    std::vector<SBird*> neighbours;
    const GmVec3 ahead = bird.Location.GetAxisZ();
    // The cells only narrow the search down; the exact distance is compared below.
    for (u32 i : cells.FindCandidates(bird.Location.Transl)) {
        SBird& other = m_Birds[i];
        if (&other == &bird) continue;
        const GmVec3 away = bird.Location.Transl - other.Location.Transl;
        const float distance = Length(away);
        if (distance <= FlockModel->Range && Dot(away, ahead) > distance * FlockModel->CosViewAngle)
            neighbours.push_back(&other);
    }
    return neighbours;
}

// The sum of the forces on a bird, along the bird's own axes, and two heights in the world. A bird that comes down to
// LandingHeight lands, unless StandingDuration is 0. No bird flies below GroundHeight.
struct CSceneMgrFlock::SForces {
    GmVec3 Sum;
    float LandingHeight, GroundHeight;
    bool IsRepelled = false;
};

CSceneMgrFlock::SForces CSceneMgrFlock::GetForces(const SBird& bird, std::span<SBird* const> neighbours) const
{
    constexpr float kSmall = 0.001f;
    const CPlugFlockModel& model = *FlockModel;
    GmVec3 avoidance, grouping, matching;
    float matchingWeight = 0;
    for (const SBird* other : neighbours) {
        // Birds of another emitter count little, by default 0.05, so that flocks mix only weakly.
        const float weight = other->Emitter == bird.Emitter ? 1 : OtherEmitterBirdsInfluence;
        const GmVec3 way = bird.InFrame(other->Location.Transl - bird.Location.Transl);
        // Dividing by d leaves only the direction of `way`, and kSmall prevents a division by zero
        // for birds in the same place. At a distance of vAvoidance the power is 1 whatever the
        // exponent, so a bird of the same emitter pushes with about 0.1.
        const float d = Length(way) + kSmall, scale = weight * DistanceToSpeed / d;
        avoidance -= way * (std::pow(d / model.vAvoidance, model.kAvoidance) * scale);
        grouping += way * (std::pow(d / model.vGrouping, model.kGrouping) * scale);
        const float match = std::min(std::pow(d / model.vMatching, model.kMatching) * weight, 1.f);
        matching += bird.InFrame(GmVec3(other->Velocity).MultMat3(other->Location)) * match;
        matchingWeight += match;
    }
    SForces forces{ {}, model.GroundAltitude, model.GroundAltitude };
    for (const auto& emitter : m_Emitters) {
        // The bird is drawn to its own emitter and to those that spawn no birds, and it heeds all
        // repulsors. Emitters of other flocks are passed over.
        if (emitter.get() != bird.Emitter && emitter->SpawnCount != 0 && !emitter->IsRepulsor) continue;
        const GmVec3 way = bird.InFrame(emitter->OwnerCenter - bird.Location.Transl);
        const float d = Length(way) + kSmall, scale = 10 * DistanceToSpeed / d, radius = emitter->Radius;
        if (radius > 0 && emitter->IsRepulsor) {
            // The negative exponent makes the push grow towards the centre. With a power of 2 it
            // is 4 times as strong at half the radius as at the radius, and a quarter as strong at
            // twice the radius.
            avoidance -= way * (std::pow(d / radius, -emitter->Power) * scale);
            forces.IsRepelled |= d < radius;
        } else if (radius > 0)
            grouping += way * (std::pow(d / radius, emitter->Power) * scale);
        if (!emitter->IsLandingArea) continue;
        const float height = emitter->OwnerCenter.y + 0.25f;
        // With a radius of 10, birds land within 20 of the centre, while the raised ground already
        // holds within 40.
        if (d < 2 * radius) forces.LandingHeight = std::max(forces.LandingHeight, height);
        if (d < 4 * radius) forces.GroundHeight = std::max(forces.GroundHeight, height);
    }
    // The small addend gives 0 instead of 0 / 0 for a bird without neighbours.
    forces.Sum = grouping + avoidance + matching / (matchingWeight + kSmall);
    return forces;
}

// With 1000 ms and a variance of 0.2 the result lies between 800 and 1200. The bounds are clamped
// before they become integers, as a huge float does not fit, and sorted in case the variance is
// negative.
s64 CSceneMgrFlock::GetRandomInterval(u32* state, float ms) const
{
    constexpr float kLongest = 1e9f;
    const auto bound = [&](float factor) { return s32(ClampReal(factor * ms, 0, kLongest)); };
    const auto [least, most] = std::minmax({ bound(1 - FlockModel->Variance), bound(1 + FlockModel->Variance) });
    return GmRandIntSeeded(state, least, most);
}

void CSceneMgrFlock::Steer(s64 time, SBird& bird, std::span<SBird* const> neighbours)
{
    constexpr float kAboveGround = 0.1f, kTakeOffHeight = 0.2f, kTakeOffPitch = 0.4f;
    const CPlugFlockModel& model = *FlockModel;
    SForces forces = GetForces(bird, neighbours);
    bird.GroundHeight = forces.GroundHeight;
    float& y = bird.Location.Transl.y;
    const bool wasStanding = bird.State == EState::Standing;
    // Landing clears the speeds, so that the steps leave the bird in place, and skips SetSpeeds,
    // which would end the standing. The next decision is then the take-off.
    if (y <= forces.LandingHeight && !wasStanding && model.StandingDuration != 0) {
        bird.State = EState::Standing;
        bird.NextDecision = time + GetRandomInterval(&bird.Random, float(model.StandingDuration));
        bird.Velocity = bird.AngularVelocity = {};
        y = forces.LandingHeight + kAboveGround;
        return bird.Level();
    }
    if (y < forces.GroundHeight) {
        y = forces.GroundHeight + kAboveGround;
        bird.Level();
    }
    // This vector points from the bird down to the ground. Subtracting its force pushes the bird
    // up, with a strength of about 1 at a distance of vGroundAvoid by default.
    const GmVec3 toGround = bird.InFrame({ 0, forces.GroundHeight - y, 0 });
    const float d = Length(toGround) + 0.001f;
    forces.Sum -= toGround * (std::pow(d / model.vGroundAvoid, model.kGroundAvoid) * 10 * DistanceToSpeed / d);
    // Lifts the bird clear of the ground, tilts it by 0.4 rad, about 23 degrees, and lets some
    // neighbours follow.
    if (wasStanding) {
        y += kTakeOffHeight;
        const GmVec3 euler = bird.Orientation.GetEuler();
        bird.SetOrientation(GmQuat().SetFromEuler(euler.x, euler.y - kTakeOffPitch, euler.z));
        WakeNeighbours(time, bird, neighbours);
    }
    // A bird in danger or just taking off decides again after a quarter of the usual time, 250
    // instead of 1000 ms.
    const float hurry = forces.IsRepelled || wasStanding ? 0.25f : 1;
    bird.NextDecision = time + GetRandomInterval(&bird.Random, float(model.UpdateFrequency) * hurry);
    SetSpeeds(bird, AreFinite(forces.Sum) ? forces.Sum : GmVec3()); // the values of the model may give infinite forces
}

void CSceneMgrFlock::WakeNeighbours(s64 time, SBird& bird, std::span<SBird* const> neighbours) const
{
    constexpr u32 kTries = 5, kMax = 2;
    // Draws up to five times and stops after two standing birds. Flying ones use up a try, and the
    // same bird may be drawn twice.
    for (u32 i = 0, woken = 0; i < kTries && woken < kMax && !neighbours.empty(); ++i) {
        SBird& other = *neighbours[u32(GmRandIntSeeded(&bird.Random, 0, s32(neighbours.size()) - 1))];
        if (other.State != EState::Standing) continue;
        other.NextDecision = time + GetRandomInterval(&bird.Random, float(FlockModel->UpdateFrequency));
        ++woken;
    }
}

void CSceneMgrFlock::SetSpeeds(SBird& bird, const GmVec3& force) const
{
    const CPlugFlockModel& model = *FlockModel;
    const auto signedSquare = [](float x) { return x * std::fabs(x); };
    const float climb = signedSquare(bird.Location.GetAxisZ().y), lean = signedSquare(bird.Location.GetAxisX().y);
    const float strength = Length(force) + 0.001f;
    // This is 0 for a force straight ahead, about 1 for one from the side and 2 for one from
    // behind, with the sign of the side. At 60 degrees it is 0.5, which already gives the default
    // YawMax.
    const float turn = std::copysign(1 - force.z / strength, force.x < 0 ? -1.f : 1.f);
    const auto within = [](float x, float most) { return ClampReal(x, -most, most); };
    // The bird rolls against its yaw to lean into the turn, while climb and lean pull it back to
    // level.
    const GmVec3 angular{ within(climb * PitchUpSpeed - force.y / strength * PitchSpeed, PitchMax),
                          within(turn * YawSpeed, YawMax), within(-turn * RollSpeed - lean * RollUpSpeed, RollMax) };
    // Flight is mostly forward: for a MaxSpeed of 20, sideways speed stays within 0.2, and
    // vertical speed between -2.5 and 1.5.
    const GmVec3 speed{ within(force.x, 0.01f * model.MaxSpeed),
                        ClampReal(force.y, -0.125f * model.MaxSpeed, 0.075f * model.MaxSpeed),
                        ClampReal(force.z, model.MinSpeed, model.MaxSpeed) };

    constexpr float kSteep = 0.1f, kMuch = 0.1f;
    // Climb is a squared sine, so kSteep stands for about 18 degrees. A bird flaps to climb, to
    // fly fast or to change its speed, and glides otherwise.
    const bool isFast = speed.z >= (model.MinSpeed + model.MaxSpeed) / 2 && climb >= -kSteep;
    // Written with a negation so that a NaN counts as a change of speed.
    const bool changesSpeed = !(std::fabs((bird.Velocity.z - speed.z) / speed.z) < kMuch);
    bird.State = climb > kSteep || isFast || changesSpeed ? EState::Flapping : EState::Gliding;

    const auto approach = [&](GmVec3& value, const GmVec3& wanted) {
        value = value * (1 - model.Volatility) + wanted * model.Volatility;
        // A value that is not finite would stay so in all later blends, so it starts again from 0.
        if (!AreFinite(value)) value = {};
    };
    approach(bird.AngularVelocity, angular);
    approach(bird.Velocity, speed);
}

// Animates the model of a bird, in one of two ways: the model has a child for each frame and a last one for standing,
// or one visual with several frames.
void CSceneMgrFlock::Animate(SBird& bird, s64 now) const
{
    CPlugTree* const tree = bird.Mobil->GetTree();
    if (!tree) return;
    const auto& childs = tree->GetChilds();
    if (bird.ShownSince > now) bird.ShownSince = now; // happens when the time was set back
    const auto showChild = [&](u32 index) {
        for (u32 i = 0; i < childs.size(); ++i) childs[i]->Flags.IsVisible = i == index;
    };
    // With two children the first is the flying bird and the second the standing one.
    if (childs.size() == 2) return showChild(bird.State == EState::Standing);
    if (childs.size() > 2) {
        const u32 count = u32(childs.size()) - 1;
        if (bird.ShownSince == 0 || bird.Shown == EState::Standing) bird.ShownSince = now;
        // With five children there are four frames of flight. At a period of 100 ms, 250 ms after
        // the start, frame 2 is shown.
        u32 frame = u32((now - bird.ShownSince) / std::max(FlockModel->AnimPeriod, 1u) % count);
        // Gliding runs more slowly through the first frames only: of four frames, 0 to 3 become 0,
        // 0, 1, 1.
        if (bird.Shown == EState::Gliding) frame /= count / 2;
        if (bird.Shown == EState::Standing) frame = count;
        // A change between flapping and gliding waits for frame 0, so that no wing beat breaks
        // off. Landing and taking off do not wait.
        const bool mayChange = frame == 0 || bird.Shown == EState::Standing || bird.State == EState::Standing;
        if (mayChange) bird.Shown = bird.State;
        return showChild(frame);
    }
    if (!childs.empty() || !tree->Visual || tree->Visual->GetFrames().size() < 2) return;
    if (bird.ShownSince == 0) bird.ShownSince = now;
    auto [first, last, period] = FlockModel->GetAnimRange(CPlugFlockModel::EBirdState(bird.Shown));
    const s64 elapsed = now - bird.ShownSince;
    // With frames 2 to 5 and a period of 100 ms, 450 ms give frame 2 again, with a blend of 0.5.
    u32 frame = first + u32(elapsed / period % (last - first + 1));
    float blend = float(elapsed % period) / float(period);
    if (bird.State != bird.Shown && frame == last) {
        bird.Shown = bird.State;
        bird.ShownSince = now;
        frame = FlockModel->GetAnimRange(CPlugFlockModel::EBirdState(bird.Shown)).First;
        blend = 0;
    }
    CPlugTree::SShownFrames& shown = tree->ShownFrames;
    // When the target frame changes, the old target becomes the frame to blend from.
    if (shown.SubVisualIndex2 != frame) shown.SubVisualIndex1 = shown.SubVisualIndex2;
    shown.SubVisualIndex2 = frame;
    shown.Blend = UnitToByte(blend);
}
