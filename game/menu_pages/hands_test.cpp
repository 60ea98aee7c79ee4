/*
 * Plays menus as a person would, with keys, pointer, clicks and a stick, and checks which control
 * has the focus and which answer comes out. The fixture builds small menus from text and keeps a
 * game running, which the tests advance by hand. How many frames lie between two inputs is often
 * the very thing tested, so a Frame or Frames call is part of a scenario and not mere waiting.
 * Dialogs that are routines move on only when a test calls Resume, which returns false once the
 * routine has finished.
 */
#include "game/application/input_routing.h"
#include "game/dialogs/player/add_buddy.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "input/port.h"
#include "scene/scene3d.h"
#include "tests/game_menus.h"
#include "tests/hands.h"

namespace {

// Gives each test the two basic dialogs, one for a yes or no question and one for a text. Tests
// that need other menus set them up themselves.
struct Hands : testing::Test, SHands<SGameMenus> {
    Hands()
    {
        Game->BasicDialogs->Dialogs = Spread(NewMenu(R"(
            FrameAskYesNo: Button ButtonYes, Button ButtonNo, Label LabelMessage
            FrameAskString: Entry Entry, Button ButtonOk, Label LabelMessage)"));
        Game->InputPort->SetAnalogResponse(1, 0);
        // The pointer starts from a known place, and one frame passes with it there before a test
        // begins.
        Move({ 0.9f, -0.9f });
        Frame();
    }
};

} // namespace

// A pointer that merely rests on "Yes" since an earlier answer must not turn Return into consent.
// Once the player has moved the pointer on the button, or clicks it, the choice is deliberate and
// counts.
TEST_F(Hands, ReturnDoesNotConsentIfThePointerRestsOnYes)
{
    const struct {
        const char* Name;
        std::function<void()> Act;
        bool Consents;
    } cases[] = {
        { "Return", [&] { Hit(SDL_SCANCODE_RETURN); }, false },
        { "the pointer moves", [&] { MoveTo("ButtonYes", 0.02f), Frames(3), Hit(SDL_SCANCODE_RETURN); }, true },
        { "a click", [&] { Click(); }, true },
    };
    for (const auto& [name, act, consents] : cases) {
        SCOPED_TRACE(name);
        // This question only provides a "Yes" to aim at. Its answer is not read, and HideDialogs
        // removes it before the real question is asked.
        Game->BasicDialogs->DoAskYesNo({});
        Frame();
        // An earlier answer has left the pointer where the next question shows its "Yes".
        MoveTo("ButtonYes");
        Frames(3);
        Game->BasicDialogs->HideDialogs();
        Frames(3);

        // Stays empty if the routine does not finish in time. An empty optional equals neither
        // true nor false, so such a case fails and does not pass for a refusal.
        std::optional<bool> answer;
        // The lambda captures nothing, because a coroutine keeps its parameters but not the
        // captures of the closure that started it.
        const auto ask = [](CMwNodRef<CGameDialogs> dialogs, std::optional<bool>* answer) -> CMwRoutine {
            *answer = co_await AskConsent(dialogs, { .Message = u"This costs 100." });
        };
        CMwRoutine asking = ask(Game->BasicDialogs, &answer);
        // Resume comes before Frame, so the question has been up for several frames when act runs
        // in pass 5. Passes 6 to 9 are left for the answer to arrive.
        for (int frame = 0; frame < 10 && asking.Resume(); ++frame) {
            if (frame == 5) act();
            Frame();
        }
        EXPECT_EQ(answer, consents);
    }
}

TEST_F(Hands, ClickOnOkStoresTheTypedText)
{
    // In the fast case, no frame lies between the typing and the click, so the text must reach
    // String even though the field had no frame of its own to take it in.
    for (const bool isSlow : { false, true }) {
        const auto answer = Game->BasicDialogs->DoAskString({ .Message = u"Name" });
        Frame();
        MoveTo("ButtonOk");
        Frames(3);
        // Typed text goes to the control with the focus. The pointer already rests on "ButtonOk"
        // here, and must not have drawn the focus away from the entry.
        ASSERT_EQ(GetFocused(), "Entry");
        Type("Ann");
        if (!isSlow) Frames(2);
        Click();
        Frames(3);
        EXPECT_EQ(*answer, EDialogAnswer::Yes) << isSlow;
        EXPECT_EQ(Game->BasicDialogs->String, u"Ann") << isSlow;
    }
}

// The pointer may reach a button and press it within one frame, however long the frame lasts.
TEST_F(Hands, ClickHitsTheButtonReachedInTheSameFrame)
{
    const auto answer = Game->BasicDialogs->DoAskYesNo({});
    Frame();
    MoveTo("ButtonYes");
    Frames(3);
    // No frame is run between this move and the click. In the last frame the pointer was still on
    // "Yes", so an answer taken from that frame would be the wrong one.
    MoveTo("ButtonNo");
    Click();
    Frames(3);
    EXPECT_EQ(*answer, EDialogAnswer::No);
}

// After a long frame, several presses arrive at once.
TEST_F(Hands, SecondPressOfAFrameDoesNotAnswerAQuestionThatNobodyHasSeen)
{
    Menus->Menus = Spread(NewMenu("FrameMain: Button CardBack"));
    BindMenuControls(*Menus, Menus->FindPage("FrameMain"), { { "CardBack", "MenuDrovaSphere_AskQuit" } });
    Game->ShowMenu(Menus->Menus.Get(), false);
    Menus->FindPage("FrameMain")->SetIsVisible(true);
    Frames(3);
    FocusControl(*FindControlByName(GetFrame(), "CardBack"));
    // The first Return presses CardBack, which opens the question. The second comes before any
    // further frame, so it must be dropped and leave the question open.
    Hit(SDL_SCANCODE_RETURN), Hit(SDL_SCANCODE_RETURN), Frames(3);
    EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "FrameAskYesNo");
    Hit(SDL_SCANCODE_DOWN), Frames(2), Hit(SDL_SCANCODE_RETURN), Frames(3);
    EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "") << "by now, the player has seen the question";
}

TEST_F(Hands, StickPushedBeforeAMenuOpensMovesNoFocus)
{
    const CMwNodRef<CGameMenu> menu = Spread(NewMenu("A: Button Resume, Button Watch, Button Quit"));
    const auto show = [&] {
        Game->ShowMenu(menu.Get(), false);
        menu->GetFrames()[0]->SetIsVisible(true);
        Frames(2);
    };
    const auto push = [&](float way) {
        SetAxis(1, way);
        Frames(2);
    };
    // The stick is already held down when the menu appears. That push belongs to whatever was
    // there before, so it must not move the focus off "Resume".
    push(1);
    show();
    // Going from 1 to 0.95 is neither a release nor a new push. Only the return to 0 below makes
    // the next push count.
    push(0.95f);
    EXPECT_EQ(GetFocused(), "Resume") << "the stick only trembled";
    push(0);
    push(1);
    EXPECT_EQ(GetFocused(), "Watch");
    Game->HideMenu(menu.Get(), false);
    // This time the stick comes to rest while the menu is hidden, so the first push after it opens
    // moves one step, from "Resume" to "Watch".
    push(0);
    show();
    push(1);
    EXPECT_EQ(GetFocused(), "Watch") << "a push is a push";
}

// A player who has only keys or a pad always sees which control has the focus, also after typing into a field.
TEST_F(Hands, FocusStaysVisibleAfterTypingIntoAField)
{
    const CMwNodRef<CGameMenu> menu = Spread(NewMenu("A: Button First, Entry Middle, Button Next, Entry Last"));
    const CMwNodRef<CScene3d> scene = new CScene3d; // a scene like the one in which the platform's pages lie
    scene->OnCreate();
    for (const bool isInScene : { false, true }) {
        SCOPED_TRACE(isInScene);
        // Set only in the second pass, so the first covers frames attached in the default way.
        if (isInScene) menu->CustomAttachFrame = [&](CGameMenuFrame& frame) { scene->AddObject(frame); };
        Game->ShowMenu(menu.Get(), false);
        menu->GetFrames()[0]->SetIsVisible(true);
        Frames(3);
        // Enters a field, leaves it with the given key, and returns the name of the control that
        // then has the focus.
        const auto write = [&](const char* field, SDL_Scancode end) {
            FocusControl(*FindControlByName(GetFrame(), field));
            Hit(end), Frames(2);
            return GetFocused();
        };
        // Return goes on to the next control, and from the last one round to the first. Escape
        // ends the writing but stays on the field.
        EXPECT_EQ(write("Middle", SDL_SCANCODE_RETURN), "Next");
        EXPECT_EQ(write("Last", SDL_SCANCODE_RETURN), "First");
        EXPECT_EQ(write("Middle", SDL_SCANCODE_ESCAPE), "Middle");
        EXPECT_FALSE(GetFrame()->HasCapturedFocus()) << "it is seen there, and takes no keys";
        // Up moves the focus only because the field has let go of the keys. Had it still captured
        // them, the focus would stay on "Middle".
        Hit(SDL_SCANCODE_UP), Frames(2);
        EXPECT_EQ(GetFocused(), "First");
        Hit(SDL_SCANCODE_DOWN), Frames(2);
        EXPECT_TRUE(GetFrame()->HasCapturedFocus()) << "whoever comes again writes again";
        // Escape releases the field again, and Return on a field that has the focus but no capture
        // starts the writing anew.
        Hit(SDL_SCANCODE_ESCAPE), Frames(2);
        Hit(SDL_SCANCODE_RETURN), Frames(2);
        EXPECT_TRUE(GetFrame()->HasCapturedFocus());
        Hit(SDL_SCANCODE_ESCAPE), Frames(2);
        Game->HideMenu(menu.Get(), false);
        Frames(2);
        menu->GetFrames()[0]->RemoveFromScene();
    }
}

// Once the login of a friend is typed, the player can send it off with the keys alone, or with the mouse.
TEST_F(Hands, FriendCanBeAddedWithKeysOrMouseAlone)
{
    Menus->Dialogs = Spread(NewMenu("FrameDialogAddBuddy: Entry EntryLogin, Button ButtonAdd, Button ButtonCancel"));
    // With keys, the first Return leaves the field for the next control, "ButtonAdd", and the
    // second presses it.
    const std::pair<const char*, std::function<void()>> cases[] = {
        { "keys", [&] { Hit(SDL_SCANCODE_RETURN), Frames(2), Hit(SDL_SCANCODE_RETURN); } },
        { "mouse", [&] { MoveTo("ButtonAdd"), Frames(3), Click(); } },
    };
    for (const auto& [hand, send] : cases) {
        SCOPED_TRACE(hand);
        CMwRoutine asking = DialogAddOrInviteBuddy(*Game, false);
        asking.Resume();
        Frames(3);
        FocusControl(*FindControlByName(GetFrame(), "EntryLogin"));
        Type("two"), Frames(2);
        send();
        Frames(3);
        EXPECT_FALSE(asking.Resume()) << "the player is offline, and has been told so";
        EXPECT_NE(GetShown(Menus->Dialogs), "FrameDialogAddBuddy");
        asking = {};
        // Removes the message about being offline, so that it does not cover the dialog of the
        // next case.
        Game->BasicDialogs->CloseAllDialogs();
        Frames(2);
    }
}

TEST_F(Hands, NicknameLengthIsCountedInBytes)
{
    Menus->Dialogs = Spread(NewMenu("FrameDialogCreateProfile: Entry EntryNickname, Button ButtonOk"));
    // In UTF-8, the two Chinese characters take 6 bytes and the single Korean one 3, so both names
    // are long enough, while "ab" with its 2 bytes is not. A count of characters would refuse "김"
    // before "ab".
    for (const auto& [name, isTaken] : { std::pair(u"李雷", true), { u"김", true }, { u"ab", false } }) {
        const auto ask = [](CMwNodRef<CGameCtnApp> game, const char16_t* name) -> CMwRoutine {
            co_await game->DialogCreateProfile(name);
        };
        CMwRoutine asking = ask(Game.Get(), name);
        asking.Resume();
        Frames(3);
        MoveTo("ButtonOk"), Frames(3), Click(), Frames(2);
        // Resume returns false when the dialog has accepted the name and the routine has ended.
        // For a refused name it goes on waiting.
        EXPECT_EQ(!asking.Resume(), isTaken) << ToUtf8(name);
        Game->BasicDialogs->CloseAllDialogs();
    }
}

// The keys, the mouse or a pad alone are enough to make a profile, because the dialog proposes a name. With keys or a
// pad, some control always has the focus.
TEST_F(Hands, ProfileCanBeMadeWithKeysMouseOrPadAlone)
{
    Menus->Dialogs = Spread(NewMenu("FrameDialogCreateProfile: Button ButtonAvatar, Entry EntryNickname, "
                                    "Button ButtonOk, Button ButtonCancel"));
    const auto press = [&](SDL_Scancode key) { Hit(key), Frames(2); };
    const auto click = [&](const char* control) { MoveTo(control), Frames(3), Click(), Frames(2); };
    const struct {
        const char* Hand;
        std::function<void()> Act;
        const char16_t* Name;
    } cases[] = {
        { "keys",
          [&] {
              press(SDL_SCANCODE_DOWN);
              EXPECT_EQ(GetFocused(), "EntryNickname");
              // The proposed "ann" stays in the field and the typed letters are added to it, which
              // gives "annby".
              Type("by"), press(SDL_SCANCODE_RETURN);
              EXPECT_EQ(GetFocused(), "ButtonOk");
              press(SDL_SCANCODE_RETURN);
          },
          u"annby" },
        { "mouse", [&] { click("ButtonOk"); }, u"ann" },
        { "pad",
          [&] {
              while (GetFocused() != "ButtonOk") {
                  PushStick();
                  // An empty name means that nothing has the focus. ASSERT then leaves this
                  // lambda, which also ends the loop.
                  ASSERT_NE(GetFocused(), "");
              }
              PressPad(0);
          },
          u"ann" },
    };
    for (const auto& [hand, act, name] : cases) {
        SCOPED_TRACE(hand);
        // Declared before the routine that writes to it through a pointer, so it outlives that
        // routine.
        CGameCtnApp::SProfileAnswer answer;
        const auto ask = [](CMwNodRef<CGameCtnApp> game, CGameCtnApp::SProfileAnswer* answer) -> CMwRoutine {
            *answer = co_await game->DialogCreateProfile(u"ann");
        };
        CMwRoutine asking = ask(Game.Get(), &answer);
        asking.Resume();
        Frames(3);
        act();
        EXPECT_FALSE(asking.Resume());
        EXPECT_EQ(answer.Kind, CGameCtnApp::SProfileAnswer::Create);
        EXPECT_EQ(answer.NickName, name);
    }
}
