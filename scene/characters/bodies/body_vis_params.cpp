/*
 * Keeps the model of a scene's bodies ready for as long as an object exists. LoadFromGameData
 * loads the model and the archive of its skin, makes an instance of the model while the skin
 * applies, and passes the handle of that instance to the constructor. The constructor adds an
 * entry to the scene's visual manager, if there is one, and the destructor releases it.
 */
#include "scene/characters/bodies/body_vis_params.h"

#include "plug/character/char_vis_model.h"
#include "plug/container/file_zip.h"
#include "plug/skin/game_skin.h"
#include "scene/scene.h"
#include "system/archive_nod.h"
#include "system/engine.h"

CSceneBodyVisParams::CSceneBodyVisParams(CScene& scene, CSceneCharVisModelHandle& handle)
    : ModelHandle(&handle), m_Visuals(scene.GetManager<CSceneMgrCharVis>())
{
    if (m_Visuals) m_Visuals->AddModelEntry(handle);
}

CSceneBodyVisParams::~CSceneBodyVisParams()
{
    // Members are destroyed after this body, so the handle is still held here.
    if (m_Visuals) m_Visuals->ReleaseModelEntry(*ModelHandle);
}

template <class T> static CMwNodRef<T> LoadData(std::u16string_view path)
{
    CSystemFid* const fid = CSystemEngine::s_Instance->GetFidByPath(path);
    return fid ? LoadNodRefFromFid<T>(*fid) : nullptr;
}

CMwNodRef<CSceneBodyVisParams> CSceneBodyVisParams::LoadFromGameData(CScene& scene)
{
    const auto model = LoadData<CPlugCharVisModel>(u":data:\\Projects\\Borrakvist\\CharParams\\Man.CharVisModel.Kvz");
    if (!model) return {};
    // The archive may be missing: the model is then instantiated with a null folder for the skin.
    const auto archive = LoadData<CPlugFileZip>(
        u":data:\\Projects\\Borrakvist\\GameCtnObjectInfo\\Characters\\ArenaPlayerDefaultSkin.zip");
    const CMwNodRef<CPlugGameSkin> skin = new CPlugGameSkin;
    skin->AddEntry(model->DummySkinnableFid.Get(), "Player_1", ClassIdOf<CPlugSolid2Model>);
    if (archive) archive->Install(archive->Fid->Folder, true);
    // Has to exist before Instantiate is called, and lasts until the function returns.
    const CPlugGameSkin::CScope applied(*skin, archive ? archive->GetRootFolder() : nullptr);
    const CMwNodRef<CPlugCharVisModel> instance = model->Instantiate();
    if (!instance) return {};
    const CMwNodRef<CSceneBodyVisParams> params =
        new CSceneBodyVisParams(scene, *CSceneGlobalMgrCharVis::Get().GetHandle(*instance));
    params->m_Skin = archive;
    return params;
}
