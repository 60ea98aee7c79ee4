/*
 * Tests the tools on small staged maps, often through the same ways in as the user: button clicks,
 * answers to dialogs, changes of mode and drawn frames. The fixture joins a placement stage with a
 * message frame, so that a test can compare the text which a tool has shown. The tests of labels
 * and jump pads build a stage of their own and read back marker texts and line vertices.
 */
#include "game/map_editor/tools/tools.h"

#include "core/log.h"
#include "game/editors/outline_box.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/catalog/article.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/selection/selection.h"
#include "game/map_editor/tools/property_labels.h"
#include "game/menus/dialogs.h"
#include "plug/character/char_phy_model.h"
#include "plug/character/char_phy_special_property.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/helpers/helper_drawer.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/fids.h"
#include "tests/map_editor_floor.h"
#include "tests/map_placement.h"
#include "tests/messages.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <set>

namespace {

struct MapTools : testing::Test, SPlacementStage {
    MapTools() { AddMessageFrame(*App->BasicDialogs); }

    // Saves a macroblock in `folder`, lists it as an article, and selects it.
    CMwNodRef<CGameCtnArticle> SaveMacroblock(CSystemFids& folder)
    {
        const CMwNodRef<CGameCtnMacroBlockInfo> village = new CGameCtnMacroBlockInfo;
        village->Ident = SMapEnvironment::Ident(CMwId("Village"));
        village->Blocks = { { .Ident = Environment.House->Ident } };
        // Saved before the article is made, so that the article can refer to the file; deletion
        // does nothing for an article without one.
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Village.Macroblock.Kvz", *village, &folder));
        const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromCollector(*village);
        // Listed both in the chapter and in the collection, the two places from which a deletion
        // has to remove it.
        Environment.Chapter->AddArticleSorted(*article);
        Environment.Ground.Collection->ArticleMacroBlockInfoList.push_back(article);
        Edit->SelectMacroblockModel(village.Get());
        EXPECT_TRUE(Edit->CurrentMacroBlockInfo);
        return article;
    }
    bool IsListed(const CMwNodRef<CGameCtnArticle>& article) const
    {
        return std::ranges::count(Environment.Ground.Collection->ArticleMacroBlockInfoList, article) != 0;
    }
    std::string Delete(CGameCtnArticle& article)
    {
        // Goes the whole way of the user, from the question through the "yes" to the message,
        // which is returned for comparison.
        AskDeleteArticle(*Edit, article);
        Click("DeleteArticle_OnYes");
        return TakeMessage(*App->BasicDialogs);
    }

    const CLogCapture Quiet;
};

} // namespace

TEST_F(MapTools, DeleteMacroblocksOnlyFromTheUserFolder)
{
    // The data folder comes first and must refuse the deletion; the user folder must allow it. The
    // expectations at the end of the loop are therefore the exact opposite of each other in the
    // two rounds.
    for (const bool isUsers : { false, true }) {
        SCOPED_TRACE(isUsers);
        CSystemFids& folder =
            isUsers ? *CSystemEngine::s_Instance->GetUserFolder() : *Environment.Files->GetDataFolder();
        const CMwNodRef<CGameCtnArticle> article = SaveMacroblock(folder);
        ASSERT_TRUE(article && article->CollectorFid);
        std::string path = ToUtf8(article->CollectorFid->GetFullFileName());
        // With forward slashes, std::filesystem also finds the file on systems where a backslash
        // does not separate folders.
        std::ranges::replace(path, '\\', '/');
        if (isUsers) {
            // The same article is first refused as read-only and then deleted, which shows that a
            // refusal leaves it fit for another try.
            std::filesystem::permissions(path, std::filesystem::perms::owner_read);
            EXPECT_EQ(Delete(*article), "Could not delete the file.");
            EXPECT_TRUE(IsListed(article)) << "it is read-only";
            std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        }
        EXPECT_EQ(Delete(*article), isUsers ? "Macroblock deleted" : "Could not delete the file.");
        EXPECT_EQ(IsListed(article), !isUsers);
        EXPECT_EQ(std::filesystem::exists(path), !isUsers);
        // The macroblock was selected by SaveMacroblock, and must be deselected only if its file
        // is really gone.
        EXPECT_EQ(bool(Edit->CurrentMacroBlockInfo), !isUsers);
    }
}

TEST(MapPropertyLabels, TellTheOrderOfWaypoints)
{
    SMapEditorFloor stage(CGameCtnEditorCommon::kOffZoneFeature);
    // The property belongs to the block model, so both gates show its tag until one of them gets a
    // property of its own.
    stage.Environment.House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    stage.Environment.House->WaypointSpecialProperty->Tag = "Checkpoint";
    CMapGrid& grid = *stage.Map->Grid;
    CGameCtnBlock* const gates[] = { grid.CreateBlock(*stage.Environment.House, { .Coord = { 1, 4, 1 } }),
                                     grid.CreateBlock(*stage.Environment.House, { .Coord = { 5, 4, 1 } }) };
    const auto list = [&] {
        stage.Frames(2);
        // A multiset, because two gates may have the same text and the order of the labels does
        // not matter.
        std::multiset<std::string> texts;
        if (const auto& labels = stage.Editor->PropertyLabels)
            for (const auto& [block, marker] : labels->GetLabels()) texts.insert(ToUtf8(marker->Text));
        return texts;
    };
    using Texts = std::multiset<std::string>;
    EXPECT_EQ(list(), Texts());
    stage.Editor->SetPlaceMode(EPlaceMode::BlockProperty);
    EXPECT_EQ(list(), (Texts{ "Checkpoint", "Checkpoint" }));
    gates[1]->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    gates[1]->WaypointSpecialProperty->Tag = "LinkedCheckpoint";
    // An order other than 0 is added to the text, so this gate changes to "LinkedCheckpoint #2"
    // while the other keeps the tag of the model.
    gates[1]->WaypointSpecialProperty->Order = 2;
    EXPECT_EQ(list(), (Texts{ "Checkpoint", "LinkedCheckpoint #2" }));
    // Removes the block while its label exists, so the next update has to drop the label of a
    // block that is no longer on the grid.
    grid.RemoveBlock(gates[0]);
    EXPECT_EQ(list(), (Texts{ "LinkedCheckpoint #2" }));
    stage.Editor->SetPlaceMode(EPlaceMode::Block);
    EXPECT_EQ(list(), Texts());
}

// The author of a map for characters sees how far and how high a jump pad throws the player.
TEST(MapJumpPads, ShowThePathOfTheCharacter)
{
    SMapEditorFloor stage(CGameCtnEditorCommon::kOffZoneFeature);
    const CMwNodRef<CMwRefBuffer> character = new CMwRefBuffer;
    character->Add(new CPlugCharPhyModel);
    CGameCtnBlock& block = *stage.Map->Grid->CreateBlock(*stage.Environment.House, { .Coord = { 1, 4, 1 } });
    const CMwNodRef<CPlugCharPhySpecialProperty> pad = block.CharPhySpecialProperty = new CPlugCharPhySpecialProperty;
    // The target lies 5 above the pad and 30 away along Z.
    pad->JumpPadDestinationOffset = { 0, 5, 30 };
    CSceneHelperDrawer drawer(2);
    const auto draw = [&] { // the first two vertices are those of the straight line
        const SSceneHelperDrawSet& set = drawer.TakeDrawSet();
        stage.Editor->DrawHelpers({ 0, 0, set, set, &set });
        return set.Lines0->GetVertexArray();
    };
    // Before the mode is BlockProperty, nothing is drawn, not even the straight line.
    EXPECT_EQ(draw().size(), 0u);
    stage.Editor->SetPlaceMode(EPlaceMode::BlockProperty);
    EXPECT_EQ(draw().size(), 2u) << "cars do not fly";

    stage.Editor->SetPlaceMode(EPlaceMode::Block);
    // With a character as the model, the path must now follow the straight line that was drawn
    // alone for the car.
    stage.Car->PhyModel = character.Get();
    stage.Editor->SetPlaceMode(EPlaceMode::BlockProperty);
    float lastTop = 0;
    // The curves rise from 0.1 to 0.9, and each flight must top the one before by more than 4. The
    // first is compared with 0, which it passes easily, as the target itself is 5 higher than the
    // pad.
    for (const auto& [curve, isFixed] : { std::pair(0.1f, false), { 0.5f, true }, { 0.9f, false } }) {
        SCOPED_TRACE(curve);
        pad->TrajectoryCurve = curve;
        pad->JumpPadFixedVel = isFixed;
        const auto lines = draw();
        // Two vertices belong to the straight line and each further line has two, so more than 20
        // vertices mean at least ten lines of path.
        ASSERT_GT(lines.size(), 20u);
        const GmVec3 start = lines[0].Pos, target = lines[1].Pos;
        EXPECT_EQ(lines[2].Pos, start);
        // The path is made of separate steps, so its last point only has to come near the target.
        EXPECT_LT(Length(lines.back().Pos - target), 1.5f);
        float top = 0;
        for (const SPlugVisual3DVertex& vertex : lines.subspan(2)) {
            top = std::max(top, vertex.Pos.y - start.y);
            EXPECT_EQ(vertex.Color, isFixed ? GmVec4(0, 1, 0, 1) : GmVec4(1, 0, 1, 1));
        }
        EXPECT_GT(top, lastTop + 4);
        lastTop = top;
    }
}

// At the end of a change of the ground, ordinary blocks (EBlockKind::Classic) that it removed come back where they fit,
// the highest first. On one level, they come back in the order in which they went.
TEST_F(MapTools, ReplacedBlocksAreRestoredHighestFirst)
{
    const GmNat3 cells[] = { { 4, 6, 4 }, { 6, 9, 4 }, { 8, 6, 4 } };
    {
        // The blocks come back when this object is destroyed at the end of the scope, so the map
        // is read only after it.
        const CReplacedBlocksRestorer replaced(Edit->Map);
        for (const GmNat3& cell : cells) {
            CGameCtnBlock* const house = Place(*Environment.House, cell);
            ASSERT_TRUE(house);
            Edit->Map.RemoveBlockRaw(*house, false, false);
        }
    }
    std::string order;
    for (const auto& block : Map->Blocks)
        if (block->BlockInfo.Get() == Environment.House.Get()) order += std::to_string(block->Coord.x);
    // The digits are the x of each house. The one at x = 6 stands on level 9 and comes first;
    // those at 4 and 8 share level 6 and keep the order in which they were removed.
    EXPECT_EQ(order, "648");
}

TEST_F(MapTools, SelectionAndUndergroundViewReturnAfterAPicture)
{
    Edit->SetPlaceMode(EPlaceMode::CopyPaste);
    // The corners are both included, so the box has 2 x 1 x 2 = 4 cells, the number that is
    // checked after the view is restored.
    SelectOrDeselectBoxByEditMode(*Edit, { 4, 8, 4 }, { 5, 8, 5 });
    const auto isShown = [&] { return Edit->SelectionBox->Mobil->GetIsVisible(); };
    Edit->SetUnderground(true);
    {
        const CEditorAidsHider view(*Edit);
        EXPECT_FALSE(isShown() || Edit->IsUnderground);
        // Hiding the outline must not end the selecting, or the user would lose the selection by
        // taking a picture.
        EXPECT_TRUE(Edit->GetModes().IsSelecting());
    }
    EXPECT_TRUE(isShown() && Edit->IsUnderground && Edit->GetModes().IsSelecting());
    EXPECT_EQ(Edit->SelectedCoords.size(), 4u);

    // The stage has no display, so this takes the early return, after which the outline must be
    // visible again and no picture stored.
    Click("ButtonMacroDecalsScreenshot_OnClick");
    EXPECT_EQ(TakeMessage(*App->BasicDialogs), "There is no display to take the picture from.");
    EXPECT_FALSE(Edit->MacroDecalsIconPicture);
    EXPECT_TRUE(isShown());
    for (const bool isIcon : { true, false }) {
        Click(isIcon ? "SwitchToCameraIconMode" : "SwitchFromCameraIconMode");
        EXPECT_EQ(Edit->OrbitalCameraControl->IsTopView(), isIcon);
    }
}

TEST_F(MapTools, SkinsAndDecksKeepTheMapValidated)
{
    CGameCtnBlock* const house = Place(*Environment.House, { 4, 2, 4 });
    ASSERT_TRUE(house);
    Map->ChallengeParameters->MapType = u"Race";
    Map->SetAuthorResult(1000, 0);
    // Cleared after the setup, so that the flags checked below tell only what the tools have done.
    Map->IsModified = Map->IsCourseModified = false;
    StoreEventCardDeck(*Edit, "Deck", { Environment.House->Ident });
    // The second call uses the same name, so it must replace the cards of the deck and not add
    // another deck.
    StoreEventCardDeck(*Edit, "Deck", { Environment.Tower->Ident });
    ASSERT_EQ(Map->Decks.size(), 1u);
    EXPECT_EQ(Map->Decks[0].EventCards, std::vector{ Environment.Tower->Ident });
    // Reads the flag and clears it in one step, so the last check proves that SetBlockSkin sets it
    // again by itself.
    EXPECT_TRUE(std::exchange(Map->IsModified, false));
    const CMwNodRef<CGameCtnBlockSkin> skin = new CGameCtnBlockSkin;
    SetBlockSkin(*Edit, *house, skin);
    EXPECT_EQ(house->Skin, skin);
    EXPECT_TRUE(Map->IsModified && !Map->IsCourseModified && Map->IsValidated());
}
