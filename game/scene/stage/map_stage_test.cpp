/*
 * Tests how a map stage keeps a scene in step with its map. The fixture builds a small map, a
 * scene and a stage. The tests then change blocks through the map's grid, where they wait in
 * queues until UpdateChallengeBlockMobils, and hand items to the stage directly. What they check
 * is mostly read from the scene, not from the stage: its mobils, sounds, collision leaves, colour
 * indices and shadow flags. Several tests lower or raise a count and compare it with the one taken
 * before, so they do not depend on what the terrain adds.
 */
#include "game/scene/stage/map_stage.h"

#include "core/log.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/object_info.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/shadows.h"
#include "game/scene/stage/zone_setup.h"
#include "hms/config.h"
#include "hms/physics/coll_zone.h"
#include "hms/zone.h"
#include "plug/anim/anim_file.h"
#include "plug/physics/map_object_models.h"
#include "plug/sound/sound.h"
#include "scene/map_coloring.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene_phy.h"
#include "tests/animated_character.h"
#include "tests/recording_viewport.h"
#include "tests/staged_map.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace {

struct MapStage : testing::Test, SStagedEnvironment {
    // The order matters: InitChallenge comes before the stage, whose constructor needs a map with
    // a grid, and the game scene gets its 3D scene and managers before the stage puts anything in
    // them. The last call shows the terrain, so that each test starts with empty queues.
    MapStage()
    {
        const CLogCapture quiet;
        // Both sounds are one object, so a count of the sources that play Sound1 covers Sound2 as
        // well.
        House->Sound1 = House->Sound2 = new CPlugSound;
        // A lamp with a spot where characters can lean on it.
        const CMwNodRef<CPlugMapObjectPhyModel> touched = new CPlugMapObjectPhyModel;
        touched->Surface = new CPlugSurface;
        touched->Surface->OnCreate();
        // The yaw is not zero, so that a test can tell whether the turn of the spot is added to
        // that of the item.
        touched->AnimPlacements.push_back({ .Yaw = 0.5f, .Position = { 1, 0, 0 }, .ClipName = CMwId("Lean") });
        Lamp->PhyModel = touched.Get();
        Lamp->VisModelStatic = MakeSolid(6).Get();
        // AddAnchoredObjects shows only Ornament items. With another type, a stage that is built
        // anew would lack the lamps.
        Lamp->ObjectInfoType = EObjectInfoType::Ornament;
        Lamp->Ident = Ident(CMwId("Lamp"));
        AddArticle(*Lamp, Lamp->Ident);
        Map->InitChallenge({}, false);
        Game->Setup(Scene.Get(), {}, {});
        Scene->ScenePhy->CreateManagers();
        Game->Stage = std::make_shared<CMapStage>(*Game, *Map);
        Game->Stage->UpdateChallengeBlockMobils();
    }
    // The stage holds a plain reference to the game scene, so it has to end here, while all
    // members still exist.
    ~MapStage() override { Game->Stage = nullptr; }

    // Only queues the block: the scene shows it after the next UpdateChallengeBlockMobils. A block
    // counts as standing on the ground only in the layer y = 2.
    CGameCtnBlock* Place(CGameCtnBlockInfo& model, const GmNat3& cell) const
    {
        return Map->Grid->CreateBlock(model, { .Coord = cell, .IsGround = cell.y == 2 });
    }
    // The map does not queue items, so the stage is told here, and the lamp is in the scene at
    // once.
    CGameCtnAnchoredObject& AddLamp(const GmVec3& position, float yaw) const
    {
        CGameCtnAnchoredObject* const lamp =
            Map->Grid->CreateItem(*Lamp, { .RelativeOrAbsolutePosition = position, .Yaw = yaw });
        Game->Stage->AddAnchoredObjectMobil(*lamp);
        return *lamp;
    }

    // What the scene holds of the map, in numbers, and where the spots for bodies are.
    struct SFigures {
        // The comparison covers the character spots one by one, so two scenes are equal only if
        // their items also come in the same order.
        size_t Blocks, Items, Mobils, Sounds, Surfaces;
        u32 VertexCount, CopperPrice;
        std::vector<GmVec3> CharacterSpots;
        bool operator==(const SFigures&) const = default;
    };
    SFigures Count() const
    {
        CHmsCollZone& zone = *Game->GetMgrCollision();
        // AddLamp does not go through UpdateChallengeBlockMobils, so surfaces may be new. They
        // have to be taken into the static part of the zone before its leaves are counted.
        zone.UpdateStatic();
        // The values go to the fields by position, so a new field of SFigures needs its value at
        // the same place here.
        SFigures figures = { Game->Stage->GetBlockCount(),
                             Game->Stage->GetItemCount(),
                             Scene->Mobils.size(),
                             Scene->Sounds.size(),
                             zone.GetLeaves(EHmsCollCategory::Static).size(),
                             Map->VertexCount,
                             Map->CopperPrice,
                             {} };
        for (const SPlugAnimPhasedClipRef& part : Game->Stage->GetCharacterSpots())
            figures.CharacterSpots.push_back(part.Position);
        return figures;
    }

    const CMwNodRef<CGameCtnObjectInfo> Lamp = new CGameCtnObjectInfo;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    // Members are destroyed in reverse order, so the game scene goes before the scene and the map
    // that it was set up with.
    const CMwNodRef<CGameScene> Game = new CGameScene;
};

} // namespace

// Makes 60 rounds of 6 random changes. After rounds 0, 10, 20, 30, 40 and 50 it notes the figures,
// ends the stage, builds another one from the same map and expects equal figures. A leak or a
// missed change in the step-by-step updates shows up as a difference.
TEST_F(MapStage, SceneMatchesTheMapAfterRandomChanges)
{
    const CLogCapture quiet;
    const SFigures empty = Count();
    EXPECT_EQ(empty.Blocks, 64u) << "its terrain";
    // The fixed seed gives the same changes in each run, so a failure can be repeated.
    std::mt19937 random(3);
    // Braces evaluate their values from left to right, so the draws for x, y and z have a fixed
    // order. Heights are 2 to 5.
    const auto cell = [&] { return GmNat3{ u32(random() % 8), u32(2 + random() % 4), u32(random() % 8) }; };
    std::vector<CGameCtnAnchoredObject*> lamps;
    for (int round = 0; round < 60; ++round) {
        for (int i = 0; i < 6; ++i) {
            const GmNat3 at = cell();
            // Two of the six cases place a block and one removes a block, so the map tends to fill
            // up. An empty cell makes cases 2 and 3 do nothing.
            switch (random() % 6) {
            case 0:
            case 1:
                Place(random() % 2 ? static_cast<CGameCtnBlockInfo&>(*House) : *Tower, at);
                break;
            case 2:
                if (CGameCtnBlock* const block = Map->Grid->GetBlockAt(at)) Map->Grid->RemoveBlock(block);
                break;
            case 3:
                if (CGameCtnBlock* const block = Map->Grid->GetBlockAt(at)) Map->Grid->Scene.QueueBlockToRebuild(block);
                break;
            case 4: // adds a lamp, perhaps at the place of another one
                lamps.push_back(&AddLamp({ float(random() % 3), 0, 0 }, 1));
                break;
            default:
                if (lamps.empty()) break;
                const size_t index = random() % lamps.size();
                // The stage finds an item by its address, so it has to let go of the lamp before
                // the map does. The pointer then leaves the list, so that it cannot be drawn
                // again.
                Game->Stage->RemoveAnchoredObjectMobil(*lamps[index]);
                Map->RemoveAnchoredObject(lamps[index]);
                lamps.erase(lamps.begin() + s64(index));
            }
        }
        // One update handles all six changes, so a block may have been placed, queued for a
        // rebuild and removed before the stage sees it.
        Game->Stage->UpdateChallengeBlockMobils();
        const CMapSceneQueues& queues = Map->Grid->Scene;
        ASSERT_TRUE(queues.GetBlocksToAdd().IsEmpty() && queues.GetBlocksToRemove().IsEmpty() &&
                    queues.GetBlocksToRebuild().IsEmpty() && !queues.PeekMobilToUpdate());
        if (round % 10) continue;

        // The scene must be the same as if it were built anew from the map.
        const SFigures figures = Count();
        ASSERT_EQ(figures.Items, lamps.size());
        ASSERT_EQ(figures.CharacterSpots.size(), lamps.size());
        // The division drops the remainder: 1,250 vertices cost 12.
        ASSERT_EQ(figures.CopperPrice, figures.VertexCount / 100);
        // The old stage has to end before the next one is made. A direct assignment would
        // construct the new stage while the old one still had its mobils in the scene.
        Game->Stage = nullptr;
        ASSERT_EQ(Map->VertexCount, 0u);
        ASSERT_TRUE(Scene->Mobils.empty() && Scene->Sounds.empty());
        Game->Stage = std::make_shared<CMapStage>(*Game, *Map);
        Game->Stage->UpdateChallengeBlockMobils();
        Game->Stage->AddAnchoredObjects();
        ASSERT_EQ(Count(), figures);
    }
}

// Colour index 0 means no base colour, and the bases count from 1.
TEST_F(MapStage, ColoursItsBases)
{
    const CLogCapture quiet;
    House->BaseType = EBaseRole::Generator;
    House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    CGameCtnBlock* const houses[] = { Place(*House, { 1, 3, 1 }), Place(*House, { 5, 3, 5 }) };
    Game->Stage->UpdateChallengeBlockMobils();
    const auto colourOf = [&](u32 house) {
        return houses[house]->GetFirstMobil()->Item->GetCorpora()[0]->GetVisCst().SplitIndex;
    };
    // A set is compared because it does not matter which house gets which colour, only that they
    // differ.
    EXPECT_EQ((std::set<u32>{ colourOf(0), colourOf(1) }), (std::set<u32>{ 1, 2 }));
    // The indices 0, 1 and 2 are in use, which makes three groups.
    EXPECT_EQ(Scene->GetDefaultZone()->LightingState.GroupCount, 3u);
    EXPECT_EQ(Scene->GetManager<CSceneMgrMapColoring>()->CapturableStates.size(), 2u);

    Map->Grid->RemoveBlock(houses[1]);
    Game->Stage->UpdateChallengeBlockMobils();
    // The bases are numbered anew: the remaining house has colour 1, even if it had 2 before.
    EXPECT_EQ(colourOf(0), 1u);
    House->BaseType = EBaseRole::None;
    // A change of the model queues no block, so the bases have to be updated by a direct call.
    Game->Stage->UpdateBases();
    EXPECT_EQ(colourOf(0), 0u);
}

TEST_F(MapStage, CleansTheSceneAfterTheMapWasCleared)
{
    const CLogCapture quiet;
    AddLamp({ 10, 0, 0 }, 0);
    Map->ClearBlocks(false); // takes the models from the blocks while the stage still shows them
    Game->Stage->UpdateChallengeBlockMobils();
    // The test never asks the stage to remove the lamp, so the end of the stage has to take it
    // out.
    Game->Stage = nullptr;
    EXPECT_TRUE(Scene->Mobils.empty() && Scene->Sounds.empty());
}

// The last block fills the gap, so the list stays dense and only one other SceneIndex changes.
// With 64 terrain blocks, the first tower gets index 64, and after its removal the block with the
// highest index gets 64.
TEST_F(MapStage, LastBlockTakesTheIndexOfARemovedOne)
{
    const s32 first = s32(Game->Stage->GetBlockCount());
    CGameCtnBlock* const blocks[] = { Place(*Tower, { 0, 5, 0 }), Place(*Tower, { 3, 5, 0 }),
                                      Place(*Tower, { 3, 5, 3 }) };
    Game->Stage->UpdateChallengeBlockMobils();
    ASSERT_EQ(blocks[0]->SceneIndex, first);
    const s32 last = s32(Game->Stage->GetBlockCount()) - 1;
    CGameCtnBlock* moved = nullptr;
    // The block is looked up by its index before the removal, because afterwards its index is a
    // different one.
    for (const auto& block : Map->Blocks)
        if (block->SceneIndex == last) moved = block.Get();
    Map->Grid->RemoveBlock(blocks[0]);
    Game->Stage->UpdateChallengeBlockMobils();
    ASSERT_TRUE(moved);
    EXPECT_EQ(moved->SceneIndex, first);
}

TEST_F(MapStage, BlocksHaveAtMostTwoSounds)
{
    const size_t count = Scene->Sounds.size();
    CPlugSolid& solid = *House->VariantBaseGround->GetMobil(0, 0)->GetSolid();
    // A house has two sounds at most. The sounds of the solid come first (`emitters` is their number), and the sounds
    // of the block model get the places that are left.
    for (const size_t emitters : { 0, 1, 2 }) {
        // This sound is a different object from the model's own, so the two kinds can be counted
        // apart. Each emitter has index 0 and thus plays it.
        solid.Sounds.Models = { CMwNodRef<CMwNod>(new CPlugSound) };
        solid.Sounds.ModelIndexs.assign(emitters, 0);
        solid.Sounds.Locations.assign(emitters, {});
        CGameCtnBlock* const house = Place(*House, { 4, 2, 4 });
        Game->Stage->UpdateChallengeBlockMobils();
        ASSERT_EQ(Scene->Sounds.size(), count + 2);
        const auto plays = [&](const CPlugSound* sound) {
            return size_t(
                std::ranges::count(Scene->Sounds, sound, [](const auto& source) { return source->GetSound(); }));
        };
        // With 0, 1 or 2 emitters, 2, 1 or 0 places are left for the model's sounds.
        EXPECT_EQ(plays(House->Sound1.Get()), 2 - emitters);
        Map->Grid->RemoveBlock(house);
        Game->Stage->UpdateChallengeBlockMobils();
        EXPECT_EQ(Scene->Sounds.size(), count);
    }
}

TEST_F(MapStage, BodySpotsTurnWithTheirItem)
{
    AddLamp({ 10, 0, 0 }, 3);
    const auto parts = Game->Stage->GetCharacterSpots();
    ASSERT_EQ(parts.size(), 1u);
    // The item's 3 and the spot's 0.5 make 3.5, which is beyond pi, so the sum is wrapped to about
    // -2.78.
    EXPECT_NEAR(parts[0].Yaw, 3.5f - 2 * kPi, 1e-4f);
}

// Two artists have a "Chair" with a clip "Sit". One clip lasts 1 s, the other one 3 s.
TEST_F(MapStage, BodySpotsUseTheAnimationOfTheirOwnItem)
{
    const auto makeChair = [&](u32 frameCount) {
        const CMwNodRef<CPlugAnimFile> file = new CPlugAnimFile;
        AddRestClip(*file, "Sit", frameCount, true);
        file->PhasedClips.push_back({ .Name = CMwId("Chair"), .ClipNames = { CMwId("Sit") } });
        const CMwNodRef<CPlugMapObjectPhyModel> model = new CPlugMapObjectPhyModel;
        model->AnimFile = file;
        // The spot names the phased clip "Chair", not the clip "Sit" inside it. Both files use the
        // same two names, so the stage has to rename one phased clip.
        model->AnimPlacements.push_back({ .ClipName = CMwId("Chair") });
        return model;
    };
    const CMwNodRef<CPlugMapObjectPhyModel> chairs[] = { makeChair(10), makeChair(30) };
    const auto sitDown = [&] {
        for (const auto& chair : chairs) {
            // Both items share the object info Lamp, whose model is swapped in between. Each item
            // has to keep the spots of the model that it was added with.
            Lamp->PhyModel = chair.Get();
            AddLamp({}, 0);
        }
        auto parts = Game->Stage->GetCharacterSpots();
        CPlugAnimFile& file = *Scene->ScenePhy->AnimFile;
        ResolvePhasedClipRefs(parts, &file);
        std::vector<float> durations;
        for (const SPlugAnimPhasedClipRef& part : parts) {
            const u32 clip = file.FindPhasedClipPhase(part.ClipIndex, 0);
            durations.push_back(file.EditionClips[file.Clips[clip].EditionClip].Duration);
        }
        return durations;
    };
    // If the names were mixed up, both chairs would have the same duration.
    EXPECT_EQ(sitDown(), (std::vector<float>{ 1, 3 }));
    EXPECT_EQ(chairs[0]->AnimFile->EditionClips.size(), 0u) << "the file stays as it is";
    EXPECT_EQ(Scene->ScenePhy->AnimFile->PhasedClips.size(), 2u);
}

// Without a visual model, the lamp still adds one surface to the zone and keeps its character
// spot.
TEST_F(MapStage, InvisibleItemsStillHaveACollisionSurface)
{
    Lamp->VisModelStatic = nullptr;
    const size_t before = Count().Surfaces;
    AddLamp({ 10, 0, 0 }, 0);
    EXPECT_EQ(Count().Surfaces, before + 1);
    EXPECT_EQ(Game->Stage->GetCharacterSpots().size(), 1u);
}

// An item may have thousands of spots for characters, and stand on the map many times. Beyond a limit, the last items
// are invisible.
TEST_F(MapStage, HidesTheLastItemsIfThereAreTooManyParts)
{
    const CLogCapture log;
    auto& placements = static_cast<CPlugMapObjectPhyModel&>(*Lamp->PhyModel).AnimPlacements;
    placements.assign(10'000, placements[0]);
    std::vector<CGameCtnAnchoredObject*> lamps;
    // A hundred lamps with 10,000 spots each ask for 1,000,000 parts, twice what m_PartsLeft
    // starts with. About fifty fit, so lamp 40 is well inside the limit and the last one well
    // beyond it.
    for (int i = 0; i < 100; ++i) lamps.push_back(&AddLamp({}, 0));
    EXPECT_TRUE(Game->Stage->GetItemMobil(*lamps[40]));
    EXPECT_FALSE(Game->Stage->GetItemMobil(*lamps.back()));
    EXPECT_LT(Game->Stage->GetCharacterSpots().size(), 600'000u);
    // The whole text is compared, so the message may come only once, although many lamps are
    // refused.
    EXPECT_EQ(log.Text, "[Map] The blocks and items of the map have too many parts: the last ones are not shown.\n");
    // Removed items give their parts back, which makes room for a new lamp.
    Game->Stage->RemoveAnchoredObjectMobil(*lamps[0]);
    Game->Stage->RemoveAnchoredObjectMobil(*lamps[1]);
    EXPECT_TRUE(Game->Stage->GetItemMobil(AddLamp({}, 0)));
}

TEST_F(MapStage, ChangingBlocksOrItemsRedrawsTheShadows)
{
    CRecordingViewport viewport;
    ConfigureMenuShadowGroups(viewport);
    Game->Setup(Scene.Get(), {}, &viewport);
    CHmsShadowGroup& scenery = *viewport.Config->ShadowGroups[1];
    // Clears the flag before the change, so that a true result can only come from the change or
    // from the update after it. Blocks need that update, since they are only queued.
    const auto isDrawnAfter = [&](auto change) {
        scenery.IsStaticDirty = false;
        change();
        Game->Stage->UpdateChallengeBlockMobils();
        return scenery.IsStaticDirty;
    };
    // An update without changes must leave the shadows alone; otherwise the checks below would
    // prove nothing.
    EXPECT_FALSE(isDrawnAfter([] {}));
    EXPECT_TRUE(isDrawnAfter([&] { SetupMapShadows(viewport, *Map, nullptr, SMapShadows::AsMapSays); }));
    EXPECT_TRUE(isDrawnAfter([&] { AddLamp({ 40, 20, 40 }, 0); }));
    CGameCtnBlock* house = nullptr;
    EXPECT_TRUE(isDrawnAfter([&] { house = Place(*House, { 3, 6, 3 }); }));
    EXPECT_TRUE(isDrawnAfter([&] { Map->Grid->RemoveBlock(house); }));
}

TEST_F(MapStage, WaterFogUsesTheValuesOfTheCollection)
{
    Map->Collection->WaterFogMaxDepth = 6;
    Map->Collection->WaterFogClampAboveDist = 7;
    SetUpLightAndEffects(*Scene, *Map, nullptr);
    const auto& values = Scene->GetDefaultZone()->LightingState.EnvValues;
    // The two values differ, so a mix-up of depth and distance would fail.
    EXPECT_EQ(values[25], 6);
    EXPECT_EQ(values[26], 7);
}

TEST_F(MapStage, HidesPlayerMadeBlocksIfThereAreTooManyParts)
{
    const CLogCapture quiet;
    auto& placements = static_cast<CPlugMapObjectPhyModel&>(*Lamp->PhyModel).AnimPlacements;
    placements.assign(100'000, placements[0]);
    std::vector<CGameCtnAnchoredObject*> lamps;
    // Adds lamps until one is refused, so no parts are left. With 100,000 spots each, about five
    // fit into the 500,000.
    do lamps.push_back(&AddLamp({}, 0));
    while (Game->Stage->GetItemMobil(*lamps.back()));
    const auto isSeen = [&](const GmNat3& cell) {
        // The reference keeps the block alive during the update, after which its mobil is looked
        // at.
        const CMwNodRef<CGameCtnBlock> block = Place(*House, cell);
        Game->Stage->UpdateChallengeBlockMobils();
        return block && block->Mobil;
    };
    EXPECT_TRUE(isSeen({ 1, 4, 1 })) << "the game's own";
    // A model that belongs to a file in the user's folder counts as made by players. The house
    // before it took no parts and was shown in spite of the full limit; from here on, houses need
    // room.
    Files->GetUserFolder()->GetOrCreateFidByPath(u"Blocks\\House.kvz")->AttachNod(*House);
    EXPECT_FALSE(isSeen({ 3, 4, 3 }));
    // One lamp gives back some 100,000 parts, more than enough for a house.
    Game->Stage->RemoveAnchoredObjectMobil(*lamps[0]);
    EXPECT_TRUE(isSeen({ 5, 4, 5 }));
}
