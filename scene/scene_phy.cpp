/*
 * Owns the physics managers of a scene and advances them by one step at a time. CreateManagers
 * builds the set, and CreateManager can later replace the collision, character or bullet manager
 * on its own. The collision zone is the link between them: making it also initialises the dynamics
 * and vehicle managers. Step runs the simulation first and then lets the visual managers of the
 * scene take over the results.
 */
#include "scene/scene_phy.h"

#include "core/class_registry.h"
#include "hms/physics/coll_zone.h"
#include "hms/physics/dyna_zone.h"
#include "plug/anim/anim_file.h"
#include "scene/scene.h"
#include "scene/vehicles/physics/mgr_vehicle_phy.h"
#include "scene/vehicles/traffic/mgr_traffic_vis.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"

// clang-format off
MW_CLASS_TABLE(CScenePhy) = {
    .ClassId = 0x0A073000,
    .Members = {
        NODE(MgrCollision, CHmsCollZone, .Access = kRead),
        NODE(MgrCharPhy, CSceneMgrCharPhy, .Access = kRead),
        NODE(MgrVehiclePhy, CSceneMgrVehiclePhy, .Access = kRead),
        NODE(MgrBulletPhy, CSceneMgrBulletPhy, .Access = kRead),
        NODE(MgrTrafficPhy, CSceneMgrTrafficPhy, .Access = kRead),
        NODE(MgrDynamics, CHmsDynaZone, .Access = kRead),
    },
};
// clang-format on

CScenePhy::CScenePhy() : AnimFile(new CPlugAnimFile) {}
CScenePhy::~CScenePhy() = default;

void CScenePhy::CreateManagers()
{
    // These two must exist before the loop makes the collision zone, because CreateManager
    // initialises them only at that moment and skips them if they are null.
    MgrVehiclePhy = new CSceneMgrVehiclePhy;
    MgrDynamics = new CHmsDynaZone;
    for (u32 classId : { ClassIdOf<CHmsCollZone>, ClassIdOf<CSceneMgrCharPhy>, ClassIdOf<CSceneMgrBulletPhy> })
        CreateManager(classId);
}

void CScenePhy::CreateManager(u32 classId)
{
    // An existing manager of the class is replaced and not kept. Other class ids than the three
    // handled here have no effect.
    DeleteManager(classId);
    if (classId == ClassIdOf<CHmsCollZone>) {
        MgrCollision = new CHmsCollZone;
        MgrCollision->Init(9000, 9000, 256);
        if (MgrDynamics) MgrDynamics->Init(*MgrCollision, 10);
        // The vehicles need both the collision zone and the dynamics, so without MgrDynamics
        // neither is initialised. A new collision zone initialises both again with that zone.
        if (MgrDynamics && MgrVehiclePhy) MgrVehiclePhy->Init(*MgrCollision, *MgrDynamics);
    } else if (classId == ClassIdOf<CSceneMgrCharPhy>)
        MgrCharPhy.SetNod(CreateNodByClassId(classId));
    else if (classId == ClassIdOf<CSceneMgrBulletPhy>)
        MgrBulletPhy.SetNod(CreateNodByClassId(classId));
}

void CScenePhy::DeleteManager(u32 classId)
{
    if (classId == ClassIdOf<CHmsCollZone>) MgrCollision = nullptr;
    if (classId == ClassIdOf<CSceneMgrCharPhy>) MgrCharPhy.SetNod(nullptr);
    if (classId == ClassIdOf<CSceneMgrBulletPhy>) MgrBulletPhy.SetNod(nullptr);
}

void CScenePhy::Step(const CScene& scene, u32 timeMs, float period)
{
    if (MgrTrafficPhy) MgrTrafficPhy->Step(period);
    if (MgrCollision) MgrCollision->UpdateDiscrete();
    if (MgrDynamics) MgrDynamics->Step(timeMs, period);
    // Snapshots need both sides, the visual manager in the scene and the physics here. They are
    // taken after the traffic has moved in this step.
    if (auto* traffic = scene.GetManager<CSceneMgrTrafficVis>(); traffic && MgrTrafficPhy)
        traffic->TakeSnapshots(timeMs, period, *MgrTrafficPhy);
    // This comes last, so that the vehicles are updated from the state after the dynamics step.
    if (auto* vehicles = scene.GetManager<CSceneMgrVehicleVis>()) vehicles->UpdateFromPhysics(timeMs, period);
}
