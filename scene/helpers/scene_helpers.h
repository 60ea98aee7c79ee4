#pragma once

#include "scene/helpers/helper_drawer.h"

// Shows what one of a scene's managers does, to whoever looks for an error. Made while its switch is on.
class CSceneHelperMgr : public CMwNod {
public:
    virtual bool CanShow(const CScene& scene) const = 0; // whether the scene has what it shows
    virtual void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) = 0;
};

// Makes a view whose class has no id, and so no table. It stands in the source file of the class.
struct SSceneHelperMaker {
    SSceneHelperMaker(std::string_view className, CMwNod* (*make)()) : ClassName(className), Make(make), Next(s_Head)
    {
        s_Head = this;
    }

    const std::string_view ClassName;
    CMwNod* (*const Make)();
    const SSceneHelperMaker* const Next;
    static inline constinit const SSceneHelperMaker* s_Head = nullptr;
};

// Those of a scene. The class of each is named after its switch: CSceneHelperMgrParticle.
class CSceneHelpers {
public:
    static constexpr size_t kCount = 14;

    void UpdateHelperDrawers(CScene& scene); // before the frame's simulation
    void DrawHelpers(CScene& scene);
    void Clear() { *this = {}; }

    std::array<bool, kCount> Switches = {};
    std::array<CMwNodRef<CSceneHelperMgr>, kCount> Managers; // the game gives the last one
    std::vector<CMwNodRef<CSceneHelperMgr>> ExtraHelpers;

private:
    void UpdateHelperMgrs(CScene& scene);

    std::unique_ptr<CSceneHelperDrawer> m_Overlay, m_InScene;
};
