#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "plug/anim/anim_phased_clip_ref.h"
#include "plug/physics/gm_surf.h"

class CGameCtnChallenge;
class CGameScene;

// The bodies of a map in the editor's scene, and the spots between which they walk. The bodies are removed together
// with this object.
class CPreviewBodies {
public:
    static constexpr u32 kStepMs = 10;

    // Returns null if the scene has no physics, or the library of characters is missing.
    static std::unique_ptr<CPreviewBodies> Create(CGameScene& scene, const CGameCtnChallenge& map);
    ~CPreviewBodies();
    CPreviewBodies(const CPreviewBodies&) = delete;

    CSceneMgrBody& GetManager() const { return *m_Manager; }
    CPlugBodyGraph* GetGraph() const;

    const CFastBuffer<SPlugAnimPhasedClipRef> Spots;
    GmSurfRef Shape; // the shape of a body

private:
    explicit CPreviewBodies(CGameScene& scene);

    const CMwNodRef<CScene3d> m_Scene;
    CMwNodRef<CSceneMgrBody> m_Manager;
};
