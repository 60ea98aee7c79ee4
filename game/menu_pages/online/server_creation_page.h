#pragma once

#include "game/menus/menus_part.h"

#include <array>

// The page on which the player prepares a server: its name, its places, and who may join. The settings are kept in the
// session, and some of them in the player's profile for the next server. Then the player chooses the maps.
class CServerCreationPage : public CGameMenusPart {
    MW_PART(CServerCreationPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void OpenPageOrCreateServer(); // opens the page, or creates the server if its maps are chosen already
    // When the page opens next, it drops the passwords that the player has typed for the last server.
    void ForgetTypedPasswords() { m_HasGoneToMaps = false; }

private:
    void MenuMultiPlayerNetworkCreate();
    void FillPasswordEntries();
    void MenuMultiPlayerNetworkCreate_UpdateFrame();
    void MenuMultiPlayerNetworkCreate_LoadFromProfile();
    bool MenuMultiPlayerNetworkCreate_SaveToProfile(); // false: a setting is not valid
    void MenuMultiPlayerNetworkCreate_OnBack();
    void MenuMultiPlayerNetworkCreate_OnAdvanced();
    void MenuMultiPlayerNetworkCreate_OnStart();

    CGameMenuFrame* GetFrame() const { return Menus.FindPage("FrameNetworkCreate"); }
    CGameCtnNetServerInfo* GetServerInfo() const;

    std::array<CFastStringInt, 3> m_InitialPasswords; // the passwords when the page was opened
    bool m_HasGoneToMaps = false;                     // the player has gone on to the choice of maps
};
