/*
 * Tests the menus with small scenes written as text: how dialogs get answers, replace each other
 * and close, and how controls reach the actions of parts. CTestVote stands for a family of pages,
 * and its Votes show whether an action has run. Each test starts with a fresh fixture, so menus,
 * parts and open dialogs do not carry over.
 */
#include "control/button.h"
#include "control/lookup.h"
#include "control/values/enum.h"
#include "core/members/member_path.h"
#include "game/cards/card_generic.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menus_part.h"
#include "tests/menus.h"

namespace {

// No test creates this part by hand. It comes into being when the menus are first asked for it or
// for one of its members.
class CTestVote : public CGameMenusPart {
    MW_PART(CTestVote, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { Votes.clear(); }

    void TestVote_OnYes() { Votes.push_back(1); }
    CFastBuffer<u32> Votes;
};
// The entries cover the ways an action can act: run a method, answer and leave the dialog open,
// answer and close it, answer a system dialog, or set MenuResult. The numbers are the answers that
// the tests expect back.
MW_PART_TABLE(CTestVote, MenusPart<CTestVote>) = {
    0xFF0,
    {
        FIELD(Votes),
        ACTION(TestVote_OnYes),
        ANSWER(TestVote_OnMore, 72),
        ANSWER_AND_CLOSE(TestVote_OnResume, 75),
        SYSTEM_ANSWER(TestVote_OnPay, 27),
        MENU_RESULT(TestVote_OnQuit, Quit),
    },
};

struct CtnMenus : ControlScene {
    CtnMenus()
    {
        Menus->BasicDialogs = new CGameDialogs;
        Menus->BasicDialogs->MenuContext = &Context;
        Menus->Menus = NewMenu("FrameMain: Button CardBack\nFrameEditors: Button CardBack");
        Menus->Dialogs = NewMenu("FrameVote: Button ButtonOk\nFrameMore: Button ButtonOk");
        Menus->SystemDialogs = NewMenu("FrameMessenger: Button ButtonOk\nFramePay: Button ButtonOk");
    }

    // Stands before Menus because members are destroyed in reverse order: the menus, whose
    // BasicDialogs point to this context, are released first.
    CTestMenuContext Context;
    const CMwNodRef<CGameCtnMenus> Menus = new CGameCtnMenus;
};

} // namespace

// The code that shows a dialog reads the answer to this dialog, whatever happens to others.
TEST_F(CtnMenus, EachShownDialogHasItsOwnAnswer)
{
    CGameMenuFrame* const vote = Menus->FindDialog("FrameVote");
    const auto first = Menus->ShowDialog(vote, { .AnswerIfNone = 5 });
    EXPECT_TRUE(Menus->IsDialogFrameShown("FrameVote"));
    EXPECT_TRUE(Menus->RunAction("TestVote_OnMore")); // this action leaves the dialog open
    EXPECT_EQ(*first, 72u);
    EXPECT_TRUE(vote->GetIsVisible());

    // Showing the same frame again starts a new dialog with an answer of its own, so the 72 of the
    // first one must stay.
    const auto second = Menus->ShowDialog(vote, { .AnswerIfNone = 6 });
    const auto third = Menus->ShowDialog(Menus->FindDialog("FrameMore"), { .AnswerIfNone = 7 });
    EXPECT_EQ(*first, 72u);
    EXPECT_EQ(*second, 6u); // 6 is `AnswerIfNone`: the third dialog has replaced the second one
    EXPECT_FALSE(Menus->IsDialogFrameShown("FrameVote"));
    // The answer goes to the dialog that is open now, the third. The second keeps its 6.
    EXPECT_TRUE(Menus->RunAction("TestVote_OnResume"));
    EXPECT_EQ(*third, 75u);
    EXPECT_FALSE(Menus->Dialogs->IsDisplayed);

    const auto closed = Menus->ShowDialog(vote, { .AnswerIfNone = 8 });
    Context.HideMenu(*Menus->Dialogs, 0); // the application hides the menu, which closes the dialog without an answer
    EXPECT_EQ(*closed, 8u);
    EXPECT_EQ(*Menus->ShowDialog(nullptr, { .AnswerIfNone = 9 }), 9u); // null: the menu lacks this frame
}

TEST_F(CtnMenus, SystemDialogsComeBackWhenTheOneAboveCloses)
{
    CGameMenuFrame* const messenger = Menus->FindSystemDialog("FrameMessenger");
    CGameMenuFrame* const pay = Menus->FindSystemDialog("FramePay");
    const auto message = Menus->ShowSystemDialog(messenger);
    const auto payment = Menus->ShowSystemDialog(pay);
    EXPECT_FALSE(messenger->GetIsVisible());
    // The answer reaches the system dialog on top. The messenger below is hidden but still open,
    // and so still has no answer.
    Menus->RunAction("TestVote_OnPay");
    EXPECT_EQ(*payment, 27u);
    // The answer says which dialog to close. With the payment gone, the messenger becomes visible
    // again.
    Menus->CloseDialog(payment);
    EXPECT_TRUE(messenger->GetIsVisible());
    EXPECT_FALSE(pay->GetIsVisible());
    EXPECT_EQ(*message, CDialogLayer::kNoAnswer);
    Menus->CloseDialog(message);
    EXPECT_FALSE(Menus->SystemDialogs->IsDisplayed);
}

TEST_F(CtnMenus, ADialogEndsWithTheRoutineThatWaitsForIt)
{
    CGameMenuFrame* const vote = Menus->FindDialog("FrameVote");
    auto waiting = WaitForAnswer(Menus, Menus->ShowDialog(vote));
    // True means that the routine is still waiting, as nobody has answered yet.
    EXPECT_TRUE(waiting.Resume());
    EXPECT_TRUE(vote->GetIsVisible());
    // Assigning an empty routine destroys the waiting one, and its dialog must close with it.
    waiting = {};
    EXPECT_FALSE(vote->GetIsVisible());

    waiting = WaitForAnswer(Menus, Menus->ShowDialog(vote));
    EXPECT_TRUE(waiting.Resume());
    const auto other = Menus->ShowDialog(Menus->FindDialog("FrameMore"));
    waiting = {}; // destroys the routine that waits for the vote; the other dialog has to stay open
    EXPECT_EQ(*other, CDialogLayer::kNoAnswer);
    EXPECT_TRUE(Menus->IsDialogFrameShown("FrameMore"));
}

TEST_F(CtnMenus, ControlsCallActionsOfPartsByName)
{
    CControlBase* const button = FindControlByName(Menus->FindPage("FrameMain"), "CardBack");
    // Binding by name finds the action in the part, although the control is bound to the menus
    // themselves.
    ASSERT_TRUE(BindControlMember(button, Menus.Get(), "TestVote_OnYes"));
    button->OnAction();
    EXPECT_EQ(Menus->Part<CTestVote>().Votes, CFastBuffer<u32>{ 1 });
    Menus->CleanAllPages();
    EXPECT_TRUE(Menus->Part<CTestVote>().Votes.empty());
    EXPECT_TRUE(Menus->RunAction("TestVote_OnQuit"));
    EXPECT_EQ(Menus->MenuResult, EMenuResult::Quit);
    EXPECT_FALSE(Menus->RunAction("TestVote_NotBuiltYet"));
}

TEST_F(CtnMenus, ClickOnACardRunsItsBoundAction)
{
    CGameMenuFrame* const frame = Menus->FindPage("FrameMain");
    const auto card = Add<CGameControlCardGeneric>(*frame, "CardVote");
    const auto button = Add<CControlButton>(*card, "ButtonSelection");
    // Binds the action anew, clicks once and returns how many votes this click brought. The votes
    // are cleared first, so the result does not depend on earlier clicks.
    const auto click = [&](const char* action, SControlAvailability state = {}) {
        Menus->Part<CTestVote>().Votes.clear();
        BindMenuControls(*Menus, frame, { { "CardVote", action, state } });
        card->UpdateFromBoundValue();
        button->OnAction();
        return Menus->Part<CTestVote>().Votes.size();
    };
    card->SetUseOwnData(true); // the card shows data of its own, and no object of the game
    EXPECT_EQ(click("TestVote_OnYes"), 1u);
    EXPECT_EQ(click("TestVote_OnYes", { .IsDisabled = true }), 0u);
    // The default state has to lift the disabling of the click before; otherwise a card would stay
    // dead once disabled.
    EXPECT_EQ(click("TestVote_OnYes"), 1u) << "enabled again";
    EXPECT_EQ(click("TestVote_NotBuiltYet"), 0u);
}

TEST_F(CtnMenus, CardHeaderShowsTheNameAndIconOfAPage)
{
    CGameMenuFrame* const frame = Menus->FindPage("FrameMain");
    const auto header = Add<CGameControlCardGeneric>(*frame, "CardHeader");
    const auto icon = Add<CControlEnum>(*header, "EnumNat1");
    icon->ValueNames = { "Solo", "Editors" };
    // The card does not use its own data yet, so SetupCardHeader returns early and the title stays
    // empty.
    Menus->SetupCardHeader(frame, u"Editors", {}, "Editors");
    EXPECT_EQ(header->GetOwnData().StrInt1, u"") << "it shows something else";
    header->SetUseOwnData(true);
    Menus->SetupCardHeader(frame, u"Editors", {}, "Editors");
    EXPECT_EQ(header->GetOwnData().StrInt1, u"Editors");
    // "Editors" is the second of the two names, so its index is 1.
    EXPECT_EQ(header->GetOwnData().Nat1, 1u);
}
