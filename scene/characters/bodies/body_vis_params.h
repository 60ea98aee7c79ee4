#pragma once

#include "core/nod_link.h"
#include "scene/characters/mgr_char_vis.h"

// How the bodies of a scene look. The scene keeps the look ready while this lasts.
class CSceneBodyVisParams : public CMwNod {
public:
    CSceneBodyVisParams(CScene& scene, CSceneCharVisModelHandle& handle);
    ~CSceneBodyVisParams() override;
    static CMwNodRef<CSceneBodyVisParams> Load(CScene& scene); // that of the program's data; null without it

    const CMwNodRef<CSceneCharVisModelHandle> ModelHandle;

private:
    const CMwNodLink<CSceneMgrCharVis> m_Visuals;
    CMwNodRef<CPlugFileZip> m_Skin; // whose files the look may still ask for
};
