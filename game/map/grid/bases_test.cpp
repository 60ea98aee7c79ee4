/*
 * Checks how CMapBases groups placed blocks into bases, and how start positions and intro cameras
 * follow from blocks and items. The fixture gives Wire and Core their base roles and builds the
 * grid. The tests of bases then place blocks straight in that grid, call
 * UpdateAndFindExtraGenerator, and only afterwards read the getters, which return what the last
 * call found. One test compares random maps with a simple grouping of its own; the others use
 * small fixed layouts.
 */
#include "game/map/grid/bases.h"

#include "core/log.h"
#include "game/map/attributes.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/document/challenge_traffic_elem_desc.h"
#include "game/map/grid/start_positions.h"
#include "game/map/object_info.h"
#include "plug/traffic/traffic_squares.h"
#include "tests/map_environment.h"
#include "tests/scenes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <set>

namespace {

struct MapBases : testing::Test, SMapEnvironment {
    MapBases()
    {
        Wire->BaseType = EBaseRole::Conductor;
        Core->BaseType = EBaseRole::Generator;
        // Creates Map->Grid, which Add dereferences, so this must run before the first block is
        // placed.
        Map->InitChallenge({}, false);
    }
    CGameCtnBlock& Add(const CMwNodRef<CGameCtnBlockInfoClassic>& model, const GmNat3& cell, bool isGround = false)
    {
        return *Map->Grid->CreateBlock(*model, { .Coord = cell, .IsGround = isGround });
    }

    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnBlockInfoClassic> Wire = AddModel<CGameCtnBlockInfoClassic>("Wire");
    const CMwNodRef<CGameCtnBlockInfoClassic> Core = AddModel<CGameCtnBlockInfoClassic>("Core");
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
    CMapBases Bases;
};

} // namespace

TEST_F(MapBases, AreGroupsOfTouchingBlocksWithAGenerator)
{
    // The fixed seed gives the same 50 maps on every run, so that a failing round can be repeated.
    std::mt19937 engine(1);
    const auto random = [&engine](u32 count) { return u32(engine() % count); };
    size_t baseCount = 0;
    for (u32 round = 0; round < 50; ++round) {
        SCOPED_TRACE(round);
        // InitChallenge alone does not empty `Blocks`, so blocks of the last round would stay.
        // ClearBlocks(true) also drops the grid, which InitChallenge then builds anew.
        Map->ClearBlocks(true);
        Map->InitChallenge({}, false);
        std::vector<const CGameCtnBlock*> blocks;
        const CMwNodRef<CGameCtnBlockInfoClassic> models[] = { Wire, Wire, Wire, House, House, Core };
        // There are 8 * 3 * 8 = 192 cells, so 120 tries leave many blocks side by side. On average
        // half of the draws are wires and a sixth are cores. Houses take up cells without
        // conducting.
        for (u32 i = 0; i < 120; ++i) {
            const GmNat3 cell{ random(8), random(3) + 5, random(8) };
            const auto& model = models[random(6)];
            if (Map->Grid->GetBlockAt(cell)) continue;
            const CGameCtnBlock& block = Add(model, cell);
            if (model != House) blocks.push_back(&block);
        }

        // Blocks that touch each other get into the same group.
        std::vector<size_t> groups(blocks.size());
        std::iota(groups.begin(), groups.end(), size_t(0));
        const auto isTouching = [&](size_t i, size_t j) {
            const GmNat3 &a = blocks[i]->Coord, &b = blocks[j]->Coord;
            // The unsigned difference wraps, and the cast turns it into a signed one: 3 - 4
            // becomes -1. A sum of 1 means a common face; cells that meet only at an edge give 2.
            return std::abs(s32(a.x - b.x)) + std::abs(s32(a.y - b.y)) + std::abs(s32(a.z - b.z)) == 1;
        };
        // Each block starts in a group of its own, and every touching pair merges two groups: { 0,
        // 1, 2 } becomes { 0, 0, 2 } and then { 0, 0, 0 }. The size_t casts make copies, because
        // `replace` takes references and would otherwise overwrite the value that it is looking
        // for.
        for (size_t i = 0; i < blocks.size(); ++i)
            for (size_t j = 0; j < i; ++j)
                if (isTouching(i, j)) std::ranges::replace(groups, size_t(groups[i]), size_t(groups[j]));
        std::map<size_t, std::set<const CGameCtnBlock*>> members, generators;
        for (size_t i = 0; i < blocks.size(); ++i) {
            members[groups[i]].insert(blocks[i]);
            if (blocks[i]->BlockInfo == AsBlockInfoUnchecked(Core.Nod())) generators[groups[i]].insert(blocks[i]);
        }
        // Sets of sets make the order of bases and blocks irrelevant. Groups without a core have
        // no entry in `generators`, so they are not expected.
        std::set<std::set<const CGameCtnBlock*>> expected, found;
        for (const auto& [group, cores] : generators) expected.insert(members[group]);

        const bool hasSeveral = std::ranges::any_of(generators, [](const auto& it) { return it.second.size() > 1; });
        EXPECT_EQ(Bases.UpdateAndFindExtraGenerator(*Map), hasSeveral);
        for (const auto& base : Bases.GetBases()) {
            std::set<const CGameCtnBlock*> own;
            for (const auto& block : base.Blocks) own.insert(block.Get());
            found.insert(own);
        }
        // This can hold only while no round makes more than kMaxCount bases. Keep that in mind
        // when changing the number of blocks or cells.
        EXPECT_EQ(found, expected);
        baseCount += found.size();
    }
    // Makes sure that the rounds did not merely compare empty sets: 50 rounds must give more than
    // two bases each on average.
    EXPECT_GT(baseCount, 100u);
}

TEST_F(MapBases, AreLimitedToFifteen)
{
    // Puts the cores at x and z of 0, 2, 4 and 6. The gaps keep them from touching, so each is a
    // base of its own.
    for (u32 i = 0; i < 16; ++i) Add(Core, { i % 4 * 2, 5, i / 4 * 2 });
    EXPECT_FALSE(Bases.UpdateAndFindExtraGenerator(*Map));
    ASSERT_EQ(Bases.GetBases().size(), 15u);
    EXPECT_EQ(Bases.GetBases()[0].Blocks[0]->Coord, (GmNat3{ 6, 5, 6 }));
    EXPECT_EQ(Bases.GetBases()[14].Blocks[0]->Coord, (GmNat3{ 2, 5, 0 })) << "the last one that was placed comes first";
    // This core stands on the one at { 0, 5, 0 }, whose base was the sixteenth and was left out
    // above. Together they form a base with two generators.
    Add(Core, { 0, 6, 0 });
    EXPECT_TRUE(Bases.UpdateAndFindExtraGenerator(*Map));
}

TEST_F(MapBases, KnowTheirWaypointsAndTraffic)
{
    const CMwNodRef<CGameWaypointSpecialProperty> waypoint = new CGameWaypointSpecialProperty;
    Wire->WaypointSpecialProperty = waypoint;
    Add(Core, { 3, 5, 3 });
    CGameCtnBlock &near = Add(Wire, { 3, 5, 4 }), &far = Add(Wire, { 6, 5, 6 });
    // The tag goes into a property that belongs to `far` alone, so the one of the model stays as
    // it is.
    far.WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    far.WaypointSpecialProperty->Tag = "TurretGenerator";
    // Only the first square belongs to the base: it lies right above the block `near`. The second one is too high, and
    // the third one belongs to a zone of two squares.
    const GmNat3 squares[] = { { 3, 6, 4 }, { 3, 7, 4 }, { 3, 5, 3 } };
    for (u32 i = 0; i < 3; ++i) {
        const CMwNodRef<CPlugTrafficZoneSquares> zone = new CPlugTrafficZoneSquares;
        zone->Id = CMwId("Zone" + std::to_string(i));
        zone->Squares.assign(i == 2 ? 2 : 1, squares[i]);
        Map->Traffic.ZoneSquares.push_back(zone);
        Map->Traffic.ElemDescs.push_back(new CGameCtnChallengeTrafficElemDesc);
        // An object of the traffic finds its zone by this id.
        Map->Traffic.ElemDescs.back()->PathId = zone->Id;
    }
    Bases.UpdateAndFindExtraGenerator(*Map);
    ASSERT_EQ(Bases.GetBases().size(), 1u);
    EXPECT_EQ(Bases.GetBases()[0].ElemDescs, std::vector{ Map->Traffic.ElemDescs[0] });
    ASSERT_EQ(Bases.GetWaypointBlocks().size(), 1u);
    EXPECT_EQ(Bases.GetWaypointBlocks()[0].Block.Get(), &near);
    EXPECT_EQ(Bases.GetWaypointBlocks()[0].Base, 0);
    ASSERT_EQ(Bases.GetTurretGenerators().size(), 1u);
    EXPECT_EQ(Bases.GetTurretGenerators()[0].Block.Get(), &far);
    EXPECT_EQ(Bases.GetTurretGenerators()[0].Base, CMapBases::kNoBase);
}

TEST_F(MapBases, NumberTheirBlocksAndFreeClips)
{
    CGameCtnBlock& house = Add(House, { 3, 5, 3 });
    // The role is set after the house was placed, so this also checks that the bases go by the
    // model's current role.
    House->BaseType = EBaseRole::Generator;
    Map->Grid->AddFreeClips(house);
    Add(Wire, { 6, 5, 6 });
    Bases.UpdateAndFindExtraGenerator(*Map);
    const auto indexes = Bases.GetBaseNumbers(*Map);
    // The lone wire touches no generator and is left out. What remains is the house and two free
    // clips.
    EXPECT_EQ(indexes.size(), 3u);
    EXPECT_EQ(indexes.at(&house), 1);
    EXPECT_EQ(indexes.at(Map->Grid->GetFreeClips().GetFreeClip(house.Coord, kEast)), 1);
}

// GetStartPositions lists the starts of blocks first, and then those of items.
TEST_F(MapBases, StartPositionsComeFromBlocksAndItems)
{
    EXPECT_TRUE(GetStartPositions(*Map).empty());
    const CMwNodRef<CGameCtnObjectInfo> stand = new CGameCtnObjectInfo;
    const CMwNodRef<CGameAttributesStartPoint> start = new CGameAttributesStartPoint;
    // The offset is vertical, so the yaw of the item does not change it: a height of 8 becomes 9
    // below.
    start->SpawnLoc.Transl = { 0, 1, 0 };
    stand->BaseAttributes = start.Get();
    const CMwNodRef<CGameCtnAnchoredObject> item = new CGameCtnAnchoredObject;
    Map->AnchoredObjects.push_back(item);
    // This item has no ObjectInfo and must be skipped without adding a start.
    Map->AnchoredObjects.push_back(new CGameCtnAnchoredObject);
    item->ObjectInfo = stand;
    item->RelativeOrAbsolutePosition = { 40, 8, 80 };
    item->IsLocationInitialised = true;
    item->BlockUnitCoord = { 1, 2, 2 };
    item->Yaw = DirectionToAngle(kSouth);

    CGameCtnBlock& house = Add(House, { 5, 2, 5 }, true);
    house.SetIdentifierList(0, { Ident(CMwId("mystart")), Ident(CMwId("MyStart1")) });
    house.SetIdentifierList(9, { Ident(CMwId("Start")) }); // the house has no unit 9, so this adds no start
    CGameCtnBlock& gate = Add(Wire, { 2, 2, 3 }, true);
    gate.SetIdentifierList(0, { Ident(CMwId("Start2")) });
    // The gate is therefore listed twice: first as a start-finish because of its model, with the
    // spawn offset, and then because of its identifier "Start2".
    Wire->WayPointType = EWayPointType::StartFinish;
    Wire->VariantBaseGround->SpawnLoc.Transl = { 0, 2, 0 };

    const auto starts = GetStartPositions(*Map);
    ASSERT_EQ(starts.size(), 4u);
    const CMwNod* const sources[] = { &house, &gate, &gate, item.Get() };
    const GmNat3 cells[] = { { 5, 2, 5 }, { 2, 2, 3 }, { 2, 2, 3 }, { 1, 2, 2 } };
    for (u32 i = 0; i < 4; ++i) {
        EXPECT_EQ(starts[i].Source, sources[i]);
        EXPECT_EQ(starts[i].Coord, cells[i]);
        EXPECT_EQ(starts[i].IsStartFinish, i == 1);
    }
    EXPECT_EQ(starts[0].Location.Transl, Map->Grid->CoordToWorld({ 5, 2, 5 }));
    EXPECT_EQ(starts[1].Location.Transl, gate.GetLocation(Map->Grid->GetCellGeometry()).Transl + GmVec3({ 0, 2, 0 }));
    EXPECT_EQ(starts[3].Location.Transl, (GmVec3{ 40, 9, 80 }));
    EXPECT_EQ(starts[3].Dir, u32(kSouth));
}

TEST_F(MapBases, IntroMovesToOrFromTheLocationOfABlock)
{
    CGameCtnBlock& gate = Add(Wire, { 2, 5, 3 });
    // There is no camera yet, because the gate has no mobil whose location could be used.
    EXPECT_FALSE(GetIntroCameraFromBlock(gate, false));
    gate.Dir = kWest;
    gate.Mobil = NewMobil();
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    scene->AddObject(*gate.Mobil);
    gate.Mobil->SetLocation({ {}, { 1, 2, 3 } });
    const auto from = GetIntroCameraFromBlock(gate, false), to = GetIntroCameraFromBlock(gate, true);
    EXPECT_EQ(from->Translation, (GmVec3{ -1, -2, -3 }));
    // The angle is three quarter turns, 3 * pi / 2. It comes from the gate's Dir, as the location
    // given to the mobil only moves it. The opposite movement negates both the translation and the
    // angle.
    EXPECT_FLOAT_EQ(from->RotationAngles.y, 4.712389f);
    EXPECT_EQ(to->Translation, (GmVec3{ 1, 2, 3 }));
    EXPECT_FLOAT_EQ(to->RotationAngles.y, -4.712389f);
}
