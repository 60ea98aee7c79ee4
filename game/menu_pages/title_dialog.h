#pragma once

#include "game/menus/menus_part.h"

class CControlContainer;

// What a title says of itself.
struct STitleInfo {
    CFastStringInt Name, Author, Description, Base, Url; // the title that it builds on, and its home
    CMwNodRef<CPlugBitmap> AuthorZoneIcon;
};

// Shows a title, and perhaps offers to load it.
class CTitleDialog : public CGameMenusPart {
    MW_PART(CTitleDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    CGameCtnMenus::CAnswer DialogDrovaTitle(const STitleInfo& title, bool offersToLoad); // kOk: it is to be loaded
};
void BindTitleInfoCard(const STitleInfo& title, CControlContainer* card);

// An address as a link for a label: of the web, or else of the game. Nothing for less than five characters.
CFastStringInt FormatLinkText(const CFastStringInt& address);
