/*
 * Builds an environment and a catalogue in memory, to which tests add block and item models by
 * name. AddModel and AddItem both pass through MakeArticle, which gives the model its Ident, a
 * file object and a preloaded article. They differ in where the article ends up: that of a block
 * goes into the collection's list, that of an item into the catalogue. The collection id ties the
 * chapter and the models together.
 */
#pragma once

#include "game/current_game.h"
#include "game/map/catalog/catalog.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"
#include "tests/environment.h"
#include "tests/scenes.h"

// An environment and a catalogue, whose models are made here and not loaded from files.
struct SMacroBlockModels {
    SMacroBlockModels()
    {
        Environment.AddFrontier("F", "A", "B", 2);
        Environment.Finish();
        Get().SquareSize = 32;
        Get().SquareHeight = 8;
        Catalog->Chapters.push_back(CGameCtnChapter::CreateForCollectionId(Get().CollectionId));
        CurrentGame().Catalog = Catalog.Get();
    }
    CGameCtnCollection& Get() { return *Environment.Collection; }

    // Adds the model of a block. The model's variant for the air has shapes, its variant for the ground has none.
    template <class T = CGameCtnBlockInfoClassic> CMwNodRef<T> AddModel(const char* name)
    {
        const CMwNodRef<T> model = new T;
        model->OnCreate();
        // The slots must exist before AddMobil fills them, here slots 0 to 5 with one call of
        // NewMobil each.
        model->VariantBaseAir->GrowMobilSlots(6);
        for (u32 slot = 0; slot < 6; ++slot) model->VariantBaseAir->AddMobil(slot, NewMobil().Get());
        Get().ArticleBlockInfoList.push_back(MakeArticle(*model, name));
        return model;
    }
    CMwNodRef<CGameCtnObjectInfo> AddItem(const char* name)
    {
        const CMwNodRef<CGameCtnObjectInfo> item = new CGameCtnObjectInfo;
        Catalog->AddArticle(*MakeArticle(*item, name));
        return item;
    }
    CMwNodRef<CGameCtnArticle> MakeArticle(CGameCtnCollector& collector, const char* name)
    {
        // The order matters: the article is created from this Ident, and the model is attached to
        // its file before Preload, so that Preload has a model without reading a file.
        collector.Ident = { CMwId(name), Get().CollectionId, kMakerId };
        Files.push_back(new CSystemFidFile(Widen(name)));
        Files.back()->AttachNod(collector);
        Articles.push_back(CGameCtnArticle::CreateFromIdent(Files.back().Get(), collector.Ident, ""));
        Articles.back()->Preload();
        return Articles.back();
    }

    SEnvironment Environment;
    const CMwNodRef<CGameCtnCatalog> Catalog = new CGameCtnCatalog;
    std::vector<CMwNodRef<CSystemFidFile>> Files;
    std::vector<CMwNodRef<CGameCtnArticle>> Articles;
};
