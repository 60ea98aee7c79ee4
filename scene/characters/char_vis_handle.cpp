/*
 * Keeps one shared handle for each character model, with what its display needs: skeleton bindings
 * and loaded sounds. GetHandle creates a handle at the first request for a model and finds it by
 * the model's address later; the destructor takes it out of the manager again.
 */
#include "scene/characters/char_vis_handle.h"

#include "audio/engine.h"
#include "plug/anim/anim_file.h"
#include "plug/character/char_vis_model.h"
#include "plug/character/skinned_player_model.h"
#include "plug/sound/sound.h"

// clang-format off
MW_CLASS_TABLE(CSceneCharVisModelHandle) = {
    .ClassId = 0x0A06E000,
    .Members = {
        NODE(Model, CPlugCharVisModel, .Access = kRead),
    },
};

MW_CLASS_TABLE(CSceneGlobalMgrCharVis) = {
    .ClassId = 0x0A090000,
    .Members = {
        NODE(ModelHandles, CSceneCharVisModelHandle, .Access = kRead),
    },
};
// clang-format on

CSceneCharVisModelHandle::CSceneCharVisModelHandle(CPlugCharVisModel& model) : Model(&model)
{
    const CPlugSkinnedPlayerModel* const player = model.SkinnedPlayerModel.Get();
    // Evolutions without a body or skeleton keep an empty binding at their index.
    for (u32 i = 0; player && player->AnimFile && i < kEvolutionCount; ++i)
        if (const CPlugSolid2Model* body = player->Evolutions[i].Model.Get(); body && body->Skel)
            SkelBindings[i] = CSceneGlobalMgrAnim::Get().GetSkelBinding(*player->AnimFile, *body->Skel);
    LoadSounds();
}

CSceneCharVisModelHandle::~CSceneCharVisModelHandle()
{
    CSceneGlobalMgrCharVis& manager = CSceneGlobalMgrCharVis::Get();
    std::erase(manager.ModelHandles, this);
    // The map holds plain pointers. Without this line GetHandle would return a destroyed handle.
    manager.m_ByModel.erase(Model.Get());
}

CMwNod* CSceneCharVisModelHandle::GetModel() const { return Model.Get(); }

void CSceneCharVisModelHandle::LoadSounds()
{
    // Walks the class table of the model, so a sound member added to that table is loaded without
    // a change here.
    for (const SMwMemberInfo& member : CPlugCharVisModel::ClassInfo.Members) {
        if (member.TargetClass() != ClassIdOf<CPlugSound>) continue;
        void* const slot = reinterpret_cast<std::byte*>(Model.Get()) + member.Offset;
        m_Sounds.push_back(CAudioEngine::KeepLoaded(static_cast<CPlugSound*>(member.Slot.Get(slot))));
    }
}

CSceneGlobalMgrCharVis& CSceneGlobalMgrCharVis::Get()
{
    static CSceneGlobalMgrCharVis s_Manager;
    return s_Manager;
}

CMwNodRef<CSceneCharVisModelHandle> CSceneGlobalMgrCharVis::GetHandle(CPlugCharVisModel& model)
{
    // A model that is not yet in the map gets a null entry, which the next line fills through this
    // reference.
    CSceneCharVisModelHandle*& handle = m_ByModel[&model];
    if (!handle) ModelHandles.push_back(handle = new CSceneCharVisModelHandle(model));
    return handle;
}
