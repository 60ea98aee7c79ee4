/*
 * Runs the placement rules on a small map and compares the answers as text: "yes", the reason for
 * a refusal, or "no" if there is none. The fixture makes a new map for each test, and its helpers
 * each wrap one rule. Tests change models, flags and neighbouring blocks between calls, so an
 * expectation depends on the lines before it. On this map level 2 is on the ground, level 1 below
 * it and level 5 above it.
 */
#include "game/map/grid/placement_rules.h"

#include "core/log.h"
#include "core/text/text.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>

namespace {

struct PlacementRules : testing::Test, SMapEnvironment {
    PlacementRules()
    {
        // These models need a terrain in their lists. Without one CheckGroundUnder finds no wanted
        // ground, and FindGroundVariantForTerrain skips the variant.
        for (CGameCtnBlockInfo* model :
             { AsBlockInfoUnchecked(Clip.Nod()).Get(), AsBlockInfoUnchecked(House.Nod()).Get() })
            StandOn(*model, { "Grass" });
        Map->InitChallenge({}, false);
    }
    CMapGrid& Grid() const { return *Map->Grid; }

    // Sets the ground that each column of the model needs.
    void StandOn(CGameCtnBlockInfo& model, std::initializer_list<const char*> zones) const
    {
        auto& terrains = model.VariantBaseGround->AutoTerrains;
        terrains.clear();
        for (const char* zone : zones) {
            terrains.push_back(new CGameCtnAutoTerrain);
            // The size is read after the push, so offsets run along x from 0. Two zones give 0 and
            // 1, the columns of a model that is two cells wide.
            terrains.back()->Offset = { s32(terrains.size()) - 1, 0, 0 };
            terrains.back()->CreateGenealogy(CMwId(zone), 0, 0);
        }
        Ground.Collection->PrepareBlockInfo(&model);
    }

    // Returns "yes" if `rule` allows the block. Otherwise returns the reason that it gives, or "no" if it gives none.
    template <class F>
    static CFastString Ask(const CGameCtnBlockInfoVariant& variant, const GmNat3& cell, u32 dir, const CMapGrid& grid,
                           F rule)
    {
        // This word marks a message that the rule left alone. It also lets the expectation below
        // catch a rule that allows the block but still writes a reason.
        CFastStringInt message = u"no";
        const bool isAllowed = rule(CPlacementRules(grid, { variant, cell, dir }), &message);
        EXPECT_TRUE(!isAllowed || message == u"no");
        return isAllowed ? "yes" : ToUtf8(message);
    }
    CFastString Stand(const CGameCtnBlockInfoVariant& variant, const GmNat3& cell, u32 dir = kNorth) const
    {
        return Ask(variant, cell, dir, Grid(),
                   [](const auto& rules, auto* message) { return rules.CheckHeightsAndTerrain(message); });
    }
    CFastString Replace(const CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir = kNorth,
                        bool keepsPrePlacedBlocks = false) const
    {
        return Ask(*model.VariantBaseGround, cell, dir, Grid(), [=](const auto& rules, auto* message) {
            return rules.CheckReplacement(keepsPrePlacedBlocks, message);
        });
    }
    CFastString Connect(const CGameCtnBlockInfoVariant& variant, const GmNat3& cell, u32 dir = kNorth) const
    {
        // With false for allowAutoTerrain, the place type of the variant decides whether it brings
        // its own ground.
        return Ask(variant, cell, dir, Grid(),
                   [](const auto& rules, auto* message) { return rules.CheckClips(false, message); });
    }

    // Must stay above Map: members are constructed in the order of declaration, so the capture
    // already runs while the map is made.
    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
};

constexpr const char* kWrongTerrain = "This block cannot be placed on this terrain.";
constexpr const char* kWrongSurface = "A block's clip is not on the right surface.";
constexpr const char* kWrongVariant = "The block cannot replace this variant of the block.";

} // namespace

TEST_F(PlacementRules, VariantsAreRefusedAtTheWrongHeight)
{
    CGameCtnBlockInfoVariant &ground = *House->VariantBaseGround, &air = *House->VariantBaseAir;
    EXPECT_EQ(Stand(ground, { 3, 2, 3 }), "yes");
    EXPECT_EQ(Stand(ground, { 3, 5, 3 }), "This block must be placed on the ground.");
    EXPECT_EQ(Stand(ground, { 8, 2, 3 }), "no") << "outside";
    EXPECT_EQ(Stand(air, { 3, 5, 3 }), "yes");
    EXPECT_EQ(Stand(air, { 3, 2, 3 }), "This block must be placed in the air.");
    // The variant needs to be above the ground, and no special message covers a cell below it, so
    // the general one appears.
    EXPECT_EQ(Stand(air, { 3, 1, 3 }), "This block cannot be placed here.");
    air.BlockUnitInfos[0]->Underground = true;
    EXPECT_EQ(Stand(air, { 3, 1, 3 }), "yes");
    // The unit now needs to be underground, but the rule tests first for an air variant at ground
    // level, so this message wins over the one about the underground.
    EXPECT_EQ(Stand(air, { 3, 2, 3 }), "This block must be placed in the air.");
    EXPECT_EQ(Stand(air, { 3, 5, 3 }), "This block must be placed underground.");
    EXPECT_EQ(Stand(CGameCtnBlockInfoVariantAir(), { 3, 5, 3 }), "no") << "nothing to place";

    // From x 7 the tower would reach x 8, outside a map whose cells end at 7. From x 6 it just
    // fits.
    const CPlacementRules atTheBorder(Grid(), { *Tower->VariantBaseAir, { 7, 5, 3 }, kNorth });
    EXPECT_FALSE(atTheBorder.IsVariantBoxInMap());
    EXPECT_TRUE(CPlacementRules(Grid(), { *Tower->VariantBaseAir, { 6, 5, 3 }, kNorth }).IsVariantBoxInMap());
}

// The collection lists which ground may replace the one that a block wants. The same replacement must then lie below
// the whole block.
TEST_F(PlacementRules, ReplacementGroundMustLieBelowTheWholeBlock)
{
    const auto cabin = AddModel<CGameCtnBlockInfoClassic>("Cabin");
    cabin->VariantBaseGround->AddUnit({ 1, 0, 0 });
    const CGameCtnBlockInfoVariant& variant = *cabin->VariantBaseGround;
    EXPECT_EQ(Stand(variant, { 3, 2, 3 }), "no") << "it does not know its ground";
    StandOn(*cabin, { "Rock", "Rock" });
    EXPECT_EQ(Stand(variant, { 3, 2, 3 }), kWrongTerrain);
    EXPECT_EQ(FindGroundVariantForTerrain(Grid(), *cabin, { 3, 2, 3 }), -1);

    CGameCtnCollection& collection = *Ground.Collection;
    // Lake gets index 0 and Rock index 1. Both columns of the cabin want Rock and stand on Grass,
    // so both give 1 and agree.
    collection.BaseZoneIds = { CMwId("Lake"), CMwId("Rock") };
    collection.ReplacementZoneIds = { CMwId("Grass"), CMwId("Grass") };
    EXPECT_EQ(Stand(variant, { 3, 2, 3 }), "yes");
    EXPECT_EQ(FindGroundVariantForTerrain(Grid(), *cabin, { 3, 2, 3 }), 0);
    CGameCtnZoneGenealogy& second = *cabin->VariantBaseGround->AutoTerrains[1]->Genealogy;
    // The first column still gives 1. Lake gives 0 for the second, and Grass is not among the
    // BaseZoneIds, so it cannot give 1 either.
    for (const char* other : { "Grass", "Lake" }) {
        const s32 bottom = second.BottomHeight, top = second.TopHeight;
        second.CurrentZone = Ground.Collection->FindZone(CMwId(other));
        second.SetHeights(bottom, top);
        EXPECT_EQ(Stand(variant, { 3, 2, 3 }), kWrongTerrain) << other;
    }
}

TEST_F(PlacementRules, ReplacementNeedsTheRightModelVariantAndDirection)
{
    const auto gate = AddModel<CGameCtnBlockInfoClassic>("Gate");
    CGameCtnBlockUnitInfo& unit = *gate->VariantBaseGround->BlockUnitInfos[0];
    CGameCtnBlock* const house = Grid().CreateBlock(*House, { .Coord = { 3, 2, 3 }, .Dir = kEast, .IsGround = true });
    ASSERT_TRUE(house);
    EXPECT_EQ(Replace(*gate, { 3, 2, 3 }), "no") << "something stands there";
    EXPECT_EQ(Replace(*gate, { 4, 2, 3 }), "yes");
    EXPECT_EQ(Replace(*gate, { 8, 2, 3 }), "no");

    unit.ReplacementBlockInfo = AsBlockInfoUnchecked(House.Nod());
    EXPECT_EQ(Replace(*gate, { 3, 5, 3 }), "This block must replace a classic block.");
    // Terrain counts as a block here, but of the wrong model. The cell at level 5 above holds no
    // block at all, hence the other message.
    EXPECT_EQ(Replace(*gate, { 4, 2, 3 }), "This block cannot replace the current block.");
    const struct {
        EAllowedDirs Mode;
        // The house faces east, index 1. Its opposite is index 3, and the perpendicular directions
        // are 0 and 2.
        std::string Allowed; // for north, east, south and west: whether the block may face there
    } modes[] = { { EAllowedDirs::Same, "0100" },
                  { EAllowedDirs::Symmetrical, "0101" },
                  { EAllowedDirs::All, "1111" },
                  { EAllowedDirs::OpposedOnly, "0001" },
                  { EAllowedDirs::PerpendicularOnly, "1010" } };
    for (const auto& [mode, allowed] : modes) {
        unit.ReplacementDir = mode;
        for (u32 dir = 0; dir < 4; ++dir)
            EXPECT_EQ(Replace(*gate, { 3, 2, 3 }, dir),
                      allowed[dir] == '1' ? "yes" : "The replacement block is facing the wrong direction.")
                << u32(mode) << dir;
    }
    unit.ReplacementDir = EAllowedDirs::All;
    // The gate can only replace blocks whose MobilIndex its own model has, too. It has no mobil 60.
    house->Flags.MobilIndex = 60;
    EXPECT_EQ(Replace(*gate, { 3, 2, 3 }), kWrongVariant);
    house->Flags.MobilIndex = 0;
    // From y 1 the raised unit still reaches the house at y 2, and mobil 0 is valid again. So the
    // refusal comes from the missing unit at ground level.
    unit.Offset.y = 1; // no longer on the ground
    EXPECT_EQ(Replace(*gate, { 3, 1, 3 }), kWrongVariant);
}

TEST_F(PlacementRules, BlocksMayReplaceRoadsIfTheirClipsFit)
{
    const auto gate = AddModel<CGameCtnBlockInfoClassic>("Gate");
    CGameCtnBlock* const road =
        Grid().CreateBlock(*AsBlockInfoUnchecked(Road.Nod()), { .Coord = { 3, 2, 3 }, .IsGround = true });
    ASSERT_TRUE(road);
    EXPECT_EQ(Replace(*gate, { 3, 2, 3 }), "yes");
    EXPECT_EQ(Replace(*gate, { 3, 2, 3 }, kNorth, true), "You cannot replace pre-placed blocks.");
    road->Flags.Editable = true;
    EXPECT_EQ(Replace(*gate, { 3, 2, 3 }, kNorth, true), "yes");
    Grid().CreateBlock(*House, { .Coord = { 3, 2, 2 }, .IsGround = true }); // this house has a clip towards the road
    EXPECT_EQ(Replace(*gate, { 3, 2, 3 }), "no");
    // The house at z 2 turns its clip to the road's cell, and the gate had nothing to match it.
    // South is the side towards lower z, so the same clip there restores the fit.
    gate->VariantBaseGround->BlockUnitInfos[0]->SetClip(kSouth, Clip);
    EXPECT_EQ(Replace(*gate, { 3, 2, 3 }), "yes");
}

TEST_F(PlacementRules, RefusesClipsOnTheWrongSurface)
{
    const CGameCtnBlockInfoVariant &ground = *House->VariantBaseGround, &air = *House->VariantBaseAir;
    EXPECT_EQ(Connect(ground, { 0, 2, 3 }), "yes") << "free clips may lead out of the map";
    EXPECT_EQ(Connect(ground, { 3, 2, 7 }), "A block's clip is outside the building area.");
    EXPECT_EQ(Connect(air, { 3, 5, 3 }), "yes");
    EXPECT_EQ(Connect(air, { 3, 2, 3 }), kWrongSurface);
    Clip->VariantBaseGround->AutoTerrains.clear();
    EXPECT_EQ(Connect(ground, { 3, 2, 3 }), kWrongSurface) << "there is no such clip for grass";
    CGameCtnAutoTerrain& slope = *House->VariantBaseGround->AutoTerrains.emplace_back(new CGameCtnAutoTerrain);
    // The house's clip leads to z + 1, so this terrain covers the cell beyond it. It changes
    // nothing yet, as the variant does not place its terrain when Connect passes false.
    slope.Offset = { 0, 0, 1 };
    slope.CreateGenealogy(CMwId("Rock"), 0, 0);
    Ground.Collection->RebuildGenealogy(*slope.Genealogy, 0, true);
    EXPECT_EQ(Connect(ground, { 3, 2, 3 }), kWrongSurface);
    // Now IsAtChangedGround accepts the side and CheckClassicClip is skipped, so it no longer
    // matters that the clip has no variant for grass.
    House->VariantBaseGround->AutoTerrainPlaceType = EAutoTerrainPlace::Force;
    EXPECT_EQ(Connect(ground, { 3, 2, 3 }), "yes") << "the ground that comes with the block rises there";
    Clip->VariantBaseAir->BlockUnitInfos[0]->Underground = true;
    EXPECT_EQ(Connect(air, { 3, 5, 3 }), "A block's clip is not in the underground area.");
    EXPECT_EQ(Connect(air, { 3, 1, 3 }), "yes");
}

TEST_F(PlacementRules, ClipsMustFitTheBlockThatTheyFace)
{
    const CGameCtnBlockInfoVariant& ground = *House->VariantBaseGround;
    // The tower fills the cell that the house's clip leads to and has no fitting clip there. The
    // road below passes because CheckClips does not look at the clips of roads.
    Grid().CreateBlock(*Tower, { .Coord = { 3, 2, 4 }, .IsGround = true });
    EXPECT_EQ(Connect(ground, { 3, 2, 3 }), "A block's clip overrides another block.");
    EXPECT_EQ(Connect(*AsBlockInfoUnchecked(Road.Nod())->VariantBaseGround, { 3, 2, 3 }), "yes");
    // This house faces south, so its clip leads to z 1, while that of the new house leads from z 1
    // to z 2. The two meet.
    Grid().CreateBlock(*House, { .Coord = { 1, 2, 2 }, .Dir = kSouth, .IsGround = true });
    EXPECT_EQ(Connect(ground, { 1, 2, 1 }), "yes") << "both have the same";

    CGameCtnBlock* const other = Grid().CreateBlock(*House, { .Coord = { 5, 2, 6 }, .IsGround = true });
    Grid().AddFreeClips(*other);
    EXPECT_EQ(Connect(ground, { 6, 2, 6 }), "yes");
    // Both houses use this model, so the change also affects the free clip that is already in the
    // grid. The refusal of a free clip has no message.
    FreeClip->IsExclusiveFreeClip = true;
    FreeClip->ASymmetricalClipId = CMwId("Another");
    EXPECT_EQ(Connect(ground, { 6, 2, 6 }), "no");
}

// The model of the ground may also cover the level above it. Clips, which are the ends of blocks, must not lie there.
TEST_F(PlacementRules, RefusesClipsInCellsThatTerrainCovers)
{
    const CMwNodRef<CGameCtnBlockInfo> grass = Ground.Collection->DefaultZone->GetBlockInfo();
    grass->VariantBaseGround->AddUnit({ 0, 1, 0 });
    // The fixture has already made the map with a ground model of one level. It must be made
    // again, so that the added unit gets into the grid.
    Map->InitChallenge({}, false);
    // The clip leads to {3, 3, 4}, which has the right level but holds terrain. The clip of an air
    // variant does not go on the ground, so CheckClassicClip refuses it without a message.
    EXPECT_EQ(Connect(*House->VariantBaseAir, { 3, 3, 3 }), "no");
}
