/*
 * Loads the character that shows animations and puts a body into a scene. The character is found
 * by building a whole vehicle in a scene made for the purpose, taking refs to its model, physics
 * and animations, and then unregistering the vehicle. CShownBody pairs its constructor and
 * destructor: the model and then the instance are added to the zone's CHmsMgrVisDyna, and they are
 * taken out in reverse order.
 */
#include "game/asset_editors/animation/shown_body.h"

#include "core/ref_buffer.h"
#include "game/application/ctn_app.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "game/mobils/skins.h"
#include "game/scene/game_scene.h"
#include "hms/item.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/zone.h"
#include "plug/character/char_phy_model.h"
#include "plug/character/char_vis_model.h"
#include "plug/character/skinned_player_model.h"
#include "scene/characters/toy_character.h"
#include "scene/scene3d.h"
#include "system/packs/pack_manager.h"

static SGameCtnIdentifier FindCharacter(const CGameCtnApp& app)
{
    const auto isCharacter = [&](const SGameCtnIdentifier& ident) {
        const CMwNodRef<CGameCtnObjectInfo> info = app.MobilFactory->GetVehicleObjectInfo(ident);
        return info && info->PhyModel->IsKindOf(ClassIdOf<CMwRefBuffer>);
    };
    // The empty identifier is tried before the catalogue. It is also the result when nothing is
    // found, so the caller has to check what gets built from it.
    if (isCharacter({}) || !app.GlobalCatalog) return {};
    for (const auto& chapter : app.GlobalCatalog->Chapters)
        for (const auto& article : chapter->GetArticles())
            if (article->IsVehicle() && isCharacter(article->Ident)) return article->Ident;
    return {};
}

SAnimCharacter LoadDefaultCharacter(const CGameCtnApp& app, CSystemFid* skin)
{
    SGameMobilSkinDesc desc{ .Identifier = FindCharacter(app), .Usage = kMobilInEditor };
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance; skin && packs)
        desc.SkinPacks.emplace_back(&packs->GetPackDescForFid(*skin));
    const CMwNodRef<CGameScene> nowhere = new CGameScene;
    const CMwNodRef<CSceneMobil> mobil = app.MobilFactory->CreateVehicleFromMobilDesc(desc, *nowhere);
    const auto* const toy = NodAs<CSceneToyCharacter>(mobil.Get());
    if (!toy) return {};

    SAnimCharacter character;
    if (toy->CharPhyModel) character.Physics = static_cast<CPlugCharPhyModel*>(toy->CharPhyModel->GetAt(0));
    const CPlugCharVisModel* const look = toy->CharVisModelHandle ? toy->CharVisModelHandle->Model.Get() : nullptr;
    if (const CPlugSkinnedPlayerModel* const body = look ? look->SkinnedPlayerModel.Get() : nullptr) {
        character.Model = body->Evolutions[0].Model;
        character.Animations = body->AnimFile;
    }
    // `character` already holds its own refs here, so the model and animations stay alive when
    // unused looks are removed.
    app.MobilFactory->UnregisterSkinnedMobil(*mobil);
    app.MobilFactory->Looks.RemoveUnused();
    return character;
}

CShownBody::CShownBody(CGameScene* scene, const CMwNodRef<CPlugSolid2Model>& model, const GmIso4& location)
    : m_Scene(scene), m_Model(model)
{
    CHmsZone* const zone = scene ? scene->GetZone() : nullptr;
    // Without a zone or a model nothing is added, and m_Instance stays 0xFFFFFFFF.
    if (!zone || !model) return;
    CHmsMgrVisDyna& bodies = zone->GetMgrVisDyna();
    m_Instance = bodies.AddInstance(bodies.AddModel(*model), location);
    bodies.FindInstance(m_Instance)->Item->SetShadowTexCast(1, true);
}

CShownBody::~CShownBody()
{
    CHmsZone* const zone = m_Scene ? m_Scene->GetZone() : nullptr;
    if (!zone || !m_Model) return;
    // The instance goes before the model it shows, and the model is released before unused ones
    // are cleared.
    zone->GetMgrVisDyna().RemoveInstance(&m_Instance);
    zone->GetMgrVisDyna().ReleaseModel(*m_Model);
    zone->GetMgrVisDyna().ReleaseUnusedModels();
}
