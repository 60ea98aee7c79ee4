/*
 * Keeps the handles of prepared looks together with the scenes in which they have to be ready. A
 * new look is readied in each registered scene, and a new scene gets each look that is already
 * cached, so looks and scenes may be added in either order. Both kinds of removal undo this
 * through the same helper, SetIsReady. Use counts only tell RemoveUnused what it may drop: a look
 * whose count falls to 0 stays ready and can still be found until then.
 */
#include "game/scene/vis_model_cache.h"

#include "core/engine.h"
#include "plug/character/char_vis_model.h"
#include "plug/geometry/solid.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/engine.h"
#include "scene/scene3d.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"
#include "scene/vehicles/visuals/vehicle_vis_model_handle.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

static CMwNodRef<CSceneObjectVisModelHandle> MakeHandle(CMwNod& model)
{
    if (auto* const solid = NodAs<CPlugSolid>(&model)) return CSceneSolidVisModelHandle::OfModel(*solid).Get();
    if (auto* const character = NodAs<CPlugCharVisModel>(&model))
        return CSceneGlobalMgrCharVis::Get().GetHandle(*character).Get();
    // Vehicle handles come from a manager that belongs to the scene engine. Without that engine a
    // vehicle gets null, just like a model of an unsupported kind.
    const CMwEngineMain* const engines = CMwEngineMain::s_Instance;
    const auto* const engine = engines ? static_cast<const CSceneEngine*>(engines->GetEngine(0x0A)) : nullptr;
    auto* const vehicle = NodAs<CPlugVehicleVisModel>(&model);
    return engine && vehicle ? engine->GetGlobalMgrVehicleVis().GetModelHandle(*vehicle).Get() : nullptr;
}

// Adds a look to the models that a scene has ready, or removes it. Does nothing for solids, which need no preparation.
static void SetIsReady(CScene3d* scene, CSceneObjectVisModelHandle& handle, bool isReady)
{
    // The scene lists hold links that may have become null, and callers pass their targets on
    // unchecked.
    if (!scene) return;
    if (auto* const character = NodAs<CSceneCharVisModelHandle>(&handle)) {
        auto* const manager = scene->GetManager<CSceneMgrCharVis>();
        if (manager && isReady)
            manager->AddModelEntry(*character);
        else if (manager)
            manager->ReleaseModelEntry(*character);
    } else if (const auto* const vehicle = NodAs<CSceneVehicleVisModelHandle>(&handle)) {
        auto* const manager = scene->GetManager<CSceneMgrVehicleVis>();
        if (manager) isReady ? manager->AddModelHandle(*vehicle) : manager->RemoveModelHandle(*vehicle);
    }
}

CGameSkinnedVisModelCache::~CGameSkinnedVisModelCache()
{
    // RemoveScene erases the scene's link, so each pass shortens the list. Null links must be
    // popped here, or the loop would not end.
    while (!m_Scenes.empty())
        if (CScene3d* scene = m_Scenes.back().Get())
            RemoveScene(*scene);
        else
            m_Scenes.pop_back();
}

void CGameSkinnedVisModelCache::AddScene(CScene3d& scene)
{
    std::erase_if(m_Scenes, [](const auto& link) { return !link; });
    // A second registration would ready each look twice, whereas RemoveScene releases it only
    // once.
    if (std::ranges::count(m_Scenes, &scene, &CMwNodLink<CScene3d>::Get)) return;
    m_Scenes.emplace_back(&scene);
    for (const SEntry& entry : m_Entries) SetIsReady(&scene, *entry.Handle, true);
}

void CGameSkinnedVisModelCache::RemoveScene(CScene3d& scene)
{
    // A scene that was not registered has had no looks added by this cache, so there is nothing to
    // release from it.
    if (std::erase_if(m_Scenes, [&](const auto& link) { return link.Get() == &scene; }) == 0) return;
    for (const SEntry& entry : m_Entries) SetIsReady(&scene, *entry.Handle, false);
}

static std::vector<SSha256> GetChecksums(const SGameVisModelKey& key)
{
    std::vector<SSha256> checksums;
    for (const CMwNodRef<CSystemPackDesc>& skin : key.Skins) checksums.push_back(skin->Checksum);
    return checksums;
}

CSceneObjectVisModelHandle* CGameSkinnedVisModelCache::FindByKey(const SGameVisModelKey& key) const
{
    // The key alone is not enough. If a skin's checksum has changed since the look was made, the
    // old entry no longer matches and a new look can be added under the same key. The old entry
    // stays for those who still use it.
    const auto found = std::ranges::find_if(
        m_Entries, [&](const SEntry& entry) { return entry.Key == key && entry.Checksums == GetChecksums(key); });
    return found == m_Entries.end() ? nullptr : found->Handle.Get();
}

CSceneObjectVisModelHandle* CGameSkinnedVisModelCache::FindByModel(const CMwNod& model) const
{
    const auto found =
        std::ranges::find(m_Entries, &model, [](const SEntry& entry) { return entry.Handle->GetModel(); });
    return found == m_Entries.end() ? nullptr : found->Handle.Get();
}

CSceneObjectVisModelHandle* CGameSkinnedVisModelCache::Add(SGameVisModelKey key, CMwNod& model)
{
    const CMwNodRef<CSceneObjectVisModelHandle> handle = MakeHandle(model);
    if (!handle) return nullptr;
    // This has to come before the push, where moving the key would leave no skins to read. The key
    // is not searched for here, so callers that want to share a look try FindByKey first.
    std::vector<SSha256> checksums = GetChecksums(key);
    m_Entries.push_back({ std::move(key), std::move(checksums), handle });
    for (const CMwNodLink<CScene3d>& scene : m_Scenes) SetIsReady(scene.Get(), *handle, true);
    return handle.Get();
}

CGameSkinnedVisModelCache::SEntry* CGameSkinnedVisModelCache::FindEntry(const CSceneObjectVisModelHandle& handle)
{
    // The result points into m_Entries, so it is valid only until entries are added or removed.
    const auto found = std::ranges::find(m_Entries, &handle, [](const SEntry& entry) { return entry.Handle.Get(); });
    return found == m_Entries.end() ? nullptr : &*found;
}

void CGameSkinnedVisModelCache::AddUse(const CSceneObjectVisModelHandle& handle)
{
    if (SEntry* entry = FindEntry(handle)) ++entry->UseCount;
}

void CGameSkinnedVisModelCache::ReleaseUse(const CSceneObjectVisModelHandle& handle)
{
    // The count stops at 0. One step further it would wrap to 0xFFFFFFFF, and RemoveUnused would
    // keep the look.
    if (SEntry* entry = FindEntry(handle); entry && entry->UseCount != 0) --entry->UseCount;
}

void CGameSkinnedVisModelCache::RemoveUnused()
{
    std::erase_if(m_Entries, [this](const SEntry& entry) {
        if (entry.UseCount != 0) return false;
        // The look is released from the scenes while its entry still holds the handle.
        for (const CMwNodLink<CScene3d>& scene : m_Scenes) SetIsReady(scene.Get(), *entry.Handle, false);
        return true;
    });
}
