/*
 * Tests the block editor through the calls that the map editor itself uses: EditBlockModel starts
 * and ends the editing, SetPlaceMode changes the tool, and ToggleByPlaceMode does the edits. The
 * fixture starts with a model of one cube in place at kOrigin. The tests then compare the units of
 * the ground variant, the blocks on the map and the text of the messages.
 */
#include "game/map_editor/block_editor/block_editor.h"

#include "game/map/catalog/article.h"
#include "game/map_editor/placement/items.h"
#include "tests/fixtures.h"
#include "tests/map_placement.h"
#include "tests/messages.h"

#include <gtest/gtest.h>
#include <random>

namespace {

constexpr GmNat3 kOrigin{ 5, 2, 5 };

// A block model of one cube, which stands on the grass.
struct BlockEditing : testing::Test, SPlacementStage {
    // The message frame comes first, so that messages can be read from the start. The cursor is
    // set before EditBlockModel, which takes the origin of the block from it.
    BlockEditing()
    {
        AddMessageFrame(*App->BasicDialogs);
        Model->OnCreate();
        Edit->GetCursor()->Place.Coord = kOrigin;
        Edit->EditBlockModel(Model.Get());
    }

    // For clips and pylons, `dir` points away from the side that changes: kSouth acts on the north
    // side of the block.
    bool Toggle(EPlaceMode mode, const GmNat3& cell, u32 dir = kNorth) const
    {
        if (Edit->GetModes().Place != mode) Edit->SetPlaceMode(mode);
        return Edit->BlockEditor->ToggleByPlaceMode(cell, dir);
    }
    bool ToggleCube(const GmNat3& cell) const { return Toggle(EPlaceMode::Volume, cell); }
    CGameCtnBlockInfoVariantGround& Ground() const { return *Model->VariantBaseGround; }
    std::string Message() const { return TakeMessage(*App->BasicDialogs); }

    const CMwNodRef<CGameCtnBlockInfoClassic> Model = new CGameCtnBlockInfoClassic;
};

} // namespace

TEST_F(BlockEditing, TogglingCubesChangesTheShapeOfTheBlock)
{
    // This number includes the edited block. However many cubes it has, it is a single block on
    // the map, so the number stays the same until the editing ends.
    const size_t former = Map->Blocks.size();
    EXPECT_EQ(Grid().GetBlockAt(kOrigin)->BlockInfo.Get(), Model.Get());
    EXPECT_FALSE(ToggleCube(kOrigin));
    EXPECT_EQ(Message(), "Error: you must have at least one volume block, operation canceled");
    EXPECT_TRUE(ToggleCube({ 6, 2, 5 }));
    EXPECT_EQ(Grid().GetBlockAt({ 6, 2, 5 }), Grid().GetBlockAt(kOrigin));
    // Two cubes side by side stand on two columns, and each column stores its ground.
    EXPECT_EQ(Ground().AutoTerrains.size(), 2u);
    EXPECT_EQ(Message(), "");
    // x 4 is below the origin at x 5, which would need a negative offset.
    EXPECT_FALSE(ToggleCube({ 4, 2, 5 }));
    EXPECT_NE(Message().find("below one of the x, y or z origins"), std::string::npos);
    // The remaining cube has the offset { 1, 0, 0 }, so none is left at x 0. That is only a
    // warning, and the change is made all the same.
    EXPECT_TRUE(ToggleCube(kOrigin));
    EXPECT_NE(Message().find("on the x/y/z origins"), std::string::npos);
    EXPECT_EQ(Map->Blocks.size(), former);

    // The seed is fixed, so each run makes the same edits. The cells reach from { 3, 1, 3 } to {
    // 7, 4, 7 }, on both sides of the origin. Accepted offsets are therefore 2 at most, while one
    // that wrapped below zero would be huge and fail the check.
    std::mt19937 random{ 7 };
    for (u32 i = 0; i < 100; ++i) {
        ToggleCube({ 3 + u32(random() % 5), 1 + u32(random() % 4), 3 + u32(random() % 5) });
        ASSERT_FALSE(Ground().BlockUnitInfos.empty());
        for (const auto& unit : Ground().BlockUnitInfos)
            ASSERT_TRUE(unit->Offset.x < 5 && unit->Offset.y < 5 && unit->Offset.z < 5);
    }
    Edit->SetPlaceMode(EPlaceMode::Block);
    EXPECT_EQ(Map->Blocks.size(), former - 1);
}

TEST_F(BlockEditing, EditedBlockDoesNotReplaceBlocksOfTheMap)
{
    // Takes the edited block off the map while the house is built. ToggleCube then returns to
    // Volume, with the block at its former place.
    Edit->SetPlaceMode(EPlaceMode::Block);
    const CMwNodRef<CGameCtnBlock> house = Place(*Environment.House, { 6, 2, 5 });
    ASSERT_TRUE(house);
    EXPECT_FALSE(ToggleCube({ 6, 2, 5 }));
    EXPECT_EQ(Message(), "Emplacement not available");
    // This house stands on the top level above the block, just where the pylon test block would
    // go.
    const CMwNodRef<CGameCtnBlock> high = Grid().CreateBlock(*Environment.House, { .Coord = { 5, 15, 5 } });
    ASSERT_TRUE(high);
    Edit->SetPlaceMode(EPlaceMode::PylonColumns);
    EXPECT_EQ(Grid().GetBlockAt({ 5, 15, 5 }), high.Get());
    Edit->GetCursor()->Place.Coord = { 6, 2, 5 };
    Edit->EditBlockModel(Model.Get());
    EXPECT_EQ(Message(), "Emplacement not available");
    // The model was refused at the cell of the house, so there is nothing to edit, and even a
    // toggle on a free cell returns false.
    EXPECT_FALSE(ToggleCube({ 7, 2, 5 }));
    Edit->EditBlockModel(nullptr);
    EXPECT_EQ(Grid().GetBlockAt({ 6, 2, 5 }), house.Get());

    Edit->GetCursor()->Place.Coord = { 10, 2, 10 };
    const size_t count = Map->Blocks.size();
    Edit->EditBlockModel(Environment.Clip.Get());
    EXPECT_EQ(Message(), "Emplacement not available");
    EXPECT_EQ(Map->Blocks.size(), count) << "a clip would stay for good";
}

TEST_F(BlockEditing, TogglingAddsAndRemovesClips)
{
    for (const char* name : { "alpha", "Zeta" }) AddModel<CGameCtnBlockInfoClip>(name);
    Edit->SetPlaceMode(EPlaceMode::Clips);
    std::string names;
    for (const auto& clip : Edit->BlockEditor->ListClips()) names += clip->Ident.Id.GetText() + " ";
    // Capital letters come first in the order.
    EXPECT_EQ(names, "Zeta alpha ") << "that of the grass is no one's choice";
    EXPECT_EQ(Edit->CurrentBlockInfo->Ident.Id.GetText(), "Zeta");

    // Comparing the saved bytes shows that adding and removing a clip leaves no trace in the
    // variant.
    const std::string before = ToHex(Save(Ground()));
    const GmNat3 beside = MoveBySide(kOrigin, kNorth);
    EXPECT_TRUE(Toggle(EPlaceMode::Clips, beside, kSouth));
    EXPECT_EQ(Ground().BlockUnitInfos[0]->GetClip(kNorth).Nod(), Edit->CurrentBlockInfo.Nod());
    EXPECT_TRUE(Toggle(EPlaceMode::Clips, beside, kSouth));
    EXPECT_EQ(ToHex(Save(Ground())), before);
    // Seen from this cell, north leads away from the block, to a cell without a cube.
    EXPECT_FALSE(Toggle(EPlaceMode::Clips, beside, kNorth));
    EXPECT_EQ(Message(), "The clip must be attached to the block");

    EXPECT_TRUE(Toggle(EPlaceMode::Clips, beside, kSouth));
    // A clip does not keep a cube out of its cell, but it has to go once both sides of the border
    // belong to the block.
    EXPECT_TRUE(ToggleCube(beside));
    EXPECT_FALSE(Ground().BlockUnitInfos[0]->GetClip(kNorth)) << "the block goes on there";
}

TEST_F(BlockEditing, ItemsStayOnTheMapWhileABlockIsEdited)
{
    const auto lamp = AddItem("Lamp", {});
    // The lamp is placed while no block is edited. After that, the edited block is placed in the
    // same cell, rebuilt and removed again, and the lamp must survive all of it.
    Edit->EditBlockModel(nullptr);
    const GmVec3 place = Grid().CoordToWorld(kOrigin);
    ASSERT_TRUE(PlaceAnchoredObject(Edit->Map, *lamp, { .BlockCoord = kOrigin, .Position = place }));
    Edit->EditBlockModel(Model.Get());
    EXPECT_TRUE(ToggleCube({ 6, 2, 5 }));
    Edit->EditBlockModel(nullptr);
    ASSERT_EQ(Map->AnchoredObjects.size(), 1u);
    EXPECT_LT(Length(Map->AnchoredObjects[0]->GetPosition() - place), 0.001f);
}

TEST_F(BlockEditing, PlacingAPylonLetsItPassTheCubesBelow)
{
    // Together with the cube at y 2 this gives a column of four, with offsets 0 to 3 in y.
    for (u32 y = 3; y <= 5; ++y) EXPECT_TRUE(ToggleCube({ 5, y, 5 }));
    const auto listPylons = [&] {
        std::string masks;
        // Each unit is written as AcceptPylons/PlacePylons, in the order in which the cubes were
        // added, so the top one comes last.
        for (const auto& unit : Ground().BlockUnitInfos)
            masks += std::to_string(unit->AcceptPylons) + "/" + std::to_string(unit->PlacePylons) + " ";
        return masks;
    };
    EXPECT_TRUE(Toggle(EPlaceMode::Pylons, { 5, 5, 5 }, kSouth));
    // The bits of the north side have the value 3. The three lower cubes let the pylon pass, and
    // the top one holds it and keeps the 1 that a new cube starts with.
    EXPECT_EQ(listPylons(), "3/0 3/0 3/0 1/3 ");
    EXPECT_TRUE(Toggle(EPlaceMode::Pylons, { 5, 5, 5 }, kSouth));
    EXPECT_EQ(listPylons(), "3/0 3/0 3/0 1/0 ") << "they still may pass";
    // Bit 0 of the clicked cube is set, so the side counts as open, and the toggle closes it for
    // the whole column, including the top cube.
    EXPECT_TRUE(Toggle(EPlaceMode::PylonColumns, { 5, 2, 5 }, kSouth));
    EXPECT_EQ(listPylons(), "0/0 0/0 0/0 0/0 ");
    EXPECT_FALSE(Toggle(EPlaceMode::Pylons, { 8, 5, 5 }));
    EXPECT_EQ(Message(), "You must place the pylon on a block square");
}
