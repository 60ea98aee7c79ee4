/*
 * Sets up vehicles, characters and skins in the running game without loading models from files.
 * Add makes an info and its article, and AddVehicle and AddCharacter call it with their own
 * models. AddSkin looks up the article by name, so the vehicle or character must have been added
 * first. The two lists hold references to the infos and skins.
 */
#pragma once

#include "game/application/ctn_app.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "plug/character/char_phy_model.h"
#include "system/packs/pack_manager.h"
#include "tests/car_scene.h"
#include "tests/character_model.h"
#include "tests/write_zip.h"

// Adds vehicles and characters to the catalogue of a game, and skins for them to the folder of the user.
struct SSkinnedVehicles {
    static SGameCtnIdentifier GetIdent(const char* name) { return { CMwId(name), CMwId("Vehicles"), kMakerId }; }
    // Searches the catalogue of the current game and dereferences the result, so the name must be
    // in it.
    static CGameCtnArticle& GetArticle(const char* name) { return *CurrentGame().Catalog->FindArticle(GetIdent(name)); }

    CGameCtnObjectInfo& Add(CGameCtnApp& app, const char* name, CMwNod* phyModel, CMwNod* visModel)
    {
        CGameCtnObjectInfo& info = *Infos.emplace_back(new CGameCtnObjectInfo);
        info.Ident = GetIdent(name);
        info.ObjectInfoType = EObjectInfoType::Vehicle;
        info.PhyModel = phyModel;
        info.VisModel = visModel;
        const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
        article->Ident = info.Ident;
        article->CollectorFid = &CSystemEngine::s_Instance->GetDataFolder()->AddFid(Widen(name) + u".ObjectInfo.Kvz");
        // The file entry carries the info itself, so the article leads to it although no such file
        // is written here.
        article->CollectorFid->AttachNod(info);
        auto& chapters = app.GlobalCatalog->Chapters;
        // Only the first call makes a chapter, and only if the game has none. Later articles join
        // the last chapter.
        if (chapters.empty()) chapters.push_back(CGameCtnChapter::CreateForCollectionId(info.Ident.Collection));
        chapters.back()->AddArticleSorted(*article);
        return info;
    }
    void AddVehicle(CGameCtnApp& app, const char* name) { Add(app, name, new STestCarModel, new CPlugVehicleVisModel); }
    void AddCharacter(CGameCtnApp& app, const char* name)
    {
        // Unlike the model of a vehicle, that of a character is wrapped in a buffer, here with a
        // single version.
        const CMwNodRef<CMwRefBuffer> versions = new CMwRefBuffer;
        versions->Add(CMwNodRef<CPlugCharPhyModel>(new CPlugCharPhyModel).Get());
        const CMwNodRef<CPlugCharVisModel> look = MakeCharVisModel();
        CGameCtnObjectInfo& info = Add(app, name, versions.Get(), look.Get());
        app.MobilFactory->Looks.AddUse(*app.MobilFactory->Looks.Add({ &info }, *look));
    }
    CSystemPackDesc& AddSkin(const char* vehicle, const char* file,
                             std::initializer_list<std::pair<std::string, std::string>> files)
    {
        CSystemFid& fid = *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Skins\\" + Widen(file));
        // The archive is written before the pack manager is asked for its description, so that the
        // file has its content by then.
        fid.WriteContent(ZipOf(files));
        CSystemPackDesc& skin = CSystemPackManager::s_Instance->GetPackDescForFid(fid);
        Skins.emplace_back(&skin);
        GetArticle(vehicle).AddSkin(skin);
        return skin;
    }

    std::vector<CMwNodRef<CGameCtnObjectInfo>> Infos;
    std::vector<CMwNodRef<CSystemPackDesc>> Skins;
};
