#pragma once

#include "game/menus/menus_part.h"

// Opens the map browser wherever the player chooses a map. It shows the maps that fit the purpose, and leads back to
// the page from which it was opened.
class CMapBrowserEntries : public CGameMenusPart {
    MW_PART(CMapBrowserEntries, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum class EPurpose : u32 { Play, HotSeat, SplitScreen, Server, MoreForServer, Edit, Ghost, Any };
    // With `choice`, the caller may offer fewer maps than fit the purpose.
    void MenuChooseChallenge_Open(EPurpose purpose, SMenuChooseChallengeParams choice = {});
    void MenuPlayChallenge();

private:
    void MenuPlayChallenge_Edit();
    void MenuChooseChallenge_Leave(); // called when the browser closes
    void ShowBrowser(SMenuChooseChallengeParams choice);
    template <u32 Source> void PlayFrom();

    EMenuPage m_PlayedFrom = EMenuPage::Main; // the page from which the player came to EMenuPage::Maps
};
