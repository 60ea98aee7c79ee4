/*
 * Sets up a map editor with models that need grass below them, so that tests can try out
 * placements. The constructor first gives the ground variants of four models their grass and then
 * opens an editor; `Use` can put another editor in its place. Models added later through
 * `AddModel` get the same ground rule, and `Place` asks the map whether a block fits before it
 * places the block.
 */
#pragma once

#include "game/map/object_info.h"
#include "game/map_editor/placement/placement.h"
#include "tests/map_editor.h"

// A map on grass, which lies on level 2, and an editor that works on this map.
struct SPlacementStage : SMapEditorStage {
    explicit SPlacementStage(const GmNat3& size = { 16, 16, 16 }) : SMapEditorStage(size)
    {
        RequireGrassUnder(*Environment.House), RequireGrassUnder(*Environment.Tower);
        RequireGrassUnder(*Environment.Road), RequireGrassUnder(*Environment.Clip);
        Use(new CTestMapEditor);
    }
    void Use(CMwNodRef<CTestMapEditor> editor)
    {
        // `Edit` is a plain pointer that owns nothing, so it must be set anew whenever another
        // editor is opened.
        Open(editor);
        Edit = editor.Get();
    }

    // Replaces the terrains of each ground variant by one piece of grass for each column of units,
    // at height 0 of the block.
    void RequireGrassUnder(CGameCtnBlockInfo& model) const
    {
        for (CGameCtnBlockInfoVariantGround* variant : model.GetVariantsGround()) {
            variant->AutoTerrains.clear();
            for (const auto& unit : variant->BlockUnitInfos) {
                // Units above each other share a column: after a unit at (0, 0, 0), a unit at (0,
                // 1, 0) finds the same terrain and adds none.
                if (variant->FindAutoTerrainAt(s32(unit->Offset.x), s32(unit->Offset.z))) continue;
                const auto& terrain = variant->AutoTerrains.emplace_back(new CGameCtnAutoTerrain);
                terrain->Offset = { s32(unit->Offset.x), 0, s32(unit->Offset.z) };
                terrain->CreateGenealogy(CMwId("Grass"), 0, kNorth);
            }
        }
        Environment.Ground.Collection->PrepareBlockInfo(&model);
    }
    template <class T> CMwNodRef<T> AddModel(const char* name)
    {
        const auto model = Environment.AddModel<T>(name);
        RequireGrassUnder(*model);
        return model;
    }
    CMwNodRef<CGameCtnObjectInfo> AddItem(const char* name, const GmVec3& size)
    {
        const CMwNodRef<CGameCtnObjectInfo> item = new CGameCtnObjectInfo;
        item->Ident = SMapEnvironment::Ident(CMwId(name));
        item->ObjectInfoType = EObjectInfoType::Ornament;
        item->Flags.IsFreelyAnchorable = true;
        item->CubeSize = size;
        Environment.AddArticle(*item, item->Ident);
        return item;
    }

    // The models of a bridge, of its posts, and of a shed in the air that lets the posts pass.
    struct SBridge {
        CMwNodRef<CGameCtnBlockInfoClassic> Bridge, Post, Shed;
    };
    SBridge AddBridge()
    {
        const SBridge models{ AddModel<CGameCtnBlockInfoClassic>("Bridge"), AddModel<CGameCtnBlockInfoClassic>("Post"),
                              AddModel<CGameCtnBlockInfoClassic>("Shed") };
        models.Post->IsPillar = true;
        models.Bridge->VariantBaseAir->BlockUnitInfos[0]->PillarBlockInfo = AsBlockInfoUnchecked(models.Post.Nod());
        LetPillarThrough(*models.Shed, *models.Post);
        return models;
    }
    // Adds another air variant, copied from the base one, whose first unit names `pillar` as its
    // replacement. The base variant must have a unit and a mobil, and is left unchanged.
    static void LetPillarThrough(CGameCtnBlockInfo& model, CGameCtnBlockInfo& pillar)
    {
        const auto& open = model.AdditionalVariantsAir.emplace_back(new CGameCtnBlockInfoVariantAir);
        open->CopyFromAir(*model.VariantBaseAir, model.GetKind());
        open->ResetMobilSlots(1);
        open->AddMobil(0, model.VariantBaseAir->GetMobil(0, 0));
        open->BlockUnitInfos[0]->ReplacementBlockInfo = &pillar;
    }

    CMapGrid& Grid() const { return *Map->Grid; }
    // Returns null if the map refuses the block, so that a test can check for a refusal.
    CGameCtnBlock* Place(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir = kNorth) const
    {
        return Edit->Map.CanPlaceBlock(model, cell, dir, false).CanPlace ? Edit->Map.PlaceBlock(model, cell, dir)
                                                                         : nullptr;
    }

    CGameCtnEditorCommon* Edit = nullptr;
};
