/*
 * Extends the map environment with what is needed to show its maps. The constructor saves a scene
 * with one light and links it to the decoration, then puts mobils into the variants of the terrain
 * and the four building models. SaveRaceMap writes maps that use these blocks to the user's
 * folder. All solids come from MakeSolid, which joins a random mesh with a collidable surface.
 */
#pragma once

#include "hms/item.h"
#include "plug/geometry/solid.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"
#include "scene/pocs/light.h"
#include "system/archive_nod.h"
#include "system/paths.h"
#include "tests/light_mapped.h"
#include "tests/map_environment.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

// An environment whose maps can be shown: their blocks are seen and touched, and the decoration has a scene in a file.
// Terrain has 4 vertices; a house, a tower, a road and a pylon have 12.
struct SStagedEnvironment : SMapEnvironment {
    explicit SStagedEnvironment(const GmNat3& size = { 8, 16, 8 })
    {
        SetSize(size);
        const auto scene = NewScene<CScene3d>();
        scene->AddObject(*new CSceneLight);
        CSystemFids* const folder = Files->GetDataFolder();
        // The scene must be saved before the next line looks for its file in the folder.
        CSystemArchiveNod::SaveNodToFile(u"Day.Scene3d.Kvz", *scene, folder);
        Decoration->DecoSize->Scene.Fid = folder->GetFidByPath(u"Day.Scene3d.Kvz");

        // All terrain blocks share one mobil, and all buildings share the other, so a change to
        // one of them shows in every block that uses it.
        const auto terrainMobil = MakeBlockMobil(4), buildingMobil = MakeBlockMobil(12);
        for (const auto& zone : Ground.Collection->CompleteZoneList)
            FillMobilSlots(*zone->GetBlockInfo(), terrainMobil);
        for (CGameCtnBlockInfo* model :
             std::initializer_list<CGameCtnBlockInfo*>{ House.Get(), Road.Get(), Tower.Get(), Pylon.Get() })
            FillMobilSlots(*model, buildingMobil);
    }

    // Saves a new map of the type Race into the player's folder of maps. `path` has no extension.
    CMwNodRef<CGameCtnChallenge> SaveRaceMap(const CFastStringInt& path) const
    {
        const CMwNodRef<CGameCtnChallenge> map = NewMap();
        // The name is the last part of the path: "Cups\\One" is saved as "Maps\\Cups\\One.Map.Kvz"
        // and named "One".
        map->MapName = PathGetFileName(path);
        map->ChallengeParameters->MapType = u"Race";
        map->CreateUid();
        map->SetAuthorResult(60'000, 0);
        // A failed save throws the path, so a returned map has its file.
        if (!CSystemArchiveNod::SaveNodToFile(u"Maps\\" + path + u".Map.Kvz", *map, Files->GetUserFolder()))
            throw std::runtime_error(ToUtf8(path));
        return map;
    }

    static CMwNodRef<CPlugSolid> MakeSolid(u32 vertexCount)
    {
        const auto shader = MakeLightMappedShader();
        // RandomMesh makes triangles of whole groups of three: 4 vertices give one triangle and a
        // spare vertex, 12 give four triangles. Its seed is fixed, so equal counts give equal
        // meshes.
        const CMwNodRef<CPlugTree> tree = NodeOf(RandomMesh(vertexCount, 8), *shader);
        tree->Flags.IsCollidable = true;
        tree->Surface = new CPlugSurface;
        tree->Surface->OnCreate();
        const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
        solid->SetTree(tree.Get());
        return solid;
    }

private:
    static CMwNodRef<CSceneMobil> MakeBlockMobil(u32 vertexCount)
    {
        const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
        mobil->SetSolid(MakeSolid(vertexCount).Get());
        return mobil;
    }
    static void FillMobilSlots(const CGameCtnBlockInfo& model, const CMwNodRef<CSceneMobil>& mobil)
    {
        for (CGameCtnBlockInfoVariant* variant : model.GetVariants()) {
            variant->GrowMobilSlots(1);
            // An empty slot gets the mobil as its first. In a filled slot, only the first mobil is
            // replaced, and others stay.
            for (u32 slot = 0; slot < variant->MobilSlots.size(); ++slot)
                if (variant->MobilSlots[slot].empty())
                    variant->AddMobil(slot, mobil.Get());
                else
                    variant->SetMobil(slot, 0, mobil.Get());
        }
    }
};
