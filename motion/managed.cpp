/*
 * Lets a motion join a manager, chosen by model or else by class id, and leave it again. Joining
 * records the scene, manager, model and class id, and leaving relies on these records alone.
 */
#include "motion/managed.h"

MW_CLASS_TABLE(CMotionManager) = { .ClassId = 0x0804B000 };
MW_CLASS_TABLE(CMotionManaged) = { .ClassId = 0x0804E000 };

void CMotionManaged::OnAddedToScene(SMotionScene& scene)
{
    // Joining twice would register the motion twice. The qualified call skips the overrides of
    // derived classes.
    CMotionManaged::OnRemovedFromScene();
    if (!m_Object) return;
    m_Scene = &scene;
    m_JoinedModel = GetManagerModel();
    m_JoinedClassId = GetManagerClassId();
    if (m_JoinedModel)
        m_Manager = scene.AddManagedMotion(*m_JoinedModel, *this);
    else if (CMotionManager* manager = m_JoinedClassId ? scene.GetMotionManager(m_JoinedClassId) : nullptr) {
        m_Manager = manager;
        manager->AddManaged(*this);
        // The first motion to join gives the manager its zone.
        if (!manager->GetZone()) manager->SetZone(m_Object->GetZone());
    }
}

void CMotionManaged::OnRemovedFromScene()
{
    // The members are cleared before any call goes out, so a second removal finds no manager and
    // returns.
    SMotionScene* const scene = std::exchange(m_Scene, nullptr).Get();
    CMotionManager* const manager = std::exchange(m_Manager, nullptr).Get();
    const CMwNodRef<CMotionManager> model = std::move(m_JoinedModel);
    if (!manager) return;
    if (scene && model) return scene->RemoveManagedMotion(*model, *this);
    manager->RemoveManaged(*this);
    if (scene) scene->ReleaseMotionManager(m_JoinedClassId);
}
