/*
 * Gives a scene a simulation of the map's traffic, runs it and takes it out again. The simulation
 * hangs on the scene's physics, so nothing is stored here: the functions that get only the scene
 * find it through GetTraffic, and do nothing if it is null. SetupTrafficPreview therefore has to
 * succeed before the others have an effect. StartTraffic and ShapeLanes both set up the lanes, but
 * only StartTraffic provides a car and lets the traffic stay. The visuals are a separate manager,
 * which is absent on a dedicated server.
 */
#include "game/map_editor/traffic/traffic_preview.h"

#include "game/application/ctn_app.h"
#include "game/current_game.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/mobils/skinned_mobils.h"
#include "game/mobils/skins.h"
#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/physics/mgr_vehicle_phy.h"
#include "scene/vehicles/traffic/mgr_traffic_vis.h"

static CScenePhy* GetPhysics(const CGameScene& scene)
{
    return scene.GetScene() ? scene.GetScene()->ScenePhy.Get() : nullptr;
}

CSceneMgrTrafficPhy* GetTraffic(const CGameScene& scene)
{
    const CScenePhy* const physics = GetPhysics(scene);
    return physics ? physics->MgrTrafficPhy.Get() : nullptr;
}

bool SetupTrafficPreview(CGameScene& scene, const CGameCtnChallenge& map)
{
    CScenePhy* const physics = GetPhysics(scene);
    // Everything is checked before anything is created, so a result of false leaves the scene
    // unchanged.
    if (!physics || !physics->MgrCollision || !physics->MgrVehiclePhy || !map.Grid) return false;
    if (!CurrentGame().IsDedicatedServer) scene.GetScene()->CreateManager(ClassIdOf<CSceneMgrTrafficVis>);
    physics->MgrTrafficPhy = new CSceneMgrTrafficPhy;
    physics->MgrTrafficPhy->Init(*physics->MgrVehiclePhy, *physics->MgrCollision, map.Traffic.Graph.Get(),
                                 map.Grid->GetCellGeometry().SquareHeight);
    return true;
}

void TeardownTrafficPreview(CGameScene& scene, CGameCtnApp& app)
{
    if (!GetTraffic(scene)) return;
    // The simulation goes last, because the steps before it still need it: the visuals are told
    // that the cars are gone, and the model of the car is taken out of it.
    StopTraffic(scene);
    ReleaseTrafficCar(app, *GetTraffic(scene));
    scene.GetScene()->DeleteManager(ClassIdOf<CSceneMgrTrafficVis>);
    GetPhysics(scene)->MgrTrafficPhy = nullptr;
}

void EnsureTrafficCar(CGameScene& scene, CGameCtnApp& app, CSceneMgrTrafficPhy& traffic)
{
    const CGameCtnChallenge* const map = app.GetChallenge();
    // A model that exists is kept even if the map's vehicle is another one by now. Only
    // ReleaseTrafficCar makes room for a new one.
    if (traffic.VehiclePhyModel || !map) return;
    const CMwNodRef<CSceneMobil> car = app.MobilFactory->CreateVehicleFromMobilDesc(
        { .Identifier = map->GetEffectiveVehicle(), .Usage = kMobilOfOther }, scene);
    traffic.VehiclePhyModel = NodAs<CSceneVehicleCar>(car.Get());
}

void ReleaseTrafficCar(CGameCtnApp& app, CSceneMgrTrafficPhy& traffic)
{
    // The field is emptied first, while `car` keeps the vehicle alive until it is unregistered. A
    // second call finds no car and does nothing.
    if (const CMwNodRef<CSceneVehicleCar> car = std::exchange(traffic.VehiclePhyModel, {}))
        app.MobilFactory->UnregisterSkinnedMobil(*car);
}

void ShapeLanes(CGameScene& scene)
{
    if (CSceneMgrTrafficPhy* const traffic = GetTraffic(scene)) traffic->Setup();
    // Comes after Setup, so that no cars stay on the new lanes.
    StopTraffic(scene);
}

void StartTraffic(CGameScene& scene, CGameCtnApp& app)
{
    CSceneMgrTrafficPhy* const traffic = GetTraffic(scene);
    if (!traffic) return;
    StopTraffic(scene);
    // The collision data has to match the present ground before Setup runs, and the model of the
    // car has to be there, too.
    scene.GetMgrCollision()->UpdateAll();
    EnsureTrafficCar(scene, app, *traffic);
    traffic->Setup();
}

void StopTraffic(CGameScene& scene)
{
    CSceneMgrTrafficPhy* const traffic = GetTraffic(scene);
    if (!traffic) return;
    traffic->RemoveAllElements();
    // The visuals keep their own snapshots, so they need a new one after the removal. Without it
    // they would still hold the removed cars.
    if (auto* const visuals = scene.GetScene()->GetManager<CSceneMgrTrafficVis>())
        visuals->TakeSnapshots(scene.GetScene()->GetTime(), 0, *traffic);
}

void StepTrafficPreview(u32 timeMs, float period, CGameScene& scene)
{
    // This steps all physics of the scene, not just the traffic. GetTraffic is null if there is no
    // physics, so its test covers GetPhysics as well.
    if (GetTraffic(scene)) GetPhysics(scene)->Step(*scene.GetScene(), timeMs, period);
}
