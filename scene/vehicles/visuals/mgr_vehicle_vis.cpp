/*
 * Owns the visuals of the cars in a scene and hands each stage of a frame on to all of them:
 * physics fills their states, Update advances them, and UpdateVis puts the result on their items.
 * The bodies of parts live in the zones of the scene's physics, which can change or end. The
 * manager therefore watches both zones, compares them with the scene's before it works with the
 * vehicles' physics, and has the vehicles remove their bodies when a zone goes.
 */
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"

#include "hms/mgr_vis_dyna.h"
#include "hms/zone.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"

// clang-format off
// A setting of all scenes.
#define SHARED(name, ...) ROW(name, ParamKind<decltype(s_##name)>, TYPE_COLUMNS(decltype(s_##name)), __VA_ARGS__ __VA_OPT__(,) \
    .Get = {[](CMwNod&, SMwParamValue& out) { out.Ptr = &s_##name; }, ParamKind<decltype(s_##name)>}, \
    .Set = {[](CMwNod&, const void* value) { s_##name = *static_cast<const decltype(s_##name)*>(value); }, \
            ParamKind<decltype(s_##name)>})

// The SHARED rows are static: setting one through any manager changes it for every scene. The
// FIELD_AS rows reach into Parts of one manager.
MW_CLASS_TABLE(CSceneMgrVehicleVis) = {
    .ClassId = 0x0A037000,
    .Factory = MwNew<CSceneMgrVehicleVis>,
    .Members = {
        FIELD(IsUpdateAsync),
        SHARED(ReplayStateType),
        SHARED(ReplayBlendVal, .Min = 0, .Max = 1),
        SHARED(Extrapolation),
        SHARED(BlendExtrapolateMs_Test),
        SHARED(HermiteInterp),
        FIELD_AS(DetachedPartImpulseCoef, Parts.CarPushCoef),
        FIELD_AS(RigidPartFluidFrictionLinear, Parts.FrictionLinear),
        FIELD_AS(RigidPartFluidFrictionAngular, Parts.FrictionAngular),
        FIELD_AS(RigidPartRandLinearVel, Parts.RandLinearVel),
        FIELD_AS(RigidPartRandAngularVel, Parts.RandAngularVel),
    },
};
// clang-format on

CSceneMgrVehicleVis::~CSceneMgrVehicleVis() = default;

CHmsMgrVisDyna* CSceneMgrVehicleVis::GetVisDyna() const
{
    CHmsZone* const zone = GetScene() ? GetScene()->GetDefaultZone() : nullptr;
    return zone ? &zone->GetMgrVisDyna() : nullptr;
}

void CSceneMgrVehicleVis::Detach()
{
    m_Vehicles.clear();
    CSceneManager::Detach();
}

// The manager owns the vehicle; the returned pointer stays valid when the list grows, as the list
// holds pointers. Zones are adopted first, so that the vehicle's constructor can already get the
// current ones.
SVehicleVis* CSceneMgrVehicleVis::AddVehicle(const SVehicleVisDesc& desc)
{
    AdoptPhysicsZones();
    SVehicleVis& vehicle = *m_Vehicles.emplace_back(std::make_unique<SVehicleVis>(*this, desc));
    vehicle.LiveIndex = u32(m_Vehicles.size() - 1);
    return &vehicle;
}

void CSceneMgrVehicleVis::RemoveVehicle(SVehicleVis*& vehicle)
{
    if (!vehicle) return;
    // Clears the caller's pointer and takes the index in one step. With four vehicles, removing
    // index 1 moves vehicle 3 there and sets its LiveIndex to 1, so indices stay equal to places
    // in the list.
    const u32 index = std::exchange(vehicle, nullptr)->LiveIndex;
    std::swap(m_Vehicles[index], m_Vehicles.back());
    m_Vehicles[index]->LiveIndex = index;
    m_Vehicles.pop_back();
}

void CSceneMgrVehicleVis::AdoptPhysicsZones()
{
    const CScenePhy* const physics = GetScene() ? GetScene()->ScenePhy.Get() : nullptr;
    CHmsCollZone* const collZone = physics ? physics->MgrCollision.Get() : nullptr;
    CHmsDynaZone* const dynaZone = physics ? physics->MgrDynamics.Get() : nullptr;
    if (collZone == m_CollZone.Get() && dynaZone == m_DynaZone.Get()) return;
    // This must come before the watches change, because it removes the bodies from the zones they
    // still point to.
    OnZoneEnds(nullptr);
    m_CollZone.SetNod(collZone);
    m_DynaZone.SetNod(dynaZone);
}

void CSceneMgrVehicleVis::OnZoneEnds(CMwNod*)
{
    for (const auto& vehicle : m_Vehicles) vehicle->RemovePartBodies(m_CollZone.Get(), m_DynaZone.Get());
}

void CSceneMgrVehicleVis::UpdateSim()
{
    AdoptPhysicsZones();
    // If IsUpdateAsync is false, the vehicles advance only when Update is called from elsewhere.
    if (IsUpdateAsync) Update(GetScene()->GetTime(), GetScene()->GetPeriod());
}

void CSceneMgrVehicleVis::Update(u32 now, float dt)
{
    for (const auto& vehicle : m_Vehicles) vehicle->Update(now, dt);
}

void CSceneMgrVehicleVis::UpdateFromPhysics(u32 now, float dt)
{
    AdoptPhysicsZones();
    for (const auto& vehicle : m_Vehicles) vehicle->FillFromPhysics(now, dt);
}

void CSceneMgrVehicleVis::UpdateVis()
{
    for (const auto& vehicle : m_Vehicles) vehicle->ApplyDisplayToItem();
}

void CSceneMgrVehicleVis::AddModelHandle(const CSceneVehicleVisModelHandle& handle)
{
    CPlugSolid2Model* const solid = handle.GetModel()->InstanceQuality.Solid.Get();
    if (CHmsMgrVisDyna* visDyna = GetVisDyna(); visDyna && solid) visDyna->AddModel(*solid);
}

void CSceneMgrVehicleVis::RemoveModelHandle(const CSceneVehicleVisModelHandle& handle)
{
    const CPlugSolid2Model* const solid = handle.GetModel()->InstanceQuality.Solid.Get();
    CHmsMgrVisDyna* const visDyna = GetVisDyna();
    if (!visDyna || !solid) return;
    visDyna->ReleaseModel(*solid);
    // Comes after the release, so that a model just given up can be dropped in the same call.
    visDyna->ReleaseUnusedModels();
}
