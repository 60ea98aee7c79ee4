/*
 * Connects a player profile and a set of menus to a running game, and lets tests read the current
 * frame and press controls by name. The game and the menus share one BasicDialogs object, so both
 * use the dialogs made in the constructor.
 */
#pragma once

#include "control/lookup.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/profile/profile.h"
#include "tests/application.h"
#include "tests/menus.h"

// The menus of a running application, and the player who is in them. Each test brings its screens: see NewMenu.
struct SGameMenus : SRunningGame<> {
    SGameMenus()
    {
        Profile->Init();
        Game->Game.Profile = Profile.Get();
        Game->Menus = Menus.Get();
        Game->BasicDialogs->Dialogs = NewMenu(R"(FrameMessage: Button ButtonOk, Label LabelMessage
            FrameAskYesNo: Button ButtonYes, Button ButtonNo, Label LabelMessage)");
        Menus->App = Game.Get();
        Menus->BasicDialogs = Game->BasicDialogs;
        Menus->Menus = NewMenu("FrameMain:");
        Menus->Dialogs = NewMenu("");
        Menus->SystemDialogs = NewMenu("");
    }

    static CFastString GetShown(const CMwNodRef<CGameMenu>& menu)
    {
        const CGameMenuFrame* const frame = menu->GetCurrentFrame();
        return frame && menu->IsDisplayed ? frame->GetIdName() : "";
    }
    static CControlBase* Find(const CMwNodRef<CGameMenu>& menu, std::string_view control)
    {
        return FindControlByName(menu->GetCurrentFrame(), control);
    }
    // Calls the action directly, without input events, even if the menu is not displayed. If the
    // control is not found, nothing happens, so a test notices a wrong name only by the missing
    // effect.
    static void Press(const CMwNodRef<CGameMenu>& menu, std::string_view control)
    {
        if (CControlBase* found = Find(menu, control)) found->OnAction();
    }

    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    const CMwNodRef<CGameCtnMenusDrovaSphere> Menus = new CGameCtnMenusDrovaSphere;
};
