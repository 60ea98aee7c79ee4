#pragma once

#include "game/menus/menus_part.h"

// Everywhere that a map is chosen: the browser opens with what fits the purpose, and leads back to where the player
// was.
class CMapChoosers : public CGameMenusPart {
    MW_PART(CMapChoosers, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum class EPurpose : u32 { Play, HotSeat, SplitScreen, Server, MoreForServer, Edit, Ghost, Any };
    // Whoever asks may narrow the choice.
    void MenuChooseChallenge_Open(EPurpose purpose, SMenuChooseChallengeParams choice = {});
    void MenuPlayChallenge();

private:
    void MenuPlayChallenge_Edit();
    void MenuChooseChallenge_Leave(); // the browser closes
    void ShowBrowser(SMenuChooseChallengeParams choice);
    template <u32 Source> void PlayFrom();

    EMenuPage m_PlayedFrom = EMenuPage::Main; // the page that led to the maps to play
};
