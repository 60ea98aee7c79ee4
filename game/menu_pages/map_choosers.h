#pragma once

#include "game/menus/menus_part.h"

// Opens the map browser for other pages, with the maps that fit their purpose.
class CMapBrowserOpener : public CGameMenusPart {
    MW_PART(CMapBrowserOpener, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum class EPurpose : u32 { Play, HotSeat, SplitScreen, Server, MoreForServer, Edit, Ghost, Any };
    // `params` can leave out further maps, for example by `MapTypeNames`. The values of KindList, CategoryList,
    // MultiSelect, CheckPlayable, NoSecondFlag and EditMode in `params` are ignored.
    void MenuChooseChallenge_Open(EPurpose purpose, SMenuChooseChallengeParams params = {});
    void MenuPlayChallenge();

private:
    void MenuPlayChallenge_Edit();
    void MenuChooseChallenge_Leave(); // leaves the browser without a choice
    void ShowBrowser(SMenuChooseChallengeParams params);
    template <u32 Source> void ChooseMapToPlayFrom();

    EMenuPage m_PageBeforeMaps = EMenuPage::Main; // the page from which the player came to EMenuPage::Maps
};
