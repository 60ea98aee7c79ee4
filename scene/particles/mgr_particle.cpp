/*
 * Owns the particle groups, emitters, beams and shields of a scene and moves them on in each
 * frame. Each acquired sub-model has one group, which emitters link to and which is destroyed once
 * nobody uses it. UpdateVis refreshes the zone, the views and the renderer's list of kinds, and
 * then calls Update, in which the groups first spawn and then update their particles. A destroyed
 * emitter that particles still follow waits in m_EndingEmitters until its KeepUntil has passed. If
 * the time goes backwards, all particles are removed before anything new is emitted.
 */
#include "scene/particles/mgr_particle.h"

#include "core/gm/gm_random.h"
#include "hms/item.h"
#include "hms/particle_node.h"
#include "hms/zone.h"
#include "plug/shading/shader.h"
#include "scene/particles/group_kinds.h"
#include "scene/particles/vortex_groups.h"
#include "scene/scene.h"

#include <algorithm>

using CSubModel = CPlugParticleEmitterSubModel;

MW_CLASS_TABLE(CSceneMgrParticle) = {
    .ClassId = 0x0A04A000,
    .Factory = MwNew<CSceneMgrParticle>,
    .Members = { NODE(ItemParticles, CHmsItem) },
    .Chunks = { { 0x000, kSaved } },
};

// Does not reset KeepUntil, because particles may still follow the emitter.
void SSceneParticleEmitter::Reset()
{
    // Only the base part is replaced by defaults. The emitter's own members keep their values, so
    // the links below are still there to be reset.
    static_cast<SSceneParticleEmitterState&>(*this) = {};
    StartTime = kNoTime;
    for (SSceneParticleLink* link : Links) link->Group.ResetLink(*link);
}

CSceneMgrParticle::CSceneMgrParticle() = default;
CSceneMgrParticle::~CSceneMgrParticle() { Clear(); }

void CSceneMgrParticle::Attach(CScene& scene)
{
    CSceneManager::Attach(scene);
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    // The tree starts hidden. Update shows it once there is something to draw.
    tree->Flags.IsVisible = tree->Flags.TestBBoxVisibility = false;
    ItemParticles = new CHmsItem;
    ItemParticles->SetSolid(new CPlugSolid);
    ItemParticles->GetSolid()->SetTree(tree.Get());
    // Must come last, because SetZone adds ItemParticles to the zone.
    SetZone(scene.GetDefaultZone());
}

void CSceneMgrParticle::SetZone(CHmsZone* zone)
{
    // UpdateVis calls this in each frame, so an unchanged zone must cost nothing. Otherwise the
    // item moves from the old zone to the new one, and the groups follow.
    if (zone == m_Zone.Get()) return;
    if (CHmsZone* former = m_Zone.Get()) former->RemoveItem(*ItemParticles);
    m_Zone = zone;
    if (zone) zone->AddItem(*ItemParticles, {});
    for (const auto& group : m_Groups) group->SetZone(zone);
}

void CSceneMgrParticle::Clear()
{
    // Emitters that have not been destroyed stay in the map, because their owners may still give
    // them back. Their links would point into groups that are destroyed below, so they are
    // dropped. Without a KeepUntil, a later DestroyEmitterInstance erases the emitter at once
    // instead of letting it wait for particles.
    for (const auto& [key, emitter] : m_Emitters) {
        emitter->Links.clear();
        emitter->KeepUntil = kNoTime;
    }
    for (SSceneParticleEmitter* emitter : std::exchange(m_EndingEmitters, {})) m_Emitters.erase(emitter);
    m_GroupsByModel.clear();
    m_Groups.clear();
    m_Beams.Clear();
    m_Shields.Clear();
    // Must come before m_ImpactUses is emptied, because SetDecals2d goes through that list to
    // release the decal kinds.
    SetDecals2d(nullptr);
    m_ImpactUses.clear();
    // Clear can run twice, from Detach and from the destructor, and the second time there is no
    // item.
    if (ItemParticles) SetZone(nullptr);
    ItemParticles = nullptr;
}

SSceneParticleGroup* CSceneMgrParticle::FindGroup(const CSubModel& subModel) const
{
    const auto found = m_GroupsByModel.find(&subModel);
    return found == m_GroupsByModel.end() ? nullptr : found->second;
}

SSceneParticleGroup* CSceneMgrParticle::FindOrCreateGroup(CSubModel& subModel)
{
    if (SSceneParticleGroup* group = FindGroup(subModel)) return group;
    // Before Attach and after Clear there is no item to hold the group's tree, so no group is
    // created.
    if (!ItemParticles) return nullptr;
    // The groups share one budget for the scene. A new group is offered what the existing ones
    // leave, so the order in which models are acquired can matter.
    u32 remainingBudget = SSceneParticleGroup::kMaxParticlesPerScene;
    for (const auto& group : m_Groups) remainingBudget -= group->GetParticleBudget();
    std::unique_ptr<SSceneParticleGroup> group = SSceneParticleGroup::Create(subModel, m_Seed, remainingBudget);
    if (!group) return nullptr;
    group->SetZone(m_Zone.Get());
    if (CPlugTree* tree = group->GetTree()) ItemParticles->GetTree()->AddChild(tree);
    m_GroupsByModel[&subModel] = group.get();
    return m_Groups.emplace_back(std::move(group)).get();
}

// Removes the group if nobody uses it. The last group takes its place in the list, and so in the order in which the
// groups emit.
void CSceneMgrParticle::DestroyUnusedGroup(SSceneParticleGroup& group)
{
    if (group.IsUsed()) return;
    // The map entry goes first, because its key is taken from the group, which pop_back destroys.
    m_GroupsByModel.erase(&group.GetModel());
    const auto place = std::ranges::find(m_Groups, &group, &std::unique_ptr<SSceneParticleGroup>::get);
    std::swap(*place, m_Groups.back());
    m_Groups.pop_back();
}

void CSceneMgrParticle::AcquireModelGroups(const CPlugParticleEmitterModel& model)
{
    for (const CMwNodRef<CSubModel>& subModel : model.ParticleEmitterSubModels)
        if (SSceneParticleGroup* group = subModel ? FindOrCreateGroup(*subModel) : nullptr) ++group->AcquireCount;
}

void CSceneMgrParticle::ReleaseModelGroups(const CPlugParticleEmitterModel& model)
{
    for (const CMwNodRef<CSubModel>& subModel : model.ParticleEmitterSubModels)
        if (SSceneParticleGroup* group = subModel ? FindGroup(*subModel) : nullptr) {
            // The count stops at zero, so that a release without a matching acquisition does not
            // wrap around and keep the group forever.
            if (group->AcquireCount) --group->AcquireCount;
            DestroyUnusedGroup(*group);
        }
}

SSceneParticleEmitter& CSceneMgrParticle::CreateEmitterInstance(CPlugParticleEmitterModel& model)
{
    auto emitter = std::make_shared<SSceneParticleEmitter>(model);
    // The reference is taken before the pointer moves into the map, because `emitter` is empty
    // afterwards.
    SSceneParticleEmitter& created = *emitter;
    created.Seed = u32(GmRandIntSeeded(&m_Seed, 0, 10000));
    m_Emitters[&created] = std::move(emitter);
    LinkEmitter(created);
    return created;
}

void CSceneMgrParticle::LinkEmitter(SSceneParticleEmitter& emitter)
{
    // Sub-models without a group are skipped, and so are those beyond kMaxLinks. Groups created
    // later are not joined, because links are only made here.
    for (const CMwNodRef<CSubModel>& subModel : emitter.Model->ParticleEmitterSubModels)
        if (SSceneParticleGroup* group = subModel ? FindGroup(*subModel) : nullptr;
            group && emitter.Links.size() < SSceneParticleEmitter::kMaxLinks)
            emitter.Links.push_back(&group->AddLink(emitter));
}

void CSceneMgrParticle::UnlinkEmitter(SSceneParticleEmitter& emitter)
{
    // The order counts. The chain is updated while its link still exists, then the link is
    // removed, and only then can the group turn out to be unused. `group` is fetched first,
    // because the link must not be read after RemoveLink.
    for (SSceneParticleLink* link : std::exchange(emitter.Links, {})) {
        SSceneParticleGroup& group = link->Group;
        group.UpdateLinkChain(*link, m_LastTime);
        group.RemoveLink(*link);
        DestroyUnusedGroup(group);
    }
}

void CSceneMgrParticle::DestroyEmitterInstance(SSceneParticleEmitter& emitter)
{
    const auto found = m_Emitters.find(&emitter);
    // The search comes first, so an emitter that is not in the map is never read. One that is
    // already ending is left alone, which keeps it from entering the list twice.
    if (found == m_Emitters.end() || emitter.IsEnding) return;
    UnlinkEmitter(emitter);
    // A KeepUntil other than kNoTime means that particles still follow the emitter.
    // FreeEndingEmitters then erases it later.
    emitter.IsEnding = emitter.KeepUntil != kNoTime;
    if (emitter.IsEnding)
        m_EndingEmitters.push_back(&emitter);
    else
        m_Emitters.erase(found);
}

std::shared_ptr<SMotionEmission> CSceneMgrParticle::CreateEmitter(CPlugParticleEmitterModel& model)
{
    AcquireModelGroups(model);
    SSceneParticleEmitter& emitter = CreateEmitterInstance(model);
    emitter.SetActive(true, GetScene() ? GetScene()->GetTime() : m_LastTime);
    return m_Emitters[&emitter];
}

void CSceneMgrParticle::DestroyEmitter(SMotionEmission& emission)
{
    auto& emitter = static_cast<SSceneParticleEmitter&>(emission);
    if (!m_Emitters.contains(&emitter)) return;
    // DestroyEmitterInstance may free the emitter, so the model is held here for the release that
    // follows.
    const CMwNodRef<CPlugParticleEmitterModel> model = emitter.Model;
    DestroyEmitterInstance(emitter);
    ReleaseModelGroups(*model);
}

void CSceneMgrParticle::SpawnEmitter(SSceneParticleEmitter& emitter, u32 time)
{
    for (SSceneParticleLink* link : emitter.Links) {
        const CSubModel& model = link->Group.GetModel();
        const CSubModel::EKind kind = model.ParticleEmitterSubModel;
        if (model.IsActive && kind != CSubModel::EKind::OneParticle && kind != CSubModel::EKind::Gpu &&
            model.SpawnCond != CSubModel::ESpawnCond::None)
            link->Group.SpawnLink(*link, time, m_LastTime);
    }
}

void CSceneMgrParticle::UpdateEmitterChains(SSceneParticleEmitter& emitter, u32 time)
{
    for (SSceneParticleLink* link : emitter.Links) link->Group.UpdateLinkChain(*link, time);
}

void CSceneMgrParticle::EmitModel(const CPlugParticleEmitterModel& model, u32 time,
                                  const SSceneParticleEmitterState& state)
{
    for (const CMwNodRef<CSubModel>& subModel : model.ParticleEmitterSubModels)
        if (SSceneParticleGroup* group = subModel ? FindGroup(*subModel) : nullptr) group->EmitBurst(time, state);
}

void CSceneMgrParticle::EmitModelAt(const CPlugParticleEmitterModel& model, u32 time, const GmVec3& position)
{
    SSceneParticleEmitterState state;
    state.Loc.Transl = position;
    EmitModel(model, time, state);
}

void CSceneMgrParticle::ShatterMesh(const CPlugParticleEmitterModel& model, u32 time,
                                    const SSceneParticleGroup::SShatteredMesh& mesh,
                                    const SSceneParticleEmitterState& state)
{
    for (const CMwNodRef<CSubModel>& subModel : model.ParticleEmitterSubModels)
        if (SSceneParticleGroup* group = subModel ? FindGroup(*subModel) : nullptr) group->Shatter(time, mesh, state);
}

void CSceneMgrParticle::AddBeamModel(CPlugBeamEmitterModel& model)
{
    if (ItemParticles) m_Beams.Acquire(model, *ItemParticles->GetTree());
}

void CSceneMgrParticle::AddShieldModel(CPlugShieldEmitterModel& model)
{
    if (ItemParticles) m_Shields.Acquire(model, *ItemParticles->GetTree());
}

void CSceneMgrParticle::UpdateVis()
{
    // The zone comes first, because the renderer's node is found through it. The views and slots
    // must be ready before Update, which hands the views on to the groups. The node is updated
    // last, after the groups have spawned.
    SetZone(GetScene()->GetDefaultZone());
    m_Views.clear();
    for (const SSceneCameraView& view : GetScene()->GetCameraViews()) m_Views.push_back(view.Lod);
    UpdateGpuModels();
    Update(GetScene()->GetTime());
    if (CHmsParticleNode* node = GetGpuSystem()) node->Update(GetScene()->GetTime(), GetScene()->GetPeriod());
}

void CSceneMgrParticle::Update(u32 time)
{
    // without groups there are no particles, so the destroyed emitters that were kept for their particles can go
    if (m_Groups.empty()) FreeEndingEmitters(kNoTime);
    // After Clear all three are empty, so the code below can rely on ItemParticles.
    if (m_Groups.empty() && m_Beams.Get().empty() && m_Shields.Get().empty()) return;
    if (time < m_LastTime) OnTimeReset(time);
    const u32 previousTime = std::exchange(m_LastTime, time);
    for (const auto& group : m_Groups)
        if (auto* gpu = dynamic_cast<SSceneParticleGpu*>(group.get())) gpu->Views = m_Views;
    // After the clock was set back, the previous time lies in the future. If it was 5000 and the
    // time is now 200, the span starts and ends at 200 and is empty.
    for (const auto& group : m_Groups) group->Spawn(time, std::min(previousTime, time));
    // In ms. Each call of MoveVortexGroupsOneStep moves the smoke by 25 ms. With motion blur, many frames are drawn for
    // each frame of a video, and smoke that moved in all of them would be much too fast.
    constexpr u32 kShortest = 5;
    // Updates at 0, 2, 4 and 6 ms move the smoke at 0 and 6 only. If the clock was set back, the
    // unsigned difference wraps to a huge number, so the smoke moves at once.
    if (!m_LastVortexTime || time - *m_LastVortexTime >= kShortest) {
        MoveVortexGroupsOneStep(m_Groups, time);
        m_LastVortexTime = time;
    }
    u32 shownGroupCount = 0;
    for (const auto& group : m_Groups) shownGroupCount += group->Update(time);
    FreeEndingEmitters(time);
    for (const auto& group : m_Beams.Get()) group->Update(time, m_Views);
    for (const auto& group : m_Shields.Get()) group->Update(time);
    const bool hasShapes = !m_Beams.Get().empty() || !m_Shields.Get().empty();
    ItemParticles->GetTree()->Flags.IsVisible = shownGroupCount > 0 || hasShapes;
}

void CSceneMgrParticle::FreeEndingEmitters(u32 time)
{
    // The erasure from the map is part of the condition. It only runs for emitters whose time has
    // passed, and returns 1, which removes the pointer from the list too. With kNoTime as the
    // time, all of them go.
    std::erase_if(m_EndingEmitters, [this, time](const SSceneParticleEmitter* emitter) {
        return emitter->KeepUntil <= time && m_Emitters.erase(emitter);
    });
}

// Removes all particles and impact decals, because the clock was set back, for example by a replay that starts again.
// Active emitters stay active.
void CSceneMgrParticle::OnTimeReset(u32 time)
{
    for (const auto& [key, emitter] : m_Emitters) {
        // An emitter must not have started later than just after the new time. At a time of 200, a
        // start of 5000 becomes 201, while a start of 100 stays.
        if (emitter->StartTime != kNoTime) emitter->StartTime = std::min(emitter->StartTime, time + 1);
        emitter->KeepUntil = kNoTime;
    }
    for (const auto& group : m_Groups) group->Reset();
    // Records the adjusted start as one that has already had its burst, so that an event from
    // before the reset does not burst again. The first loop must have run, because it adjusts
    // StartTime.
    for (const auto& [key, emitter] : m_Emitters)
        if (emitter->EmitsBurstPerEvent)
            for (SSceneParticleLink* link : emitter->Links) link->LastBurstEmitterStart = emitter->StartTime;
    if (CHmsMgrVisDynaDecal2d* decals = m_Decals2d.Get()) decals->ResetCells();
    if (CHmsParticleNode* node = GetGpuSystem()) node->ClearPending();
    for (SSceneParticleEmitter* emitter : std::exchange(m_EndingEmitters, {})) m_Emitters.erase(emitter);
}

CHmsParticleNode* CSceneMgrParticle::GetGpuSystem() const { return m_Zone ? m_Zone->GetParticleNode() : nullptr; }

void CSceneMgrParticle::AttachGpuSystem(CHmsParticleNode* node)
{
    if (m_Zone && node && !m_Zone->GetParticleNode()) m_Zone->SetParticleNode(node);
}

void CSceneMgrParticle::DetachGpuSystem()
{
    // Holds the node, because the zone may have the last reference to it and gives that up before
    // Clear is called.
    const CMwNodRef<CHmsParticleNode> node = GetGpuSystem();
    if (!node) return;
    m_Zone->SetParticleNode(nullptr);
    node->Clear();
    // Without their slots, the groups count as changed once another node is attached, so
    // UpdateGpuModels sends it the list.
    for (const auto& group : m_Groups)
        if (auto* gpu = dynamic_cast<SSceneParticleGpu*>(group.get())) gpu->Slot = SSceneParticleGpu::kNoSlot;
}

bool CSceneMgrParticle::UpdateGpuModels()
{
    CHmsParticleNode* const node = GetGpuSystem();
    if (!node || node->AreSlotsLocked()) return false;
    std::vector<SHmsParticleSlot> slots;
    bool isChanged = false;
    for (const auto& group : m_Groups) {
        auto* const gpu = dynamic_cast<SSceneParticleGpu*>(group.get());
        if (!gpu) continue;
        const CSubModel& model = gpu->GetModel();
        const bool isDrawn = model.GpuSpawn && model.GpuModel && model.GpuModel->Params.Bitmap;
        // Slots are numbered without gaps, in the order of the groups. If the second of three
        // groups is not drawn, the others get 0 and 1. A group that is destroyed can therefore
        // change the slots of others.
        const u32 slot = isDrawn ? u32(slots.size()) : SSceneParticleGpu::kNoSlot;
        isChanged |= std::exchange(gpu->Slot, slot) != slot;
        if (isDrawn) slots.push_back({ model.GpuModel->Params, model.GpuSpawn->Params });
    }
    // The lists are compared as well, because parameters can change while the slots stay the same,
    // and a new node may have a different list.
    if (!isChanged && slots == node->GetSlots()) return false;
    *node->LockSlots() = std::move(slots);
    node->UnlockSlots();
    return true;
}
