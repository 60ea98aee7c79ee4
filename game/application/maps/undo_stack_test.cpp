/*
 * Checks how far the undo stack goes back, which blocks a restored state has, and which states
 * outlive a change of editor or map. Each test starts with a new current map and pushes its states
 * itself. The restored states are only compared: the edited map never takes them over, so it stays
 * as it last was while the stack moves.
 */
#include "game/application/maps/undo_stack.h"

#include "game/map/blocks/block_skin.h"
#include "system/packs/pack_manager.h"
#include "tests/map_documents.h"

namespace {

struct MapUndoStack : MapDocuments {
    MapUndoStack() { Enter(); }
    void Enter()
    {
        Map = NewMap();
        App->SetChallenge(Map.Get());
        // This has to follow SetChallenge, since the stack is reset for the map that is current by
        // then.
        Stack.Reset();
    }

    SGameCtnChallengeUndoStack& Stack = *App->UndoStack;
    CMwNodRef<CGameCtnChallenge> Map;
};

} // namespace

TEST_F(MapUndoStack, GoesBackNinetyNineSteps)
{
    EXPECT_FALSE(Stack.HasStates());
    // The first 50 states are dropped, but the number of the current state counts on. States 51 to
    // 150 remain, so undo takes 99 steps from 150 down to 51.
    for (int i = 0; i < 150; ++i) ASSERT_TRUE(Stack.PushState());
    EXPECT_EQ(Stack.GetStateCount(), 100u);
    EXPECT_EQ(Stack.GetCurrentStateNumber(), 150u);
    u32 count = 0;
    while (Stack.RestoreState(true)) ++count;
    EXPECT_EQ(count, 99u);
    EXPECT_TRUE(Stack.CanRedo());
}

TEST_F(MapUndoStack, RestoresTheBlocksOfEachPushedState)
{
    using FCells = std::vector<std::pair<GmNat3, ECardinalDir>>;
    const auto list = [](const CGameCtnChallenge& map) {
        FCells cells;
        for (const auto& block : map.Blocks)
            if (map.IsBlockKeptWhenBaked(*block)) cells.emplace_back(block->Coord, block->Dir);
        return cells;
    };
    std::vector<FCells> saved; // the blocks of each state, also of those that can be redone
    size_t position = 0;
    u32 seed = 1;
    // The fixed seed makes the steps repeatable. The division drops the low 16 bits, which have
    // short periods in such a generator. The first draw turns the seed into 1015568748, which
    // gives 15496, and 15496 % 4 is 0: the first step adds a block.
    const auto draw = [&](u32 count) { return (seed = seed * 1664525 + 1013904223) / 65536 % count; };
    for (int step = 0; step < 400; ++step) {
        SCOPED_TRACE(step);
        const u32 action = draw(4);
        if (action < 2) {
            // A map without blocks gets one instead, because draw(0) would divide by zero.
            if (action == 0 || Map->Blocks.empty())
                AddBlock(*Map, CMwId("House"), { draw(8), 2, draw(8) }, draw(4));
            else
                Map->Blocks.erase(Map->Blocks.begin() + draw(u32(Map->Blocks.size())));
            // A push replaces what could be redone. With five lists and position 3, the last two
            // go, and the new list becomes the fourth.
            saved.resize(position);
            saved.push_back(list(*Map));
            if (saved.size() > SGameCtnChallengeUndoStack::kMaxStates) saved.erase(saved.begin());
            position = saved.size();
            ASSERT_TRUE(Stack.PushState());
            continue;
        }
        const bool back = action == 2;
        const bool isPossible = back ? position >= 2 : position < saved.size();
        EXPECT_EQ(back ? Stack.CanUndo() : Stack.CanRedo(), isPossible);
        const CMwNodRef<CGameCtnChallenge> restored = Stack.RestoreState(back);
        ASSERT_EQ(bool(restored), isPossible);
        if (!isPossible) continue;
        position += back ? -1 : 1;
        ASSERT_EQ(list(*restored), saved[position - 1]);
    }
}

TEST_F(MapUndoStack, RestoredBlockKeepsASkinWhoseFileHasChanged)
{
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    CSystemFid& file = *Files->GetUserFolder()->GetOrCreateFidByPath(u"Skins\\Sign.dds");
    ASSERT_TRUE(file.WriteContent("old"));
    CGameCtnBlock& house = AddBlock(*Map, CMwId("House"), { 1, 2, 1 });
    house.Skin = new CGameCtnBlockSkin;
    house.Skin->PackDesc = &packs.GetPackDescForFid(file);
    // The second state gives undo an earlier one to return to.
    for (int i = 0; i < 2; ++i) ASSERT_TRUE(Stack.PushState());
    ASSERT_TRUE(file.WriteContent("painted anew"));
    packs.GetPackDescForFid(file).RecomputeChecksum();
    const CMwNodRef<CGameCtnChallenge> restored = Stack.RestoreState(true);
    ASSERT_TRUE(restored && restored->Blocks.size() == 1 && restored->Blocks[0]->Skin);
    EXPECT_EQ(restored->Blocks[0]->Skin->PackDesc, house.Skin->PackDesc);
}

TEST_F(MapUndoStack, DropsTheStatesOfAFormerMap)
{
    for (int i = 0; i < 3; ++i) Stack.PushState();
    Stack.RestoreState(true);
    // The current number returns to 0, but the three states stay, so redo is still possible.
    Stack.ResetCounts(); // another editor of the same map begins
    EXPECT_FALSE(Stack.HasStates());
    EXPECT_TRUE(Stack.CanRedo());
    Enter();
    EXPECT_FALSE(Stack.CanRedo());
    EXPECT_FALSE(Stack.RestoreState(false));
    Stack.PushState();
    Stack.Clear();
    App->SetChallenge(nullptr);
    EXPECT_FALSE(Stack.PushState());
}
