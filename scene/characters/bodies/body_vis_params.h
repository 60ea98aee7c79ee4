#pragma once

#include "core/nod_link.h"
#include "scene/characters/mgr_char_vis.h"

// The look of the bodies in a scene. The scene keeps it ready while this object exists.
class CSceneBodyVisParams : public CMwNod {
public:
    CSceneBodyVisParams(CScene& scene, CSceneCharVisModelHandle& handle);
    ~CSceneBodyVisParams() override;
    static CMwNodRef<CSceneBodyVisParams> Load(CScene& scene); // from the program's data; null if it is missing there

    const CMwNodRef<CSceneCharVisModelHandle> ModelHandle;

private:
    const CMwNodLink<CSceneMgrCharVis> m_Visuals;
    CMwNodRef<CPlugFileZip> m_Skin; // kept because the look may still need its files
};
