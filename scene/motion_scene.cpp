// The part of CScene that serves motions: it creates their managers, and adds the objects of these managers.
#include "core/class_registry.h"
#include "motion/managed.h"
#include "scene/environment/mgr_flock.h"
#include "scene/environment/mobil_leaves.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/particles/mgr_particle.h"
#include "scene/scene.h"
#include "scene/sector.h"
#include "system/archive_nod.h"

#include <algorithm>

// A class that is no motion manager at all counts as excluded, so callers need no separate check
// of the kind. Excluding a class also excludes those derived from it.
bool CScene::IsMotionManagerExcluded(const CMwClassInfo& info) const
{
    return !info.IsKindOf(ClassIdOf<CMotionManager>) ||
           std::ranges::any_of(ExcludedMotionManagerClasses, [&info](u32 id) { return info.IsKindOf(id); });
}

// Accepts null, so that callers can pass on a failed creation and test just the result. The list
// holds a reference, which keeps the returned pointer valid until DropMotionManager.
CMotionManager* CScene::AdoptMotionManager(CMwNodRef<CMotionManager> manager, CHmsZone* zone)
{
    if (!manager) return nullptr;
    MotionManagers.push_back(manager);
    manager->Scene = this;
    if (zone) manager->SetZone(zone);
    return manager.Get();
}

void CScene::DropMotionManager(CMotionManager& manager)
{
    // The list may hold the last other reference, so this one keeps the manager alive for the
    // lines after the erase.
    const CMwNodRef<CMotionManager> held = &manager;
    std::erase(MotionManagers, held);
    manager.SetZone(nullptr);
    manager.Scene = nullptr;
}

// Copies what the archive stores of the model. The link to the model is what AddManagedMotion and
// RemoveManagedMotion later find the copy by.
static CMwNodRef<CMotionManager> CopyManager(CMotionManager& model)
{
    const CMwNodRef<CMotionManager> copy = CloneNodViaArchive(model);
    if (copy) copy->Model = &model;
    return copy;
}

// A manager of a derived class matches too; the first in the list is returned.
CMotionManager* CScene::FindMotionManager(u32 classId) const
{
    const auto isOfClass = [classId](const auto& manager) { return manager->IsKindOf(classId); };
    const auto found = std::ranges::find_if(MotionManagers, isOfClass);
    return found != MotionManagers.end() ? found->Get() : nullptr;
}

// Each call that returns a manager counts as one use and needs its own ReleaseMotionManager with
// the same class id. After two calls UseCount is 2 for a new manager, so the first release keeps
// it and the second drops it.
CMotionManager* CScene::GetMotionManager(u32 classId)
{
    // A model is null if its file is missing.
    const auto isOfClass = [classId](const auto& model) { return model && model->IsKindOf(classId); };
    CMotionManager* manager = FindMotionManager(classId);
    if (!manager) {
        const CMwClassInfo* const info = GetClassInfoById(classId);
        if (!info || IsMotionManagerExcluded(*info)) return nullptr;
        // A model of the class supplies the settings; without one, a plain new manager is made.
        const auto model = std::ranges::find_if(MotionManagerModels, isOfClass);
        CMwNodRef<CMotionManager> created;
        if (model != MotionManagerModels.end())
            created = CopyManager(**model);
        else
            created.SetNod(CreateNodByClassId(classId));
        manager = AdoptMotionManager(created, GetDefaultZone());
        // Leaves before the count is raised, so a failed creation needs no release.
        if (!manager) return nullptr;
    }
    ++manager->UseCount;
    return manager;
}

void CScene::ReleaseMotionManager(u32 classId)
{
    CMotionManager* const manager = FindMotionManager(classId);
    if (manager && --manager->UseCount == 0) DropMotionManager(*manager);
}

// Motions with the same model share one copy of it in the scene. Models are compared by address,
// so two models of one class get a manager each.
CMotionManager* CScene::AddManagedMotion(CMotionManager& model, CMotionManaged& motion)
{
    if (IsMotionManagerExcluded(model.GetClassInfo())) return nullptr;
    const auto found = std::ranges::find(MotionManagers, &model, [](const auto& each) { return each->Model.Get(); });
    CMotionManager* manager = found != MotionManagers.end() ? found->Get() : nullptr;
    if (!manager) {
        // The motion that causes the copy decides its zone; later motions join without changing
        // it. A motion without an object gets the default zone.
        const SMotionSceneObject* const owner = motion.GetSceneObject();
        manager = AdoptMotionManager(CopyManager(model), owner ? owner->GetZone() : GetDefaultZone());
    }
    if (manager) manager->AddManaged(motion);
    return manager;
}

void CScene::RemoveManagedMotion(CMotionManager& model, CMotionManaged& motion)
{
    const auto found = std::ranges::find(MotionManagers, &model, [](const auto& each) { return each->Model.Get(); });
    if (found == MotionManagers.end()) return;
    // A reference of its own, because the iterator does not survive a change of the list.
    const CMwNodRef<CMotionManager> manager = *found;
    manager->RemoveManaged(motion);
    // Here the manager lives as long as it has motions; UseCount, which GetMotionManager raises,
    // plays no part.
    if (!manager->HasManaged()) DropMotionManager(*manager);
}

void CScene::AddMotionManagerModel(CMotionManager* model)
{
    // Null and models already in the list are ignored, so adding one twice has no effect.
    if (model && !std::ranges::count(MotionManagerModels, CMwNodRef(model))) MotionManagerModels.emplace_back(model);
}

void CScene::AddManagerObject(CMwNod& nod)
{
    auto* const object = NodAs<CSceneObject>(&nod);
    if (!object) return;
    // The mark is set before the scene takes the object, so it is in place during AddObject.
    object->IsSavedWithScene = false;
    AddObject(*object);
}

void CScene::RemoveManagerObject(CMwNod& nod)
{
    if (auto* const object = NodAs<CSceneObject>(&nod)) RemoveObject(*object);
}

namespace {

// Lets motions work with a sea that they know just as a CMwNod; the real class is found again
// here.
struct SSceneSeas : SMotionSeas {
    CMwNod* FindSea(CHmsZone* zone) override
    {
        // The way leads from the zone to its sector and on to the scene. If a link is missing,
        // there is no sea.
        const CSceneSector* const sector = zone ? CSceneSector::OfZone(*zone) : nullptr;
        return sector && sector->Scene ? CSceneToySea::FindIn(*sector->Scene, zone) : nullptr;
    }
    void SetHeights(CMwNod& nod, std::span<GmVec3> points) override
    {
        auto* const sea = NodAs<CSceneToySea>(&nod);
        if (!sea) return;
        // The two calls enclose the reading of the heights and must stay paired. The early return
        // comes before the first, so it leaves no pair open. Each point gives x and z and receives
        // y: (3, 0, 5) asks for the height at (3, 5).
        sea->UpdateHoulesTime(true);
        for (GmVec3& point : points) point.y = sea->GetHoules().GetAttitudeHeight({ point.x, point.z });
        sea->UpdateHoulesTime(false);
    }
};

// Passes emitters on to the leaves; a nod of another class is ignored.
struct SSceneLeaves : SMotionLeaves {
    void AddEmitter(CMwNod& leaves, CMotionEmitterLeaves& emitter) override
    {
        if (auto* const mobil = NodAs<CSceneMobilLeaves>(&leaves)) mobil->AddEmitter(emitter);
    }
    void RemoveEmitter(CMwNod& leaves, CMotionEmitterLeaves& emitter) override
    {
        if (auto* const mobil = NodAs<CSceneMobilLeaves>(&leaves)) mobil->RemoveEmitter(emitter);
    }
};

} // namespace

SMotionSeas* CScene::GetMotionSeas()
{
    // One object serves all scenes, which works because it has no fields and finds the scene
    // through the zone.
    static SSceneSeas s_Seas;
    return &s_Seas;
}

SMotionLeaves* CScene::GetMotionLeaves()
{
    static SSceneLeaves s_Leaves;
    return &s_Leaves;
}

SMotionFlocks* CScene::GetMotionFlocks()
{
    // A scene may lack this manager, so the result can be null and callers must test it.
    auto* const manager = GetManager<CSceneMgrFlock>();
    return manager ? &manager->GetMotionFlocks() : nullptr;
}

SMotionParticles* CScene::GetMotionParticles()
{
    auto* const manager = GetManager<CSceneMgrParticle>();
    return manager ? &manager->GetMotionParticles() : nullptr;
}
