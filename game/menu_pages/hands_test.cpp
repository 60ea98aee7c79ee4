#include "control/button.h"
#include "control/entry.h"
#include "game/application/input_routing.h"
#include "game/menus/dialog_answers.h"
#include "hms/item.h"
#include "input/port.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"
#include "tests/game_menus.h"
#include "tests/pad.h"

#include <cstring>

namespace {

// A player at keyboard, mouse and pad, before menus whose controls stand below each other.
struct Hands : testing::Test, SPad, SGameMenus {
    Hands()
    {
        Game->BasicDialogs->Dialogs = Spread(NewMenu(R"(
            FrameAskYesNo: Button ButtonYes, Button ButtonNo, Label LabelMessage
            FrameAskString: Entry Entry, Button ButtonOk, Label LabelMessage)"));
        Move({ 0.9f, -0.9f });
        Frame();
    }
    static CMwNodRef<CGameMenu> Spread(const CMwNodRef<CGameMenu>& menu)
    {
        for (const auto& frame : menu->GetFrames()) {
            float y = 0.9f;
            for (const CMwNodRef<CControlBase>& control : CFastArray(frame->GetChilds())) {
                frame->RemoveControl(*control);
                frame->AddControl(*control, { 0, y -= 0.2f, 0 });
            }
        }
        return menu;
    }

    // In place of the renderer, which finds what it draws under the pointer.
    void Frame()
    {
        SGameMenus::Frame();
        CHmsPicker::SResult& pick = CSceneEngine::FindPickerManager()->Picker->Result;
        pick.Corpus = nullptr;
        pick.Tree = nullptr;
        const CGameMenu* const menu = Game->GetTopMenu();
        std::vector<CControlBase*> controls;
        if (menu && menu->GetCurrentFrame() && pick.IsEnable)
            menu->GetCurrentFrame()->CollectDescendantsOfClass(ClassIdOf<CControlBase>, controls);
        for (CControlBase* const control : controls) {
            if (control->IsContainer() || control->IsHidden() || control->Item->GetCorpora().empty()) continue;
            const GmBoxAligned box = control->ComputeBox().Transform(control->GetLocation());
            if (std::fabs(pick.InputPos.x - box.Center.x) > box.HalfDiag.x ||
                std::fabs(pick.InputPos.y - box.Center.y) > box.HalfDiag.y)
                continue;
            pick.Corpus = control->Item->GetCorpora()[0];
            pick.Tree = control->GetDisplayTree();
        }
    }
    void Frames(int count)
    {
        while (count--) Frame();
    }

    static void Move(GmVec2 place)
    {
        SDL_Event event = {};
        event.type = SDL_MOUSEMOTION;
        event.motion.x = s32(std::lround((1 - place.x) * 400));
        event.motion.y = s32(std::lround((1 - place.y) * 300));
        GetSdl()->PushEvent(&event);
    }
    void MoveTo(const char* control, float offset = 0)
    {
        CControlBase* const found = FindControlByName(Game->GetTopMenu()->GetCurrentFrame(), control);
        const GmVec3 middle = GmVec3(found->ComputeBox().Center).MultIso4(found->GetLocation());
        Move({ middle.x + offset, middle.y });
    }
    static void Click()
    {
        for (const bool isPressed : { true, false }) {
            SDL_Event event = {};
            event.type = isPressed ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
            event.button.button = SDL_BUTTON_LEFT;
            event.button.state = isPressed;
            event.button.clicks = 1;
            GetSdl()->PushEvent(&event);
        }
    }
    void Hit(SDL_Scancode key) const { Key(key, true), Key(key, false); }
    static void Type(const char* letters)
    {
        for (; *letters; ++letters) {
            SDL_Event text = {};
            text.type = SDL_TEXTINPUT;
            text.text.text[0] = *letters;
            GetSdl()->PushEvent(&text);
        }
    }
    void PressPad(int button)
    {
        for (const bool isPressed : { true, false }) {
            GetSdl()->JoystickSetVirtualButton(Joystick, button, isPressed);
            Frames(2);
        }
    }
    CFastString GetFocused() const
    {
        const CGameMenu* const menu = Game->GetTopMenu();
        const CControlBase* const focused = menu ? menu->GetCurrentFocusedControl() : nullptr;
        return focused ? focused->GetIdName() : "";
    }
};

} // namespace

TEST_F(Hands, AQuestionOfMoneyUnderARestingPointerIsAnsweredNo)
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
        Game->BasicDialogs->DoAskYesNo({});
        Frame();
        MoveTo("ButtonYes"); // where the player has just pressed another button
        Frames(3);
        Game->BasicDialogs->HideDialogs();
        Frames(3);

        std::optional<bool> answer;
        const auto ask = [](CMwNodRef<CGameDialogs> dialogs, std::optional<bool>* answer) -> CMwRoutine {
            *answer = co_await AskConsent(dialogs, { .Message = u"This costs 100." });
        };
        CMwRoutine asking = ask(Game->BasicDialogs, &answer);
        for (int frame = 0; frame < 10 && asking.Resume(); ++frame) {
            if (frame == 5) act();
            Frame();
        }
        EXPECT_EQ(answer, consents);
    }
}

TEST_F(Hands, APressEndsTheFieldAndRunsTheButton)
{
    for (const bool isSlow : { false, true }) {
        const auto answer = Game->BasicDialogs->DoAskString({ .Message = u"Name" });
        Frame();
        MoveTo("ButtonOk");
        Frames(3);
        ASSERT_EQ(GetFocused(), "Entry");
        Type("Ann");
        if (!isSlow) Frames(2);
        Click();
        Frames(3);
        EXPECT_EQ(*answer, EDialogAnswer::Yes) << isSlow;
        EXPECT_EQ(Game->BasicDialogs->String, u"Ann") << isSlow;
    }
}

TEST_F(Hands, AStickThatWasPushedBeforeMovesNothing)
{
    Game->InputPort->SetAnalogResponse(1, 0);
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
    push(1);
    show();
    push(0.95f);
    EXPECT_EQ(GetFocused(), "Resume") << "the stick only trembled";
    push(0);
    push(1);
    EXPECT_EQ(GetFocused(), "Watch");
    Game->HideMenu(menu.Get(), false);
    push(0);
    show();
    push(1);
    EXPECT_EQ(GetFocused(), "Watch") << "a push is a push";
}

// At the first start the player gives his name. Keys and pads always show where they are.
TEST_F(Hands, EachAloneMakesAProfile)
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
              Type("by"), press(SDL_SCANCODE_RETURN);
              EXPECT_EQ(GetFocused(), "ButtonOk");
              press(SDL_SCANCODE_RETURN);
          },
          u"annby" },
        { "mouse", [&] { click("ButtonOk"); }, u"ann" },
        { "pad",
          [&] {
              while (GetFocused() != "ButtonOk") {
                  SetAxis(1, 1), Frames(2), SetAxis(1, 0), Frames(2);
                  ASSERT_NE(GetFocused(), "");
              }
              PressPad(0);
          },
          u"ann" },
    };
    Game->InputPort->SetAnalogResponse(1, 0);
    for (const auto& [hand, act, name] : cases) {
        SCOPED_TRACE(hand);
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
