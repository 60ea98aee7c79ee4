/*
 * Checks the anchor ids and the two script objects that change waypoint properties. Members are
 * reached by name through SMwMemberPath, since the methods behind them are private.
 */
#include "game/map_editor/script/script_objects.h"

#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "tests/fixtures.h"
#include "tests/map_editor.h"

#include <gtest/gtest.h>
#include <unordered_set>

TEST(EditorScriptObjects, AnchorsHaveIdsOfTheirOwn)
{
    EXPECT_EQ(GetAnchorDataId({ 1, 2, 3 }).Value, 4227u);
    EXPECT_EQ(GetAnchorDataId({ 0, 1, 0 }).Value, 64u);
    // A z of 64 no longer fits the short form, so the id is 0x1000000 + 64.
    EXPECT_EQ(GetAnchorDataId({ 0, 0, 64 }).Value, 16777280u);
    std::unordered_set<u32> ids;
    // The ranges of y and z cross 64, so cells of both forms are compared with each other. An
    // insertion fails as soon as an id occurs twice.
    for (u32 x = 0; x < 80; ++x)
        for (u32 y = 0; y < 70; ++y)
            for (u32 z = 0; z < 80; ++z) ASSERT_TRUE(ids.insert(GetAnchorDataId({ x, y, z }).Value).second);
}

TEST(EditorScriptObjects, UseCustomAnchorGivesAnItemAWaypointProperty)
{
    const CMwNodRef<CGameCtnAnchoredObject> item = new CGameCtnAnchoredObject;
    item->Identifier.Id = CMwId("Gate");
    CGameCtnEditorScriptAnchoredObject object(*item);
    const auto call = [&](const char* name) {
        SMwMemberPath path;
        EXPECT_EQ(path.SetFromText(object, name), 0u);
        EXPECT_EQ(object.ParamSetByPath(path, nullptr), kParamDone);
    };
    call("UseCustomAnchor");
    ASSERT_TRUE(item->WaypointSpecialProperty);
    EXPECT_EQ(item->WaypointSpecialProperty->Tag, "Gate");
    // An order other than 0 shows whether the second call keeps the property or makes a new one.
    item->WaypointSpecialProperty->Order = 3;
    call("UseCustomAnchor");
    EXPECT_EQ(item->WaypointSpecialProperty->Order, 3u);
    call("UseDefaultAnchor");
    EXPECT_FALSE(item->WaypointSpecialProperty);
}

// An anchor that is set back to the values of its model is no longer stored.
TEST(EditorScriptObjects, AnchorIsStoredOnlyIfItDiffersFromItsModel)
{
    SMapEditorStage stage;
    stage.Environment.House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    // The order of the model is left at its initial value. The last step counts on this being 0.
    stage.Environment.House->WaypointSpecialProperty->Tag = "Spawn";
    CGameCtnBlock& block = *stage.Map->Grid->CreateBlock(*stage.Environment.House, { .Coord = { 1, 2, 3 } });
    CGameCtnEditorScriptSpecialProperty property(*stage.Editor, block);
    EXPECT_EQ(property.GetId().Value, 4227u);
    const auto setOrder = [&](u32 order) {
        SMwMemberPath path;
        path.SetFromText(property, "Order");
        property.ParamSetByPath(path, &order);
    };
    // Cleared before a step, so that the flag tells about that step alone.
    stage.Map->IsModified = false;
    setOrder(5);
    ASSERT_TRUE(block.WaypointSpecialProperty);
    // Only the order was set. The tag was taken from the model, because the block had no property
    // of its own yet.
    EXPECT_EQ(block.WaypointSpecialProperty->Tag, "Spawn");
    EXPECT_EQ(block.WaypointSpecialProperty->Order, 5u);
    EXPECT_TRUE(stage.Map->IsModified);
    stage.Map->IsModified = false;
    setOrder(5);
    EXPECT_FALSE(stage.Map->IsModified) << "plug-ins say it again and again";
    // With order 0 and the tag still "Spawn", both values equal those of the model, so the block's
    // property goes away. That is a change to the map as well.
    setOrder(0);
    EXPECT_FALSE(block.WaypointSpecialProperty);
    EXPECT_TRUE(stage.Map->IsModified);
}
