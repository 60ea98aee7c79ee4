#pragma once

#include "game/menus/menus_part.h"

class CControlContainer;

// The dialog that shows a title. With `offersToLoad`, it also asks the player whether to load the title.
class CTitleDialog : public CGameMenusPart {
    MW_PART(CTitleDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    CGameCtnMenus::CAnswer DialogDrovaTitle(CGameDrovaTitle& title, bool offersToLoad); // kOk: load the title
};
void BindTitleInfoCard(CGameDrovaTitle& title, CControlContainer* card);
void ShowTitleLogo(CGameDrovaTitle* title, CControlContainer* card); // hides the logo if `title` is null

// Returns `address` as a link for a label: a link to the web, or else inside the game. Returns an empty text if
// `address` has fewer than five characters.
CFastStringInt FormatLinkText(const CFastStringInt& address);
