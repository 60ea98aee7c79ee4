/*
 * Checks which control holds the focus while calls, the pointer, commands and changes of the tree
 * move it. The fixture builds a small tree under Root, and the tests act on it through
 * FocusControl and Unfocus, by pointing, or by events. Events go in at the root, which passes them
 * down the chain of focused children before it handles them itself. The results are read back from
 * HasFocus, from the deepest focused control of the root, and from counters or a log that the
 * controls and commands fill.
 */
#include "control/lookup.h"
#include "input/desc.h"
#include "tests/controls.h"
#include "tests/scenes.h"

#include <random>

namespace {

struct ControlFocus : ControlScene {
    ControlFocus()
    {
        // The order matters: Inner is child 0 of Root and A is child 1, so a walk through the tree
        // meets B, C and then A.
        Inner = Add<CControlFrame>("Inner");
        A = Add("A");
        B = Add(*Inner, "B");
        C = Add(*Inner, "C");
        Frame();
        Frame();
    }
    // The log is static and so shared by all test controls. Taking it empties it, so the next call
    // returns only what was logged since.
    static CFastString TakeLog() { return std::exchange(CTestControl::s_FocusLog, {}); }
    // The value 1 stands for a press. A release has the value 0, which CControlBase::OnInputEvent
    // turns down.
    static SInputValue Press(SInputName name) { return { Input(name), 1 }; }
    void CountAction() { ++Actions; }
    // Removes the controls from the tree and also clears the fixture's references, which would
    // otherwise keep them alive.
    void DropMenu() { Root->RemoveAllControls(), Inner = nullptr, A = nullptr, B = nullptr, C = nullptr; }

    CMwNodRef<CControlFrame> Inner;
    CMwNodRef<CTestControl> A, B, C;
    u32 Actions = 0;
};

} // namespace

TEST_F(ControlFocus, IsHeldByOneControlAndItsContainers)
{
    EXPECT_TRUE(FocusControl(*A));
    EXPECT_TRUE(FocusControl(*B));
    // B is in another container than A, yet A loses the focus first: the request climbs to Root,
    // which drops its whole old chain before it builds the new one.
    EXPECT_EQ(TakeLog(), "+A-A+B");
    EXPECT_TRUE(Root->HasFocus() && Inner->HasFocus());
    EXPECT_EQ(Root->GetDeepestFocused(), B.Get());
    EXPECT_FALSE(FocusControl(*Inner)) << "frames take none themselves";

    // Starts with B, which has the focus now. Step 1 leads to C, step 2 to A, and step 3 wraps
    // round to B, so six steps make two laps and end on B.
    const CMwNodRef<CTestControl> all[] = { B, C, A };
    for (u32 i = 1; i < 7; ++i) {
        EXPECT_TRUE(FocusNextInDirection(Root.Get(), 2));
        EXPECT_TRUE(all[i % 3]->HasFocus()) << i;
    }
    EXPECT_TRUE(FocusNextInDirection(Root.Get(), 1));
    EXPECT_TRUE(A->HasFocus()) << "from the first one back to the last";
    // Inner goes from place 0 to place 1, which puts the focused A at place 0.
    Root->MoveControl(0, 1);
    EXPECT_EQ(Root->GetFocusedIndex(), 0u) << "the index follows";
    Root->RemoveControl(*A, true);
    // Root had the focus only through A, so it must not keep it alone.
    EXPECT_FALSE(A->HasFocus() || Root->HasFocus());
}

TEST_F(ControlFocus, StaysConsistentAfterRandomChanges)
{
    // The fixed seed gives the same sequence in each run, so the step number printed on a failure
    // can be reached again.
    std::mt19937 random(1);
    // These references keep a control alive while it is out of the tree, so that a later step can
    // add it again.
    std::vector<CMwNodRef<CControlBase>> all = { A.Get(), B.Get(), C.Get(), Inner.Get() };
    for (int i = 0; i < 4; ++i) all.emplace_back(Add<CControlFrame>("F").Get());
    for (int i = 0; i < 8; ++i) all.emplace_back(Add("L").Get());
    const auto pick = [&]() -> CControlBase& { return *all[random() % all.size()]; };
    const auto pickContainer = [&]() -> CControlFrame& {
        CControlBase& found = pick();
        return found.IsContainer() ? static_cast<CControlFrame&>(found) : *Root;
    };
    u32 focusedCount = 0;
    for (int step = 0; step < 100000; ++step) {
        CControlBase& control = pick();
        switch (random() % 8) {
        case 0:
        case 1:
            FocusControl(control, random() % 2);
            break;
        case 2:
            control.SetIsVisible(random() % 3);
            break;
        case 3:
            pickContainer().AddControl(control);
            break;
        case 4:
            // Indices from 0 to 4 are often past the end or equal, which MoveControl has to
            // ignore.
            pickContainer().MoveControl(random() % 5, random() % 5);
            break;
        case 5:
            if (control.GetParent() && random() % 4 == 0) control.GetParent()->RemoveControl(control, random() % 2);
            break;
        case 6:
            Unfocus(&control);
            break;
        case 7:
            if (random() % 16 == 0) Frame();
            break;
        }
        // The focused controls must form one unbroken path from the deepest one up to Root. A
        // control in the tree has the focus exactly if it is on that path.
        std::vector<const CControlBase*> chain;
        for (const CControlBase* focused = Root->GetDeepestFocused(); focused; focused = focused->GetParent())
            chain.push_back(focused);
        for (const auto& each : all) {
            // A control that was taken out has another root, whose focus Root's chain says nothing
            // about.
            const bool isInTree = &each->GetRoot() == Root.Get();
            if (isInTree) ASSERT_EQ(each->HasFocus(), std::ranges::count(chain, each.Get()) > 0) << step;
        }
        focusedCount += !chain.empty();
    }
    // Guards against an empty success: if hardly any step left a focus, the comparison above would
    // prove little.
    EXPECT_GT(focusedCount, 1000u);
}

// The command for a lost focus may give the focus to another control.
TEST_F(ControlFocus, FocusLostCommandMayFocusAnotherControl)
{
    const auto passTo = [](CControlBase& from, CControlBase& to) {
        from.ClearCommand(kCommandFocusLost);
        // The lambda captures nothing, so the control to focus travels as the untyped argument and
        // is cast back to the same pointer type.
        from.AddUserCallCommand(
            kCommandFocusLost, &to, [](void* next, u32) { FocusControl(*static_cast<CControlBase*>(next)); }, 0);
    };
    // C shares Inner with B, so Inner must stay focused while B loses the focus. A is outside, so
    // Inner must lose it and only Root keeps it.
    const std::pair<CControlBase*, CControlBase*> cases[] = { { B.Get(), C.Get() }, { B.Get(), A.Get() } };
    for (const auto& [from, to] : cases) {
        FocusControl(*from);
        passTo(*from, *to);
        Unfocus(from);
        EXPECT_EQ(Root->GetDeepestFocused(), to);
        from->ClearCommand(kCommandFocusLost);
        EXPECT_TRUE(FocusControl(*from)) << "others can still have it";
        EXPECT_EQ(Root->GetDeepestFocused(), from);
        EXPECT_FALSE(to->HasFocus());
    }
}

TEST_F(ControlFocus, PointerFocusesAControlAndAPressRunsItsAction)
{
    B->AddFastCallCommand(kCommandAction, MwBind<&ControlFocus::CountAction>(*this));
    EXPECT_FALSE(B->AddFastCallCommand(kCommandAction, MwBind<&ControlFocus::CountAction>(*this))) << "it has one";
    EXPECT_FALSE(B->AddFastCallCommand(9, MwBind<&ControlFocus::CountAction>(*this)));
    Point(B.Get());
    EXPECT_TRUE(B->HasFocus());
    EXPECT_TRUE(Root->OnInputEvent(Press("_MouseButLeft")));
    EXPECT_EQ(Actions, 1u);
    // The release must not run the action a second time.
    EXPECT_FALSE(Root->OnInputEvent({ Input("_MouseButLeft"), 0 }));
    EXPECT_EQ(Actions, 1u);
    EXPECT_TRUE(Root->OnInputEvent(Press("_Return")));
    EXPECT_EQ(Actions, 2u);
    Frame();
    EXPECT_EQ(B->HoveredTree.Get(), B->GetTree());
    Point(nullptr);
    EXPECT_FALSE(B->HasFocus());
    EXPECT_FALSE(Root->OnInputEvent(Press("_Return")));

    // A control that captures the focus gets it when it is clicked, not as soon as the pointer is on it. It loses the
    // focus by a click on nothing, or on a control of another layer.
    const auto layer = NewScene<CScene2d>();
    const auto other = CreateControl<CTestControl>();
    other->SetSize({ 1, 1 });
    layer->AddObject(*other);
    Frame();
    C->IsFocusCaptured = true;
    // The focus is given by a call while the pointer is elsewhere, so moving the pointer to C does
    // not count as leaving B.
    FocusControl(*B);
    Point(C.Get());
    EXPECT_TRUE(B->HasFocus());
    // The press goes to B, which has the focus. B finds C under the pointer and hands the focus
    // over.
    EXPECT_TRUE(Root->OnInputEvent(Press("_MouseButLeft")));
    for (const bool isOnOther : { false, true }) {
        FocusControl(*C);
        Point(isOnOther ? other.Get() : nullptr);
        EXPECT_TRUE(C->HasFocus()) << "the pointer does not take it";
        // False, because the click only ends the capture and is not used up by it.
        EXPECT_FALSE(Root->OnInputEvent(Press("_MouseButLeft")));
        EXPECT_FALSE(C->HasFocus());
    }
}

TEST_F(ControlFocus, ACommandMayDeleteItsMenu)
{
    // The command destroys B while B's own input handler is still running. The handlers hold their
    // control until they return, so the press can still be reported as handled.
    B->AddFastCallCommand(kCommandAction, MwBind<&ControlFocus::DropMenu>(*this));
    Point(B.Get());
    EXPECT_TRUE(Root->OnInputEvent(Press("_MouseButLeft")));
    EXPECT_FALSE(B);
    EXPECT_TRUE(Root->GetChilds().empty());
    Frame();
}
