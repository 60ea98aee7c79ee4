/*
 * Moves a computer-controlled character through a map and lets it shoot at players. Init supplies
 * the resources, StartBodies allows the next Simulate to spawn a body, and StopBodies removes it
 * along with what it registered elsewhere. Simulate keeps the old pose, advances the phase,
 * derives the new pose from the path or the clip, then picks a target and works the gun; this
 * order matters, as the later steps read what the earlier ones wrote. UpdateSim runs separately
 * and blends the last two poses for display.
 */
#include "scene/characters/bodies/mgr_body.h"

#include "core/gm/gm_motion.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "plug/anim/anim_file.h"
#include "plug/character/body_path.h"
#include "plug/character/char_phy_model.h"
#include "plug/character/char_vis_model.h"
#include "scene/bullets/mgr_bullet_phy.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/solid_scenery.h"
#include "scene/scene.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneMgrBody) = {
    .ClassId = 0x0A093000,
    .Factory = MwNew<CSceneMgrBody>,
    .Members = {
        ACTION(StartBodies),
        ACTION(StopBodies),
        FIELD(BulletModelIndex),
        FIELD(MaxAmmo),
        FIELD(SightScope0),
        FIELD(SightScope1),
        FIELD(SightScope2),
        FIELD(SightScope3),
        FIELD(ShotDelay),
        FIELD(ReloadDelay),
        FIELD(DurationTargetKeptInMemory),
        FIELD(EyesHeight),
        FIELD(InitialRandSeed),
        FIELD(SimultaneousBodies),
        FIELD(InitialLifePoints),
        FIELD(SpeedCoeff),
        FIELD(DistToPathForVictor),
    },
};
// clang-format on

CSceneMgrBody::~CSceneMgrBody() = default;

void CSceneMgrBody::Init(const SInit& init)
{
    // The bodies must go before the members are replaced: RemoveBody needs the old bullet manager
    // and the old zone to take back the gun and the collision item.
    StopBodies();
    m_BulletMgr = init.BulletMgr;
    m_CollZone.SetNod(init.CollZone);
    m_PhyModel = init.PhyModel;
    m_VisParams = init.VisParams;
    m_Graph = init.Graph;
    m_AnimFile = init.AnimFile;
    m_Spots = init.Spots;
    if (m_PhyModel) EyesHeight = m_PhyModel->EyesHeight;
    m_LastSimTime = kNever;
    m_LastStepMs = 0;
}

// With the pointers cleared, RemoveBody and Simulate skip the items. The gun holds its own copy of
// the pointer, so that one has to be cleared too.
void CSceneMgrBody::OnZoneEnds(CMwNod*)
{
    for (const std::unique_ptr<SBody>& body : m_Bodies) {
        body->CollItem = nullptr;
        if (body->Gun && m_BulletMgr) body->Gun->OwnerItem = nullptr;
    }
}

void CSceneMgrBody::Detach()
{
    Init({});
    CSceneManager::Detach();
}

void CSceneMgrBody::StartBodies()
{
    if (m_AnimFile) {
        ResolvePhasedClipRefs(m_Spots, m_AnimFile.Get());
        m_AnimFile->CreateCache();
        if (auto* visuals = GetScene() ? GetScene()->GetManager<CSceneMgrCharVis>() : nullptr)
            visuals->SetCinematicLibrary(m_AnimFile.Get());
    }
    // Resetting the seed makes runs repeatable: on the same graph, a new body starts at the same
    // vertex and takes the same turns. The body itself is only created by Simulate.
    m_CurrentRandSeed = InitialRandSeed;
    m_IsRunning = true;
}

void CSceneMgrBody::StopBodies()
{
    m_IsRunning = false;
    while (!m_Bodies.empty()) RemoveBody(*m_Bodies.front());
}

// Needs a graph with at least one vertex, which Simulate checks; otherwise the range for the
// random start vertex would be 0 to -1.
void CSceneMgrBody::SpawnBody()
{
    constexpr u32 kFirstId = 0x0FF00000, kCollKind = 21;
    SBody& body = *m_Bodies.emplace_back(std::make_unique<SBody>());
    body.Id = kFirstId;
    body.Ammo = std::min(MaxAmmo, kMaxAmmoLimit);
    body.LastReachedVertex = GmRandIntSeeded(&m_CurrentRandSeed, 0, s32(m_Graph->GetVertices().size()) - 1);
    if (m_VisParams && GetScene()) {
        body.Toy = new CSceneToyCharacter;
        body.Toy->IsSavedWithScene = false;
        body.Toy->CharVisModelHandle = m_VisParams->ModelHandle;
        body.Toy->CharPhyModel = new CMwRefBuffer;
        if (m_PhyModel) body.Toy->CharPhyModel->Add(m_PhyModel.Get());
        GetScene()->AddObject(*body.Toy);
        if (SCharVisInstance* charVis = body.Toy->GetCharVis()) charVis->State.Id = body.Id;
    }
    if (m_CollZone && m_VisParams) {
        const CPlugCharVisModel& model = *m_VisParams->ModelHandle->Model;
        const auto cylinder = std::make_shared<GmSurfVCylinder>();
        cylinder->Radius = model.VisualVCylinderRadius;
        cylinder->Height = model.VisualVCylinderHeight;
        body.Shape = cylinder;
        body.CollItem =
            m_CollZone->AddItem(cylinder, kCollKind, nullptr, EHmsCollCategory::Continuous, SHmsCollItem::Actor2, {});
    }
    if (m_BulletMgr) {
        body.Gun = &m_BulletMgr->AddGun(body.Id);
        body.Gun->OwnerItem = body.CollItem;
        body.Gun->ModelIndex = u8(BulletModelIndex);
    }
}

// Takes back what SpawnBody registered and then destroys the body, so the reference is invalid
// afterwards. Erasing comes last because the pointers to the gun, item and toy are in the body.
void CSceneMgrBody::RemoveBody(SBody& body)
{
    if (body.Gun && m_BulletMgr) m_BulletMgr->RemoveGun(*body.Gun);
    if (body.CollItem && m_CollZone) m_CollZone->RemoveItem(body.CollItem);
    if (body.Toy) body.Toy->RemoveFromScene();
    std::erase_if(m_Bodies, [&](const auto& each) { return each.get() == &body; });
}

const SPlugAnimPhasedClipRef* CSceneMgrBody::FindSpot(s32 vertex) const
{
    const auto vertices = m_Graph->GetVertices();
    if (size_t(vertex) >= vertices.size()) return nullptr;
    const u32 spotIndex = vertices[size_t(vertex)].SpotIndex;
    return spotIndex < m_Spots.size() ? &m_Spots[spotIndex] : nullptr;
}

// Returns whether a body plays only one clip at the spot of `vertex`, and then walks on. At other spots, it plays three
// clips: one when it comes, one while it stays, and one when it leaves.
bool CSceneMgrBody::HasSingleClip(s32 vertex) const
{
    const SPlugAnimPhasedClipRef* const spot = FindSpot(vertex);
    // Without a usable clip the answer is false. The body then goes through all three phases, but
    // each lasts 0 ms, so Advance passes them at once.
    const bool hasClips = spot && m_AnimFile && spot->ClipIndex < m_AnimFile->PhasedClips.size();
    return hasClips && m_AnimFile->PhasedClips[spot->ClipIndex].Value == 1;
}

void CSceneMgrBody::EnterPhase(SBody& body, SBody::EPhase phase, u32 startTime)
{
    body.Phase = phase;
    body.TimeInPhase = 0;
    body.Clip = kNoAnimIndex;
    // UpdateSim sends 0 as the action time when there is no clip, so a clip that would start at 0
    // starts at 1.
    body.ClipStart = std::max(startTime, 1u);
    // Enter, In and Exit are 0, 1 and 2 and serve as indices into BakedClipIndices. Walking is 3
    // and has no entry, so it gets no spot.
    const SPlugAnimPhasedClipRef* const spot = phase == SBody::Walking ? nullptr : FindSpot(body.LastReachedVertex);
    if (spot && m_AnimFile && spot->ClipIndex < m_AnimFile->PhasedClips.size())
        body.Clip = m_AnimFile->PhasedClips[spot->ClipIndex].BakedClipIndices[phase];
}

static const CPlugBodyPath* FindPath(const CPlugBodyGraph& graph, s32 halfEdge)
{
    const auto halfEdges = graph.GetHalfEdges();
    const s32 edge = size_t(halfEdge) < halfEdges.size() ? halfEdges[size_t(halfEdge)].Edge : -1;
    return size_t(edge) < graph.GetEdgePaths().size() ? graph.GetEdgePaths()[size_t(edge)].Get() : nullptr;
}

// Returns the duration of the phase or the path, in ms.
float CSceneMgrBody::GetDuration(const SBody& body) const
{
    if (body.Phase == SBody::Walking) {
        const CPlugBodyPath* const path = FindPath(*m_Graph, body.HalfEdge);
        return path && !path->GetTimes().empty() ? float(path->GetTimes().back()) : 0;
    }
    if (!m_AnimFile || body.Clip >= m_AnimFile->BakedClips.size()) return 0;
    const SPlugAnimTiming& timing = m_AnimFile->BakedClips[body.Clip].Timing;
    return float(u64(timing.KeyCount) * timing.PeriodMs);
}

// Changes only the phase, the vertex and the half-edge; Advance must call EnterPhase afterwards to
// set the clip and its times. A walking body needs a valid half-edge, which is why Walking is only
// chosen together with one.
bool CSceneMgrBody::ChooseNextPhase(SBody& body)
{
    const auto vertices = m_Graph->GetVertices();
    if (body.Phase == SBody::Walking) {
        const s32 to = m_Graph->GetHalfEdges()[size_t(body.HalfEdge)].To;
        if (size_t(to) >= vertices.size()) return false;
        body.LastReachedVertex = to;
        body.HalfEdge = -1;
        body.Phase = SBody::Enter;
        return true;
    }
    const CPlugBodyGraph::SVertex& vertex = vertices[size_t(body.LastReachedVertex)];
    const bool isLast = body.Phase == SBody::Exit || HasSingleClip(body.LastReachedVertex);
    // At a vertex with no way out, a body with three clips stops at the end of In and does not
    // begin Exit. A body with a single clip stops at the end of that clip.
    if ((isLast || body.Phase == SBody::In) && vertex.HalfEdgeCount == 0) return false;
    if (isLast)
        body.HalfEdge =
            s32(vertex.HalfEdges[size_t(GmRandIntSeeded(&m_CurrentRandSeed, 0, s32(vertex.HalfEdgeCount) - 1))]);
    body.Phase = isLast ? SBody::Walking : SBody::EPhase(body.Phase + 1);
    return true;
}

void CSceneMgrBody::Advance(SBody& body, u32 now, float ms)
{
    // The most phases that one call goes through. Without this limit, the loop would never end if no path or clip has a
    // duration.
    constexpr u32 kMaxPhases = 16;
    for (u32 i = 0; i < kMaxPhases; ++i) {
        const float speed = body.Phase == SBody::Walking ? SpeedCoeff : 1, duration = GetDuration(body);
        if (!(speed > 0)) return;
        body.TimeInPhase += ms * speed;
        if (body.TimeInPhase < duration) return;
        // Converts the excess back to real time for the next phase. At speed 0.5, a body 4990 ms
        // along a path of 5000 ms gets to 5002.5 in a step of 25 ms. The excess of 2.5 gives 5 ms,
        // so the next phase starts 5 ms before `now`.
        ms = std::min((body.TimeInPhase - duration) / speed, ms);
        body.TimeInPhase = duration;
        if (!ChooseNextPhase(body)) return;
        EnterPhase(body, body.Phase, now - u32(ms));
    }
}

void CSceneMgrBody::UpdatePose(SBody& body, float elapsedSeconds) const
{
    SBody::SPose& pose = body.Pose;
    if (body.Phase == SBody::Walking) {
        if (const CPlugBodyPath* path = FindPath(*m_Graph, body.HalfEdge))
            pose.Pos = path->GetPositionAt(u32(body.TimeInPhase),
                                           m_Graph->GetHalfEdges()[size_t(body.HalfEdge)].RunsAgainstPath == 1);
    } else if (const SPlugAnimPhasedClipRef* spot = FindSpot(body.LastReachedVertex)) {
        GmPlanarPose place;
        if (m_AnimFile && body.Clip < m_AnimFile->BakedClips.size()) {
            const GmVec4 root = m_AnimFile->BakedClips[body.Clip].SampleRoot(body.TimeInPhase * 0.001f);
            place = { { root.x, root.y, root.z }, root.w };
        }
        GmPlanarPoseIntegrate(&place, { spot->Position, spot->Yaw });
        pose.Pos = place.Pos;
        pose.Yaw = place.Heading;
    }
    pose.Vel = elapsedSeconds > 0 ? (pose.Pos - body.PrevPose.Pos) / elapsedSeconds : GmVec3();
}

void CSceneMgrBody::Simulate(u32 now, u32 step, std::span<const SBodyTarget> players)
{
    // The signed difference survives a wrap of the u32 clock, and time that runs backwards counts
    // as none: from 1000 to 990 gives -10, and then 0.
    const s32 elapsed = m_LastSimTime == kNever ? 0 : std::max(s32(now - m_LastSimTime), 0);
    if (m_IsRunning && m_Graph && !m_Graph->GetVertices().empty() && m_Bodies.empty()) {
        SpawnBody();
        SBody& body = *m_Bodies.back();
        // A new body is already in the middle of its stay, so the clip of its arrival is skipped.
        // With a single clip there is only Enter to play.
        EnterPhase(body, HasSingleClip(body.LastReachedVertex) ? SBody::Enter : SBody::In, now);
        // The loop below copies Pose to PrevPose. Without a pose set here, the first velocity
        // could be a jump from an unset position.
        UpdatePose(body, 0);
    }
    for (const std::unique_ptr<SBody>& body : m_Bodies) {
        body->PrevPose = body->Pose;
        Advance(*body, now, float(elapsed));
        UpdatePose(*body, float(elapsed) * 0.001f);
        UpdateTarget(*body, now, players);
        UpdateGun(*body, now);
        if (!body->CollItem) continue;
        body->CollItem->PrevLocation = body->CollItem->Location;
        body->CollItem->Location.Transl = body->PrevPose.Pos;
    }
    m_LastSimTime = now;
    m_LastStepMs = step;
}

bool CSceneMgrBody::CanSee(const SBody& body, const SBodyTarget& player) const
{
    const GmVec3 way = player.Pos - body.Pose.Pos, eyes = { 0, EyesHeight, 0 };
    if (!(SquaredLength(way) < SightScope3 * SightScope3)) return false;
    // The ray runs from the body's eyes to the point EyesHeight above the player's position.
    // Without a zone, nothing blocks the view.
    return !m_CollZone || !m_CollZone->FindFirstContact(kSolidScenery, { body.Pose.Pos + eyes, way });
}

void CSceneMgrBody::UpdateTarget(SBody& body, u32 now, std::span<const SBodyTarget> players) const
{
    body.SeesTarget = false;
    const auto see = [&](const SBodyTarget& player) {
        const float distance = Length(player.Pos - body.Pose.Pos);
        body.Target = player;
        body.HasTarget = body.SeesTarget = true;
        body.LastSeenTime = now;
        // With the default scopes, a player at 8 m is in band 1, at 20 m in band 2 and at 30 m in
        // band 3.
        body.DistanceBand = distance < SightScope1 ? 1 : distance < SightScope2 ? 2 : 3;
    };
    // The known target has priority, even if another player is nearer. While it is out of sight,
    // Target keeps the last seen position, and the body goes on aiming there until the memory runs
    // out or it sees someone else.
    if (body.HasTarget) {
        const auto known = std::ranges::find(players, body.Target.Id, &SBodyTarget::Id);
        if (known != players.end() && CanSee(body, *known)) see(*known);
        if (now - body.LastSeenTime > DurationTargetKeptInMemory) body.HasTarget = false;
    }
    if (!body.SeesTarget) {
        const SBodyTarget* nearest = nullptr;
        for (const SBodyTarget& player : players)
            if (CanSee(body, player) &&
                (!nearest || SquaredLength(player.Pos - body.Pose.Pos) < SquaredLength(nearest->Pos - body.Pose.Pos)))
                nearest = &player;
        if (nearest) see(*nearest);
    }
    const GmVec3 way = body.HasTarget ? body.Target.Pos - body.Pose.Pos : body.Pose.Vel;
    if (!(SquaredLength(way) > 1e-10f)) return;
    // a body that neither has a target nor walks looks where its clip turns it
    if (!body.HasTarget && body.Phase != SBody::Walking) return;
    body.Pose.Yaw = std::atan2(way.x, way.z);
    body.Pose.Pitch = std::atan2(-way.y, std::hypot(way.x, way.z));
}

void CSceneMgrBody::UpdateGun(SBody& body, u32 now)
{
    constexpr u32 kFireEvent = 10;
    if (!body.Gun || !m_BulletMgr) return;
    SSceneGun& gun = *body.Gun;
    gun.Location = { GmMat3().RotateX(body.Pose.Pitch).RotateY(body.Pose.Yaw),
                     body.Pose.Pos + GmVec3{ 0, EyesHeight, 0 } };
    gun.Velocity = body.Pose.Vel;
    const u32 sinceShot = now - gun.LastShotTime;
    if (sinceShot > ReloadDelay && body.Ammo < std::min(MaxAmmo, kMaxAmmoLimit)) ++body.Ammo;
    // The band is also the number of rounds needed to fire: three for a far target, but only one
    // for a near target.
    const bool wantsToFire =
        body.SeesTarget && sinceShot > ShotDelay && body.Ammo > 0 && body.DistanceBand <= body.Ammo;
    // Only the change from released to held is a shot. Since LastShotTime becomes `now`, the next
    // call releases the trigger if the step is not longer than ShotDelay, and a later call can
    // fire again.
    if (wantsToFire && !gun.IsTriggerHeld) {
        --body.Ammo;
        gun.LastShotTime = now;
        if (auto* visuals = GetScene() ? GetScene()->GetManager<CSceneMgrCharVis>() : nullptr)
            visuals->PostEvent(
                { .Type = kFireEvent, .Time = now, .Id = body.Id, .SurfaceOrWeapon = u8(BulletModelIndex) });
    }
    gun.IsTriggerHeld = wantsToFire;
}

void CSceneMgrBody::UpdateSim()
{
    const u32 now = GetScene()->GetTime();
    // If 10 ms have passed since a step of 25 ms, the weight is 0.4. The clamp keeps the character
    // from running ahead of the last simulated pose.
    const float weight = m_LastStepMs ? ClampReal(float(s32(now - m_LastSimTime)) / float(m_LastStepMs), 0, 1) : 1;
    for (const std::unique_ptr<SBody>& body : m_Bodies) {
        SCharVisInstance* const charVis = body->Toy ? body->Toy->GetCharVis() : nullptr;
        if (!charVis) continue;
        const SBody::SPose &before = body->PrevPose, &after = body->Pose;
        SSceneCharVisState& state = charVis->State;
        state.Pos = before.Pos + (after.Pos - before.Pos) * weight;
        state.Vel = before.Vel + (after.Vel - before.Vel) * weight;
        // Yaw can jump between pi and -pi, where a plain blend would turn the body the long way
        // round.
        state.Yaw = AngleLerp(before.Yaw, after.Yaw, weight);
        state.Pitch = AngleLerp(before.Pitch, after.Pitch, weight);
        const bool hasClip = body->Clip != kNoAnimIndex;
        // The lowest byte holds the bullet model index plus 1, and the 16 bits above it hold the
        // clip: index 1 and clip 3 give 0x302. Clip 0 leaves the same bits as no clip; only
        // ActionTime, which is above 0 for a clip, tells them apart.
        state.WeaponInfo = ((BulletModelIndex + 1) & 0xFF) | (hasClip ? (body->Clip & 0xFFFF) << 8 : 0);
        state.ActionTime = hasClip ? body->ClipStart : 0;
    }
}
