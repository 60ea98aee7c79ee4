/*
 * Keeps the objects and managers of a scene and runs its frames. AddObject and RemoveObject keep
 * an object's list, sector and Scene pointer in agreement, and tell the object and, for a removed
 * mobil, the managers. Managers are found and created by class id, and fixed tables decide which
 * of them act in each step of a frame. A frame runs through BeginFrame, UpdateSim and UpdateVis in
 * this order, and the later steps use the time that BeginFrame stores.
 */
#include "scene/scene.h"

#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "core/log.h"
#include "hms/item.h"
#include "motion/managed.h"
#include "plug/engine.h"
#include "scene/config.h"
#include "scene/effects/camera_blend.h"
#include "scene/effects/fx_mgr.h"
#include "scene/manager.h"
#include "scene/object_list.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/light.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene_phy.h"

#include <algorithm>

// clang-format off
#define MANAGER(name, type) ROW(name, EMwParam::Class, .Slot = NodSlot<type*>, .Access = kRead, .Get = { \
    [](CMwNod& nod, SMwParamValue& value) {                                                              \
        value.Ptr = static_cast<CMwNod*>(static_cast<CScene&>(nod).FindManager(ClassIdOf<type>));        \
    }, EMwParam::Class })

// The index is added as a number of bytes, so the switches have to be one byte each.
#define HELPER_SWITCH(name, index) \
    ROW(Helpers_##name, EMwParam::Bool, .Offset = offsetof(Self, Helpers.Switches) + index)
#define HELPER_MANAGER(name, index) ROW(HelperMgr_##name, EMwParam::Class, .Slot = NodSlot<CMwNod*>, .Access = kRead, \
    .Get = {[](CMwNod& nod, SMwParamValue& value) {                                                                   \
        value.Ptr = static_cast<CScene&>(nod).Helpers.Managers[index].Nod();                                          \
    }, EMwParam::Class})
// The table below expands this list twice, once for the switches and once for the managers. A
// number therefore has to denote the same helper in both arrays.
#define HELPERS(row) \
    row(Collision, 0), row(CharPhy, 1), row(CharVis, 2), row(Anim, 3), row(Particle, 4), row(PhyVehicle, 5), \
    row(Network, 6), row(Sound, 7), row(BulletPhy, 8), row(VisEnvMap, 9), row(TrafficPhy, 10), row(Body, 11), \
    row(Flock, 12), row(Playground, 13)

MW_CLASS_TABLE(CScene) = {
    .ClassId = 0x0A001000,
    .Members = {
        NODE(Mobils, CSceneMobil, .Access = kRead | kAdd, ADD(AddMobil)),
        NODE(Cameras, CSceneCamera, .Access = kRead | kAdd, ADD(AddCamera)),
        NODE(Movers, CSceneMover, .Access = kRead),
        NODE(SceneConfig, CSceneConfig),
        NODE(MotionManagers, CMotionManager, .Access = kRead),
        NODE(MotionManagerModels, CMotionManager, .Access = kRead | kAdd | kRemove, ADD(AddMotionManagerModel)),
        NODE(ScenePhy, CScenePhy, .Access = kRead),
        MANAGER(MgrDecals, CSceneDecalsManager),
        MANAGER(MgrSound, CSceneSoundManager),
        MANAGER(MgrParticle, CSceneMgrParticle),
        MANAGER(MgrSolidVis, CSceneMgrSolidVis),
        MANAGER(MgrCharVis, CSceneMgrCharVis),
        MANAGER(MgrVehicleVis, CSceneMgrVehicleVis),
        MANAGER(MgrFlock, CSceneMgrFlock),
        MANAGER(MgrAnim, CSceneMgrAnim),
        MANAGER(MgrBulletVis, CSceneMgrBulletVis),
        MANAGER(MgrTrafficVis, CSceneMgrTrafficVis),
        MANAGER(MgrBody, CSceneMgrBody),
        MANAGER(MgrWeather, CSceneMgrWeather),
        MANAGER(MgrMapColoring, CSceneMgrMapColoring),
        ACTION(LogSceneStats),
        HELPERS(HELPER_SWITCH),
        HELPERS(HELPER_MANAGER),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kReadOnly, RUNS(it.ReadOldObjects(archive))},
        {0x003, kSaved, STORES(it.SceneConfig)},
        {0x004, kSaved, RUNS(archive.DoArray(&it.ExcludedMotionManagerClasses))},
        {0x005, kSaved, RUNS(archive.DoNodList(&it.MotionManagerModels))},
        {0x006, kReadOnly, RUNS(it.ReadOldObjects(archive))},
    },
};
// clang-format on

CScene::CScene() = default;
CScene::~CScene() = default;

CHmsZone* CScene::GetDefaultZone() const
{
    const CSceneSector* const sector = GetDefaultSector();
    return sector ? sector->GetZone() : nullptr;
}

// The search ends at the first list that accepts the object. If none of the four does, the result
// is false, and AddObject leaves the object untouched.
bool CScene::SetObjectListed(CSceneObject& object, bool isListed)
{
    return ListAs(Mobils, object, isListed) || ListAs(Cameras, object, isListed) || ListAs(Lights, object, isListed) ||
           ListAs(Sounds, object, isListed);
}

void CScene::AddObject(CSceneObject& object, const SSceneLocation& location)
{
    // A sector of another scene is ignored, and the object goes to the default sector instead.
    const bool isOurs = location.Sector && location.Sector->Scene == this;
    CSceneSector* const sector = isOurs ? location.Sector : GetDefaultSector();
    if (object.Scene == this) {
        // For an object that is already here, only a different sector of this scene has an effect.
        // Adding it again without a sector changes nothing, not even its location.
        if (isOurs && sector != object.GetSector()) object.AddToSector(*sector, location.Location);
        return;
    }
    if (object.Scene) return Log("[Scene] An object was not added, because it is in another scene.");
    const CMwNodRef<CSceneObject> held = &object;
    if (!SetObjectListed(object, true)) return;
    // Scene and sector are set before OnAddedToScene, because that call may activate the object,
    // which should have its place by then.
    object.Scene = this;
    if (sector) object.AddToSector(*sector, location.Location);
    object.OnAddedToScene();
}

void CScene::RemoveObject(CSceneObject& object)
{
    if (object.Scene != this) return;
    // The scene's list may hold the last reference, and the object is still used after it has left
    // its sectors.
    const CMwNodRef<CSceneObject> held = &object;
    if (auto* const mobil = NodAs<CSceneMobil>(&object)) {
        while (CSceneSector* sector = mobil->GetSector()) mobil->RemoveFromSector(*sector);
        // The managers are told while the mobil's Scene is still set, but after it has left its
        // sectors. CSceneSoundManager ends the attached sounds here.
        for (const CMwNodRef<CSceneManager>& manager : m_Managers) manager->OnMobilRemoved(*mobil);
    } else if (CSceneSector* sector = object.GetSector())
        object.RemoveFromSector(*sector);
    // The object gets this call before Scene is cleared, so it can still reach the scene it is
    // leaving.
    object.OnRemovedFromScene();
    object.Scene = nullptr;
    SetObjectListed(object, false);
}

void CScene::AddMobil(CSceneMobil* mobil)
{
    if (mobil) AddObject(*mobil);
}

void CScene::AddCamera(CSceneCamera* camera)
{
    if (camera) AddObject(*camera);
}

void CScene::ReadOldObjects(CClassicArchive& archive)
{
    std::vector<CMwNodRef<CSceneMobil>> mobils;
    archive.DoCount(&mobils, 56);
    for (CMwNodRef<CSceneMobil>& mobil : mobils) {
        DoMobilPtr(archive, &mobil, false);
        CMwNodRef<CSceneSector> sector;
        GmIso4 location;
        // These fields are read even if the mobil is null, since the next entry begins after them.
        DoFields(archive, sector, location);
        if (!mobil) continue;
        // AddObject accepts a sector only if it belongs to this scene, so the sector has to be
        // adopted first. Otherwise the mobil would land in the default sector.
        if (sector) AdoptSector(*sector);
        AddObject(*mobil, { location, sector.Get() });
        if (mobil->IsAnimated()) mobil->Item->SetVisionStatic(false);
    }
}

CSceneManager* CScene::FindManager(u32 classId) const
{
    // Only the exact class matches: a manager of a derived class is not found by the id of its
    // base class.
    const auto found =
        std::ranges::find(m_Managers, classId, [](const auto& manager) { return manager->GetClassId(); });
    return found == m_Managers.end() ? nullptr : found->Get();
}

CSceneManager* CScene::CreateManager(u32 classId)
{
    // Asking for a manager that exists returns it, so a scene has at most one of each class made
    // here.
    if (CSceneManager* manager = FindManager(classId)) return manager;
    const auto info = std::ranges::find(AllClasses(), classId, &CMwClassInfo::ClassId);
    const CMwNodRef<CMwNod> nod = info != AllClasses().end() && (*info)->Factory ? (*info)->Factory() : nullptr;
    // An id may belong to a class that is no manager. The cast then gives null, and `nod` frees
    // the new object on return.
    auto* const manager = dynamic_cast<CSceneManager*>(nod.Get());
    if (!manager) return nullptr;
    // Listed before Attach, so that FindManager already finds the manager while it attaches
    // itself.
    m_Managers.emplace_back(manager);
    manager->Attach(*this);
    return manager;
}

void CScene::DeleteManager(u32 classId)
{
    // Keeps the manager alive until it is out of the list. During Detach it can still be found.
    const CMwNodRef<CSceneManager> manager = FindManager(classId);
    if (!manager) return;
    manager->Detach();
    std::erase(m_Managers, manager);
}

void CScene::CreateDefaultManagers()
{
    // A dedicated server gets neither sounds nor particles.
    if (!CPlugEngine::s_IsDedicatedServer) {
        CreateManager(ClassIdOf<CSceneSoundManager>);
        CreateManager(ClassIdOf<CSceneMgrParticle>);
    }
    CreateManager(ClassIdOf<CSceneMgrSolidVis>);
    CreateManager(ClassIdOf<CSceneMgrFlock>);
}

void CScene::Clear()
{
    // Objects are removed while the managers still exist, because each removed mobil is reported
    // to them. The configuration is unapplied last, when the scene is empty.
    Helpers.Clear();
    RemoveAllObjects(*this, Lights);
    RemoveAllObjects(*this, Sounds);
    RemoveAllObjects(*this, Cameras);
    RemoveAllObjects(*this, Mobils);
    while (!MotionManagers.empty()) DropMotionManager(*MotionManagers.back());
    // The newest manager is deleted first, because a manager may use older ones.
    while (!m_Managers.empty()) DeleteManager(m_Managers.back()->GetClassId());
    if (SceneConfig) SceneConfig->UnapplyAll();
}

// What one manager does in a step of a frame. The lists below give the order of the managers.
struct SManagerStep {
    u32 ClassId;
    // The calls go through the base class, so a virtual method runs in the version of the actual
    // manager.
    void (CSceneManager::*Run)();
};
constexpr SManagerStep kBeginFrame[] = {
    { ClassIdOf<CSceneMgrBulletVis>, &CSceneManager::BeginFrame },
    { ClassIdOf<CSceneMgrCharVis>, &CSceneManager::BeginFrame },
    { ClassIdOf<CSceneMgrMapColoring>, &CSceneManager::BeginFrame },
};
// CSceneMgrCharVis appears twice: it begins its work before the flocks and animations are updated,
// and ends it with EndSim after them.
constexpr SManagerStep kUpdateSim[] = {
    { ClassIdOf<CSceneMgrTrafficVis>, &CSceneManager::UpdateSim },
    { ClassIdOf<CSceneMgrBody>, &CSceneManager::UpdateSim },
    { ClassIdOf<CSceneMgrVehicleVis>, &CSceneManager::UpdateSim },
    { ClassIdOf<CSceneMgrCharVis>, &CSceneManager::UpdateSim },
    { ClassIdOf<CSceneMgrSolidVis>, &CSceneManager::UpdateSim },
    { ClassIdOf<CSceneMgrFlock>, &CSceneManager::UpdateSim },
    { ClassIdOf<CSceneMgrAnim>, &CSceneManager::UpdateSim },
    { ClassIdOf<CSceneMgrCharVis>, &CSceneManager::EndSim },
};
// A manager that is missing from this table is not called in this step, even if it overrides
// UpdateVis. A new manager needs an entry here.
constexpr SManagerStep kUpdateVis[] = {
    { ClassIdOf<CSceneMgrBulletVis>, &CSceneManager::UpdateVis },
    { ClassIdOf<CSceneMgrCharVis>, &CSceneManager::UpdateVis },
    { ClassIdOf<CSceneMgrVehicleVis>, &CSceneManager::UpdateVis },
    { ClassIdOf<CSceneMgrParticle>, &CSceneManager::UpdateVis },
    { ClassIdOf<CSceneSoundManager>, &CSceneManager::UpdateVis },
    { ClassIdOf<CSceneMgrWeather>, &CSceneManager::UpdateVis },
    { ClassIdOf<CSceneMgrMapColoring>, &CSceneManager::UpdateVis },
};

// Managers that the scene does not have are skipped. The reference keeps a manager alive even if
// its own step deletes it from the scene.
template <class Steps> void CScene::Run(const Steps& steps)
{
    for (const SManagerStep& step : steps)
        if (const CMwNodRef<CSceneManager> manager = FindManager(step.ClassId)) (*manager.*step.Run)();
}

void CScene::Update(u32 timeMs, float period)
{
    BeginFrame(timeMs, period);
    UpdateSim();
    UpdateVis();
}

void CScene::BeginFrame(u32 timeMs, float period)
{
    // UpdateSim passes these two on to the zone, so calling it without BeginFrame would repeat the
    // last time.
    m_Time = timeMs;
    m_Period = period;
    FirstPersonOwners.clear();
    // a cut scene that fades from one camera to another sets ShowsCapture to true again in each frame
    if (CSceneFxCameraBlend* const blend = GetCameraBlend()) blend->ShowsCapture = false;
    Run(kBeginFrame);
}

void CScene::UpdateSim()
{
    Helpers.UpdateHelperDrawers(*this);
    // The zone gets the new time before the managers run.
    if (CHmsZone* zone = GetDefaultZone()) zone->UpdateTime(m_Time, m_Period);
    Run(kUpdateSim);
}

// Returns null if the scene has no effects manager or if that has no camera blend.
CSceneFxCameraBlend* CScene::GetCameraBlend() const
{
    const CSceneFxMgr* const effects = GetSceneFxMgr();
    return effects ? static_cast<CSceneFxCameraBlend*>(effects->FindFx(ClassIdOf<CSceneFxCameraBlend>)) : nullptr;
}

void CScene::UpdateVis()
{
    // The views are built before the managers run, so that these find the cameras of the current
    // frame.
    BuildCameraViews();
    Run(kUpdateVis);
    if (CHmsZone* zone = GetDefaultZone()) zone->HideEmptyBatches();
    // ShowsCapture was cleared in BeginFrame, so it is true here only if something set it during
    // this frame. While the captured picture is shown, capturing is off; in other frames it is on.
    if (CSceneFxCameraBlend* const blend = GetCameraBlend()) blend->SetCaptureEnable(!blend->ShowsCapture);
    Helpers.DrawHelpers(*this);
}

void CScene::BuildCameraViews()
{
    constexpr size_t kMaxViews = 4;
    m_CameraViews.clear();
    // The ratio starts at 1, so it never falls below that: a single view with ratio 0.5 gives 1,
    // and views with 1, 3, 2 and 1.5 give 3.
    m_MaxViewRatio = 1;
    for (const CMwNodRef<CSceneCamera>& camera : Cameras) {
        // Inactive cameras use up none of the four places. Further active cameras are passed over
        // in the order of the list, and don't affect the greatest ratio either.
        if (!camera->GetIsActive() || m_CameraViews.size() == kMaxViews) continue;
        const CHmsCamera& view = camera->GetHmsCamera();
        m_CameraViews.push_back({ view.GetCameraDesc(true, true), view.GetRatioXY(), view.GetLodInfo() });
        m_MaxViewRatio = std::max(m_MaxViewRatio, view.GetRatioXY());
    }
}
