#pragma once

#include "motion/motion.h"

// Does the work of the motions that have joined it. The scene creates the manager, with default values or as a copy of
// a model.
class CMotionManager : public CMwNod {
    MW_CLASS(CMotionManager, CMwNod)

    virtual void AddManaged(CMotionManaged& motion) = 0;
    virtual void RemoveManaged(CMotionManaged& motion) = 0;
    virtual bool HasManaged() const = 0;
    virtual void SetZone(CHmsZone* zone) = 0; // called with null when the manager leaves the scene
    virtual CHmsZone* GetZone() const { return nullptr; }

    // The scene that the manager belongs to sets these members.
    CMotionLink<SMotionScene> Scene;
    CMwNodRef<CMotionManager> Model;
    u32 UseCount = 0;
};

// A motion that may leave its work to a manager. It belongs to that manager while its object is in a scene.
class CMotionManaged : public CMotion {
    MW_CLASS(CMotionManaged, CMotion)

    ~CMotionManaged() override { CMotionManaged::OnRemovedFromScene(); }

    void OnAddedToScene(SMotionScene& scene) override;
    void OnRemovedFromScene() override;
    CMotionManager* GetManager() const { return m_Manager.Get(); }

protected:
    // GetManagerModel and GetManagerClassId choose the manager that the motion joins: a copy of the manager that
    // GetManagerModel returns, otherwise the scene's manager of the class GetManagerClassId, otherwise none.
    virtual CMotionManager* GetManagerModel() const { return nullptr; }
    virtual u32 GetManagerClassId() const { return 0; }

    SMotionScene* GetScene() const { return m_Scene.Get(); }

private:
    // The scene and the manager that the motion has joined. These members are kept because the motion may have to leave
    // both after its object is gone.
    CMotionLink<SMotionScene> m_Scene;
    CMwNodLink<CMotionManager> m_Manager;
    CMwNodRef<CMotionManager> m_JoinedModel;
    u32 m_JoinedClassId = 0;
};
