/*
 * Checks what InstantiateBlock builds for a block: the ground's texture, skins on solids and on
 * materials, the mobils of clips, decals, and the anchor points in a model. The fixture supplies a
 * small map and a house whose model notes the ground's replacement while it is copied. Several
 * tests build the same block again after changing one input, so each expectation rests on the
 * steps before it.
 */
#include "game/map/grid/scene_objects.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "core/text/text.h"
#include "plug/file/file_img.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/material.h"
#include "plug/skin/game_skin.h"
#include "scene/decals/decals_manager.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/map_environment.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

namespace {

// Notes which texture replaces that of the ground while this mobil is copied for a block.
struct CNotingMobil : CSceneMobil {
    // InstantiateBlock wears its skins only while it builds the mobils, so the replacement can be
    // seen from inside the copy but not afterwards. Seen becomes null when nothing replaces the
    // texture. The returned mobil is a new one, which gives the block something to show.
    CMwNodRef<CSceneMobil> Duplicate(CFileBudget*) override
    {
        const auto key = CSystemFidParameters::SParam_Fid::KeyOf(*Texture);
        const auto* const found = CSystemFidParameters::GetCurrent().GetParam<CSystemFidParameters::SParam_Fid>(key);
        Seen = found ? found->Replacement.Get() : nullptr;
        return NewMobil();
    }
    // Must be set before the first copy, because Duplicate dereferences it.
    CSystemFid* Texture = nullptr;
    const CMwNod* Seen = nullptr;
};

// The environment is a base class, so its files, models and decoration exist before NewMap runs
// for the member Map. The constructor then makes Noting the house's model on the ground and sets
// up the map.
struct SceneObjects : testing::Test, SMapEnvironment {
    SceneObjects()
    {
        Noting->Texture = &AddFile("Ground");
        House->VariantBaseGround->SetMobil(0, 0, Noting.Get());
        Map->InitChallenge({}, false);
    }
    // Writes a file named Grass.dds to a folder of its own and returns its entry in the data
    // folder. Since the name is the same in each folder, a remapping can swap one file for another
    // by changing the folder alone.
    CSystemFid& AddFile(const std::string& folder)
    {
        Files.Disk.Write("app/GameData/" + folder + "/Grass.dds");
        return *Files->GetDataFolder()->GetFidByPath(Widen(folder) + u"\\Grass.dds");
    }
    // Lets `modifier` replace the ground's texture by a file in `folder`, and returns that file.
    const CMwNod* Modify(CGameCtnDecorationTerrainModifier& modifier, const std::string& folder)
    {
        const CSystemFid& file = AddFile(folder);
        modifier.Remapping = new CPlugGameSkin;
        // Ties the ground's texture to the name "Grass". With the RemapFolder "Night", the
        // replacement is therefore Night\Grass.dds.
        modifier.Remapping->AddEntry(Noting->Texture, "Grass", ClassIdOf<CPlugFileImg>);
        modifier.RemapFolder = &Files->GetDataFolder()->GetOrCreateFolderByPath(Widen(folder) + u"\\");
        return &file;
    }
    // IsGround makes the block use VariantBaseGround, where the tests put their models.
    CGameCtnBlock& Add(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir = kNorth)
    {
        return *Map->Grid->CreateBlock(model, { .Coord = cell, .Dir = dir, .IsGround = true });
    }

    // Stands before Map so that it exists before the map is made and until after the map is
    // destroyed.
    const CLogCapture Quiet;
    const CMwNodRef<CNotingMobil> Noting = new CNotingMobil;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
};

} // namespace

TEST_F(SceneObjects, BlocksUseTheGroundTextureOfTheirPlace)
{
    CGameCtnBlock& house = Add(*House, { 3, 2, 3 });
    const auto build = [&] {
        InstantiateBlock(*Map, house);
        EXPECT_TRUE(house.Mobil);
        return Noting->Seen;
    };
    // The decoration's modifiers have no Remapping yet, so WearTerrain puts nothing on.
    EXPECT_EQ(build(), nullptr);
    const CMwNod* const night = Modify(*Decoration->TerrainModifierBase, "Night");
    const CMwNod* const covered = Modify(*Decoration->TerrainModifierCovered, "Covered");
    EXPECT_EQ(build(), night);
    // WearTerrain asks only whether this id is assigned, so the name itself does not matter. The
    // covered modifier now goes before the base one.
    house.AppliedTerrainModifierId = CMwId("Roof");
    EXPECT_EQ(build(), covered);

    // The house was made for a ground of rock, but it stands on grass.
    const CMwNodRef<CGameCtnAutoTerrain> rock = new CGameCtnAutoTerrain;
    // FindReplacementTerrain looks for the terrain at the offset of the house's first unit at
    // ground level, so the offsets must agree.
    rock->Offset = {};
    rock->CreateGenealogy(CMwId("Rock"), 0, 0);
    // FindReplacementTerrain gives up if the genealogy has no CurrentZone.
    Ground.Collection->RebuildGenealogy(*rock->Genealogy, 0, true);
    House->VariantBaseGround->AutoTerrains.push_back(rock);
    // The zones differ now, but the collection has no modifier for rock on grass, so the choice
    // falls back to the covered one.
    EXPECT_EQ(build(), covered);
    // The index that FindReplacementZone returns for the pair of zones also selects the modifier.
    // Here entry 0 means that a model made for Rock stands on Grass.
    Ground.Collection->BaseZoneIds = { CMwId("Rock") };
    Ground.Collection->ReplacementZoneIds = { CMwId("Grass") };
    Ground.Collection->ReplacementTerrainModifiers = { new CGameCtnDecorationTerrainModifier };
    const CMwNod* const mixed = Modify(*Ground.Collection->ReplacementTerrainModifiers[0], "Mixed");
    // The applied modifier's id is still assigned: a modifier for the pair of zones goes before
    // it.
    EXPECT_EQ(build(), mixed);
    // The replacement must end with the build. Otherwise it would also change models that are
    // copied later.
    EXPECT_TRUE(CSystemFidParameters::GetCurrent().GetParam<CSystemFidParameters::SParam_Fid>(
                    CSystemFidParameters::SParam_Fid::KeyOf(*Noting->Texture)) == nullptr);
}

TEST_F(SceneObjects, BlockSkinsReplaceTheSolidOfTheModel)
{
    CSystemFids& folder = *Files->GetDataFolder();
    const auto store = [&folder](const char16_t* name) {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *NewSolid(), &folder));
        return folder.GetFidByPath(name);
    };
    CSystemFid* const wall = store(u"Wall.Solid.kvz");
    // Makes a new skin on each call. The pillar and the house's article thus replace the same file
    // through separate skins, and one can be changed without the other.
    const auto addSkin = [wall](CMwNodRef<CPlugGameSkin>& skin) {
        skin = new CPlugGameSkin;
        skin->AddEntry(wall, "*Wall", ClassIdOf<CPlugSolid>);
    };
    const auto pillar = AddModel<CGameCtnBlockInfoClassic>("Pillar");
    addSkin(pillar->Skin);
    addSkin(Catalog->FindArticle(House->Ident)->GameSkin);
    const CMwNodRef<CSceneMobil> model = new CSceneMobil;
    // The solid comes from a model with a file of its own. That file is what the skins replace.
    model->SetSolid(CPlugSolid::CreateFromModel(LoadNodRefFromFid<CPlugSolid>(*wall).Get()).Get());
    House->VariantBaseGround->SetMobil(0, 0, model.Get());
    // FindParentSkin now takes the pillar's skin for ParentPackDesc, while PackDesc still goes
    // with the skin of the house's article.
    House->VariantBaseGround->BlockUnitInfos[0]->ReplacementBlockInfo = pillar.Get();

    CGameCtnBlock& house = Add(*House, { 3, 2, 3 });
    const auto shown = [&] {
        InstantiateBlock(*Map, house);
        // The name of the file behind the shown model tells which skin won.
        return ToUtf8(house.Mobil->GetSolid()->Model->Fid->GetMaster().FileName);
    };
    EXPECT_EQ(shown(), "Wall.Solid.kvz");
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    house.Skin = new CGameCtnBlockSkin;
    // PackDesc is still null, so only the skin of the block above is worn.
    house.Skin->ParentPackDesc = &packs.GetPackDescForFid(*store(u"Blue.Solid.kvz"));
    EXPECT_EQ(shown(), "Blue.Solid.kvz");
    // Both skins now replace the wall. The own skin is put on last and wins.
    house.Skin->PackDesc = &packs.GetPackDescForFid(*store(u"Red.Solid.kvz"));
    EXPECT_EQ(shown(), "Red.Solid.kvz");
    // The article's skin now aims at another file, so Red no longer replaces the wall and Blue
    // shows through from the pillar's skin.
    Catalog->FindArticle(House->Ident)->GameSkin->CustomizableFids[0] = CMwNodRef<CMwNod>(&AddFile("Other"));
    EXPECT_EQ(shown(), "Blue.Solid.kvz") << "it has no wall of its own";
    house.Skin = {};
    EXPECT_EQ(shown(), "Wall.Solid.kvz");
}

// A skin also replaces the materials of a solid that lies inside the block's model, such as one that was edited with
// the modeller. Such a solid has no file that the skin could replace as a whole.
TEST_F(SceneObjects, SkinsReplaceMaterialsOfSolidsInsideBlockModels)
{
    CSystemFids& folder = *Files->GetDataFolder();
    // Returns the material itself, whose Fid is set once it has been saved.
    const auto store = [&folder](const char16_t* name) {
        const CMwNodRef<CPlugMaterial> material = new CPlugMaterial;
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *material, &folder));
        return material;
    };
    const CMwNodRef<CPlugMaterial> wall = store(u"Wall.kvz"), sign = store(u"Sign.kvz"),
                                   dark = store(u"Night\\Wall.kvz");
    const auto newSkin = [&](const char* name) {
        const CMwNodRef<CPlugGameSkin> skin = new CPlugGameSkin;
        skin->AddEntry(wall->Fid, name, ClassIdOf<CPlugMaterial>);
        return skin;
    };
    Catalog->FindArticle(House->Ident)->GameSkin = newSkin("*Wall");
    const CMwNodRef<CSceneMobil> model = NewMobil();
    // The tree lies directly in the mobil, without a solid that has a file. Only its material can
    // be replaced.
    model->GetTree()->SetVisual(new CPlugVisualIndexedTriangles, nullptr, wall.Get());
    House->VariantBaseGround->SetMobil(0, 0, model.Get());
    CGameCtnBlock& house = Add(*House, { 3, 2, 3 });
    const auto getShown = [&] {
        InstantiateBlock(*Map, house);
        return house.Mobil->GetTree()->Material;
    };
    EXPECT_EQ(getShown(), wall);
    Decoration->TerrainModifierBase->Remapping = newSkin("Wall");
    // The name "Wall" is looked up in this folder and leads to Night\Wall.kvz, which was stored
    // above.
    Decoration->TerrainModifierBase->RemapFolder = folder.GetFolderByPath(u"Night\\");
    EXPECT_EQ(getShown(), dark);
    // Without a Remapping, WearTerrain skips this modifier, so the sign can only come from the
    // block's own skin.
    Decoration->TerrainModifierBase->Remapping = nullptr;
    house.Skin = new CGameCtnBlockSkin;
    house.Skin->PackDesc = &CSystemPackManager::s_Instance->GetPackDescForFid(*sign->Fid);
    EXPECT_EQ(getShown(), sign);
}

TEST_F(SceneObjects, ClipsShowAMobilOnEachSideThatHasAClip)
{
    // The fixture has already set up the map. It is emptied and set up again once IsBlockHelpers
    // is on.
    Map->ClearBlocks(false);
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*Map, "IsBlockHelpers"), 0u);
    const bool isShown = true;
    ASSERT_EQ(Map->ParamSetByPath(path, &isShown), kParamDone);
    Map->InitChallenge({}, false);
    const CMwNodRef<CSceneMobil> helper = NewMobil();
    // The clip is created without IsGround, so BuildSideClipMobils uses variant 0 of the air
    // model.
    Clip->VariantBaseAir->HelperMobil = helper;
    CGameCtnBlock& clip =
        *Map->Grid->CreateBlock(*AsBlockInfoUnchecked(Clip.Nod()), { .Coord = { 3, 5, 3 }, .MobilVariantIndex = 0 });
    // Sets the four sides explicitly, so the result does not depend on what CreateBlock put there.
    clip.BlockUnits[0]->SetClip(kNorth, {});
    clip.BlockUnits[0]->SetClip(kEast, Clip);
    clip.BlockUnits[0]->SetClip(kSouth, {});
    clip.BlockUnits[0]->SetClip(kWest, {});
    InstantiateBlock(*Map, clip);
    // A clip has mobils only for its sides and for its helpers, never a main one.
    EXPECT_FALSE(clip.Mobil);
    for (u32 side = 0; side < 4; ++side) EXPECT_EQ(bool(clip.ExtraMobils[side]), side == kEast) << side;
    ASSERT_TRUE(clip.HelperMobil);
    CPlugTree* const shown = clip.HelperMobil->GetTree()->FindById(CMwId("HelperTree"));
    ASSERT_TRUE(shown && shown->GetChilds().size() == 1);
    EXPECT_TRUE(shown->Flags.IsVisible);
    EXPECT_TRUE(Member<bool>(*Map, "IsBlockHelpers"));
    // A quarter turn to the east within a cell of 32 takes the origin to the corner at x = 32, z =
    // 0, so the turned tree still covers the same cell.
    EXPECT_EQ(shown->GetChilds()[0]->Location.Transl, (GmVec3{ 32, 0, 0 }));
    // Hides the tree that is already shown, without building the block again.
    Map->Grid->SetBlockHelpers(false, true);
    EXPECT_FALSE(shown->Flags.IsVisible);
}

TEST_F(SceneObjects, DecalsLieOnTheirBlock)
{
    CSystemFids& folder = *Files->GetDataFolder();
    // BuildBlockDecals needs this folder to read the decals and makes none without it.
    Ground.Collection->FolderDecalModels = &folder;
    const CMwNodRef<CPlugDecalModel> model = new CPlugDecalModel;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Moss.kvz", *model, &folder));
    SBitmapDecal decal;
    decal.Model = model;
    decal.Id = CMwId("Moss");
    decal.Location.Transl = { 1, 2, 0 };
    const CMwNodRef<CGameCtnSolidDecals> decals = new CGameCtnSolidDecals;
    decals->DecalSet.SetDecals({ decal }, {}, folder);
    // Entry (0, 0) is the one with the fixture's mobil, which the house shows.
    House->VariantBaseGround->GetMobilEntry(0, 0)->SolidDecals.push_back(decals);

    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    auto* const manager = static_cast<CSceneDecalsManager*>(scene->CreateManager(ClassIdOf<CSceneDecalsManager>));
    folder.AddFid(u"Day.Scene3d.kvz").AttachNod(*scene);
    Decoration->DecoSize->Scene.Set(scene.Get());
    // Facing south makes the test notice if a decal is not turned with its block.
    CGameCtnBlock& house = Add(*House, { 3, 2, 3 }, kSouth);
    EXPECT_EQ(house.CountDecalSets(CGameCtnBlock::kNone, 0, {}, CGameCtnBlockInfoMobil::kAnyIntensity), 1);
    EXPECT_EQ(House->CountSolidDecals(true, 0, 0, CGameCtnBlock::kNone, {}, CGameCtnBlockInfoMobil::kAnyIntensity), 1);
    EXPECT_EQ(Map->Grid->GetTerrainBlockAt(0, 0)->DecalIntensity, 1u);
    EXPECT_EQ(house.CountDecalSets(0, 0, CMwId("Other"), 1), 0);
    EXPECT_EQ(house.CountDecalSets(1, 0, {}, 1), -1);
    // kNone lies beyond the end of SolidDecals, so no set is chosen and no layer is made.
    house.DecalIndex = CGameCtnBlock::kNone;
    InstantiateBlock(*Map, house);
    EXPECT_FALSE(house.DecalInstance);
    house.DecalIndex = 0;
    InstantiateBlock(*Map, house);
    ASSERT_EQ(manager->GetLayers().size(), 1u);
    const auto& placed = manager->GetLayers().begin()->second->GetBitmapDecals();
    ASSERT_EQ(placed.size(), 1u);
    // Cell 3 starts at 3 * 32 = 96. The half turn takes the decal from x = 1, z = 0 to 31 and 32
    // within the cell, which gives 127 and 128.
    EXPECT_NEARLY(placed[0].Location.Transl, (GmVec3{ 4 * 32 - 1, 2, 4 * 32 })); // the cell's floor is at the height 0
    // The block holds its layer through DecalInstance, so releasing the mobils must remove the
    // decals too.
    house.ReleaseMobils();
    EXPECT_TRUE(manager->GetLayers().empty());
}

TEST_F(SceneObjects, FindsTheAnchorPointsOfABlock)
{
    const CMwNodRef<CSceneMobil> model = NewMobil();
    // Covers a node that is no anchor, a numbered anchor, one with a suffix after the slash, and
    // one without a number.
    const char* const names[] = { "Wall", "Anchor_Pole_1", "Anchor_Pole_2/Left", "Anchor_Flag" };
    for (u32 i = 0; i < 4; ++i) {
        const CMwNodRef<CPlugTree> node = new CPlugTree;
        node->Name = CMwId(names[i]);
        // The x of a node is its index in `names`, so a position tells which node was found.
        node->SetLocation({ {}, { float(i), 0, 0 } });
        model->GetTree()->AddChild(node.Get());
    }
    House->VariantBaseGround->SetMobil(0, 0, model.Get());
    CGameCtnBlock& house = Add(*House, { 3, 2, 3 });
    // "Anchor_Pole_2" also finds the node with the suffix "/Left". An unknown or empty id gives
    // the middle of the cell, 32 / 2 = 16.
    const struct {
        CMwId Id;
        GmVec3 Place;
    } cases[] = { { CMwId("Anchor_Pole_2"), { 2, 0, 0 } },
                  { CMwId("Anchor_Flag"), { 3, 0, 0 } },
                  { CMwId("Anchor_Pole_3"), { 16, 0, 16 } },
                  { {}, { 16, 0, 16 } } };
    for (const auto& [id, place] : cases) {
        const auto point = Map->Grid->CreateAnchorPoint(house, id);
        EXPECT_EQ(point->LocationInBlock.Transl, place) << id.GetText();
        EXPECT_EQ(point->Block.Get(), &house);
    }
    constexpr u32 kAny = 0xFFFFFFFF;
    EXPECT_TRUE(Map->Grid->CollectAnchorPoints({ {}, kAny }).empty()) << "nothing is shown yet";
    InstantiateBlock(*Map, house);
    // Two nodes are poles, but the block yields one point, that of the first.
    const auto points = Map->Grid->CollectAnchorPoints({ CMwId("Pole"), kAny });
    ASSERT_EQ(points.size(), 1u);
    EXPECT_EQ(points[0]->TreeId, CMwId("Anchor_Pole_1"));
    EXPECT_EQ(CMapGrid::CreateAnchorPointFromVisual(house, { {}, 2 })->TreeId, CMwId("Anchor_Pole_2/Left"));
    // Anchor_Flag has no number, so a request for number 1 finds nothing.
    EXPECT_FALSE(CMapGrid::CreateAnchorPointFromVisual(house, { CMwId("Flag"), 1 }));
}
