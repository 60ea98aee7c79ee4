/*
 * Checks that an actor keeps its first place and has its own copy of the attributes, and that the
 * manager adds an actor once and removes it with its moves. The second test also counts the mobils
 * of a stage's scene, to see that the scene follows the manager's list.
 */
#include "game/map_editor/traffic/actors.h"

#include "game/map/attributes.h"
#include "game/map/object_info.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"

#include <gtest/gtest.h>

TEST(Actors, KeepTheirInitialCoordWhenTheyMove)
{
    const CMwNodRef<CGameCtnObjectInfo> info = new CGameCtnObjectInfo;
    info->BaseAttributes = new CGameAttributes;
    // One entry here lets the size check below tell a copy from a new, empty set of attributes.
    info->BaseAttributes->Attributes.emplace_back(new CGameAttribute);
    const CMwNodRef<CGameActor> actor = new CGameActor(*info, nullptr);
    EXPECT_EQ(actor->Attributes->Attributes.size(), 1u);
    EXPECT_NE(actor->Attributes, info->BaseAttributes);
    actor->SetCoord({ 1, 2, 3 }, 0);
    actor->SetCoord({ 4, 5, 6 }, 1);
    EXPECT_EQ(actor->InitialCoord, (GmNat3{ 1, 2, 3 }));
    EXPECT_EQ(actor->InitialDir, 0u);
    // This writes Coord.y through the member table, without SetCoord, so x and z stay 4 and 6.
    actor->SetMemberText("CoordY", u"9");
    EXPECT_EQ(actor->Coord, (GmNat3{ 4, 9, 6 }));
    actor->SetInitialCoord({ 7, 8, 9 }, 2);
    EXPECT_EQ(actor->InitialCoord, actor->Coord);
}

TEST(Actors, AreAddedOnceAndRemovedWithTheirMoves)
{
    SGameStage stage;
    const CMwNodRef<CGameCtnObjectInfo> info = new CGameCtnObjectInfo;
    const CMwNodRef<CGameActorsManager> manager = new CGameActorsManager(stage.Game.Get());
    const CMwNodRef<CGameActor> first = manager->CreateActor(*info, nullptr),
                                second = manager->CreateActor(*info, nullptr);
    const size_t formerCount = stage.Game->GetGameMobils().size();
    EXPECT_TRUE(manager->AddActor(first.Get()) && manager->AddActor(second.Get()));
    // Both calls run, because the right side of || is evaluated only when the left one returns
    // false.
    EXPECT_FALSE(manager->AddActor(first.Get()) || manager->AddActor(nullptr));
    EXPECT_EQ(manager->ActorList->Actors.size(), 2u);
    EXPECT_EQ(stage.Game->GetGameMobils().size(), formerCount + 2);
    // Moves 0 and 2 go to the first actor and move 1 to the second, so one move with CallerValue 1
    // is left after the removal.
    for (u32 i = 0; i < 3; ++i) manager->QueueMove(i % 2 ? second.Get() : first.Get(), {}, i, nullptr);
    EXPECT_TRUE(manager->RemoveActor(first.Get()));
    EXPECT_FALSE(manager->RemoveActor(first.Get()));
    EXPECT_TRUE(manager->GetQueuedMoves(*first).empty());
    ASSERT_EQ(manager->GetQueuedMoves(*second).size(), 1u);
    EXPECT_EQ(manager->GetQueuedMoves(*second)[0].CallerValue, 1u);
    EXPECT_EQ(stage.Game->GetGameMobils().size(), formerCount + 1);
    manager->ActorList->RemoveAt(1); // does nothing, because there is no second actor
    EXPECT_EQ(manager->ActorList->Actors.size(), 1u);
}
