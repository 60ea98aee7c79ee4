/*
 * Tests the stack of shown menus that CGameCtnApp keeps in ActiveMenus, and how it agrees with the
 * overlay zones of the viewport. The fixture gives a fresh application a recording viewport, so
 * that Seen can read back what would be drawn. The tests show and hide menus through ShowMenu and
 * HideMenu, where a null menu given to HideMenu stands for the top one. One test tries every order
 * of four menus, another compares thousands of random changes with a simple model. The others
 * cover the message dialogs and calls by method name.
 */
#include "game/application/ctn_app.h"

#include "core/gm/gm_random.h"
#include "tests/menus.h"
#include "tests/recording_viewport.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

struct MenuStack : testing::Test {
    MenuStack() { App->Viewport = &Viewport; }

    // Only creates the menu. MenuOrder is set here because the tests rely on it from the first
    // ShowMenu on.
    CMwNodRef<CGameMenu> Add(CGameMenu::EMenuOrder order = CGameMenu::EMenuOrder::Menu)
    {
        const CMwNodRef<CGameMenu> menu = NewMenu("Frame: Button Ok");
        menu->MenuOrder = order;
        return menu;
    }
    // returns the menus that the player sees, the lowest one first
    std::vector<const CGameMenu*> Seen(std::span<const CMwNodRef<CGameMenu>> menus) const
    {
        std::vector<const CGameMenu*> seen;
        // The zones form the outer loop, so the result follows the order of the overlays and not
        // the order of `menus`. A menu whose zone is hidden is left out.
        for (const auto& zone : Viewport.GetLayerSet().Overlays)
            for (const CMwNodRef<CGameMenu>& menu : menus)
                if (menu->Overlay->GetZone() == zone.Get() && zone->IsVisible) seen.push_back(menu.Get());
        return seen;
    }

    // Must stay above App: members are destroyed in reverse order, so the viewport is still there
    // while the fixture lets go of the application that points to it.
    CRecordingViewport Viewport;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
};

} // namespace

TEST_F(MenuStack, DialogsLieAboveMenus)
{
    using enum CGameMenu::EMenuOrder;
    // Listed from the lowest to the highest, which is the order expected below however they are
    // shown.
    const CMwNodRef<CGameMenu> menus[] = { Add(Menu), Add(GameDialog), Add(SystemDialog), Add(BasicDialog) };
    // Starts sorted, so that next_permutation goes through all 24 orders before it wraps around
    // and reports false.
    u32 order[] = { 0, 1, 2, 3 };
    do {
        for (const u32 i : order) App->ShowMenu(menus[i].Get(), true);
        EXPECT_EQ(Seen(menus),
                  (std::vector<const CGameMenu*>{ menus[0].Get(), menus[1].Get(), menus[2].Get(), menus[3].Get() }));
        std::vector<u32> priorities;
        for (const CMwNodRef<CGameMenu>& menu : menus) priorities.push_back(menu->Overlay->GetZone()->SortOrder);
        // One sort order for each kind: 6 for Menu, 8 for GameDialog, 12 for SystemDialog and 13
        // for BasicDialog.
        EXPECT_EQ(priorities, (std::vector<u32>{ 6, 8, 12, 13 }));
        EXPECT_TRUE(std::ranges::equal(App->ActiveMenus, menus)); // the menu that is seen on top also gets the input
        // Hides the menu that was shown second, which may lie anywhere in the stack. With the
        // order 2, 0, 1, 3 this is menus[0], and 1, 2, 3 must remain in that order.
        App->HideMenu(menus[order[1]].Get(), true);
        CFastBuffer<CMwNodRef<CGameMenu>> left(std::begin(menus), std::end(menus));
        std::erase(left, menus[order[1]]);
        EXPECT_EQ(App->ActiveMenus, left);
        while (App->GetTopMenu()) App->HideMenu(nullptr, true);
    } while (std::ranges::next_permutation(order).found);
}

// Code that is told that a menu is gone may show and hide other menus, and even show the same menu again.
TEST_F(MenuStack, StaysConsistentIfClosingAMenuChangesOthers)
{
    std::vector<CMwNodRef<CGameMenu>> menus;
    // The model of the stack. All menus here have the same MenuOrder, so they simply lie in the
    // order in which they were shown.
    std::vector<CGameMenu*> expected;
    std::vector<u32> counts;
    u32 depth = 0;
    // Updates the model before it calls the application, since HideMenu can run OnClosed, which
    // calls this function again. The nested change must find the outer one already noted, or the
    // two would get out of step.
    const std::function<void()> change = [&] {
        CGameMenu& menu = *menus[GmRandInt(0, 5)];
        if (GmRandInt(0, 1)) {
            // A menu that is already shown keeps its place: with A and B shown, showing A again
            // leaves A, B.
            if (!std::ranges::count(expected, &menu)) expected.push_back(&menu);
            App->ShowMenu(&menu, false);
        } else {
            std::erase(expected, &menu);
            App->HideMenu(&menu, false);
        }
    };
    for (u32 i = 0; i < 6; ++i) {
        menus.push_back(Add());
        menus.back()->OnClosed = [&] {
            // Goes on only if the draw is 0, and at depth 0, 1 or 2. So at most three changes nest
            // inside the one made by the main loop, and the recursion ends.
            if (depth > 2 || GmRandInt(0, 2)) return;
            ++depth;
            change();
            --depth;
        };
        // Taken before the menu is first shown, as the baseline for the check at the end.
        counts.push_back(menus.back()->GetRefCount());
    }
    for (u32 step = 0; step < 5000; ++step) {
        change();
        ASSERT_TRUE(std::ranges::equal(App->ActiveMenus, expected, {}, &CMwNodRef<CGameMenu>::Get)) << step;
        ASSERT_EQ(Seen(menus).size(), expected.size());
        for (const CMwNodRef<CGameMenu>& menu : menus)
            ASSERT_EQ(menu->IsDisplayed, std::ranges::count(expected, menu.Get()) == 1);
    }
    while (App->GetTopMenu()) App->HideMenu(nullptr, false);
    expected.clear();
    while (App->GetTopMenu()) App->HideMenu(nullptr, false);
    // OnClosed can show menus again while the stack is emptied, which is why it is emptied in a
    // loop and not by six calls. Afterwards the application must hold no more references to a menu
    // than before it was shown.
    for (u32 i = 0; i < 6; ++i) EXPECT_EQ(menus[i]->GetRefCount(), counts[i]);
}

TEST_F(MenuStack, ShowsTheBasicDialogs)
{
    App->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    const auto answer = App->BasicDialogs->DoMessage(u"Hello", u"Ok");
    EXPECT_EQ(App->GetTopMenu(), App->BasicDialogs->Dialogs.Get());
    // Closing the dialog without pressing a button counts as the answer No.
    App->HideMenu(nullptr, true);
    EXPECT_EQ(*answer, EDialogAnswer::No);

    // The second message comes from a dialog that was opened while the first one was shown.
    App->BasicDialogs->Dialogs->MenuOrder = CGameMenu::EMenuOrder::BasicDialog;
    const CMwNodRef<CGameMenu> messenger = Add(CGameMenu::EMenuOrder::SystemDialog);
    App->BasicDialogs->DoMessage(u"Hello", u"Ok");
    App->ShowMenu(messenger.Get(), true);
    App->BasicDialogs->DoMessage(u"Please enter a login.", u"Ok");
    EXPECT_EQ(App->GetTopMenu(), App->BasicDialogs->Dialogs.Get());
    // Showing the messenger again must not lift it above the message, because a SystemDialog stays
    // below a BasicDialog.
    App->ShowMenu(messenger.Get(), true);
    EXPECT_EQ(App->GetTopMenu(), App->BasicDialogs->Dialogs.Get());
    App->HideMenu(nullptr, true);
    EXPECT_EQ(App->GetTopMenu(), messenger.Get());
    App->HideMenu(nullptr, true);
}

TEST_F(MenuStack, ToolsCanShowOnlyMenus)
{
    // Finds the method by its name and passes a single class argument. The path holds the address
    // of `argument`, which stays valid because the call is made before the lambda returns.
    const auto call = [this](const char* method, CMwNod* argument) {
        SMwMemberPath path;
        EXPECT_EQ(path.SetFromText(*App, method), 0);
        path.MethodArgs.push_back({ EMwParam::Class, &argument });
        return App->ParamSetByPath(path, nullptr);
    };
    // The argument is a node, but of another class, so the type is checked when the call is made.
    EXPECT_EQ(call("ShowMenu", App->BasicDialogs.Get()), kParamFailed);
    EXPECT_EQ(MwMethodErrorText, "Parameter is not a CGameMenu.");
    const CMwNodRef<CGameMenu> menu = Add();
    EXPECT_EQ(call("ShowMenu", menu.Get()), kParamDone);
    // Null is accepted by ShowMenu but changes nothing: the earlier menu is still on top.
    EXPECT_EQ(call("ShowMenu", nullptr), kParamDone);
    EXPECT_EQ(App->GetTopMenu(), menu.Get());
    EXPECT_EQ(call("HideMenu", nullptr), kParamDone);
    EXPECT_FALSE(App->GetTopMenu());
}
