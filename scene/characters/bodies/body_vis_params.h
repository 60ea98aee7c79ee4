#pragma once

#include "core/nod_link.h"
#include "scene/characters/mgr_char_vis.h"

// The look of the bodies in a scene. The scene keeps it ready while this object exists.
class CSceneBodyVisParams : public CMwNod {
public:
    CSceneBodyVisParams(CScene& scene, CSceneCharVisModelHandle& handle);
    ~CSceneBodyVisParams() override;
    // Loads the look from the program's data. Returns null if it is missing there.
    static CMwNodRef<CSceneBodyVisParams> LoadFromGameData(CScene& scene);

    const CMwNodRef<CSceneCharVisModelHandle> ModelHandle;

private:
    const CMwNodLink<CSceneMgrCharVis> m_Visuals;
    CMwNodRef<CPlugFileZip> m_Skin; // kept because the look may still need its files
};
