#pragma once

#include "scene/characters/animation/skel_binding.h"
#include "scene/objects/solid_vis.h"

// The look of a character, shared by all who wear it: it keeps the sounds ready, and knows how to move the skeletons.
class CSceneCharVisModelHandle : public CSceneObjectVisModelHandle {
    MW_CLASS(CSceneCharVisModelHandle, CSceneObjectVisModelHandle)

    static constexpr u32 kSkinCount = 3;

    explicit CSceneCharVisModelHandle(CPlugCharVisModel& model);
    ~CSceneCharVisModelHandle() override;
    CMwNod* GetModel() const override;

    CMwNodRef<CPlugCharVisModel> Model;
    std::array<CMwNodRef<CSceneAnimFileSkelBinding>, kSkinCount> SkelBindings; // none without a body

private:
    void LoadSounds();

    std::vector<CMwNodRef<CPlugSound>> m_Sounds; // that it keeps ready, whatever an editor gives the model later
};

// The handles of all scenes. They last as long as somebody holds them.
class CSceneGlobalMgrCharVis : public CMwNod {
    MW_CLASS(CSceneGlobalMgrCharVis, CMwNod)

    static CSceneGlobalMgrCharVis& Get();
    CMwNodRef<CSceneCharVisModelHandle> GetHandle(CPlugCharVisModel& model);
    const CFastBuffer<CSceneCharVisModelHandle*>& GetHandles() const { return ModelHandles; }

private:
    friend CSceneCharVisModelHandle;
    CFastBuffer<CSceneCharVisModelHandle*> ModelHandles; // in the order in which they were made
    std::map<const CPlugCharVisModel*, CSceneCharVisModelHandle*> m_ByModel;
};
