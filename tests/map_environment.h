#pragma once

#include "game/current_game.h"
#include "game/map/blocks/block.h"
#include "game/map/catalog/catalog.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/object_info.h"
#include "scene/objects/mobil.h"
#include "system/archive_nod.h"
#include "tests/environment.h"
#include "tests/installation.h"

#include <set>

// Takes the blocks that a map has queued for its scene, and marks them as shown or removed, as a game does.
inline void EmptySceneQueues(CMapSceneQueues& queues)
{
    while (queues.PopBlockToRebuild()) {
    }
    while (const auto block = queues.PopBlockToAdd()) block->SceneIndex = 0;
    while (const auto block = queues.PopBlockToRemove()) block->SceneIndex = -1;
}

// Lists the blocks that wait to be added to the scene of a map. EmptySceneQueues empties this queue.
inline std::multiset<std::string> ListBlocksToAdd(const CGameCtnChallenge& map)
{
    std::multiset<std::string> blocksToAdd;
    for (const auto& block : map.Grid->Scene.GetBlocksToAdd()) {
        const auto [x, y, z] = block->Coord;
        std::string text = block->Identifier.Id.GetText();
        for (const u32 value : { x, y, z, u32(block->Dir), u32(block->Flags.MobilIndex) })
            text += ' ' + std::to_string(s32(value));
        for (u32 side = 0; side < 4 && block->IsKind(EBlockKind::Clip); ++side)
            text += ' ' + block->BlockUnits.at(0)->GetClip(side)->Ident.Id.GetText();
        blocksToAdd.insert(text);
    }
    return blocksToAdd;
}

// An environment whose maps can be played and edited: grass, rocks a level higher, and lakes two levels deep in the
// rocks. A map has 8 x 16 x 8 cells, and its grass lies on level 2; on grass there may be pylons.
struct SMapEnvironment {
    SMapEnvironment()
    {
        Files->OnRegistered();
        Ground.AddFrontier("Cliff", "Grass", "Rock", 1);
        Ground.AddFrontier("Shore", "Rock", "Lake", -2);
        for (const auto& zone : Ground.Collection->CompleteZoneList) AddModel(*zone->GetBlockInfo(), zone->ZoneId);
        Clip = AddModel<CGameCtnBlockInfoClip>("Clip");
        FreeClip = AddModel<CGameCtnBlockInfoClip>("FreeClip");
        FreeClip->ClipType = EClipType::FreeClipSide;
        Road = AddModel<CGameCtnBlockInfoRoad>("Road");
        Pylon = AddModel<CGameCtnBlockInfoPylon>("Pylon");
        House = AddModel<CGameCtnBlockInfoClassic>("House");
        Tower = AddModel<CGameCtnBlockInfoClassic>("Tower");
        for (CGameCtnBlockInfoVariant* variant : House->GetVariants()) {
            variant->BlockUnitInfos[0]->SetClip(kNorth, Clip);
            variant->BlockUnitInfos[0]->SetClip(kEast, FreeClip);
            variant->BlockUnitInfos[0]->SetClip(kWest, FreeClip);
        }
        for (CGameCtnBlockInfoVariant* variant : Tower->GetVariants()) {
            variant->AddUnit({ 0, 1, 0 });
            variant->AddUnit({ 1, 0, 0 });
        }
        for (const auto& model : m_Models)
            for (CGameCtnBlockInfoVariant* variant : model->GetVariants()) variant->UpdateDerived(model->GetKind());
        const CMwNodRef<CGameCtnAutoTerrain> ground = new CGameCtnAutoTerrain;
        ground->Offset = {};
        ground->CreateGenealogy(CMwId("Grass"), 0, kNorth);
        Pylon->VariantBaseGround->AutoTerrains.push_back(ground);
        const auto grass = Ground.Collection->DefaultZone;
        grass->BlockInfoClip = Clip;
        grass->BlockInfoPylon = Pylon;
        Ground.Collection->SquareSize = 32;
        Ground.Collection->SquareHeight = 8;
        Ground.Finish();

        Decoration->OnCreate();
        Decoration->Ident = Ident(CMwId("Day"));
        SetSize({ 8, 16, 8 });
        AddArticle(*Decoration, Decoration->Ident);
        Chapter->CollectionFid = Files->GetDataFolder()->GetOrCreateFidByPath(u"Collections\\Moon.Collection.Kvz");
        Chapter->CollectionFid->AttachNod(*Ground.Collection);
        Catalog->Chapters.push_back(Chapter);
        CurrentGame().Catalog = Catalog.Get();
    }

    void SetSize(const GmNat3& size) const
    {
        CGameCtnDecorationSize& deco = *Decoration->DecoSize;
        deco.SizeX = size.x;
        deco.SizeY = size.y;
        deco.SizeZ = size.z;
        deco.BaseHeight = 1;
    }

    static SGameCtnIdentifier Ident(CMwId name) { return { name, CMwId("Moon"), kMakerId }; }

    CMwNodRef<CGameCtnChallenge> NewMap() const
    {
        const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
        map->OnCreate();
        map->Identifier.Collection = CMwId("Moon");
        map->DecorationIdentifier = Decoration->Ident;
        return map;
    }
    // Adds a block like one that was just read from a file: it knows the name of its model, but not yet the model.
    static CGameCtnBlock& AddBlock(CGameCtnChallenge& map, CMwId model, const GmNat3& coord, u32 dir = kNorth)
    {
        CGameCtnBlock& block = *map.Blocks.emplace_back(new CGameCtnBlock);
        block.Identifier = Ident(model);
        block.Coord = coord;
        block.Dir = ECardinalDir(dir);
        block.Flags.IsGround = true;
        return block;
    }

    template <class T> CMwNodRef<T> AddModel(const char* name)
    {
        const CMwNodRef<T> model = new T;
        model->OnCreate();
        const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
        for (CGameCtnBlockInfoVariant* variant : model->GetVariants())
            for (u32 slot = 0; slot < variant->MobilSlots.size(); ++slot) variant->AddMobil(slot, mobil.Get());
        AddModel(*model, CMwId(name));
        return model;
    }
    void AddModel(CGameCtnBlockInfo& model, CMwId name)
    {
        model.Ident = Ident(name);
        m_Models.emplace_back(&model);
        Ground.Collection->ArticleBlockInfoList.push_back(AddArticle(model, model.Ident));
    }
    CMwNodRef<CGameCtnArticle> AddArticle(CMwNod& collector, const SGameCtnIdentifier& ident) const
    {
        const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
        article->Ident = ident;
        article->CollectorFid = &GetFolder().AddFid(FromUtf8(ident.Id.GetText()) + u".Kvz");
        article->CollectorFid->AttachNod(collector);
        Chapter->AddArticleSorted(*article);
        return article;
    }
    // Adds `car` as the car of the environment.
    void AddVehicle(CGameCtnObjectInfo& car) const
    {
        car.Ident = Ground.Collection->VehicleIdent = Ident(CMwId("Car"));
        AddArticle(car, car.Ident);
    }
    // Saves the environment where a game looks for it when it starts.
    void Save() const
    {
        Ground.Collection->FolderBlockInfo = &GetFolder();
        const auto save = [](CSystemFid& file) {
            if (!CSystemArchiveNod::SaveNodToFid(file, *file.Nod)) throw std::runtime_error(ToUtf8(file.FileName));
        };
        for (const auto& article : Chapter->GetArticles()) save(*article->CollectorFid);
        save(*Chapter->CollectionFid);
    }

    CInstallation Files;
    const CMwNodRef<CGameCtnCatalog> Catalog = new CGameCtnCatalog;
    const CMwNodRef<CGameCtnChapter> Chapter = CGameCtnChapter::CreateForCollectionId(CMwId("Moon"));
    SEnvironment Ground{ "Grass", "Rock", "Lake" };
    CMwNodRef<CGameCtnDecoration> Decoration = new CGameCtnDecoration;
    CMwNodRef<CGameCtnBlockInfoClip> Clip, FreeClip;
    CMwNodRef<CGameCtnBlockInfoRoad> Road;
    CMwNodRef<CGameCtnBlockInfoPylon> Pylon;
    CMwNodRef<CGameCtnBlockInfoClassic> House; // one cell, with `Clip` to the North, `FreeClip` to the East and West
    CMwNodRef<CGameCtnBlockInfoClassic> Tower; // three cells: two above each other, and one to the West

private:
    CSystemFids& GetFolder() const { return Files->GetDataFolder()->GetOrCreateFolderByPath(u"Moon\\"); }

    std::vector<CMwNodRef<CGameCtnBlockInfo>> m_Models;
};
