/*
 * Checks the map editor's cursor through the state it leaves behind: visible parts, place and size
 * of the box, outline on the ground and colour. The fixture gives each test a new cursor and the
 * default cell geometry, in which a cell is 32 wide and 16 high. A test sets the cursor's place
 * and target first and then calls the update methods, because the box and the footprint are
 * computed from both.
 */
#include "game/map_editor/cursor/cursor.h"

#include "core/log.h"
#include "game/map/blocks/block_info_kinds.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/members.h"

#include <gtest/gtest.h>

namespace {

// Former is declared before Cursor, so the default geometry is already in force when the cursor is
// constructed. The destructor puts the former geometry back, because g_CellGeometry is shared with
// other code.
struct MapCursor : testing::Test {
    const SCellGeometry Former = std::exchange(g_CellGeometry, {});
    ~MapCursor() override { g_CellGeometry = Former; }

    // Gives all variants of the model the same units, so a test gets the same shape on the ground
    // and in the air. UpdateDerived has to follow the last AddUnit.
    static CMwNodRef<CGameCtnBlockInfoClassic> NewModel(std::initializer_list<GmNat3> offsets)
    {
        const CMwNodRef<CGameCtnBlockInfoClassic> model = new CGameCtnBlockInfoClassic;
        model->OnCreate();
        for (CGameCtnBlockInfoVariant* variant : model->GetVariants()) {
            variant->ClearUnits();
            for (const GmNat3& offset : offsets) variant->AddUnit(offset);
            variant->UpdateDerived(EBlockKind::Classic);
        }
        return model;
    }
    GmVec3 GetBoxPlace() const { return Cursor->GetCursorBox().Mobil->GetLocation().Transl; }
    // The first child of the box's tree holds the faces, with four vertices for each quad.
    u32 CountQuads() const
    {
        return Cursor->GetCursorBox().Mobil->GetTree()->GetChilds()[0]->Visual->GetVertexCount() / 4;
    }

    const CMwNodRef<CGameCtnCursor> Cursor = new CGameCtnCursor;
};

} // namespace

TEST_F(MapCursor, StartsWithoutACellAndStepsThroughSubCells)
{
    EXPECT_EQ(Member<GmNat3>(*Cursor, "Coord"), (GmNat3{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF }));
    EXPECT_EQ(Cursor->GetCursorBox().Color, (GmVec4{ 0, 0.17f, 0.15f, 1 }));
    Cursor->SubdivFactors = { 4, 1, 4 };
    Cursor->Place.Coord = { 5, 1, 5 };
    // East lowers x. From part 0 of cell 5 the step leaves the cell and lands in the last of the
    // four parts of cell 4, which is part 3.
    EXPECT_EQ(Cursor->GetStepTarget(kEast, 0), (SGameCtnSubCell{ { 4, 1, 5 }, { 3, 0, 0 } }));
    EXPECT_EQ(Cursor->GetStepTarget(kWest, 1), (SGameCtnSubCell{ { 5, 1, 5 }, { 0, 0, 1 } }));
    // A turn to the east maps x to -z and z to x, and keeps the height: { 1, 5, 2 } becomes { -2,
    // 5, 1 }.
    EXPECT_EQ(CGameCtnCursor::GetRotatedOffset({ 1, 5, 2 }, kEast), (GmInt3{ -2, 5, 1 }));
}

TEST_F(MapCursor, HidesAndShowsItsParts)
{
    SGameStage stage;
    Cursor->Place.Coord = { 1, 1, 1 };
    Cursor->EnterScene(stage.Game.Get());
    CGameCtnCursor::PartFlags parts = Cursor->GetVisibleParts();
    // One part is off and another on, so a Show that simply turned on everything would fail the
    // last comparison of the parts.
    parts[CGameCtnCursor::BlockPart] = false;
    parts[CGameCtnCursor::BoxPart] = true;
    Cursor->SetPartsVisible(parts);
    parts = Cursor->GetVisibleParts();
    // The second Hide must not overwrite the remembered parts with the empty set, or Show would
    // have nothing to restore.
    Cursor->Hide(), Cursor->Hide();
    Cursor->SetTarget({});
    Cursor->SetUnitBox(); // nothing may appear while the cursor is hidden
    EXPECT_EQ(Cursor->GetVisibleParts(), CGameCtnCursor::PartFlags());
    Cursor->Show();
    EXPECT_EQ(Cursor->GetVisibleParts(), parts);
    Cursor->EnterScene(nullptr);
    EXPECT_FALSE(Cursor->GetCursorBox().Mobil->Scene);
}

TEST_F(MapCursor, BoxesCoverTheBlock)
{
    const auto model = NewModel({ { 0, 0, 0 }, { 1, 0, 0 } });
    SGameStage stage;
    Cursor->EnterScene(stage.Game.Get());
    Cursor->Place.Coord = { 5, 1, 5 };
    Cursor->SetTarget({ .Model = AsBlockInfoUnchecked(model.Get()), .VariantIndex = 0, .Dir = kEast });
    Cursor->UpdateBlockBox({ 48, 40, 48 }, true);
    // The cell starts at 5 * 32 = 160. The turn to the east moves the origin of the box by one
    // square, to 192. The height is 1 * 16 plus a lift of 0.5.
    EXPECT_EQ(GetBoxPlace(), (GmVec3{ 192, 16.5f, 160 }));
    // Two separate cells have 12 faces. The two faces where they touch are left out, so 10 remain.
    EXPECT_EQ(CountQuads(), 10u);
    // Nothing is expected of these three calls except that they get through with a real model in a
    // scene.
    Cursor->UpdateShadow(0);
    Cursor->UpdateBlockMobil();
    Cursor->UpdateHelperMobil();

    // This unit lies far outside a map of 48 cells. The box must fall back to a single cell, with
    // six faces, at the cursor's own cell.
    const auto damaged = NewModel({ { 4000000000, 0, 0 } });
    Cursor->SetTarget({ .Model = AsBlockInfoUnchecked(damaged.Get()), .VariantIndex = 0 });
    Cursor->UpdateBlockBox({ 48, 40, 48 }, true);
    Cursor->UpdateShadow(0);
    EXPECT_EQ(CountQuads(), 6u);
    EXPECT_EQ(GetBoxPlace(), (GmVec3{ 160, 16.5f, 160 }));
}

// An item stands anywhere: the footprint and the arrow would lie beside it. A cell has no direction.
TEST_F(MapCursor, OnlyABlockHasBothAFootprintAndAnArrow)
{
    enum class EShown { Block, Item, Cell };
    const auto model = NewModel({ { 0, 0, 0 }, { 1, 0, 0 } });
    const CMwNodRef<CSceneMobil> item = NewMobil();
    const auto arrow = Member<CMwNodRef<CPlugTree>>(*Cursor, "DirectionalArrow");
    CPlugTree& box = *Cursor->GetCursorBox().Mobil->GetTree();
    Cursor->Place.Coord = { 1, 3, 1 };
    // The order puts an item before a cell and before a block, so the box, footprint and arrow
    // have to come back after SetBoxFromObject has replaced or hidden them.
    for (const EShown shown : { EShown::Block, EShown::Item, EShown::Cell, EShown::Item, EShown::Block }) {
        SCOPED_TRACE(int(shown));
        const bool isBlock = shown == EShown::Block, isItem = shown == EShown::Item;
        Cursor->SetTarget({ .Model = isBlock ? AsBlockInfoUnchecked(model.Get()) : nullptr, .VariantIndex = 0 });
        if (isItem)
            Cursor->SetBoxFromObject(item.Get());
        else
            Cursor->UpdateBlockBox({ 48, 40, 48 }, true), Cursor->UpdateShadow(2);
        const CGameCtnCursor::PartFlags parts = Cursor->GetVisibleParts();
        EXPECT_EQ(parts[Cursor->ShadowPart], !isItem);
        EXPECT_EQ(parts[Cursor->ArrowPart], isBlock);
        if (isItem) continue;
        // Half of the box: 2 * 32 / 2 = 32 along x for the block of two cells, 16 for one cell,
        // and 16 / 2 = 8 in height.
        EXPECT_EQ(box.GetChilds()[0]->BBox.HalfDiag, (GmVec3{ isBlock ? 32.f : 16.f, 8, 16 }));
        // UpdateShadow(2) lowers the footprint by 2 * 16 = 32. The limit of -31 leaves room for
        // the small extra lift of the lines.
        EXPECT_LT(box.BBox.Min().y, -31) << "the footprint lies on the ground, two cells below";
    }
    EXPECT_EQ(arrow->BBox.Center, (GmVec3{ 32, 18, 16 })) << "above the middle of the block";
    EXPECT_GT(static_cast<CPlugVisualIndexedTriangles&>(*arrow->Visual).GetVertexArray()[0].Normal.y, 0)
        << "it is seen from above";
}

TEST_F(MapCursor, ColourShowsWhetherABlockCanBePlaced)
{
    // Returns red, green and blue, despite its name, and leaves out alpha.
    const auto getRed = [&](const SGameCtnCursorFeedback& feedback) {
        Cursor->SetCheckColor(feedback);
        const GmVec4& color = Cursor->GetCursorBox().Color;
        return std::tuple(color.x, color.y, color.z);
    };
    EXPECT_EQ(getRed({ .Neutral = true, .Shown = true, .CanPlace = true }), std::tuple(0.17f, 0.f, 0.15f));
    EXPECT_EQ(getRed({ .Shown = true, .CanPlace = true }), std::tuple(0.05f, 0.17f, 0.05f));
    EXPECT_EQ(getRed({ .CanPlace = true }), std::tuple(0.17f, 0.05f, 0.05f)) << "out of stock";
    // Shown is false here as well, so CanJoin has to win over the red of the line before.
    EXPECT_EQ(getRed({ .CanPlace = true, .CanJoin = true }), std::tuple(0.05f, 0.05f, 0.17f));
}
