/*
 * Makes and drops the helpers of a scene as their switches change, then lets them draw.
 * UpdateHelperDrawers has to run before DrawHelpers: it settles which managers exist and whether
 * there are drawers, and without drawers DrawHelpers returns at once. The helpers write into the
 * draw sets of two shared drawers, which are flushed after the last helper has drawn.
 */
#include "scene/helpers/scene_helpers.h"

#include "core/class_registry.h"
#include "scene/scene.h"

#include <algorithm>

// Entry i goes with Switches[i] and Managers[i], so the order must match that of the switches. The
// last switch has no entry here.
static constexpr std::array<std::string_view, CSceneHelpers::kCount - 1> kClasses = {
    "CSceneHelperMgrCollision", "CSceneHelperMgrCharPhy",    "CSceneHelperMgrCharVis",    "CSceneHelperMgrAnim",
    "CSceneHelperMgrParticle",  "CSceneHelperMgrPhyVehicle", "CSceneHelperMgrNetwork",    "CSceneHelperMgrSound",
    "CSceneHelperMgrBulletPhy", "CSceneHelperMgrVisEnvMap",  "CSceneHelperMgrTrafficPhy", "CSceneHelperMgrBody",
    "CSceneHelperMgrFlock",
};

static CMwNodRef<CSceneHelperMgr> MakeHelper(std::string_view className)
{
    const CMwClassInfo* const info = FindClassInfoByName(className);
    CMwNod* (*make)() = info ? info->Factory : nullptr;
    // A maker replaces the factory of the class table. The list runs from the newest maker to the
    // oldest without a break, so of two makers with one name the older wins.
    for (const SSceneHelperMaker* maker = SSceneHelperMaker::s_Head; maker; maker = maker->Next)
        if (maker->HelperClassName == className) make = maker->Make;
    const CMwNodRef<CMwNod> nod = make ? make() : nullptr;
    return dynamic_cast<CSceneHelperMgr*>(nod.Get());
}

void CSceneHelpers::UpdateHelperMgrs(CScene& scene)
{
    for (size_t i = 0; i < kClasses.size(); ++i) {
        CMwNodRef<CSceneHelperMgr>& manager = Managers[i];
        if (Switches[i] && !manager) manager = MakeHelper(kClasses[i]);
        // CanShow needs an object, so a new helper is tested right after it is made, and may be
        // dropped at once.
        if (manager && (!Switches[i] || !manager->CanShow(scene))) manager = nullptr;
    }
}

void CSceneHelpers::UpdateHelperDrawers(CScene& scene)
{
    UpdateHelperMgrs(scene);
    if (ExtraHelpers.empty() && std::ranges::none_of(Switches, std::identity())) {
        m_Overlay = nullptr;
        m_InScene = nullptr;
        return;
    }
    constexpr u32 kOverlayPriority = 2;
    // m_Overlay stands for both drawers, which are made and reset together.
    if (!m_Overlay) {
        m_InScene = std::make_unique<CSceneHelperDrawer>(scene);
        m_Overlay = std::make_unique<CSceneHelperDrawer>(kOverlayPriority);
        m_Overlay->LoadConsoleFont();
    }
}

void CSceneHelpers::DrawHelpers(CScene& scene)
{
    if (!m_Overlay) return;
    const SSceneHelperDrawSet &overlay = m_Overlay->TakeDrawSet(), &inScene = m_InScene->TakeDrawSet();
    for (const CMwNodRef<CSceneHelperMgr>& manager : Managers)
        if (manager) manager->Draw(scene, overlay, inScene);
    for (const CMwNodRef<CSceneHelperMgr>& manager : ExtraHelpers) manager->Draw(scene, overlay, inScene);
    m_Overlay->Flush();
    m_InScene->Flush();
}
