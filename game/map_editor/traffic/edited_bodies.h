#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "plug/anim/anim_phased_clip_ref.h"
#include "plug/physics/gm_surf.h"

class CGameCtnChallenge;
class CGameScene;

// The bodies of a map in the scene of its editor, and the spots that they walk between. They go with this.
class CEditedBodies {
public:
    static constexpr u32 kStepMs = 10;

    // Null without physics or the library of characters.
    static std::unique_ptr<CEditedBodies> Create(CGameScene& scene, const CGameCtnChallenge& map);
    ~CEditedBodies();
    CEditedBodies(const CEditedBodies&) = delete;

    CSceneMgrBody& GetManager() const { return *m_Manager; }
    CPlugBodyGraph* GetGraph() const;

    const CFastBuffer<SPlugAnimPhasedClipRef> Spots;
    GmSurfRef Shape; // of a body

private:
    explicit CEditedBodies(CGameScene& scene);

    const CMwNodRef<CScene3d> m_Scene;
    CMwNodRef<CSceneMgrBody> m_Manager;
};
