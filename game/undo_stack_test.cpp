/*
 * Tests the stack with small editors whose state is a number or some arrays. CEditor also calls
 * its stack from within the archive function, so each test that uses it shows that such calls do
 * nothing. The other tests cover an archive function that throws, and the memory that large states
 * take.
 */
#include "game/undo_stack.h"

#include <gtest/gtest.h>

#include <random>

namespace {

struct CEditor {
    CEditor()
        : Stack([this](CClassicArchive& archive) {
              archive.DoNat32(&State);
              Stack.PushUndoState(); // has no effect while the archive function runs
              Stack.Undo();
          })
    {
    }
    void Change(u32 state)
    {
        Stack.PushUndoState();
        State = state;
    }

    u32 State = 0;
    SUndoStack Stack;
};

} // namespace

TEST(UndoStack, UndoesAndRedoesChanges)
{
    CEditor editor;
    editor.State = 'A';
    for (const u32 state : { 'B', 'C', 'D' }) editor.Change(state);
    std::string seen;
    // The changes have stored A, B and C. The first Undo also stores D before it loads C, which
    // lets the second Redo end at D.
    for (const auto step : { &SUndoStack::Undo, &SUndoStack::Undo, &SUndoStack::Redo, &SUndoStack::Redo }) {
        (editor.Stack.*step)();
        seen += char(editor.State);
    }
    EXPECT_EQ(seen, "CBCD");

    // Now A, B, C and D are stored and the position is 2. The removal leaves only A, so Redo finds
    // nothing, and the last Undo goes from C straight to A.
    editor.Stack.Undo();
    editor.Stack.RemoveUndoState(); // removes the state B, and the state D that could be redone
    editor.Stack.Redo();
    EXPECT_EQ(char(editor.State), 'C');
    editor.Stack.Undo();
    EXPECT_EQ(char(editor.State), 'A');
}

TEST(UndoStack, KeepsOnlyTheNewestStates)
{
    CEditor editor;
    // These 501 changes push the states 0 to 500, and the limit of 500 drops the 0. Undo steps
    // past the oldest state do nothing, so the editor stays at 1.
    for (u32 state = 1; state <= SUndoStack::kMaxStates + 1; ++state) editor.Change(state);
    for (size_t i = 0; i < 2 * SUndoStack::kMaxStates; ++i) editor.Stack.Undo();
    EXPECT_EQ(editor.State, 1u);
}

TEST(UndoStack, IsUsableAfterAFailure)
{
    u32 state = 1;
    bool fails = false;
    SUndoStack stack([&](CClassicArchive& archive) {
        if (fails) throw CClassicBufferException();
        archive.DoNat32(&state);
    });
    stack.PushUndoState();
    state = 2;
    fails = true;
    // The failed call must keep the stored 1 and must end the busy time, or the Undo below would
    // do nothing.
    EXPECT_THROW(stack.PushUndoState(), CClassicBufferException);
    fails = false;
    stack.Undo();
    EXPECT_EQ(state, 1u);
    stack.Redo();
    EXPECT_EQ(state, 2u);
}

// Does random steps, and compares the stack with two lists: one of former states, and one of states that were undone.
TEST(UndoStack, RandomStepsGiveTheSameStatesAsTwoPlainLists)
{
    std::mt19937 random(1);
    CEditor editor;
    std::vector<u32> done, undone;
    u32 state = 0;
    for (u32 i = 1; i < 20000; ++i) {
        switch (random() % 5) {
        case 0:
        case 1:
            editor.Change(i);
            done.push_back(std::exchange(state, i));
            undone.clear();
            break;
        case 2:
            editor.Stack.Undo();
            // The stack ignores a step that has nothing to return to, so the lists must stay as
            // they are too.
            if (done.empty()) break;
            undone.push_back(std::exchange(state, done.back()));
            done.pop_back();
            break;
        case 3:
            editor.Stack.Redo();
            if (undone.empty()) break;
            done.push_back(std::exchange(state, undone.back()));
            undone.pop_back();
            break;
        default:
            editor.Stack.RemoveUndoState();
            if (done.empty()) break;
            // The present state does not change here, but what could be redone is lost together
            // with the newest former state.
            done.pop_back();
            undone.clear();
        }
        // Only a change can exceed the limit, since Undo and Redo just move entries from one list
        // to the other.
        if (done.size() > SUndoStack::kMaxStates) done.erase(done.begin());
        ASSERT_EQ(editor.State, state) << i;
    }
}

// States are packed, so those of a long motion whose keys are nearly all alike take little memory.
TEST(UndoStack, CompressibleStatesTakeLittleMemory)
{
    std::vector<u32> motion(10'000);
    SUndoStack stack([&](CClassicArchive& archive) { archive.DoArray(&motion); });
    for (u32 i = 1; i <= 50; ++i) {
        stack.PushUndoState();
        motion.back() = i;
    }
    // The last number differs each time, far from the start, so each state is packed as a whole.
    // Unpacked, the 50 states would take about 2,000,000 bytes; the limit here is 120,000.
    EXPECT_LT(stack.GetMemorySize(), 3 * motion.size() * sizeof(u32));
}

// Large states share the end that they have in common.
TEST(UndoStack, LargeStatesShareTheirCommonEnd)
{
    std::mt19937 random(1);
    std::vector<u32> start(300), end(10'000);
    for (u32& value : end) value = random();
    SUndoStack stack([&](CClassicArchive& archive) {
        archive.DoArray(&start);
        archive.DoArray(&end);
    });
    std::vector<std::pair<std::vector<u32>, std::vector<u32>>> states;
    for (u32 i = 0; i < 60; ++i) {
        stack.PushUndoState();
        states.emplace_back(start, end);
        start.resize(random() % 600, i);
        // A new end after each 20 states makes the stack start a new shared one.
        if (i % 20 == 19) end[random() % end.size()] = i;
    }
    // Random numbers hardly compress, so 60 separate ends would take about 2,400,000 bytes. Only
    // sharing gets below the 600,000 allowed here.
    EXPECT_LT(stack.GetMemorySize(), 15 * end.size() * sizeof(u32));
    for (u32 i = 60; i-- > 0;) {
        stack.Undo();
        ASSERT_EQ(std::pair(start, end), states[i]) << i;
    }
}
