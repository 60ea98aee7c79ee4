#pragma once

#include "core/nod_link.h"
#include "scene/characters/mgr_char_vis.h"

// The look of the bodies in a scene. While this object exists, the scene keeps their model and its particles ready,
// even if there is no body.
class CSceneBodyVisParams : public CMwNod {
public:
    CSceneBodyVisParams(CScene& scene, CSceneCharVisModelHandle& handle);
    ~CSceneBodyVisParams() override;
    // Loads the look from the program's data. Returns null if it is missing there.
    static CMwNodRef<CSceneBodyVisParams> LoadFromGameData(CScene& scene);

    const CMwNodRef<CSceneCharVisModelHandle> ModelHandle;

private:
    const CMwNodLink<CSceneMgrCharVis> m_Visuals;
    CMwNodRef<CPlugFileZip> m_Skin; // the archive of the skin, kept because its files may be needed later
};
