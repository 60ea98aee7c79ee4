#pragma once

#include "core/nod.h"

// A service of a scene, such as its sounds or its particles. The scene makes each manager by its class id, and ends it.
// In each frame, the scene calls the steps that scene.cpp lists for the class of the manager. A manager finds other
// managers through the scene, where any of them may be missing.
class CSceneManager : public CMwNod {
public:
    virtual void Attach(CScene& scene) { m_Scene = &scene; }
    virtual void Detach() { m_Scene = nullptr; } // called before the manager is deleted
    CScene* GetScene() const { return m_Scene; }

    virtual void BeginFrame() {}
    virtual void UpdateSim() {}
    virtual void EndSim() {}
    virtual void UpdateVis() {}
    virtual void OnMobilRemoved(CSceneMobil&) {}

private:
    CScene* m_Scene = nullptr;
};
