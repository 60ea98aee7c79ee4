#pragma once

#include "game/menus/in_game/in_game_answers.h"
#include "game/menus/menus_part.h"

// The menu over a running game, and its second page. The code that opens the menu carries out the player's answer.
class CInGameMenu : public CGameMenusPart {
    MW_PART(CInGameMenu, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // The text of a dialog for referees, which nothing shows at present.
    CFastBuffer<CFastStringInt> DialogRefereeStatus_Message;

private:
    void DialogInGameMenuAdvanced_OnInputSettings();
    void DialogInGameMenuAdvanced_OnInterfaceSettings();
    void DialogInGameMenuAdvanced_OnStereoscopySettings();
    void DialogInGameMenu_OnTrackRankings();
};
