#pragma once

#include "game/application/ctn_app.h"
#include "hms/item.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"
#include "tests/menus.h"
#include "tests/pad.h"

#include <algorithm>
#include <cstring>

// A player who uses a program with keyboard, mouse and pad, as SDL reports them. Tests pass their menus to Spread,
// which puts the controls below each other: otherwise all controls would lie at the same place.
template <class Program> struct SHands : SPad, Program {
    using Program::Program;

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

    // Runs a frame. Then finds the control under the pointer, as the renderer does in a game.
    void Frame()
    {
        Program::Frame();
        CHmsPicker::SPick& pick = CSceneEngine::FindPickerManager()->Picker->Result;
        pick.Corpus = nullptr;
        pick.Tree = nullptr;
        std::vector<CControlBase*> controls;
        if (CGameMenuFrame* const frame = GetFrame(); frame && pick.IsEnable)
            frame->CollectDescendantsOfClass(ClassIdOf<CControlBase>, controls);
        for (CControlBase* const control : controls) {
            if (control->IsContainer() || control->IsActuallyHidden() || control->Item->GetCorpora().empty()) continue;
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
        CControlBase* const found = FindControlByName(GetFrame(), control);
        if (!found) throw std::runtime_error(CFastString("no control ") + control);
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
    void Hit(SDL_Scancode key) { this->Key(key, true), this->Key(key, false); }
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
    void PushStick() // moves the stick of the pad downwards, and lets it go
    {
        for (const float way : { 1, 0 }) SetAxis(1, way), Frames(2);
    }

    CGameMenuFrame* GetFrame() const // the page or dialog that the player sees; null if there is none
    {
        const CGameMenu* const menu = this->Game->GetTopMenu();
        return menu ? menu->GetCurrentFrame() : nullptr;
    }
    CFastString GetFocused() const
    {
        CGameMenuFrame* const frame = GetFrame();
        const CControlBase* const focused = frame ? frame->GetDeepestFocused() : nullptr;
        return focused ? focused->GetIdName() : "";
    }
};
