#pragma once

#include "scene/helpers/helper_drawer.h"

// Shows what one of a scene's managers does, for engineers and for some tools of the map editor.
class CSceneHelperMgr : public CMwNod {
public:
    virtual bool CanShow(const CScene& scene) const = 0; // whether the scene has what this helper shows
    virtual void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) = 0;
};

// Registers a helper whose class has no id, and so no class table. The source file of each such helper has an
// SSceneHelperMaker.
struct SSceneHelperMaker {
    SSceneHelperMaker(std::string_view helperClassName, CMwNod* (*make)())
        : HelperClassName(helperClassName), Make(make), Next(s_Head)
    {
        s_Head = this;
    }

    const std::string_view HelperClassName;
    CMwNod* (*const Make)();
    const SSceneHelperMaker* const Next;
    static inline constinit const SSceneHelperMaker* s_Head = nullptr;
};

// The helpers of a scene. CScene's class table names their switches: Helpers_Particle is the one for
// CSceneHelperMgrParticle.
class CSceneHelpers {
public:
    static constexpr size_t kCount = 14;

    void UpdateHelperDrawers(CScene& scene); // to be called before the simulation of a frame
    void DrawHelpers(CScene& scene);
    void Clear() { *this = {}; }

    std::array<bool, kCount> Switches = {};
    // A helper is null while its switch is off, or while the scene lacks what the helper shows. The helper Playground
    // is always null, because its class does not exist.
    std::array<CMwNodRef<CSceneHelperMgr>, kCount> Managers;
    std::vector<CMwNodRef<CSceneHelperMgr>> ExtraHelpers;

private:
    void UpdateHelperMgrs(CScene& scene);

    std::unique_ptr<CSceneHelperDrawer> m_Overlay, m_InScene;
};
