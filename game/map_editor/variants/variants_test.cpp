/*
 * Drives the map editors through whole user actions, such as key strokes, clicks and drags, and
 * checks what these leave in the map, on the undo stack, in the stock of blocks and among the
 * played sounds. The fixture opens a free editor on a map of 20 x 16 x 20 cells; Edit() swaps in
 * another editor while the map stays, so what stands there before a puzzle or simple editor opens
 * counts as the author's. Keys go through Tell() and need frames to take effect, while Point()
 * hands mouse events straight to the editor. Tests call Place() where only the starting position
 * matters, and go through keys and mouse where the action itself is tested. A test that lends the
 * editor a local viewport, camera or scene takes it back at its end, because the fixture closes
 * the editor only after the test body.
 */
#include "audio/port.h"
#include "audio/sound.h"
#include "core/log.h"
#include "core/scoped_value.h"
#include "game/application/maps/undo_stack.h"
#include "game/cameras/game_camera.h"
#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/cursor/cursor.h"
#include "game/map_editor/cursor/cursor_update.h"
#include "game/map_editor/cursor/item_cursor.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/roads.h"
#include "game/map_editor/selection/selection.h"
#include "game/map_editor/tools/saved_macroblocks.h"
#include "game/map_editor/variants/editor_simple.h"
#include "game/resources.h"
#include "game/scene/stage/map_stage.h"
#include "game/user_folders.h"
#include "hms/item.h"
#include "plug/geometry/tree.h"
#include "plug/sound/sound.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/fids.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/map_placement.h"
#include "tests/messages.h"
#include "tests/recording_viewport.h"
#include "tests/staged_map.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using EKind = CGameCtnEditorCommon::EMapEditor;

// A user who builds with keys and mouse, and hears the sounds of the editor.
struct MapBuilding : testing::Test, SPlacementStage {
    // Notes the plug sound of each voice that is asked for, and leaves the making of the voice to
    // the null port. A sound thus counts as played once its voice is created.
    class CSpeakers : public CAudioPortNull {
    public:
        // In the order of the calls. The pointers own nothing: they are only compared with the
        // entries of App->Resources->Sounds.
        std::vector<const CPlugSound*> Played;

    private:
        std::unique_ptr<CAudioVoice> CreateVoice(CAudioSound& sound) override
        {
            Played.push_back(sound.PlugSound.Get());
            return CAudioPortNull::CreateVoice(sound);
        }
    };

    // The speakers and the resources are in place before Edit(), because opening an editor already
    // runs it for some frames.
    MapBuilding() : SPlacementStage({ 20, 16, 20 })
    {
        App->AudioPort = Speakers.Get();
        App->Resources = new CGameResources;
        // Every slot gets an object of its own, so that a pointer identifies its slot. With shared
        // objects, TakeSounds() could not tell the numbers apart.
        for (CMwNodRef<CPlugSound>& sound : App->Resources->Sounds) sound = new CPlugSound;
        Edit(new CGameCtnEditorFree);
    }
    // The editor has to be closed in this body: the speakers and the base stage, which it still
    // uses, are destroyed right after it.
    ~MapBuilding() override { Leave(); }

    // Closes the open editor, if there is one, and brings the given one to the point where it
    // takes input. The map is not touched here, so a test can build something in one editor and go
    // on in another.
    void Edit(CMwNodRef<CGameCtnEditorCommon> editor)
    {
        Leave();
        m_Open = editor;
        // The qualified name is needed because this function hides the member of the same name in
        // the base.
        SPlacementStage::Edit = editor.Get();
        editor->InitEditor(*App);
        editor->StartEditing(editor->GetDefaultSetup());
        editor->Activate();
        EditorRun = editor->RunEditor();
        EditorRun.Resume();
        Frames(2);
        // Comes after the first frames, so that nothing held during the opening mixes with the
        // test's own keys and clicks.
        editor->GetInputs().ReleaseHeldInputs();
    }
    // Takes back the steps of Edit() in reverse order. Without an open editor, as at the first
    // Edit() of the constructor, it ends after Close(). m_Open is cleared last, since the two
    // calls before it still need the object.
    void Leave()
    {
        Close();
        if (!m_Open) return;
        m_Open->Deactivate();
        m_Open->UninitEditor();
        m_Open = {};
    }
    CGameCtnEditorCommon& GetEditor() const { return *m_Open; }

    // A whole key stroke. The comma makes the frames part of the loop body, so the editor runs two
    // frames with the key down and two with it up. Tests that hold a key call Tell() themselves.
    void Press(EMapAction key)
    {
        for (const bool isDown : { true, false }) Tell(key, isDown), Frames(2);
    }
    // Moves the mouse over a cell, with its button held down or not.
    void Point(const GmNat3& cell, bool isDown = false) const
    {
        CMapEditorInput& input = m_Open->GetInputs();
        SGameCtnEditEvent event = input.NewEvent();
        event.CursorTo.Coord = cell;
        // True only for the event with which the button goes down: std::exchange returns the
        // former state and stores the new one. With the button held over cells A and then B, A
        // places and B merely drags. For isDown == false the exchange is skipped, and the next
        // line records the release.
        event.Places = isDown && !std::exchange(input.IsLeftButtonDown, isDown);
        input.IsLeftButtonDown = isDown;
        // Takes effect at once, without a frame, unlike Press().
        m_Open->HandleEditEvent(event);
    }
    // Releases the button where the cursor is, which need not be the last cell of the list: the
    // editor can hold the cursor elsewhere, as RoadsAreDrawnStraight shows. The button must be up
    // before the call, or the first cell is no new press.
    void Drag(std::initializer_list<GmNat3> cells) const
    {
        for (const GmNat3& cell : cells) Point(cell, true);
        Point(GetCell());
    }
    void Click(const GmNat3& cell) const { Drag({ cell }); }
    GmNat3 GetCell() const { return m_Open->GetCursor()->Place.Coord; }

    size_t CountSteps() const { return App->UndoStack->GetStateCount(); }
    std::vector<size_t> TakeSounds() const // returns the numbers of the sounds that were played since the last call
    {
        std::vector<size_t> numbers;
        // Empties the list before it is read, so a sound is reported by one call only. The number
        // is the index in Sounds; a sound that is not in there would give the size of that list.
        for (const CPlugSound* const sound : std::exchange(Speakers->Played, {}))
            numbers.push_back(size_t(std::ranges::find(App->Resources->Sounds, sound, &CMwNodRef<CPlugSound>::Get) -
                                     App->Resources->Sounds.begin()));
        return numbers;
    }
    // Counts entries of the map's block list by the identity of their model, not cells. Blocks
    // that share a cell are therefore counted one by one, which GetBlockAt() could not show.
    u32 Count(const CGameCtnBlockInfo& model) const
    {
        return u32(std::ranges::count(Map->Blocks, &model, [](const auto& block) { return block->BlockInfo.Get(); }));
    }
    // The zone must exist in the collection, because the result of FindZone() is dereferenced
    // unchecked.
    CGameCtnBlockInfo& GetGround(const char* zone) const
    {
        return *Environment.Ground.Collection->FindZone(CMwId(zone))->GetBlockInfo();
    }
    CMwNodRef<CGameCtnBlockInfoClassic> AddRamp() // adds a block that brings the ground of a slope with it
    {
        const auto ramp = Environment.AddModel<CGameCtnBlockInfoClassic>("Ramp");
        const CMwNodRef<CGameCtnAutoTerrain> slope = new CGameCtnAutoTerrain;
        slope->Offset = {};
        slope->CreateGenealogy(CMwId("Cliff"), 8, kNorth);
        ramp->VariantBaseGround->AutoTerrainPlaceType = EAutoTerrainPlace::Force;
        ramp->VariantBaseGround->AutoTerrains = { slope };
        // Comes after the slope was added, so that the collection prepares the model with its
        // terrain in place.
        Environment.Ground.Collection->PrepareBlockInfo(ramp.Get());
        return ramp;
    }
    // Sets the remaining number and the maximum alike, as if nothing had been taken yet. The
    // article belongs to the collection and not to an editor. Call this after a puzzle editor was
    // opened, since opening one sets these numbers from the map's own stock, as
    // ReopenedPuzzleEditorKeepsTheRemainingStock relies on.
    CGameCtnArticle& SetStock(const CGameCtnBlockInfo& model, u32 count) const
    {
        CGameCtnArticle& article = *Environment.Ground.Collection->FindBlockInfoArticle(model.Ident);
        article.NbAvailableCurrent = article.NbAvailableMax = count;
        return article;
    }

    const CLogCapture Quiet;
    const CMwNodRef<CSpeakers> Speakers = new CSpeakers;

private:
    // Keeps the open editor alive, and is empty between Leave() and the next Edit(). GetEditor()
    // dereferences it unchecked.
    CMwNodRef<CGameCtnEditorCommon> m_Open;
};

} // namespace

TEST_F(MapBuilding, KeysPlaceAndRemove)
{
    CGameCtnBlockInfo& house = *Environment.House;
    GetEditor().SelectBlockModel(&house);
    Press(EMapAction::CursorRight); // at the first key, the editor stores the unchanged map as an undo step
    // Drops the sounds of the opening and of the first key, so that the exact lists below hold
    // what the next key plays and nothing else.
    TakeSounds();
    const size_t steps = CountSteps();
    const GmNat3 cell = GetCell();
    Press(EMapAction::CursorPlace);
    ASSERT_EQ(Count(house), 1u);
    EXPECT_EQ(Grid().GetBlockAt(cell)->BlockInfo.Get(), &house);
    EXPECT_EQ(CountSteps(), steps + 1);
    EXPECT_EQ(TakeSounds(), (std::vector<size_t>{ 19 }));
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(Count(house), 0u);
    EXPECT_EQ(CountSteps(), steps + 2);
    EXPECT_EQ(TakeSounds(), (std::vector<size_t>{ 23 }));
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(CountSteps(), steps + 2) << "nothing is there";
}

TEST_F(MapBuilding, KeysDrawWhileTheyAreHeld)
{
    GetEditor().SelectBlockModel(Environment.Road.Get());
    // The key goes down without its release, so it stays held during the three moves. The start
    // cell and the three cells after it make 4 roads; after the release, the fourth move adds
    // none.
    Tell(EMapAction::CursorPlace), Frames(2);
    for (u32 i = 0; i < 3; ++i) Press(EMapAction::CursorUp);
    EXPECT_EQ(Count(*Environment.Road), 4u);
    Tell(EMapAction::CursorPlace, false), Frames(2);
    Press(EMapAction::CursorUp);
    EXPECT_EQ(Count(*Environment.Road), 4u);
}

// A road that is placed where it stands already, and ground that comes back with its block: the map stays validated,
// and no undo step is added.
TEST_F(MapBuilding, WhatIsTheSameAfterwardsIsNoChange)
{
    Map->ChallengeParameters->MapType = u"Race";
    GetEditor().SelectBlockModel(Environment.Road.Get());
    Press(EMapAction::CursorUp);
    Press(EMapAction::CursorPlace);
    // The author's result makes the map count as validated, and a change takes that back, as
    // NewGroundRemovesAllBlocksThatShareACell shows. IsValidated() thus tells whether the editor
    // has seen a change.
    Map->SetAuthorResult(1000, 0);
    size_t steps = CountSteps();
    Press(EMapAction::CursorPlace);
    EXPECT_TRUE(Map->IsValidated());
    EXPECT_EQ(CountSteps(), steps);

    const auto ramp = AddRamp();
    const CMwNodRef<CSceneMobil> look = new CSceneMobil;
    for (CGameCtnBlockInfoVariant* variant : GetGround("Cliff").GetVariants()) // new ground gets one of three looks
        for (u32 slot = 0; slot < variant->MobilSlots.size(); ++slot)
            for (u32 i = 0; i < 2; ++i) variant->AddMobil(slot, look.Get());
    GetEditor().SelectBlockModel(ramp.Get());
    for (u32 i = 0; i < 3; ++i) Press(EMapAction::CursorUp);
    Press(EMapAction::CursorPlace);
    ASSERT_EQ(Count(*ramp), 1u);
    // Placing the ramp was a change, so the result is set again and the steps are counted anew.
    Map->SetAuthorResult(1000, 0);
    steps = CountSteps();
    Press(EMapAction::ModeTerraforming);
    TakeSounds();
    // The ramp forces its ground, so the ground comes back as soon as it is deleted. It must
    // return with its former look too, or the map would differ from what was validated.
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(TakeSounds(), (std::vector<size_t>{ 22 })) << "refused";
    EXPECT_EQ(Count(*ramp), 1u);
    EXPECT_TRUE(Map->IsValidated());
    EXPECT_EQ(CountSteps(), steps);
}

// The ramp brings ground that also reaches into the next cell. All blocks that share this cell make way for it.
TEST_F(MapBuilding, NewGroundRemovesAllBlocksThatShareACell)
{
    const auto ramp = AddRamp(), shed = AddModel<CGameCtnBlockInfoClassic>("Shed");
    // Lets three blocks stand in one cell. The house is listed twice on purpose, so that two
    // blocks of the same model have to go as well.
    GetEditor().Map.HackMixMapping = true;
    for (CGameCtnBlockInfo* const model : { Environment.House.Get(), Environment.House.Get(), shed.Get() })
        ASSERT_TRUE(Place(*model, MoveBySide({ 5, 2, 5 }, kSouth)));
    GetEditor().Map.HackMixMapping = false;
    // Place() is no action of the user, so its changes are committed here. Otherwise they could
    // end up in the undo step of the ramp, which has to be the only new one.
    GetEditor().CommitChange();
    Map->ChallengeParameters->MapType = u"Race";
    Map->SetAuthorResult(1000, 0);
    const size_t steps = CountSteps();
    GetEditor().SelectBlockModel(ramp.Get());
    Point({ 5, 2, 5 });
    Press(EMapAction::CursorPlace);
    EXPECT_EQ(Count(*ramp), 1u);
    EXPECT_EQ(Count(*Environment.House) + Count(*shed), 0u);
    EXPECT_FALSE(Map->IsValidated());
    EXPECT_EQ(CountSteps(), steps + 1);
}

TEST_F(MapBuilding, CursorKeysMoveByWholeCellsAfterOffZoneMode)
{
    for (const EMapAction next : { EMapAction::ModeCopyPaste, EMapAction::EraserMode }) {
        SCOPED_TRACE(u32(next));
        GetEditor().SetPlaceMode(EPlaceMode::OffZone);
        // Leaves the cursor inside a cell instead of at its origin. If this remainder outlived the
        // change of mode, a key could move the cursor within the cell, and GetCell() would return
        // the same as before.
        GetEditor().GetCursor()->Place.Subdiv = { 2, 0, 2 };
        Press(next);
        // The four keys lead round a square, so the cursor comes back to where it began and stays
        // clear of the edge of the map.
        for (const EMapAction key :
             { EMapAction::CursorUp, EMapAction::CursorRight, EMapAction::CursorDown, EMapAction::CursorLeft }) {
            const GmNat3 before = GetCell();
            Press(key);
            EXPECT_NE(GetCell(), before);
        }
    }
}

TEST_F(MapBuilding, RoadsFollowAFastMouse)
{
    GetEditor().SelectBlockModel(Environment.Road.Get());
    Click({ 5, 2, 5 });
    // The mouse has jumped over cells. From { 5, 2, 5 } to { 7, 2, 6 } it takes two steps in x and
    // one in z, hence three more blocks and 4 in all.
    EXPECT_TRUE(PlaceNextBlockOfLine(GetEditor().Map, *Environment.Road, { 5, 2, 5 }, { 7, 2, 6 }, kNorth));
    ASSERT_EQ(Count(*Environment.Road), 4u);
    const auto isJoined = [&](const GmNat3& cell, u32 side) {
        return Grid().AreClipsMatched(*Grid().GetBlockAt(cell), side);
    };
    for (const auto& block : Map->Blocks) EXPECT_LT(u32(block->Dir), 4u);
    // Follows the line from block to block. North is +z and west is +x here, so the road runs from
    // { 5, 2, 5 } over { 5, 2, 6 } and { 6, 2, 6 } to { 7, 2, 6 }.
    EXPECT_TRUE(isJoined({ 5, 2, 5 }, kNorth) && isJoined({ 5, 2, 6 }, kWest) && isJoined({ 6, 2, 6 }, kWest));
}

TEST_F(MapBuilding, DraggingRaisesAndLowersTerrainWithinTheMap)
{
    GetEditor().SetPlaceMode(EPlaceMode::Terraform);
    GetEditor().SelectTerrainBlockModel(&GetGround("Cliff"));
    Point({ 4, 0, 4 });
    TakeSounds();
    const size_t steps = CountSteps();
    // Counts the columns whose terrain at level 0 is no longer a plain flat cell, over the whole
    // map, so raised ground outside the dragged square would be noticed too.
    const auto countHigh = [&] {
        u32 count = 0;
        for (u32 x = 0; x < Map->Size.x; ++x)
            for (u32 z = 0; z < Map->Size.z; ++z) count += !Grid().GetTerrainCell({ x, 0, z })->IsSingleFlat();
        return count;
    };
    Drag({ { 4, 0, 4 }, { 6, 0, 6 } });
    // The drag spans a square: 4 to 6 in both directions is 3 x 3 = 9 cells, raised in one undo
    // step.
    EXPECT_EQ(countHigh(), 9u);
    EXPECT_EQ(CountSteps(), steps + 1);
    EXPECT_EQ(TakeSounds().back(), 20u);
    // The last cells of this drag lie outside the map, whose highest index is 19. What remains is
    // 17 to 19 in both directions, 9 cells more, and 9 + 9 = 18.
    Drag({ { 17, 0, 17 }, { 19, 0, 19 }, { 19, 0, 30 }, { 30, 0, 30 } });
    EXPECT_EQ(countHigh(), 18u) << "it ends with the map";

    GetEditor().SetEditMode(EEditMode::Erase, false);
    // Lowers the first square again, so 18 - 9 = 9 cells stay high.
    Drag({ { 4, 0, 4 }, { 6, 0, 6 } });
    EXPECT_EQ(countHigh(), 9u);
    Drag({ { 10, 0, 10 } });
    EXPECT_EQ(TakeSounds().back(), 22u) << "nothing lies lower";
    // Two drags that raised and one that lowered make three steps. The drag over flat ground
    // changed nothing and adds none.
    EXPECT_EQ(CountSteps(), steps + 3);
}

TEST_F(MapBuilding, PuzzleEditorKeepsTheTerrainOfTheMap)
{
    const auto isHigh = [&](u32 at) { return !Grid().GetTerrainCell({ at, 0, at })->IsSingleFlat(); };
    // Drags a square of 3 x 3 cells in the given mode and returns whether its middle is high
    // afterwards. For Place, true means that it worked; for Erase, true means that the ground was
    // kept.
    const auto draw = [&](EEditMode mode, u32 from = 4) {
        GetEditor().SetPlaceMode(EPlaceMode::Terraform);
        GetEditor().SetEditMode(mode, false);
        GetEditor().SelectTerrainBlockModel(&GetGround("Cliff"));
        Point({ from, 0, from });
        Drag({ { from, 0, from }, { from + 2, 0, from + 2 } });
        return isHigh(from + 1);
    };
    ASSERT_TRUE(draw(EEditMode::Place));
    // The first hill was drawn in the free editor and so belongs to the map. Neither erasing nor
    // sweeping in the puzzle editor may remove it.
    Edit(new CGameCtnEditorPuzzle);
    EXPECT_TRUE(draw(EEditMode::Erase));
    EXPECT_FALSE(GetEditor().Sweep(ESweep::Terrain, true));
    EXPECT_TRUE(isHigh(5));
    // No stock of this ground has been set yet, so nothing is raised.
    EXPECT_FALSE(draw(EEditMode::Place, 10));
    SetStock(GetGround("Cliff"), 9);
    EXPECT_TRUE(draw(EEditMode::Place, 10)) << "what the stock has is there to be used";
    EXPECT_FALSE(draw(EEditMode::Erase, 10)) << "and can be taken back";
    // Checks the author's hill once more: now that the player has stock and could erase a hill of
    // their own, this one still stays.
    EXPECT_TRUE(draw(EEditMode::Erase));
}

// One click gives the ground the shape that the transition needs, in one undo step.
TEST_F(MapBuilding, PlacingATransitionShapesTheTerrain)
{
    const auto slope = Environment.AddModel<CGameCtnBlockInfoTransition>("Slope");
    const auto& ground = slope->VariantBaseGround->AutoTerrains.emplace_back(new CGameCtnAutoTerrain);
    ground->Offset = {};
    ground->CreateGenealogy(CMwId("Cliff"), 9, kNorth);
    Environment.Ground.Collection->PrepareBlockInfo(slope.Get());
    GetEditor().SetPlaceMode(EPlaceMode::Terraform);
    GetEditor().SelectTerrainBlockModel(slope.Get());
    Point({ 4, 2, 4 });
    // Counted after the cursor has come to the map, so that only the click lies between the two
    // counts.
    const size_t steps = CountSteps();
    Click({ 5, 2, 5 });
    EXPECT_FALSE(Grid().GetTerrainCell({ 5, 0, 5 })->IsSingleFlat());
    EXPECT_EQ(CountSteps(), steps + 1);
}

TEST_F(MapBuilding, RoadsAreDrawnStraight)
{
    CGameCtnBlockInfo& road = *Environment.Road;
    GetEditor().SelectBlockModel(&road);
    const GmNat3 start{ 10, 2, 10 };
    Point(start, true);
    // From { 10, 2, 10 } this is 3 cells in x and 1 in z. The longer way wins, so z stays at 10.
    Point({ 13, 2, 11 }, true);
    EXPECT_EQ(GetCell(), (GmNat3{ 13, 2, 10 }));
    // Now it is 1 cell in x and 4 in z, so the line turns and x goes back to 10. The direction is
    // chosen anew from the start of the line, not from the last cell.
    Point({ 11, 2, 14 }, true);
    EXPECT_EQ(GetCell(), (GmNat3{ 10, 2, 14 }));
    Point({ 10, 3, 15 }, true);
    EXPECT_EQ(GetCell(), (GmNat3{ 10, 2, 14 })) << "on another level";
    // The place key goes down while the mouse button is still held, which ends the drawing. The
    // release of the button in the next line must then build nothing.
    Tell(EMapAction::CursorPlace), Frames(2);
    Point(GetCell());
    EXPECT_EQ(Count(road), 0u) << "it was cancelled";
    Tell(EMapAction::CursorPlace, false), Frames(2);
    // The same line again, undisturbed: x from 10 to 13 gives 4 roads, although the mouse ended
    // one row beside it.
    Drag({ start, { 13, 2, 11 } });
    EXPECT_EQ(Count(road), 4u);
}

TEST_F(MapBuilding, SelectingAnotherModelCancelsDrawing)
{
    GetEditor().SelectBlockModel(Environment.Road.Get());
    Point({ 10, 2, 10 }, true);
    Point({ 13, 2, 10 }, true);
    GetEditor().SelectBlockModel(Environment.House.Get());
    SGameCtnEditEvent event = GetEditor().GetInputs().NewEvent();
    // Tells the editor of the new model while the button is still down.
    event.ChangesModel = true;
    GetEditor().HandleEditEvent(event);
    // The button has been down since the first Point(), so this is no new press. Neither this move
    // nor the release after it may place the house, or what was left of the road.
    Point({ 14, 2, 12 }, true);
    Point(GetCell());
    EXPECT_EQ(Count(*Environment.House) + Count(*Environment.Road), 0u);
}

TEST_F(MapBuilding, ClickOnABlockSelectsItsNextMobilVariant)
{
    CGameCtnBlockInfo& house = *Environment.House;
    const CMwNodRef<CSceneMobil> look = new CSceneMobil;
    // Fills up to three looks in every variant, so the modulo 3 below holds whichever variant the
    // house gets.
    for (CGameCtnBlockInfoVariant* variant : house.GetVariants())
        while (variant->MobilSlots[0].size() < 3) variant->AddMobil(0, look.Get());
    const auto wall = AddModel<CGameCtnBlockInfoClassic>("Wall");
    GetEditor().SelectBlockModel(&house);
    const GmNat3 cell{ 5, 2, 5 };
    {
        // Needed only to put the house into the cell of the wall. The clicks that follow run with
        // the former setting.
        const CScopedValue mixes(GetEditor().Map.HackMixMapping, true);
        ASSERT_TRUE(Place(*wall, cell));
        Click(cell);
    }
    ASSERT_EQ(Count(house), 1u);
    // The first look is not fixed, so the test counts from whatever was chosen. With first = 1,
    // the three clicks give 2, 0 and 1, and the last one is back at the start.
    const u32 first = Grid().GetBlockAt(cell)->Flags.MobilVariantIndex;
    // Data that hangs on the block itself. It would be lost if a click replaced the block by a new
    // one without taking it along.
    Grid().GetBlockAt(cell)->SetIdentifierList(0, { house.Ident });
    for (u32 i = 1; i <= 3; ++i) {
        Click(cell);
        EXPECT_EQ(Grid().GetBlockAt(cell)->Flags.MobilVariantIndex, (first + i) % 3);
        EXPECT_TRUE(Grid().GetBlockAt(cell)->FindIdentifierList(0)) << "what its user gave it";
    }
    EXPECT_EQ(Count(house), 1u);
    EXPECT_EQ(Count(*wall), 1u) << "in the same cell";
}

TEST_F(MapBuilding, EditsABlockModelWithoutStoringItInTheMap)
{
    const CMwNodRef<CGameCtnBlockInfoClassic> model = new CGameCtnBlockInfoClassic;
    model->OnCreate();
    Point({ 5, 2, 5 });
    GetEditor().EditBlockModel(model.Get());
    // The click is beside the cell where the editing began, so the model grows from one unit to
    // two.
    Click({ 6, 2, 5 });
    EXPECT_EQ(model->VariantBaseGround->BlockUnitInfos.size(), 2u);
    Press(EMapAction::ChooseIcon2);
    EXPECT_EQ(GetEditor().GetModes().Place, EPlaceMode::Clips);
    GetEditor().UndoRedo(true);
    EXPECT_EQ(Count(*model), 1u) << "no step of undo knows it";
    // Counted before the change of mode, since in this mode the editor adds one more block to the
    // map for as long as it is needed.
    const size_t count = Map->Blocks.size();
    GetEditor().SetPlaceMode(EPlaceMode::PylonColumns);
    EXPECT_EQ(Map->Blocks.size(), count + 1) << "its footprint";
    GetEditor().AutoSave();
    // Goes one state back and then forward again to what AutoSave() has stored. That state has no
    // blocks, although the map in the editor shows the model and its footprint.
    ASSERT_TRUE(App->UndoStack->RestoreState(true));
    EXPECT_TRUE(App->UndoStack->RestoreState(false)->Blocks.empty());
    EXPECT_EQ(Map->Blocks.size(), count + 1);
    // While the status is Save, the edited model is taken out of the map, so that it is not
    // written to the file. The return to Running puts it back.
    GetEditor().SetStatus(EEditorStatus::Save);
    EXPECT_EQ(Count(*model), 0u) << "it is no part of the map";
    GetEditor().SetStatus(EEditorStatus::Running);
    EXPECT_EQ(Count(*model), 1u);
}

TEST_F(MapBuilding, ItemsStandWhereTheyAreShown)
{
    const auto lamp = AddItem("Lamp", {});
    GetEditor().SetPlaceMode(EPlaceMode::Item);
    GetEditor().SelectObjectModel(lamp.Get());
    GetEditor().GetCursor()->Place.Yaw = { kSouth, 3 };
    Point({ 5, 2, 5 });
    // Read before the click, because this is the preview that the placed item has to match.
    const GmVec3 shown = GetEditor().VehicleSpawnCursor->GetLocation().Transl;
    Click({ 5, 2, 5 });
    ASSERT_EQ(Map->AnchoredObjects.size(), 1u);
    const CGameCtnAnchoredObject& item = *Map->AnchoredObjects[0];
    // This is -3/4 pi, or -135 degrees. It is no multiple of a quarter turn, so the finer part of
    // the cursor's yaw must have reached the item as well as its side.
    EXPECT_NEAR(item.Yaw, -2.356194f, 1e-5f);
    EXPECT_LT(Length(item.GetPosition() - shown), 0.001f);
    Click({ 5, 2, 5 });
    EXPECT_EQ(Map->AnchoredObjects.size(), 1u) << "the same item stands there already";
    // With another yaw, the item at the same place counts as a different one and is added.
    GetEditor().GetCursor()->Place.Yaw = { kNorth };
    Click({ 5, 2, 5 });
    EXPECT_EQ(Map->AnchoredObjects.size(), 2u);
}

TEST_F(MapBuilding, ItemPivotDependsOnTheSurfaceUnderTheMouse)
{
    SGameStage shown;
    CRecordingViewport viewport;
    App->Viewport = &viewport;
    viewport.Picker->Result.Corpus = shown.Mobil->Item->GetCorpora()[0];
    const CMwNodRef<CGameCamera> camera = new CGameCamera;
    shown.Scene->AddObject(*camera->SceneCamera);
    GetEditor().GameCamera = camera.Get();
    const auto crate = AddItem("Crate", {}), lamp = AddItem("Lamp", {});
    // One pivot at a side, one at the top and one at the bottom, so the chosen index tells which
    // surface the editor assumed.
    crate->PivotPositions = { { 0, 0.5f, 0.5f }, { 0, 1, 0 }, { 0, 0, 0 } };
    GetEditor().SetPlaceMode(EPlaceMode::Item);
    GetEditor().SelectObjectModel(crate.Get());
    // Fakes a pick at the point, with the camera 30 units before it and `height` above it. At
    // height 50 it looks down at about 59 degrees, at height 5 only at about 9 degrees. Returns
    // the pivot that the cursor chose.
    const auto pointAt = [&](const GmVec3& point, float height = 50) {
        camera->SceneCamera->SetLocation(GmIso4().SetLookAt(point + GmVec3{ 0, height, -30 }, point));
        viewport.Picker->Result.PickPosZ = point;
        UpdateItemCursor(GetEditor());
        return GetEditor().CurrentPivot;
    };
    EXPECT_EQ(pointAt({ 100, 20, 100 }), 2u);
    EXPECT_EQ(pointAt({ 100, 20, 100 }, 5), 0u) << "as on a wall";
    // So far no normal was given, and the direction of the view decided. A normal that points up
    // overrules it: the same low view now gives the pivot for a floor.
    viewport.Picker->Result.PickNormalZ = { 0, 1, 0 };
    EXPECT_EQ(pointAt({ 100, 20, 100 }, 5), 2u);

    // A pivot that the user has chosen stays until another item is selected.
    Press(EMapAction::ChangePivotIndex), Press(EMapAction::ChangePivotIndex);
    // Pivot 1 is what none of the views above has chosen, so the next line shows that the user's
    // choice holds and not a new guess.
    EXPECT_EQ(GetEditor().CurrentPivot, 1u);
    EXPECT_EQ(pointAt({ 110, 20, 100 }), 1u);
    GetEditor().SelectObjectModel(lamp.Get());
    GetEditor().SelectObjectModel(crate.Get());
    EXPECT_EQ(pointAt({ 100, 20, 100 }), 2u);

    const CMwNodRef<CScene2d> screen = NewScene<CScene2d>();
    const CMwNodRef<CSceneMobil> panel = NewMobil();
    screen->AddObject(*panel);
    // The picked body is now part of a 2D scene and not of the map's, so there is no point to be
    // found.
    viewport.Picker->Result.Corpus = panel->Item->GetCorpora()[0];
    EXPECT_FALSE(GetPointUnderMouse(GetEditor())) << "a control is no place on the map";
    // The viewport is a local of this test, and the fixture closes the editor only after it is
    // gone. Both pointers are therefore cleared here.
    GetEditor().GameCamera = nullptr;
    App->Viewport = nullptr;
}

TEST_F(MapBuilding, MacroblockItemsArePlacedWhereThePreviewShowsThem)
{
    const auto lamp = AddItem("Lamp", {});
    lamp->VisModelStatic = SStagedEnvironment::MakeSolid(6).Get();
    // With a pivot off the centre and a turned item, the order in which the two are applied
    // matters. Preview and placement must agree on it, or the positions below differ.
    lamp->PivotPositions = { { 5, 1, 0 } };
    const CMwNodRef<CGameCtnMacroBlockInfo> yard = new CGameCtnMacroBlockInfo;
    yard->Ident = SMapEnvironment::Ident(CMwId("Yard"));
    yard->Blocks = { { .Ident = Environment.House->Ident } };
    yard->Items.push_back(
        { .Ident = lamp->Ident, .AnchorTreeId = {}, .Position = { 10, 1, 4 }, .Yaw = 1, .PivotIndex = 0 });
    GetEditor().SetPlaceMode(EPlaceMode::Macroblock);
    GetEditor().SelectMacroblockModel(yard.Get());
    Point({ 5, 8, 5 });
    // Builds the preview at once, so that it can be read without waiting for a frame.
    UpdateCursor(GetEditor());
    auto& cursor = static_cast<CGameCtnCursor&>(*GetEditor().GetCursor());
    const auto preview = Member<CMwNodRef<CSceneMobil>>(cursor, "BlockHelperMobil");
    // The item is the last child of the preview. Its location is relative to the cursor, so the
    // next line brings it into the coordinates of the map.
    GmVec3 shown = preview->GetTree()->GetChilds().back()->Location.Transl;
    shown.MultIso4(cursor.GetLocation());
    Click({ 5, 8, 5 });
    ASSERT_EQ(Map->AnchoredObjects.size(), 1u);
    EXPECT_LT(Length(Map->AnchoredObjects[0]->GetLocation().Transl - shown), 0.001f);
}

TEST_F(MapBuilding, ItemsOnOthersAreLinkedToThem)
{
    SGameStage shown;
    CRecordingViewport viewport;
    App->Viewport = &viewport;
    CGameCtnEditorCommon& editor = GetEditor();
    // The former scene is put back at the end, since `shown` does not outlive this test.
    const CMwNodLink<CGameScene> former = editor.GameScene;
    editor.GameScene = shown.Game.Get();
    shown.Game->Stage = std::make_shared<CMapStage>(*shown.Game, *Map);
    const auto post = AddItem("Post", {});
    post->VisModelStatic = SStagedEnvironment::MakeSolid(6).Get();
    CGameCtnAnchoredObject* const standing = PlaceAnchoredObject(editor.Map, *post, { .Position = { 200, 20, 200 } });
    ASSERT_TRUE(standing);
    // The pick hits the post that stands there already, 3 units above its foot. The new item must
    // follow this pick and not the cell of the click.
    viewport.Picker->Result.Corpus = shown.Game->Stage->GetItemMobil(*standing)->Item->GetCorpora()[0];
    viewport.Picker->Result.PickPosZ = { 200, 23, 200 };
    editor.SetPlaceMode(EPlaceMode::Item);
    editor.SelectObjectModel(post.Get());
    Click({ 6, 2, 6 });
    EXPECT_EQ(Map->AnchoredObjects.size(), 2u);
    const CGameCtnAnchoredObject& item = *Map->AnchoredObjects.back();
    // An item on another one belongs to no cell. The link is what ties it to its support.
    EXPECT_EQ(item.BlockUnitCoord, CGameCtnAnchoredObject::kNoCell);
    EXPECT_EQ(item.GetLinkedObjects(), (std::vector{ standing }));
    shown.Game->Stage = nullptr;
    editor.GameScene = former;
    App->Viewport = nullptr;
}

// Makes a look with a child named as a pole at `top`, in the look's own coordinates. The pole is
// added last, which FlagsStandOnThePolesOfHouses relies on when it takes the last child for the
// pole.
static CMwNodRef<CSceneMobil> MakeLookWithPole(const GmVec3& top)
{
    const CMwNodRef<CPlugTree> pole = new CPlugTree;
    pole->Name = CMwId("Anchor_Pole_1");
    pole->SetLocation({ {}, top });
    const CMwNodRef<CSceneMobil> look = NewMobil();
    look->GetTree()->AddChild(pole.Get());
    return look;
}

// A flag that needs a pole stands on that of its house, wherever the house stands. If the house gets a look without a
// pole, the flag stays where it is, and it goes to the pole of the next look.
TEST_F(MapBuilding, FlagsStandOnThePolesOfHouses)
{
    CGameCtnBlockInfoVariant& onGround = *Environment.House->VariantBaseGround;
    // Looks 0 and 1 have their poles at different places, so a flag that does not move along with
    // the look is noticed.
    onGround.SetMobil(0, 0, MakeLookWithPole({ 3, 6, 9 }).Get());
    onGround.AddMobil(0, MakeLookWithPole({ 12, 8, 5 }).Get());
    Environment.House->VariantBaseAir->ResetMobilSlots(1); // houses in the air look like those on the ground
    const auto flag = AddItem("Flag", {});
    // Makes the flag depend on a pole. Without one, a click places nothing, as with the tower
    // below.
    flag->Flags.IsFreelyAnchorable = false;
    flag->VisModelStatic = SStagedEnvironment::MakeSolid(6).Get();
    SGameStage shown;
    CGameCtnEditorCommon& editor = GetEditor();
    const CMwNodLink<CGameScene> former = editor.GameScene;
    editor.GameScene = shown.Game.Get();
    shown.Game->Stage = std::make_shared<CMapStage>(*shown.Game, *Map);
    // Compares each item with the pole of the block in its cell, both in the map and in the shown
    // scene. Then it saves and loads the map, where the positions must be equal without any
    // tolerance. It needs each house to have a look with a pole, and to be the block that
    // GetBlockAt() finds.
    const auto expectFlagsOnPoles = [&](size_t count) {
        shown.Game->Stage->UpdateChallengeBlockMobils(); // as in each frame
        EXPECT_EQ(Map->AnchoredObjects.size(), count);
        for (const auto& item : Map->AnchoredObjects) {
            const CSceneMobil& house = *Grid().GetBlockAt(item->BlockUnitCoord)->Mobil;
            GmVec3 pole = house.GetTree()->GetChilds().back()->Location.Transl;
            // From the coordinates of the house into those of the map, so turned and raised houses
            // are covered too.
            pole.MultIso4(house.GetLocation());
            EXPECT_LT(Length(item->GetPosition() - pole), 1e-3f) << item->BlockUnitCoord.x;
            EXPECT_LT(Length(shown.Game->Stage->GetItemMobil(*item)->GetLocation().Transl - pole), 1e-3f);
        }
        const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
        loaded->InitChallenge({}, false);
        for (u32 i = 0; i < count; ++i)
            EXPECT_EQ(loaded->AnchoredObjects.at(i)->GetPosition(), Map->AnchoredObjects[i]->GetPosition());
    };

    // One house as it is, one turned to the east and one in the air at level 6, which uses the
    // other variant.
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }) && Place(*Environment.House, { 8, 2, 4 }, kEast));
    ASSERT_TRUE(Place(*Environment.Tower, { 12, 2, 4 }) && Place(*Environment.House, { 16, 6, 4 }));
    expectFlagsOnPoles(0);
    editor.SetPlaceMode(EPlaceMode::Item);
    editor.SelectObjectModel(flag.Get());
    for (const GmNat3& cell : { GmNat3{ 4, 2, 4 }, { 8, 2, 4 }, { 12, 2, 4 }, { 16, 6, 4 } })
        Point(cell), Click(cell); // the tower has no pole
    // Four clicks, but the tower takes no flag, so there are 3.
    expectFlagsOnPoles(3);
    Point({ 4, 2, 4 });
    EXPECT_EQ(editor.VehicleSpawnCursor->GetLocation().Transl, Map->AnchoredObjects[0]->GetPosition());

    editor.SetPlaceMode(EPlaceMode::CopyPaste);
    // The box holds the first two houses with their flags. The turned copy brings two more flags
    // along, so 3 become 5.
    SelectOrDeselectBoxByEditMode(editor, { 4, 2, 4 }, { 8, 2, 4 });
    CopySelection(editor);
    Press(EMapAction::CursorTurnCW);
    Click({ 4, 2, 10 });
    expectFlagsOnPoles(5);
    editor.SetPlaceMode(EPlaceMode::Block);
    editor.SelectBlockModel(Environment.House.Get());
    onGround.AddMobil(0, NewMobil().Get()); // a look without a pole
    const CGameCtnAnchoredObject& first = *Map->AnchoredObjects[0];
    // The house has three looks by now, so three clicks go through all of them. Looks 0 and 1 have
    // a pole that the flag must be on; at look 2 it has to stay where the previous look left it.
    for (u32 i = 0; i < 3; ++i) {
        const GmVec3 position = first.GetPosition();
        Click({ 4, 2, 4 }); // the house gets its next look
        if (Grid().GetBlockAt({ 4, 2, 4 })->Flags.MobilVariantIndex < 2)
            expectFlagsOnPoles(5);
        else
            EXPECT_EQ(first.GetPosition(), position);
    }

    const auto shed = AddModel<CGameCtnBlockInfoClassic>("Shed");
    shed->VariantBaseGround->SetMobil(0, 0, MakeLookWithPole({ 5, 5, 5 }).Get());
    editor.SelectBlockModel(shed.Get());
    editor.Map.HackMixMapping = true;
    // Kept for the comparison below, because expectFlagsOnPoles() would find the shed in this cell
    // and take its pole for the right one.
    const GmVec3 onHouse = Map->AnchoredObjects[1]->GetPosition();
    Click({ 8, 2, 4 }); // the shed shares the cell with the house, and the flag stays on the house
    EXPECT_EQ(Grid().GetBlockAt({ 8, 2, 4 })->BlockInfo.Get(), shed.Nod());
    EXPECT_TRUE(Map->AnchoredObjects[1]->GetPosition().IsNearlyEqual(onHouse));
    // Removes the shed, so the house is the block of its cell again and the full check can be
    // used.
    editor.UndoRedo(true);
    expectFlagsOnPoles(5);
    shown.Game->Stage = nullptr;
    editor.GameScene = former;
}

// In old maps, items that can stand anywhere may hang on a pole, at some distance from it. They stay exactly where they
// stand, also if the house gets another look.
TEST_F(MapBuilding, LampsOfOldMapsStayWhereTheyStand)
{
    CGameCtnBlockInfoVariant& house = *Environment.House->VariantBaseGround;
    // Fractions that floats cannot hold exactly. If a position were worked out anew from another
    // pole, rounding would show in the exact comparisons below.
    house.SetMobil(0, 0, MakeLookWithPole({ 3.1f, 6.3f, 9.7f }).Get());
    house.AddMobil(0, MakeLookWithPole({ 12.37f, 8.11f, 5.53f }).Get());
    const auto lamp = AddItem("Lamp", {});
    const CMwNodRef<CGameCtnChallenge> old = Environment.NewMap();
    SMapEnvironment::AddBlock(*old, CMwId("House"), { 4, 2, 4 });
    for (u32 i = 0; i < 20; ++i) {
        CGameCtnAnchoredObject& item = *old->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject);
        item.Identifier = lamp->Ident;
        item.BlockUnitCoord = { 4, 2, 4 };
        item.AnchorTreeId = CMwId("Anchor_Pole_1");
        // Relative to the pole, as the item names one. Item 0 hangs right at the pole, and item 19
        // at { 2.603, -6.023, 3.287 } from it.
        item.RelativeOrAbsolutePosition = { 0.137f * float(i), -0.317f * float(i), 0.173f * float(i) };
    }
    // The map goes through a file once, so the positions to be kept are those that loading has
    // made of the old data.
    Map = LoadFile<CGameCtnChallenge>(SaveFile(*old));
    SetCurrentChallengeForEditor(*App, *Map);
    // The editor that is open was started on the former map, so a new one is needed.
    Edit(new CGameCtnEditorFree);
    const auto list = [](const CGameCtnChallenge& map) {
        std::vector<GmVec3> positions;
        for (const auto& item : map.AnchoredObjects) positions.push_back(item->GetPosition());
        return positions;
    };
    const std::vector<GmVec3> positions = list(*Map);
    GetEditor().SelectBlockModel(Environment.House.Get());
    Press(EMapAction::CursorRight); // at the first key, the editor stores the unchanged map as an undo step
    // The first click builds a second house elsewhere. The other three hit the house that holds
    // the lamps, and with two looks each of them switches to the other one.
    for (const GmNat3& cell : { GmNat3{ 9, 2, 9 }, { 4, 2, 4 }, { 4, 2, 4 }, { 4, 2, 4 } }) {
        Click(cell); // builds a house, or gives it another look
        EXPECT_EQ(list(*Map), positions);
        const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
        loaded->InitChallenge({}, false);
        EXPECT_EQ(list(*loaded), positions);
    }
    for (u32 i = 0; i < 4; ++i) {
        GetEditor().UndoRedo(true);
        // Undoing may bring the items back in another order, so only the set of positions is
        // compared. Four undos take back the four clicks, which leaves the one house of the old
        // map.
        EXPECT_TRUE(std::ranges::is_permutation(list(*Map), positions));
    }
    EXPECT_EQ(Count(*Environment.House), 1u);
}

TEST_F(MapBuilding, PuzzleStockCountsPlacedAndRemovedBlocks)
{
    CGameCtnBlockInfo &house = *Environment.House, &road = *Environment.Road;
    // Placed while the free editor is open, so this house belongs to the author. It takes nothing
    // from the stock and cannot be removed by the player.
    ASSERT_TRUE(Place(house, { 1, 2, 1 }));
    Edit(new CGameCtnEditorPuzzle);
    CGameCtnArticle &houses = SetStock(house, 2), &roads = SetStock(road, 4);
    GetEditor().SelectBlockModel(&house);
    Click({ 5, 2, 5 }), Click({ 7, 2, 5 });
    EXPECT_EQ(houses.NbAvailableCurrent, 0u);
    const SBlockPlacementCheck check = GetEditor().Map.CanPlaceBlock(house, { 9, 2, 5 }, kNorth, false);
    EXPECT_FALSE(check.CanPlace);
    EXPECT_EQ(check.Reason, u"Out of stock!");
    Click({ 9, 2, 5 });
    // The author's house and the two from the stock. The third click has placed nothing.
    EXPECT_EQ(Count(house), 3u);
    // A block of the player goes back to the stock, so one house is available again.
    EXPECT_TRUE(GetEditor().Map.RemoveBlock(*Grid().GetBlockAt({ 7, 2, 5 }), true));
    EXPECT_EQ(houses.NbAvailableCurrent, 1u);
    EXPECT_FALSE(GetEditor().Map.RemoveBlock(*Grid().GetBlockAt({ 1, 2, 1 }), true)) << "it came with the map";

    // The stock must be enough for a whole rectangle or road.
    EXPECT_FALSE(CanPlaceBlockInRect(GetEditor().Map, house, { 9, 2, 9 }, { 10, 2, 10 }, kNorth));
    // z from 9 to 12 takes 4 roads, which is all there are; to 13 it would take 5. The rectangle
    // above needs 4 houses and only 1 is left.
    EXPECT_TRUE(CanPlaceRoadBlocks(GetEditor().Map, road, { 9, 2, 9 }, { 9, 2, 12 }, kNorth));
    EXPECT_FALSE(CanPlaceRoadBlocks(GetEditor().Map, road, { 9, 2, 9 }, { 9, 2, 13 }, kNorth));

    // Whatever the user does, the placed blocks and the stock add up to the same number.
    std::mt19937 random{ 16 };
    // The seed is fixed, so each run does the same steps, and the trace names the step that
    // failed.
    for (u32 i = 0; i < 200; ++i) {
        SCOPED_TRACE(i);
        // Only 5 x 5 cells, so that the actions often meet blocks of earlier ones. The two houses
        // that stand already lie outside.
        const auto any = [&] { return GmNat3{ 10 + u32(random() % 5), 2, 10 + u32(random() % 5) }; };
        GetEditor().SelectBlockModel(random() % 3 ? &road : &house);
        // One step in five is an undo or, less often, a redo. Otherwise a block is removed if the
        // chosen cell has one and chance agrees, and else something is drawn. Undo and redo must
        // restore the stock together with the map.
        if (random() % 5 == 0)
            GetEditor().UndoRedo(random() % 3);
        else if (CGameCtnBlock* const block = Grid().GetBlockAt(any()); block && random() % 2)
            GetEditor().Map.RemoveBlock(*block, true);
        else
            Drag({ any(), any() });
        // The author's house is taken off, as it was never in the stock. The sums 2 and 4 are the
        // numbers set above.
        ASSERT_EQ(Count(house) - 1 + houses.NbAvailableCurrent, 2u);
        ASSERT_EQ(Count(road) + roads.NbAvailableCurrent, 4u);
    }
    GetEditor().Sweep(ESweep::Blocks, true);
    EXPECT_EQ(Count(house), 1u);
    EXPECT_EQ(houses.NbAvailableCurrent + roads.NbAvailableCurrent, 6u);
}

// A saved solution can be loaded whatever the player has built since, but not into another puzzle.
TEST_F(MapBuilding, SavedSolutionLoadsOnlyIntoItsOwnPuzzle)
{
    CGameCtnBlockInfo &house = *Environment.House, &road = *Environment.Road, &tower = *Environment.Tower;
    const auto [bridge, post, shed] = AddBridge();
    // What the author gives: two roads that the player's road will continue, and a shed that the
    // player's bridge will stand over.
    ASSERT_TRUE(Place(road, { 3, 2, 3 }) && Place(road, { 3, 2, 4 }) && Place(*shed, { 7, 5, 3 }));
    Edit(new CGameCtnEditorPuzzle);
    // Used again after the editor was reopened, because this sets the numbers back.
    const auto setStock = [&] {
        SetStock(house, 2), SetStock(road, 3), SetStock(GetGround("Cliff"), 1);
        SetStock(*bridge, 1), SetStock(tower, 1);
    };
    setStock();
    GetEditor().SelectBlockModel(&house);
    Click({ 5, 2, 5 });
    GetEditor().SelectBlockModel(&road);
    Click({ 3, 2, 5 });
    ASSERT_TRUE(Place(*bridge, { 7, 8, 3 }));
    {
        // The tower goes into the cell of the player's house, so the solution also has two blocks
        // in one cell.
        const CScopedValue mixes(GetEditor().Map.HackMixMapping, true);
        ASSERT_TRUE(Place(tower, { 5, 2, 5 }));
    }
    const auto drawHill = [&](u32 from) {
        GetEditor().SetPlaceMode(EPlaceMode::Terraform);
        GetEditor().SelectTerrainBlockModel(&GetGround("Cliff"));
        Point({ from, 0, from });
        Drag({ { from, 0, from }, { from + 2, 0, from + 2 } });
        return !Grid().GetTerrainCell({ from + 1, 0, from + 1 })->IsSingleFlat();
    };
    ASSERT_TRUE(drawHill(10));
    const std::string solution = ToHex(Save(*Map));
    // The list to compare with after each load.
    const auto shown = ListBlocksToAdd(*Map);
    const auto load = [&] {
        const CMwNodRef<CGameCtnChallenge> solved = new CGameCtnChallenge;
        return Load(*solved, solution) && GetEditor().LoadBlocksFromMap(*solved);
    };
    // Back to the puzzle without a solution. The sweep in the puzzle editor leaves the author's
    // blocks, and the free editor then removes the hill.
    GetEditor().Sweep(ESweep::Blocks, true);
    Edit(new CGameCtnEditorFree);
    ASSERT_TRUE(GetEditor().Sweep(ESweep::Terrain, true));
    Edit(new CGameCtnEditorPuzzle);
    setStock();
    const CGameCtnCollection& stock = *Environment.Ground.Collection;
    const CMwNodRef<CGameCtnBlockSkin> paint = new CGameCtnBlockSkin;
    // The author paints the shed after the solution was saved. Loading must bring the player's
    // blocks, but not the old state of the author's.
    Grid().GetBlockAt({ 7, 5, 3 })->Skin = paint;
    // The second round loads over a solution that is in the map already, and over a hill that was
    // drawn since. The result must be the same as in the first.
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(load());
        EXPECT_EQ(Grid().GetBlockAt({ 7, 5, 3 })->Skin, paint) << "its author has changed that since";
        EXPECT_EQ(ListBlocksToAdd(*Map), shown) << "also when a hill was drawn there since";
        // One house of 2 and one road of 3 are used, so 1 and 2 remain, in both rounds. What stood
        // there before the load must have gone back to the stock, or the second round would count
        // it twice.
        EXPECT_EQ(stock.FindBlockInfoArticle(house.Ident)->NbAvailableCurrent, 1u);
        EXPECT_EQ(stock.FindBlockInfoArticle(road.Ident)->NbAvailableCurrent, 2u);
        EXPECT_TRUE(drawHill(4));
    }
    Edit(new CGameCtnEditorFree);
    // Another block of the author makes this a different puzzle.
    ASSERT_TRUE(Place(house, { 9, 2, 9 }));
    Edit(new CGameCtnEditorPuzzle);
    EXPECT_FALSE(load());
}

TEST_F(MapBuilding, PuzzleEditorTakesMacroblocksFromTheStock)
{
    CGameCtnBlockInfo& house = *Environment.House;
    Edit(new CGameCtnEditorPuzzle);
    const CGameCtnArticle& houses = SetStock(house, 2);
    const CMwNodRef<CGameCtnMacroBlockInfo> row = new CGameCtnMacroBlockInfo;
    row->Ident = SMapEnvironment::Ident(CMwId("Row"));
    // Two houses, two cells apart, which take the whole stock with one click.
    row->Blocks = { { .Ident = house.Ident }, { .Ident = house.Ident, .Coord = { 2, 0, 0 } } };
    GetEditor().SetPlaceMode(EPlaceMode::Macroblock);
    GetEditor().SelectMacroblockModel(row.Get());
    Click({ 5, 8, 5 });
    EXPECT_EQ(Count(house), 2u);
    EXPECT_EQ(houses.NbAvailableCurrent, 0u);
    // Set up before the click, so that a message would be caught if one came up.
    AddMessageFrame(*App->BasicDialogs);
    // The stock is empty, so nothing of the macroblock is placed.
    Click({ 5, 8, 9 });
    EXPECT_EQ(Count(house), 2u);
    EXPECT_EQ(TakeMessage(*App->BasicDialogs), "") << "the cursor shows it";

    // Begins anew without blocks. The two blocks of the next macroblock share a cell, and both are placed there.
    GetEditor().Sweep(ESweep::Blocks, true);
    SetStock(*Environment.Tower, 1);
    const CMwNodRef<CGameCtnMacroBlockInfo> mixed = new CGameCtnMacroBlockInfo;
    mixed->Ident = SMapEnvironment::Ident(CMwId("Mixed"));
    // Neither block has a coordinate, so both get the same one.
    mixed->Blocks = { { .Ident = Environment.Tower->Ident }, { .Ident = house.Ident } };
    GetEditor().SelectMacroblockModel(mixed.Get());
    Click({ 5, 8, 5 });
    EXPECT_EQ(Count(house), 1u);
    EXPECT_EQ(Count(*Environment.Tower), 1u);
    EXPECT_EQ(houses.NbAvailableCurrent, 1u);

    const CMwNodRef<CGameCtnChallenge> solution = new CGameCtnChallenge;
    // Two blocks in one cell must also come back when the map is loaded as a solution.
    ASSERT_TRUE(Load(*solution, ToHex(Save(*Map))) && GetEditor().LoadBlocksFromMap(*solution));
    EXPECT_EQ(Count(house), 1u);
    EXPECT_EQ(Count(*Environment.Tower), 1u);
}

// Players who cut a selection move their own blocks, and leave the author's obstacles.
TEST_F(MapBuilding, CutInAPuzzleKeepsWhatTheAuthorHasPlaced)
{
    const auto lamp = AddItem("Lamp", {});
    GetEditor().SetPlaceMode(EPlaceMode::Terraform);
    GetEditor().SelectTerrainBlockModel(&GetGround("Cliff"));
    Point({ 10, 0, 10 });
    Drag({ { 10, 0, 10 }, { 12, 0, 12 } });
    // One lamp lies in the box that is cut below, the other where the player later builds a hill.
    for (const GmNat3& cell : { GmNat3{ 6, 2, 6 }, { 6, 2, 16 } })
        ASSERT_TRUE(PlaceAnchoredObject(GetEditor().Map, *lamp, { .Position = Grid().CoordToWorld(cell) }));
    Map->OutOfZoneVolume.Boxes.push_back({ {}, { 50, 50, 50 } });
    ASSERT_TRUE(Place(*Environment.Tower, { 7, 2, 7 }));
    Edit(new CGameCtnEditorPuzzle);
    SetStock(*Environment.House, 1);
    GetEditor().SelectBlockModel(Environment.House.Get());
    Click({ 5, 2, 5 });
    ASSERT_EQ(Count(*Environment.House), 1u);
    GetEditor().SetPlaceMode(EPlaceMode::CopyPaste);
    // The box holds the house, the tower, one lamp and the hill. Only the house is the player's,
    // so it alone may be cut.
    SelectOrDeselectBoxByEditMode(GetEditor(), { 4, 2, 4 }, { 13, 3, 13 });
    CutSelection(GetEditor());
    EXPECT_EQ(Count(*Environment.House), 0u);
    EXPECT_EQ(Map->AnchoredObjects.size(), 2u);
    EXPECT_EQ(Map->OutOfZoneVolume.Boxes.size(), 1u);
    EXPECT_FALSE(Grid().GetTerrainCell({ 11, 0, 11 })->IsSingleFlat());
    EXPECT_EQ(Count(*Environment.Tower), 1u);
    EXPECT_EQ(GetEditor().CopyPasteMacroBlockInfo->Blocks.size(), 1u) << "else nobody could put it down again";
    Click({ 5, 2, 2 });
    EXPECT_EQ(Count(*Environment.House), 1u);
    // The house goes from { 5, 2, 5 } to { 5, 2, 2 }, three cells along z. Had the hill been cut
    // too, its middle would have come from { 11, 0, 11 } to this cell.
    EXPECT_TRUE(Grid().GetTerrainCell({ 11, 0, 8 })->IsSingleFlat()) << "the hill is no part of the stock";

    // A hill that the player builds removes no items of the map's author.
    SetStock(GetGround("Cliff"), 1);
    GetEditor().SetPlaceMode(EPlaceMode::Terraform);
    GetEditor().SelectTerrainBlockModel(&GetGround("Cliff"));
    Point({ 5, 0, 15 });
    // The hill covers 5 to 7 in x and 15 to 17 in z, with the author's second lamp above its
    // middle.
    Drag({ { 5, 0, 15 }, { 7, 0, 17 } });
    EXPECT_FALSE(Grid().GetTerrainCell({ 6, 0, 16 })->IsSingleFlat());
    EXPECT_EQ(Map->AnchoredObjects.size(), 2u);
}

// A bridge can also stand over blocks that let its pillars pass. Such a block takes another variant then, but not if
// the map's author has placed it.
TEST_F(MapBuilding, BridgePillarsLeaveTheAuthorsBlocksAsTheyAre)
{
    const auto [bridge, post, shed] = AddBridge();
    // a bridge that can stand below other bridges: it lets their pillars (`post`) through, and stands on such pillars
    // itself
    const auto deck = AddModel<CGameCtnBlockInfoClassic>("Deck");
    LetPillarThrough(*deck, *post);
    for (CGameCtnBlockInfoVariant* variant : deck->GetVariants())
        if (!variant->IsGround()) variant->BlockUnitInfos[0]->PillarBlockInfo = AsBlockInfoUnchecked(post.Nod());
    ASSERT_TRUE(Place(*shed, { 4, 5, 4 }) && Place(*deck, { 12, 5, 12 }));
    // The deck at level 5 stands on posts at the levels 2, 3 and 4.
    ASSERT_EQ(Count(*post), 3u);
    // Holds a reference, so the address cannot be used for another block, and the comparison at
    // the end proves that it is the same object.
    const CMwNodRef<CGameCtnBlock> given = Grid().GetBlockAt({ 4, 5, 4 });
    for (const bool isSimple : { false, true }) {
        SCOPED_TRACE(isSimple);
        Edit(isSimple ? CMwNodRef<CGameCtnEditorCommon>(new CGameCtnEditorSimple) : new CGameCtnEditorPuzzle);
        SetStock(*bridge, 3), SetStock(*shed, 1);
        ASSERT_TRUE(Place(*shed, { 8, 5, 8 }));
        EXPECT_TRUE(Place(*bridge, { 4, 8, 4 }) && Place(*bridge, { 8, 8, 8 }) && Place(*bridge, { 12, 8, 12 }));
        // Below a bridge at level 8 lie six levels, 2 to 7, and a shed or the deck takes level 5.
        // That makes 5 posts at each of three places; the deck's own 3 are among them.
        EXPECT_EQ(Count(*post), 15u);
        // The player's own shed may change its variant for the pillars.
        EXPECT_EQ(Grid().GetBlockAt({ 8, 5, 8 })->Flags.VariantIndex, 1u);
        GetEditor().Sweep(ESweep::Blocks, true);
        EXPECT_EQ(Count(*bridge), 0u);
        EXPECT_EQ(Count(*post), 3u) << "those of the author's deck";
        EXPECT_EQ(Count(*shed), 1u);
        EXPECT_EQ(Grid().GetBlockAt({ 4, 5, 4 }), given.Get());
    }
}

TEST_F(MapBuilding, PaintingOverRoadsOfTheMapDoesNotJoinThem)
{
    CGameCtnBlockInfo& road = *Environment.Road;
    for (const u32 z : { 6, 7 }) ASSERT_TRUE(Place(road, { 5, 2, z }));
    // The look and the direction of the farther road. Both would change if it were joined to its
    // neighbours anew.
    const auto getShape = [&] {
        const CGameCtnBlock& far = *Grid().GetBlockAt({ 5, 2, 7 });
        return std::pair(u32(far.Flags.MobilIndex), u32(far.Dir));
    };
    const auto former = getShape();
    Edit(new CGameCtnEditorSimple);
    GetEditor().SelectBlockModel(&road);
    Click({ 5, 2, 5 });
    // The line runs from the player's new road at z = 5 over both roads of the map. It counts as
    // done although these stay as they are.
    EXPECT_TRUE(PlaceNextBlockOfLine(GetEditor().Map, road, { 5, 2, 5 }, { 5, 2, 7 }, kNorth));
    EXPECT_EQ(getShape(), former);
}

TEST_F(MapBuilding, ReopenedPuzzleEditorKeepsTheRemainingStock)
{
    CGameCtnBlockInfo& house = *Environment.House;
    // Stored in the map and not in the article, because here the opening of the editor has to fill
    // the article.
    Map->BlockStock->SetCount(house.Ident, 3);
    const CGameCtnArticle& houses = *Environment.Ground.Collection->FindBlockInfoArticle(house.Ident);
    // Each round opens the editor again and places one house. The house of the first round still
    // counts against the stock: 3 - 2 = 1 remain, while the maximum stays 3.
    for (const u32 x : { 5, 7 }) {
        Edit(new CGameCtnEditorPuzzle);
        GetEditor().SelectBlockModel(&house);
        Click({ x, 2, 5 });
    }
    EXPECT_EQ(houses.NbAvailableCurrent, 1u);
    EXPECT_EQ(houses.NbAvailableMax, 3u);
}

TEST_F(MapBuilding, PuzzleAndSimpleEditorKeepBlocksOfTheMap)
{
    CGameCtnBlockInfo& house = *Environment.House;
    ASSERT_TRUE(Place(house, { 5, 2, 5 }));
    // Kept to check that the same object survives, not merely a new block of the same model.
    const CMwNodRef<CGameCtnBlock> block = Grid().GetBlockAt({ 5, 2, 5 });
    for (const bool isSimple : { false, true }) {
        SCOPED_TRACE(isSimple);
        Edit(isSimple ? CMwNodRef<CGameCtnEditorCommon>(new CGameCtnEditorSimple) : new CGameCtnEditorPuzzle);
        SetStock(house, 5);
        GetEditor().SelectBlockModel(&house);
        Click({ 5, 2, 5 });
        Point({ 5, 2, 5 });
        Press(EMapAction::CursorDelete);
        GetEditor().Map.HackMixMapping = true;
        // Delete is tried again, since with HackMixMapping it treats the blocks of a cell
        // differently.
        Press(EMapAction::CursorDelete);
        GetEditor().Map.HackMixMapping = false;
        GetEditor().Sweep(ESweep::All, true);
        EXPECT_EQ(Grid().GetBlockAt({ 5, 2, 5 }), block.Get());

        GetEditor().SetPlaceMode(EPlaceMode::Terraform);
        GetEditor().SelectTerrainBlockModel(&GetGround("Cliff"));
        Drag({ { 4, 0, 4 }, { 6, 0, 6 } });
        EXPECT_EQ(Grid().GetBlockAt({ 5, 2, 5 }), block.Get());
        // The square would reach under the author's house at its middle. Even its corner stays
        // flat, so it is not raised in part.
        EXPECT_TRUE(Grid().GetTerrainCell({ 4, 0, 4 })->IsSingleFlat());
    }
}

TEST_F(MapBuilding, BlocksThatShareACellAreRemovedTogether)
{
    const SBridge models = AddBridge();
    ASSERT_TRUE(Place(*models.Bridge, { 8, 6, 8 }) && Place(*models.Shed, { 8, 4, 8 }));
    GetEditor().Map.HackMixMapping = true;
    Point({ 8, 6, 8 });
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(Count(*models.Bridge) + Count(*models.Post), 0u);
    EXPECT_EQ(Count(*models.Shed), 1u) << "below the bridge";
    ASSERT_TRUE(Place(*Environment.Tower, { 4, 8, 4 }) && Place(*Environment.House, { 4, 9, 4 }));
    // Makes sure that there were clips at all, or the zero at the end would prove nothing.
    EXPECT_GT(Count(*Environment.Clip), 0u);
    // The tower reaches up into the cell of the house, so deleting there takes both, along with
    // their clips.
    Point({ 4, 9, 4 });
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(Count(*Environment.Tower) + Count(*Environment.House) + Count(*Environment.Clip), 0u);
}

// The posts of a bridge or a road stay as long as they hold something up.
TEST_F(MapBuilding, PostsStayBelowWhatTheyHoldUpWhileBlocksMayShareCells)
{
    const SBridge models = AddBridge();
    CGameCtnBlockInfo& road = *Environment.Road;
    road.VariantBaseAir->BlockUnitInfos[0]->PillarBlockInfo = AsBlockInfoUnchecked(models.Post.Nod());
    const auto roadClip = AddModel<CGameCtnBlockInfoClip>("RoadClip");
    // Clips on all four sides let neighbouring roads join, so that the removal of one changes the
    // next.
    for (CGameCtnBlockInfoVariant* variant : road.GetVariants())
        for (u32 side = 0; side < 4; ++side) variant->BlockUnitInfos[0]->SetClip(side, roadClip);
    GetEditor().SelectBlockModel(&road);
    Point({ 9, 6, 5 });
    Drag({ { 9, 6, 5 }, { 9, 6, 7 } });
    // Three roads at level 6, each on posts at the levels 2 to 5: 3 x 4 = 12.
    ASSERT_EQ(Count(*models.Post), 12u);
    GetEditor().Map.HackMixMapping = true;
    // The cursor is still on the last road of the drag. That road goes with its 4 posts, and 8
    // remain.
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(Count(road), 2u);
    EXPECT_EQ(Count(*models.Post), 8u);
    EXPECT_FALSE(Grid().GetBlockAt({ 9, 6, 6 })->Flags.IsGround) << "has lost a neighbour, and nothing else";

    GetEditor().Map.HackMixMapping = false;
    ASSERT_TRUE(Place(*models.Bridge, { 5, 5, 5 }));
    GetEditor().SetPlaceMode(EPlaceMode::CopyPaste);
    SelectOrDeselectBoxByEditMode(GetEditor(), { 5, 2, 5 }, { 5, 5, 5 });
    CopySelection(GetEditor());
    GetEditor().Map.HackMixMapping = true;
    Click({ 5, 6, 5 });
    // The bridge at level 5 has brought 3 posts, 8 + 3 = 11. Its copy begins at level 6, on top of
    // the first bridge, with 3 posts at the levels 6 to 8 and the bridge itself at 9: 14.
    ASSERT_EQ(Count(*models.Post), 14u);
    Point({ 5, 9, 5 });
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(Count(*models.Bridge), 1u);
    // Only the 3 posts of the upper bridge go. Those of the lower one still hold something up.
    EXPECT_EQ(Count(*models.Post), 11u);

    Click({ 5, 2, 5 }); // puts a second bridge, with posts of its own, where the first one stands
    ASSERT_EQ(Count(*models.Post), 14u);
    Point({ 5, 5, 5 });
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(Count(*models.Bridge), 0u);
    // Both bridges go with 3 posts each, 14 - 6 = 8. What is left belongs to the two roads.
    EXPECT_EQ(Count(*models.Post), 8u);
}

// With HackMixMapping, the user can build blocks that do not fit each other. They stay when that is off again, and
// something changes beside them.
TEST_F(MapBuilding, BlocksThatHaveNeverFittedStay)
{
    const auto door = AddModel<CGameCtnBlockInfoClip>("Door");
    const auto gate = AddModel<CGameCtnBlockInfoClassic>("Gate"), wall = AddModel<CGameCtnBlockInfoClassic>("Wall");
    for (CGameCtnBlockInfoVariant* variant : gate->GetVariants()) {
        for (const u32 side : { kNorth, kSouth }) variant->BlockUnitInfos[0]->SetClip(side, door);
        // Needed after the clips were set, since the variant keeps values that are derived from
        // them.
        variant->UpdateDerived(gate->GetKind());
    }
    GetEditor().Map.HackMixMapping = true;
    // The wall stands right at the open north side of the gate, which does not fit. The second
    // pair even shares one cell.
    ASSERT_TRUE(Place(*gate, { 5, 2, 5 }) && Place(*wall, { 5, 2, 6 }));
    ASSERT_TRUE(Place(*gate, { 9, 2, 5 }) && Place(*wall, { 9, 2, 5 }));
    GetEditor().Map.HackMixMapping = false;
    ASSERT_TRUE(Place(*wall, { 9, 2, 6 }));
    GetEditor().SelectBlockModel(gate.Get());
    // The new gate meets the south side of the first one, so that gate is looked at again. It must
    // stay, though its north side does not fit.
    Point({ 5, 2, 4 });
    Press(EMapAction::CursorPlace);
    EXPECT_EQ(Count(*gate), 3u);
    EXPECT_EQ(Count(*wall), 3u);
    Press(EMapAction::CursorDelete);
    // HackMixMapping is off now, so delete takes only the uppermost block of the cell and not all
    // of them.
    Point({ 9, 2, 5 });
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(Count(*gate), 2u) << "one was below the deleted wall";
    EXPECT_EQ(Count(*wall), 2u);
}

// Without HackMixMapping, what a change makes unfit goes: the wall for the new hut, and the hut for the new ground.
TEST_F(MapBuilding, BlocksThatNoLongerFitAreRemoved)
{
    const auto hatch = AddModel<CGameCtnBlockInfoClip>("Hatch");
    hatch->VariantBaseGround->BlockUnitInfos.clear(); // nothing closes the hut's open side on the ground
    const auto hut = AddModel<CGameCtnBlockInfoClassic>("Hut"), wall = AddModel<CGameCtnBlockInfoClassic>("Wall");
    for (CGameCtnBlockInfoVariant* variant : hut->GetVariants()) {
        variant->BlockUnitInfos[0]->SetClip(kNorth, hatch);
        variant->UpdateDerived(hut->GetKind());
    }
    // The order matters: the wall is there first, and the hut with its open side towards it makes
    // it go.
    ASSERT_TRUE(Place(*wall, { 5, 2, 6 }) && Place(*hut, { 5, 2, 5 }));
    EXPECT_EQ(Count(*hut), 1u);
    EXPECT_EQ(Count(*wall), 0u);
    GetEditor().SetPlaceMode(EPlaceMode::Terraform);
    GetEditor().SelectTerrainBlockModel(&GetGround("Cliff"));
    // Raises the ground in the cell at the open side of the hut, where nothing can close that
    // side.
    Click({ 5, 2, 6 });
    EXPECT_EQ(Count(*hut), 0u);
}

// New ground takes a bridge off the map for a moment. It comes back as it was, also with a house in one of its pillars.
TEST_F(MapBuilding, BridgesStandOnNewGroundWhileBlocksMayShareCells)
{
    const SBridge models = AddBridge();
    ASSERT_TRUE(Place(*models.Bridge, { 6, 6, 6 }));
    GetEditor().Map.HackMixMapping = true;
    ASSERT_TRUE(Place(*Environment.House, { 6, 4, 6 }));
    GetEditor().SetPlaceMode(EPlaceMode::Terraform);
    GetEditor().SelectTerrainBlockModel(&GetGround("Cliff"));
    // Raises and lowers the ground three times, so that a loss or a change that adds up over the
    // rounds is noticed.
    for (u32 i = 0; i < 3; ++i) {
        Click({ 6, 2, 6 });
        ASSERT_FALSE(Grid().GetTerrainCell({ 6, 0, 6 })->IsSingleFlat());
        const CGameCtnBlock* const bridge = Grid().GetBlockAt({ 6, 6, 6 });
        ASSERT_TRUE(bridge && bridge->BlockInfo.Get() == models.Bridge.Get());
        // Bridge and upper post must come back as blocks in the air. Placed anew without their
        // former state, they could take the variant for the ground.
        EXPECT_FALSE(bridge->Flags.IsGround);
        EXPECT_FALSE(Grid().GetBlockAt({ 6, 5, 6 })->Flags.IsGround);
        // The bridge is at level 6, with posts at the levels 2 to 5. The house in the cell of one
        // of them does not replace it.
        EXPECT_EQ(Count(*models.Post), 4u);
        EXPECT_EQ(Count(*Environment.House), 1u);
        Press(EMapAction::CursorDelete);
        ASSERT_TRUE(Grid().GetTerrainCell({ 6, 0, 6 })->IsSingleFlat());
    }
    ASSERT_TRUE(Place(*models.Shed, { 9, 2, 6 }) && Place(*Environment.House, { 9, 2, 6 }));
    Click({ 9, 2, 6 });
    EXPECT_EQ(Count(*models.Shed), 1u);
    // Both blocks come back in their former order, as GetBlockAt() returns the upper one.
    EXPECT_EQ(Grid().GetBlockAt({ 9, 2, 6 })->BlockInfo.Get(), Environment.House.Get()) << "it was above the shed";

    // Seven sheds in a row at level 3. The hill of the next lines lies under those at x = 5 to 7
    // and ends between the others, and all must stay.
    for (u32 x = 3; x < 10; ++x) ASSERT_TRUE(Place(*models.Shed, { x, 3, 12 }));
    Point({ 5, 0, 11 });
    Drag({ { 5, 0, 11 }, { 7, 0, 13 } });
    ASSERT_FALSE(Grid().GetTerrainCell({ 6, 0, 12 })->IsSingleFlat());
    for (u32 x = 3; x < 10; ++x) EXPECT_EQ(Grid().GetBlockAt({ x, 3, 12 })->BlockInfo.Get(), models.Shed.Get()) << x;
}

TEST_F(MapBuilding, PuzzleAndSimpleEditorKeepMapBlocksThatDoNotFit)
{
    const auto door = AddModel<CGameCtnBlockInfoClip>("Door");
    const auto gate = AddModel<CGameCtnBlockInfoClassic>("Gate"), wall = AddModel<CGameCtnBlockInfoClassic>("Wall");
    for (CGameCtnBlockInfoVariant* variant : gate->GetVariants()) {
        variant->BlockUnitInfos[0]->SetClip(kNorth, door);
        variant->UpdateDerived(gate->GetKind());
    }
    for (const EKind kind : { EKind::Free, EKind::Puzzle, EKind::Simple }) {
        SCOPED_TRACE(u32(kind));
        // Begins each round in a free editor, so that the gate is placed as a block of the map
        // before the editor under test opens.
        Edit(new CGameCtnEditorFree);
        GetEditor().Sweep(ESweep::Blocks, false);
        ASSERT_TRUE(Place(*gate, { 5, 2, 5 }));
        if (kind == EKind::Puzzle) Edit(new CGameCtnEditorPuzzle);
        if (kind == EKind::Simple) Edit(new CGameCtnEditorSimple);
        // Puts the wall at the open side of the gate directly, and leaves it to FixTransitions()
        // to decide what may stay.
        GetEditor().Map.PlaceBlockRaw(*wall, nullptr, { .Coord = { 5, 2, 6 }, .IsGround = true }, false);
        FixTransitions(GetEditor().Map);
        EXPECT_EQ(Count(*gate), 1u);
        // The free editor removes the wall that does not fit. The other two leave it, so the
        // expected count is 0 or 1.
        EXPECT_EQ(Count(*wall), u32(kind != EKind::Free));
    }
}

TEST_F(MapBuilding, OnlyThePuzzleEditorBeginsAtTheStartBlock)
{
    const auto start = AddModel<CGameCtnBlockInfoClassic>("Start");
    start->WayPointType = EWayPointType::Start;
    ASSERT_TRUE(Place(*start, { 0, 2, 9 }, kEast));
    const CMwNodRef<CGameCtnEditorPuzzle> puzzle = new CGameCtnEditorPuzzle;
    const CMwNodRef<CGameCtnEditorSimple> simple = new CGameCtnEditorSimple;
    // Neither editor is opened here, so the map that GetDefaultSetup() looks at is given to them
    // by hand.
    for (CGameCtnEditorCommon* editor : std::initializer_list<CGameCtnEditorCommon*>{ puzzle.Get(), simple.Get() })
        editor->Challenge = Map;
    const SGameCtnEditorSetup atStart = puzzle->GetDefaultSetup(), close = simple->GetDefaultSetup();
    EXPECT_EQ(atStart.Coord, (GmNat3{ 0, 2, 9 }));
    EXPECT_EQ(atStart.Dir, u32(kEast));
    EXPECT_EQ(atStart.Camera.Target.x, 64);
    // The simple editor ignores the start block and begins at a cell of its own.
    EXPECT_EQ(close.Coord, (GmNat3{ 6, 2, 10 }));
    EXPECT_EQ(close.Camera.Distance, 200);
}

TEST_F(MapBuilding, SavedMacroblocksAreOfferedOnce)
{
    const CMwNodRef<CGameCtnMacroBlockInfo> village = new CGameCtnMacroBlockInfo;
    village->Ident = SMapEnvironment::Ident(CMwId("Village"));
    village->Blocks = { { .Ident = Environment.House->Ident } };
    CreateUserFolders();
    // The folders carry meaning: below Blocks, the first one names the collection, "Moon", and the
    // rest becomes the page in the catalog, "Towns/".
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Blocks\\Moon\\Towns\\Village.Macroblock.Kvz", *village,
                                                 CSystemEngine::s_Instance->GetUserFolder()));
    // Makes this editor the current one of the app until the test ends.
    const CScopedValue opened(App->Editor, &GetEditor());
    const auto article = CGameCtnArticle::CreateFromFid(*village->Fid);
    EXPECT_TRUE(article && article->IsMacroBlock());
    EXPECT_EQ(article->Ident.Collection.GetText(), "Moon");
    EXPECT_TRUE(CurrentGame().Catalog && CurrentGame().Catalog->FindChapterByCollection(article->Ident.Collection));
    EXPECT_EQ(Environment.Ground.Collection->CollectionId.GetText(), "Moon");
    // Adding the same file again succeeds as well, but the list still holds one article.
    for (u32 i = 0; i < 2; ++i) {
        EXPECT_TRUE(AddMacroblockToCatalog(*App, *village->Fid));
        ASSERT_EQ(Environment.Ground.Collection->ArticleMacroBlockInfoList.size(), 1u);
        EXPECT_EQ(Environment.Ground.Collection->ArticleMacroBlockInfoList[0]->PageName, "Towns/")
            << "as after a start";
    }
}
