#pragma once

#include "scene/characters/animation/skel_binding.h"
#include "scene/objects/solid_vis.h"

// The look of a character, shared by all characters that have it. The handle keeps the sounds loaded, and holds the
// bindings through which the skeletons are animated.
class CSceneCharVisModelHandle : public CSceneObjectVisModelHandle {
    MW_CLASS(CSceneCharVisModelHandle, CSceneObjectVisModelHandle)

    static constexpr u32 kEvolutionCount = 3;

    explicit CSceneCharVisModelHandle(CPlugCharVisModel& model);
    ~CSceneCharVisModelHandle() override;
    CMwNod* GetModel() const override;

    CMwNodRef<CPlugCharVisModel> Model;
    // One binding for each skin; null if the skin has no body that can be animated.
    std::array<CMwNodRef<CSceneAnimFileSkelBinding>, kEvolutionCount> SkelBindings;

private:
    void LoadSounds();

    std::vector<std::shared_ptr<CPlugSound>> m_Sounds; // from CAudioEngine::KeepLoaded
};

// The handles of all scenes. A handle lasts as long as something refers to it.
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
