#pragma once

#include "game/menus/in_game/in_game_answers.h"
#include "game/menus/menus_part.h"

// The menu over a running game, and its second page. Whoever opens it carries out what the player answers.
class CInGameMenu : public CGameMenusPart {
    MW_PART(CInGameMenu, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    CFastBuffer<CFastStringInt> DialogRefereeStatus_Message; // set by whoever shows that dialog

private:
    void DialogInGameMenuAdvanced_OnInputSettings();
    void DialogInGameMenuAdvanced_OnInterfaceSettings();
    void DialogInGameMenuAdvanced_OnStereoscopySettings();
    void DialogInGameMenu_OnTrackRankings();
};
